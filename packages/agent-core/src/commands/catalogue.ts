import { getCapabilityInfo, toolSchemas } from '../tools/catalogue'
import { type CommandRecord, makeCommand } from './command-record'
import { COMMAND_ROWS, findRow } from './command-rows'

export { type CommandRecord, commandCall } from './command-record'

let commands: CommandRecord[] | undefined

/** Every command, by name. */
export function getCommands(): CommandRecord[] {
  commands ??= COMMAND_ROWS.map((row) =>
    makeCommand(row, { ...getCapabilityInfo(row.tool), schema: toolSchemas[row.tool] }),
  )
  return commands
}

/** The command with the longest name that the words begin with. */
export function findCommand(words: readonly string[]): { command: CommandRecord; rest: string[] } | null {
  const found = findRow(words)
  const command = found && getCommands().find(({ name }) => name === found.row.name)
  return command ? { command, rest: found.rest } : null
}
