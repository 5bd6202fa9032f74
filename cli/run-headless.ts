import { catalogOnly, ENGINE_WORD, type EngineOptions, optionArgv } from './engine-options'
import { readService, runtimeDir, serviceVersion } from './service-files'
import { ensureService, startService } from './service-start'
import { type CommandLineResult, settings } from './settings'
import { sendCommand } from './socket'

const OFF = ['off', '0', 'false', 'no']

/** A window or service of one's own, and file checks, whose programs this environment names. */
const OPTIONS_RUN_HERE = /^--(head|service|video)(=|$)/

/** Runs a command line on a project file: in the render service, whose browser is warm, else in this process. */
export async function runHeadless(
  command: readonly string[],
  engine: EngineOptions,
): Promise<CommandLineResult> {
  const result = runsHere(command, engine) ? undefined : await runInService(command, engine)
  if (result) return result
  const { runHere } = await import('./run-here')
  return runHere(command, engine)
}

/** Those that open no page, or not in the warm browser. */
function runsHere(command: readonly string[], engine: EngineOptions): boolean {
  const words = command[0] === ENGINE_WORD ? command.slice(1) : command
  const { QUOBRIX_RENDER_SERVICE: service = '', QUOBRIX_SERVICE } = process.env
  return (
    catalogOnly(words) ||
    settings.inProcess ||
    OFF.includes(service.toLowerCase()) ||
    Boolean(QUOBRIX_SERVICE || engine.service) ||
    engine.head === true ||
    words.some((word) => OPTIONS_RUN_HERE.test(word))
  )
}

/** Nothing when the request never reached a service. */
async function runInService(
  command: readonly string[],
  engine: EngineOptions,
): Promise<CommandLineResult | undefined> {
  try {
    const folder = runtimeDir()
    const version = serviceVersion()
    // No browser can start inside that sandbox, but a service outside of it can be used.
    const mayStart = process.env.CODEX_SANDBOX_NETWORK_DISABLED !== '1'
    const record = mayStart
      ? await ensureService({ folder, version, start: startService })
      : await readService(folder, version)
    if (!record) return undefined
    const argv = [...command, ...optionArgv(engine)]
    const request = { v: 1, token: record.token, cwd: process.cwd(), argv } as const
    const { unreachable, ...result } = await sendCommand(record.socket, request)
    return unreachable ? undefined : result
  } catch (error) {
    process.stderr.write(`quobrix: ${(error as Error).message} Running this command on its own.\n`)
    return undefined
  }
}
