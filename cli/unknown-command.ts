/*
 * Answers a mistyped first word with a usage error that suggests the closest known word, and a
 * known word with nothing, so that the caller carries on.
 */
import { COMMAND_ROWS } from '@quobrix/agent-core/commands/command-rows'
import { EXIT } from '@quobrix/agent-core/commands/host'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { ENGINE_WORD } from './engine-options'
import type { CommandLineResult } from './settings'

const OWN_WORDS = ['help', 'search', 'execute', 'check', 'docs', 'wait', 'toolbelt', 'mcp', ENGINE_WORD]

/** Names the nearest command where no command begins with the word. */
export function tellUnknownCommand(word: string): CommandLineResult | undefined {
  // Only the first word of a row's name counts; rows that share it, or repeat one of `OWN_WORDS`,
  // give one entry.
  const known = [...new Set([...OWN_WORDS, ...COMMAND_ROWS.map(({ name }) => name.split(' ')[0]!)])]
  if (known.includes(word)) return undefined
  const near = nearest(word, known)
  const advice = near === undefined ? '' : ` Did you mean quobrix ${near}?`
  return { exit: EXIT.usage, text: `No command "${word}".${advice} quobrix search <words> finds commands.` }
}
