import { runCommandLine } from '@quobrix/agent-core/commands/run'
import { runEngine } from './engine-line'
import { ENGINE_WORD, type EngineOptions } from './engine-options'
import { headlessHost } from './headless-host'
import { type CommandLineResult, settings, useWarmEngine } from './settings'

const ENGINE_HELP =
  'quobrix engine help lists the commands that make, edit and render project files without the app.'

/** Runs a command line in this process. */
export async function runHere(command: readonly string[], engine: EngineOptions): Promise<CommandLineResult> {
  if (settings.browser && !settings.inProcess) useWarmEngine(settings.browser.acquire)
  try {
    if (command[0] !== ENGINE_WORD) {
      const { exit, text } = await runCommandLine(command, headlessHost(engine))
      return { exit, text: isGeneralHelp(command) ? `${text}\n\n${ENGINE_HELP}` : text }
    }
    const { exitCode, text } = await runEngine(command.slice(1))
    return { exit: exitCode, text: text.trimEnd() }
  } catch (error) {
    return { exit: 1, text: error instanceof Error ? error.message : String(error) }
  }
}

function isGeneralHelp([first, second]: readonly string[]): boolean {
  return first === undefined || (['help', '--help', '-h'].includes(first) && second === undefined)
}
