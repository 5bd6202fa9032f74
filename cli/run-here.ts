import { runCommandLine } from '@quobrix/agent-core/commands/run'
import { ENGINE_WORD, type EngineOptions } from './engine-options'
import { headlessHost } from './headless-host'
import { type CommandLineResult, settings, useWarmEngine } from './settings'

/** Runs a command line in this process. */
export async function runHere(command: readonly string[], engine: EngineOptions): Promise<CommandLineResult> {
  if (settings.browser && !settings.inProcess) useWarmEngine(settings.browser.acquire)
  try {
    if (command[0] !== ENGINE_WORD) return await runCommandLine(command, headlessHost(engine))
    const { runEngineCli } = await import('@/headless/engine')
    const { exitCode, text } = await runEngineCli(command.slice(1))
    return { exit: exitCode, text }
  } catch (error) {
    return { exit: 1, text: error instanceof Error ? error.message : String(error) }
  }
}
