import type { ToolName } from '../tools/names'
import { ALIASES, ARGUMENT_COMMANDS, BATCH_COMMANDS, FIXED_COMMANDS, TOOL_COMMANDS } from './command-names'

/** A command as far as it is known without its tool. */
export interface CommandRow {
  /** One to three words. */
  name: string
  tool: ToolName
  /** A second name of the tool. */
  alias?: true
  /** The type of the one batch operation that the command sends. */
  operation?: string
  /** The field of the tool that the command's input fills; the fields in `with` stay beside it. */
  argument?: string
  with?: readonly string[]
  /** Values that every call carries. */
  fixed?: Readonly<Record<string, unknown>>
  /** A command without one takes the first sentence of its tool's description. */
  summary?: string
}

const MAX_WORDS_OF_NAME = 3

/** Every command, in the order of character codes. */
export const COMMAND_ROWS: readonly CommandRow[] = listRows().sort((a, b) => (a.name < b.name ? -1 : 1))

/** Tools without a command, which agents call by their own names. */
export const TOOL_ROWS: readonly CommandRow[] = (
  ['run_script', 'regenerate_recipe', 'stage_graphic_source'] as const
).map((tool) => ({ name: tool, tool }))

const rowsByName: ReadonlyMap<string, CommandRow> = new Map(
  [...COMMAND_ROWS, ...TOOL_ROWS].map((row) => [row.name, row]),
)

/** The command with the longest name that the words begin with. */
export function findRow(words: readonly string[]): { row: CommandRow; rest: string[] } | null {
  for (let length = Math.min(MAX_WORDS_OF_NAME, words.length); length > 0; length--) {
    const row = rowsByName.get(words.slice(0, length).join(' '))
    if (row) return { row, rest: words.slice(length) }
  }
  return null
}

const wordsOfName: ReadonlyMap<string, string> = new Map(
  COMMAND_ROWS.filter(({ alias, argument, fixed }) => !alias && !argument && !fixed).map(
    ({ operation, tool, name }) => [operation ?? tool, `quobrix ${name}`],
  ),
)

/** Tool and operation names in a text as what a person types to run them; quoted ones are values to be given as they are. */
export function inCommandWords(text: string): string {
  return text.replace(/(?<!["`])\b[a-z][a-z0-9]*(?:_[a-z0-9]+)+\b/g, (name) => wordsOfName.get(name) ?? name)
}

function listRows(): CommandRow[] {
  const tools = entriesOf(TOOL_COMMANDS).map(
    ([tool, [name, summary]]): CommandRow => ({ name, tool, summary }),
  )
  const batches = entriesOf(BATCH_COMMANDS).flatMap(([tool, { batch, operations }]): CommandRow[] => [
    { name: batch[0], tool, summary: batch[1] },
    ...Object.entries(operations).map(([operation, [name, summary]]) => ({ name, tool, operation, summary })),
  ])
  const aliases = ALIASES.map((row): CommandRow => ({ ...row, alias: true }))
  return [...tools, ...batches, ...aliases, ...ARGUMENT_COMMANDS, ...FIXED_COMMANDS]
}

function entriesOf<Row>(table: Readonly<Partial<Record<ToolName, Row>>>): [ToolName, Row][] {
  return Object.entries(table) as [ToolName, Row][]
}
