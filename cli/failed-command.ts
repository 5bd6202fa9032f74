import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { messageOf } from '@quobrix/agent-core/message-of'
import { printJson } from '@quobrix/agent-core/wording/print-json'
import { CliError } from '@/headless/lib/cli-error'
import { failureOutput, resolveCommand } from '@/headless/lib/engine-cli'
import { ENGINE_WORD } from './engine-options'

/** An edit may be in the file by then, and would be made twice. */
export const ENDED_EARLY =
  'ended before it had answered. The work may be done all the same: look at the project first, and run the command again if it is not.'

/** A failure in the form that the command answers in: the engine's own commands print JSON. */
export function failedCommand(argv: readonly string[], error: unknown): CommandLineResult {
  const words = argv[0] === ENGINE_WORD ? argv.slice(1) : undefined
  const { body, exitCode } = failureOutput(words ? nameOf(words) : '', error)
  if (words) return { exit: exitCode, text: printJson(body) }
  return {
    exit: error instanceof CliError ? exitCode : 1,
    text: messageOf(error),
  }
}

function nameOf(words: readonly string[]): string {
  try {
    return resolveCommand(words).command.name
  } catch {
    return words.slice(0, 2).join(' ')
  }
}
