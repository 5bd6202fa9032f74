import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { catalogOnly, ENGINE_WORD, type EngineOptions, optionArgv } from './engine-options'
import { readService, runtimeDir, serviceKey } from './service-files'
import { ensureService, startService } from './service-start'
import { settings } from './settings'
import { sendCommand } from './socket'

const OFF = ['off', '0', 'false', 'no']

/** A window or service of one's own; file checks, whose programs this environment names; outside code. */
const OPTIONS_RUN_HERE = /^--(head|service|video|hyperframes)(=|$)/

/**
 * Downloads, for which nobody else should wait, speech, whose programs and account this environment names, and the check
 * of a scene's files.
 */
const COMMANDS_RUN_HERE = ['fetch', 'capture', 'toolbelt', 'transcribe', 'generate', 'check']

/** Runs a command line in the render service, whose browser is warm; nothing when it has to run in this process. */
export async function runInService(
  command: readonly string[],
  engine: EngineOptions,
): Promise<CommandLineResult | undefined> {
  if (runsHere(command, engine)) return undefined
  try {
    const folder = runtimeDir()
    const version = serviceKey()
    // No browser can start inside that sandbox, but a service outside of it can be used.
    const mayStart = process.env.CODEX_SANDBOX_NETWORK_DISABLED !== '1'
    const record = mayStart
      ? await ensureService({ folder, version, start: startService })
      : await readService(folder, version)
    if (!record) return undefined
    const argv = [...command, ...optionArgv(engine)]
    const place = { cwd: process.cwd(), umask: process.umask(), mayLeave: mayStart }
    const request = { v: 1, token: record.token, argv, ...place } as const
    const { unreachable, unanswered, busy, ...result } = await sendCommand(record.socket, request)
    if (unanswered) return await tellLostService(command)
    return unreachable || busy ? undefined : result
  } catch (error) {
    process.stderr.write(`quobrix: ${(error as Error).message} Running this command on its own.\n`)
    return undefined
  }
}

async function tellLostService(command: readonly string[]): Promise<CommandLineResult> {
  const [{ CliError }, { ENDED_EARLY, failedCommand }] = await Promise.all([
    import('@/headless/lib/cli-error'),
    import('./failed-command'),
  ])
  return failedCommand(command, new CliError('service_unavailable', `The render service ${ENDED_EARLY}`))
}

/** Those that open no page, or not in the warm browser. */
function runsHere(command: readonly string[], engine: EngineOptions): boolean {
  const isEngine = command[0] === ENGINE_WORD
  const words = isEngine ? command.slice(1) : command
  const asksPage = isEngine && words[0] === 'docs'
  const { QUOBRIX_RENDER_SERVICE: service = '', QUOBRIX_SERVICE } = process.env
  return (
    (catalogOnly(words) && !asksPage) ||
    COMMANDS_RUN_HERE.includes(words[0]!) ||
    settings.inProcess ||
    OFF.includes(service.toLowerCase()) ||
    Boolean(QUOBRIX_SERVICE || engine.service) ||
    engine.head === true ||
    words.some((word) => OPTIONS_RUN_HERE.test(word))
  )
}
