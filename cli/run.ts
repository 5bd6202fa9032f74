/*
 * Decides where a command line is carried out. `cli` takes the first word: it may begin a
 * long-running mode, tell the version or link the command, and whatever is left goes to `run`.
 * `run` prefers a headless run when a project is named or none is needed for the answer, then the
 * open app, then the commands that do without a project. What fits nowhere ends with a hint for a
 * mistyped word or with exit 3. Modes are imported where they begin, so a plain command does not
 * load them.
 */
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { CATALOG_VERSION } from '@quobrix/agent-core/tools/catalog-version'
import { attachment, catalogOnly, ENGINE_WORD, splitEngineOptions, UNATTACHED } from './engine-options'
import { runHeadless } from './run-headless'
import { readService, runtimeDir, serviceKey, serviceVersion } from './service-files'
import { settings } from './settings'
import { sendCommand } from './socket'

/** Nothing when a long-running mode began, which ends the process itself. */
export async function cli(
  argv: readonly string[],
  env: NodeJS.ProcessEnv = process.env,
): Promise<CommandLineResult | undefined> {
  const [first, ...rest] = argv
  if (first === '--quobrix-service' || first === '--serve') {
    const { serveEngines, serveHeadless } = await import('./render-service')
    // A client that was killed while it waited for one has left the start to the next.
    const isTwin = first === '--quobrix-service' && (await readService(runtimeDir(), serviceKey()))
    // The service that is already there serves the waiting clients; `--serve` skips this check.
    if (isTwin) return undefined
    const service = await serveHeadless()
    const port = Number(env.QUOBRIX_SERVICE_PORT)
    // An unset port becomes NaN, which is not above 0, so the engine then gets no address of its
    // own.
    if (first === '--serve' && port > 0) await serveEngines(service, splitEngineOptions(rest).engine, port)
    return undefined
  }
  const isMode = ['studio', 'mcp', '--install', '--uninstall'].includes(first ?? '')
  // Has to come before the modes, or asking for help would start one.
  if (isMode && (rest.includes('--help') || rest.includes('-h'))) return run(['--help'], env)
  if (first === 'studio') {
    const { runStudio } = await import('../desktop/main')
    return runStudio(rest).catch((error: Error) => ({
      exit: 1,
      text: `The studio could not open its window: ${error.message}`,
    }))
  }
  if (first === '--version' || first === '-v') {
    return { exit: 0, text: `quobrix ${serviceVersion()} (catalog ${CATALOG_VERSION})` }
  }
  if (first === '--install' || first === '--uninstall') {
    const { commandFolder, linkCommand, unlinkCommand } = await import('./command-link')
    return (first === '--install' ? linkCommand : unlinkCommand)(commandFolder(env), env)
  }
  const { command, engine } = splitEngineOptions(argv)
  if (command[0] === 'mcp') {
    const { serveMcp } = await import('./mcp')
    await serveMcp(engine, env)
    return undefined
  }
  return run(argv, env)
}

/** Runs one command line: in the open app, or headless when a project is named. */
export async function run(
  argv: readonly string[],
  env: NodeJS.ProcessEnv = process.env,
): Promise<CommandLineResult> {
  // Engine lines go on whole, options included, and `QUOBRIX_PROJECT` is not applied to them.
  if (argv[0] === ENGINE_WORD) return runHeadless(argv, {})
  const { command, engine } = splitEngineOptions(argv)
  // The option wins: `--project a.json` with `QUOBRIX_PROJECT=b.json` gives `a.json`. An empty
  // variable counts as none.
  const project = engine.project ?? (env.QUOBRIX_PROJECT || undefined)
  // Within a run of an agent the app reads the files, and only those that the run may see.
  const readsFiles = command[0] === 'check' && !env.QUOBRIX_TOKEN
  // Stands before the search for the app, so a named project runs headless even while the app is
  // open.
  if (project !== undefined || readsFiles || catalogOnly(command)) {
    return runHeadless(command, { ...engine, project })
  }

  const hasTools = command[0] === 'toolbelt' && settings.toolbelt !== undefined
  const app = hasTools ? undefined : attachment(env)
  if (app) {
    const request = { v: 1, token: app.token, cwd: process.cwd(), argv: command } as const
    const answer = await sendCommand(app.socket, request, 'Quobrix is not open, or no project is open in it.')
    // Looked up just when the request never left. An answer from the app, even a failure, is
    // passed on as it is.
    const unknown = answer.unreachable && (await unknownCommand(command))
    return unknown || { exit: answer.exit, text: answer.text }
  }
  const { needsNoProject } = await import('./headless-tools')
  if (needsNoProject(command)) return runHeadless(command, engine)
  if (command[0] !== 'toolbelt') return (await unknownCommand(command)) ?? { exit: 3, text: UNATTACHED }
  const { runHere } = await import('./run-here')
  return runHere(command, engine)
}

/**
 * Gives nothing for an empty line or a known first word, so that the caller falls back to its own
 * message.
 */
async function unknownCommand(words: readonly string[]): Promise<CommandLineResult | undefined> {
  const { beginsCommand, refuseUnknownCommand } = await import('@quobrix/agent-core/commands/unknown-command')
  return words[0] === undefined || beginsCommand(words[0]) ? undefined : refuseUnknownCommand(words)
}
