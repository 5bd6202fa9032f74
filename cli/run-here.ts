import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { runCommandLine } from '@quobrix/agent-core/commands/run'
import { CliError } from '@/headless/lib/cli-error'
import { runEngine } from './engine-line'
import { ENGINE_WORD, type EngineOptions } from './engine-options'
import { ENDED_EARLY, failedCommand } from './failed-command'
import { readGuide } from './guides'
import { headlessHost } from './headless-host'
import { settings } from './settings'

const ENGINE_HELP =
  'quobrix engine help lists the commands that make, edit and render project files without the app.'

/** The guide that tells what an engine command takes, by the name of the command. */
const COMMAND_GUIDES: Readonly<Record<string, string>> = { apply: 'sdk' }

/** Runs a command line in this process. */
export async function runHere(command: readonly string[], engine: EngineOptions): Promise<CommandLineResult> {
  try {
    if (command[0] !== ENGINE_WORD) {
      const { exit, text } = await runCommandLine(command, headlessHost(engine))
      return { exit, text: isGeneralHelp(command) ? `${text}\n\n${ENGINE_HELP}` : text }
    }
    const guide = engineGuide(command.slice(1))
    if (guide) return { exit: 0, text: guide }
    const { exitCode, text } = await runEngine(command.slice(1))
    if (text === '') throw new CliError('engine_failed', `The engine ${ENDED_EARLY}`)
    return { exit: exitCode, text: text.trimEnd() }
  } catch (error) {
    return failedCommand(command, error)
  }
}

/** The engine's own reference knows layers and captions; whoever asks it for a guide gets that. */
function engineGuide([verb, topic, ...rest]: readonly string[]): string | undefined {
  if (verb !== 'docs' || topic === undefined || rest.length > 0) return undefined
  return readGuide(settings.skillPack, COMMAND_GUIDES[topic] ?? topic)
}

function isGeneralHelp([first, second]: readonly string[]): boolean {
  return first === undefined || (['help', '--help', '-h'].includes(first) && second === undefined)
}
