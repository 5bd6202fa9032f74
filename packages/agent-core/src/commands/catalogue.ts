import { z } from 'zod'
import type { ToolEffect } from '../records'
import { getCapabilityInfo, toolSchemas } from '../tools/catalogue'
import type { ToolName } from '../tools/names'
import { defOf, tagsOf, unwrap } from '../wording/schema-tree'
import { ALIASES, ARGUMENT_COMMANDS, BATCH_COMMANDS, FIXED_COMMANDS, TOOL_COMMANDS } from './command-names'

export interface CommandRecord {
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
  title: string
  summary: string
  effect: ToolEffect
  /** Its fields are the command's flags. */
  schema: z.ZodType
}

type Input = Readonly<Record<string, unknown>>
type Fields = Readonly<Record<string, z.ZodType>>

const MAX_WORDS_OF_NAME = 3

let commands: CommandRecord[] | undefined

/** Every command, by name. */
export function getCommands(): CommandRecord[] {
  commands ??= buildCommands()
  return commands
}

let commandsByName: ReadonlyMap<string, CommandRecord> | undefined

/** The command with the longest name that the words begin with. */
export function findCommand(words: readonly string[]): { command: CommandRecord; rest: string[] } | null {
  commandsByName ??= new Map(getCommands().map((command) => [command.name, command]))
  for (let length = Math.min(MAX_WORDS_OF_NAME, words.length); length > 0; length--) {
    const command = commandsByName.get(words.slice(0, length).join(' '))
    if (command) return { command, rest: words.slice(length) }
  }
  return null
}

/** The tool call that a command makes of its input. Whoever runs the call checks its arguments. */
export function commandCall(
  command: CommandRecord,
  input: Input,
): { tool: ToolName; args: Record<string, unknown> } {
  const { tool, title, operation, argument, fixed } = command
  if (fixed) return { tool, args: { ...input, ...fixed } }
  if (argument !== undefined) {
    const beside = ['expectedRevision', ...(command.with ?? [])]
    const [top, inner] = divide(input, (name) => beside.includes(name))
    return { tool, args: { ...withoutAbsent(top), [argument]: inner } }
  }
  const toolFields = fieldsOfSchema(toolSchemas[tool])
  const isUntitled = Object.hasOwn(toolFields, 'summary') && input.summary === undefined
  const summary = isUntitled ? { summary: title } : {}
  if (operation === undefined) return { tool, args: { ...input, ...summary } }
  const [batch, { type: _, ...fields }] = divide(input, (name) => {
    return name !== 'operations' && Object.hasOwn(toolFields, name)
  })
  return { tool, args: { ...batch, ...summary, operations: [{ type: operation, ...fields }] } }
}

let wordsOfName: ReadonlyMap<string, string> | undefined

/** Tool and operation names in a text as what a person types to run them. */
export function inCommandWords(text: string): string {
  wordsOfName ??= new Map(
    getCommands()
      .filter(({ alias, argument, fixed }) => !alias && !argument && !fixed)
      .map(({ operation, tool, name }) => [operation ?? tool, `quobrix ${name}`]),
  )
  return text.replace(/\b[a-z][a-z0-9]*(?:_[a-z0-9]+)+\b/g, (name) => wordsOfName?.get(name) ?? name)
}

/** The fields of a record's schema, whatever wraps it. */
export function fieldsOfSchema(schema: z.core.$ZodType): Fields {
  const def = defOf(unwrap(schema))
  return def?.type === 'object' ? (def.shape as Fields) : {}
}

/** The union of the operations that a batch tool lists. */
export function operationSchemaOf(tool: ToolName): z.ZodType | undefined {
  const { operations } = fieldsOfSchema(toolSchemas[tool])
  const def = operations && defOf(unwrap(operations))
  return def?.type === 'array' ? (def.element as z.ZodType) : undefined
}

function buildCommands(): CommandRecord[] {
  const built: CommandRecord[] = ALIASES.map(({ name, tool, summary }) => ({
    ...toolCommand(tool, name, summary),
    alias: true,
  }))
  for (const [tool, [name, summary]] of entriesOf(TOOL_COMMANDS)) built.push(toolCommand(tool, name, summary))
  for (const [tool, { batch, operations }] of entriesOf(BATCH_COMMANDS)) {
    built.push(toolCommand(tool, ...batch))
    const { operations: _, ...batchFields } = fieldsOfSchema(toolSchemas[tool])
    for (const schema of operationsOf(tool)) {
      const operation = String(tagsOf(schema, 'type')[0])
      const row = Object.hasOwn(operations, operation) ? operations[operation] : undefined
      if (!row) continue
      built.push({
        ...namedCommand(tool, ...row),
        operation,
        schema: z.strictObject({ ...fieldsOfSchema(schema), ...batchFields }),
      })
    }
  }
  for (const { name, tool, summary, argument, with: beside } of ARGUMENT_COMMANDS) {
    const { [argument]: inner, ...toolFields } = fieldsOfSchema(toolSchemas[tool])
    const shared = ['expectedRevision', ...(beside ?? [])].filter((field) => Object.hasOwn(toolFields, field))
    built.push({
      ...namedCommand(tool, name, summary),
      argument,
      ...(beside && { with: beside }),
      schema: z.strictObject({
        ...(inner && fieldsOfSchema(inner)),
        ...Object.fromEntries(shared.map((field) => [field, toolFields[field]])),
      }),
    })
  }
  for (const { name, tool, summary, fixed } of FIXED_COMMANDS) {
    const [, free] = divide(fieldsOfSchema(toolSchemas[tool]), (field) => Object.hasOwn(fixed, field))
    built.push({ ...namedCommand(tool, name, summary), fixed, schema: z.strictObject(free) })
  }
  return built.sort((a, b) => (a.name < b.name ? -1 : 1))
}

/** A command that takes a tool's own arguments. */
function toolCommand(tool: ToolName, name: string, summary?: string): CommandRecord {
  const { title, effect, description } = infoOf(tool)
  return {
    name,
    tool,
    title,
    summary: summary ?? firstSentence(description),
    effect,
    schema: toolSchemas[tool],
  }
}

function namedCommand(tool: ToolName, name: string, summary: string): Omit<CommandRecord, 'schema'> {
  return { name, tool, title: summary, summary, effect: infoOf(tool).effect }
}

function infoOf(tool: ToolName) {
  return getCapabilityInfo(tool)!
}

function operationsOf(tool: ToolName): readonly z.core.$ZodType[] {
  const schema = operationSchemaOf(tool)
  const def = schema && defOf(unwrap(schema))
  return def?.type === 'union' ? def.options : []
}

function firstSentence(text: string): string {
  const end = text.search(/\.(?=\s|$)/)
  return end > 0 ? text.slice(0, end + 1) : text
}

function entriesOf<Row>(table: Readonly<Partial<Record<ToolName, Row>>>): [ToolName, Row][] {
  return Object.entries(table) as [ToolName, Row][]
}

function divide<Value>(
  fields: Readonly<Record<string, Value>>,
  isFirst: (name: string) => boolean,
): [Record<string, Value>, Record<string, Value>] {
  const entries = Object.entries(fields)
  return [
    Object.fromEntries(entries.filter(([name]) => isFirst(name))),
    Object.fromEntries(entries.filter(([name]) => !isFirst(name))),
  ]
}

function withoutAbsent(fields: Input): Record<string, unknown> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
}
