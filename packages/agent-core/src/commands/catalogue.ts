import { getCapabilityInfo, toolSchemas } from '../tools/catalogue'
import { type CommandRecord, makeCommand } from './command-record'
import { COMMAND_ROWS, type CommandRow, findRow, TOOL_ROWS } from './command-rows'

export { type CommandRecord, commandCall } from './command-record'

let commands: CommandRecord[] | undefined
let callable: CommandRecord[] | undefined

/** Every command, by name. */
export function getCommands(): CommandRecord[] {
  commands ??= COMMAND_ROWS.map(commandOf)
  return commands
}

/** The commands, and the tools that are called by their own names. */
export function getCallable(): CommandRecord[] {
  callable ??= [...getCommands(), ...TOOL_ROWS.map(commandOf)]
  return callable
}

function commandOf(row: CommandRow): CommandRecord {
  return makeCommand(row, { ...getCapabilityInfo(row.tool), schema: toolSchemas[row.tool] })
}

/** The command with the longest name that the words begin with. */
export function findCommand(words: readonly string[]): { command: CommandRecord; rest: string[] } | null {
  const found = findRow(words)
  const command = found && getCallable().find(({ name }) => name === found.row.name)
  return command ? { command, rest: found.rest } : null
}
