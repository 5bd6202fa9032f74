/*
 * Words the refusal of an unknown command and suggests what may have been meant. A search by
 * meaning goes first; only when it finds nothing is the first word compared by spelling with the
 * known first words.
 */
import { nearest } from '../wording/issues'
import { COMMAND_ROWS, TOOL_ROWS } from './command-rows'
import { searchCommands } from './help'
import { type CommandLineResult, EXIT } from './host'

const MAX_SUGGESTIONS = 3
const OWN_WORDS = [
  'help',
  'search',
  'execute',
  'check',
  'docs',
  'wait',
  'toolbelt',
  'studio',
  'mcp',
  'engine',
]
/**
 * Of each name only the part before the first space is kept, so `clip trim` and `clip split` both
 * add `clip`, once.
 */
const FIRST_WORDS = new Set([
  ...OWN_WORDS,
  ...[...COMMAND_ROWS, ...TOOL_ROWS].map(({ name }) => name.replace(/ .*/, '')),
])

export function beginsCommand(word: string): boolean {
  return FIRST_WORDS.has(word)
}

/** Names the commands that do what the words say, else the one that is spelt alike. */
export function refuseUnknownCommand(words: readonly string[]): CommandLineResult {
  const asked = words.filter((word) => !word.startsWith('--')).join(' ')
  const found = searchCommands(asked, MAX_SUGGESTIONS).map(({ name }) => name)
  const alike = found.length > 0 ? undefined : nearest(words[0] ?? '', [...FIRST_WORDS])
  const meant = alike === undefined ? found : [alike]
  const advice = meant.length > 0 ? ` Did you mean: ${meant.join(', ')}?` : ''
  return {
    exit: EXIT.usage,
    text: `No command "${asked}".${advice} quobrix search <words> finds commands.`,
  }
}
