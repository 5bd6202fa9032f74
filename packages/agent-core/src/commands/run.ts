/*
 * Picks the answer to a command line by its first word: help, one of the built-in words, or else a
 * command looked up from the words and run with its flags. Modules that only some answers need are
 * imported on the way there. Mistakes in the words travel as `UsageError` from any depth and
 * become a result in one place.
 */
import { loadCommand } from './command-record'
import { parseFlags, takeSequence } from './flags'
import { type CommandLineHost, type CommandLineResult, EXIT, UsageError } from './host'
import { resultOf, runCommand } from './run-command'
import { execute } from './steps'

export type { CommandLineHost, CommandLineResult } from './host'

const HELP_FLAGS = ['--help', '-h']

/** Reads every tool. */
const loadHelp = () => import('./help')

/** Answers the words after `quobrix`. Only an error of the host is thrown. */
export async function runCommandLine(
  words: readonly string[],
  host: CommandLineHost,
): Promise<CommandLineResult> {
  try {
    // The `await` matters: without it a rejected promise would leave the `try` before the `catch`
    // could see it.
    return await answer(words, host)
  } catch (error) {
    if (error instanceof UsageError) return { exit: EXIT.usage, text: error.message }
    throw error
  }
}

async function answer(words: readonly string[], host: CommandLineHost): Promise<CommandLineResult> {
  const [first, ...rest] = words
  if (!first || first === 'help' || HELP_FLAGS.includes(first)) {
    // `help engine x` reaches the engine as `help x`. Without an engine the words go to the
    // ordinary help.
    if (rest[0] === 'engine' && host.engine) return host.engine(['help', ...rest.slice(1)], {})
    const { helpFor, rootHelp } = await loadHelp()
    return rest.length > 0 ? helpFor(rest) : { exit: EXIT.ok, text: rootHelp() }
  }
  switch (first) {
    case 'search': {
      const { searchText } = await loadHelp()
      return { exit: EXIT.ok, text: searchText(rest.join(' ')) }
    }
    case 'execute': {
      const taken = takeSequence(rest)
      return execute(taken.rest[0], host, taken.sequence)
    }
    case 'check': {
      const { checkScene } = await import('./check-scene')
      return checkScene(rest, host)
    }
    case 'docs':
      return showGuide(rest[0], host)
    case 'toolbelt':
      if (host.toolbelt) return host.toolbelt(rest)
      return {
        exit: EXIT.failed,
        text: 'The toolbelt comes with the Quobrix Mac app; this command line has none.',
      }
    case 'wait':
      if (!rest[0] || !host.wait) {
        throw new UsageError('quobrix wait <id> takes the ID a waiting command printed.')
      }
      return resultOf('wait', await host.wait(rest[0]), host)
    default:
      // Has to come before the flags are parsed, so that help works on an incomplete command.
      if (rest.some((word) => HELP_FLAGS.includes(word))) {
        const { helpFor } = await loadHelp()
        return helpFor(words.filter((word) => !HELP_FLAGS.includes(word)))
      }
      return runWords(words, host)
  }
}

async function showGuide(topic: string | undefined, host: CommandLineHost): Promise<CommandLineResult> {
  // A host without `docs` yields undefined here and ends in the same refusal as an unknown topic.
  const text = await host.docs?.(topic)
  if (text) return { exit: EXIT.ok, text }
  return { exit: EXIT.usage, text: `No guide "${topic ?? ''}". quobrix docs lists them.` }
}

async function runWords(words: readonly string[], host: CommandLineHost): Promise<CommandLineResult> {
  const { rest, sequence } = takeSequence(words)
  const found = await loadCommand(rest)
  if (found) {
    // Flags are parsed first, so a mistake in them throws before anything runs.
    return runCommand(found.command, await parseFlags(found.command, found.rest, host), host, sequence)
  }
  const { groupHelp } = await loadHelp()
  // `words` is never empty here, as `answer` deals with a missing first word itself.
  const group = groupHelp(words[0]!)
  if (group) return { exit: EXIT.usage, text: group }
  const { refuseUnknownCommand } = await import('./unknown-command')
  return refuseUnknownCommand(rest)
}
