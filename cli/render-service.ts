/*
 * Runs command lines in a process that stays up, so that they can share one warm browser.
 * `serveHeadless` hooks that browser into the engine before it starts to serve, then handles the
 * requests that `serveCommands` gives it one at a time. `serveEngines` opens a second way in, on a
 * port, and hands over the same `enqueue`, so that work from there can join the one queue. Closing
 * the service closes the browser and ends the process.
 */
import { randomBytes } from 'node:crypto'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { startEngineService } from '@/headless/engine-service'
import { runForClient } from '@/headless/lib/progress'
import { END_SIGNALS } from '@/headless/lib/unfinished-files'
import { noteWait } from '@/headless/output-claim'
import { openPagesAhead } from '@/headless/warm-page'
import {
  catalogOnly,
  ENGINE_WORD,
  type EngineOptions,
  splitEngineOptions,
  UNATTACHED,
} from './engine-options'
import { needsNoProject } from './headless-tools'
import { runHere } from './run-here'
import { type CommandService, serveCommands } from './serve-commands'
import { runtimeDir, serviceKey } from './service-files'
import { useWarmEngine } from './settings'
import { idleMs, warmChrome } from './warm-chrome'

/** This process becomes the render service. */
export async function serveHeadless(browser = warmChrome()): Promise<CommandService> {
  delete process.env.QUOBRIX_SERVICE // it would send its own calls elsewhere, or to itself
  const folder = runtimeDir()
  useWarmEngine(browser.acquire)
  openPagesAhead()
  const service = await serveCommands({
    folder,
    version: serviceKey(),
    idleMs: idleMs(process.env),
    async handle({ cwd, argv, askedAt, umask, ...client }) {
      noteWait(askedAt)
      // The mask and the working folder belong to the whole process. They can be set per command
      // because the queue runs one at a time, and `finally` resets both even when `chdir` or the
      // command throws.
      const ownMask = process.umask(umask)
      try {
        process.chdir(cwd)
        return await runForClient(client, () => runServed(argv))
      } finally {
        process.umask(ownMask)
        process.chdir(folder)
      }
    },
    async onClose() {
      // `process.exit` waits for nothing, so the browser has to be closed first.
      await browser.close()
      process.exit(0)
    },
  })
  // A listener switches off Node's own ending on the signal, so the process ends through the exit
  // in `onClose`.
  for (const signal of END_SIGNALS) process.once(signal, () => void service.close())
  return service
}

/** Answers engines that name this address as their service too, with the library that `engine` names. */
export async function serveEngines(
  { enqueue }: Pick<CommandService, 'enqueue'>,
  engine: EngineOptions,
  port: number,
): Promise<void> {
  const options = withoutGaps(engine)
  const given = process.env.QUOBRIX_SERVICE_TOKEN
  // An empty variable counts as none; 24 random bytes give 32 characters of base64url.
  const token = given || randomBytes(24).toString('base64url')
  const { url } = await startEngineService({ port, token, options, enqueue })
  const told = given ? '' : `, to callers that set QUOBRIX_SERVICE_TOKEN=${token}`
  process.stderr.write(`The engine answers at ${url}${told}\n`)
}

async function runServed(argv: readonly string[]): Promise<CommandLineResult> {
  if (argv[0] === ENGINE_WORD) return runHere(argv, {})
  const { command, engine } = splitEngineOptions(argv)
  const mayRun =
    engine.project || catalogOnly(command) || command[0] === 'toolbelt' || needsNoProject(command)
  return mayRun ? runHere(command, engine) : { exit: 3, text: UNATTACHED }
}
