/*
 * Turns a command row and the record of its tool into a complete command, and turns that command's
 * input into a call of the tool. loadCommand finds the row, loads its tool and hands both to
 * makeCommand, where inputSchemaOf derives the schema that callers fill in. commandCall later does
 * the reverse, moving the flat input to where the tool expects it. The two have to agree on which
 * fields lie on top and which go inside, so a change to one needs the same change in the other.
 */
import { z } from 'zod'
import { withoutGaps } from '../plain-data'
import type { ToolEffect, ToolRecord } from '../records'
import { loadTool } from '../tools/families'
import type { ToolName } from '../tools/names'
import { defOf, tagsOf, unwrap } from '../wording/schema-tree'
import { type CommandRow, findRow } from './command-rows'

export interface CommandRecord extends CommandRow {
  title: string
  summary: string
  effect: ToolEffect
  /** Its fields are the command's flags. */
  schema: z.ZodType
  /** The arguments of the tool that the command calls. */
  toolSchema: z.ZodType
}

type Input = Readonly<Record<string, unknown>>
type Fields = Readonly<Record<string, z.ZodType>>

/** The command with the longest name that the words begin with; loads its tool alone. */
export async function loadCommand(
  words: readonly string[],
): Promise<{ command: CommandRecord; rest: string[] } | null> {
  const found = findRow(words)
  return found && { command: makeCommand(found.row, await loadTool(found.row.tool)), rest: found.rest }
}

export function makeCommand(row: CommandRow, tool: ToolRecord): CommandRecord {
  const summary = row.summary ?? firstSentence(tool.description)
  // A row that reshapes the input does less than its tool as a whole, so its own summary serves as
  // its title.
  const takesToolArguments = !row.operation && !row.argument && !row.fixed
  return {
    ...row,
    title: takesToolArguments ? tool.title : summary,
    summary,
    effect: tool.effect,
    schema: inputSchemaOf(row, tool.schema),
    toolSchema: tool.schema,
  }
}

/** The tool call that a command makes of its input. Whoever runs the call checks its arguments. */
export function commandCall(
  command: CommandRecord,
  input: Input,
): { tool: ToolName; args: Record<string, unknown> } {
  const { tool, title, operation, argument, fixed } = command
  // Fixed values are spread last, so they win over input of the same name.
  if (fixed) return { tool, args: { ...input, ...fixed } }
  if (argument !== undefined) {
    const beside = ['expectedRevision', ...(command.with ?? [])]
    // With argument "settings" and itemId in with, {itemId: "a", volume: 1} becomes {itemId: "a",
    // settings: {volume: 1}}.
    const [top, inner] = divide(input, (name) => beside.includes(name))
    return { tool, args: { ...withoutGaps(top), [argument]: inner } }
  }
  const toolFields = fieldsOfSchema(command.toolSchema)
  const isUntitled = Object.hasOwn(toolFields, 'summary') && input.summary === undefined
  const summary = isUntitled ? { summary: title } : {}
  if (operation === undefined) return { tool, args: { ...input, ...summary } }
  // Names that the tool has itself go beside the list, the others into its one operation. The
  // input's own type is dropped there, since the later spread would let it replace the
  // operation's.
  const [batch, { type: _, ...fields }] = divide(input, (name) => {
    return name !== 'operations' && Object.hasOwn(toolFields, name)
  })
  return { tool, args: { ...batch, ...summary, operations: [{ type: operation, ...fields }] } }
}

/** The fields of a record's schema, whatever wraps it. */
export function fieldsOfSchema(schema: z.core.$ZodType): Fields {
  const def = defOf(unwrap(schema))
  return def?.type === 'object' ? (def.shape as Fields) : {}
}

/** The union of the operations that a batch tool lists. */
export function operationSchemaOf(toolSchema: z.ZodType): z.ZodType | undefined {
  const { operations } = fieldsOfSchema(toolSchema)
  const def = operations && defOf(unwrap(operations))
  return def?.type === 'array' ? (def.element as z.ZodType) : undefined
}

function inputSchemaOf({ operation, argument, with: beside = [], fixed }: CommandRow, toolSchema: z.ZodType) {
  const { operations: _, ...toolFields } = fieldsOfSchema(toolSchema)
  if (operation !== undefined) {
    // Without a matching operation just the tool's fields remain. These come last and win a clash
    // of names, as commandCall also puts such names on top.
    const own = operationsOf(toolSchema).find((schema) => tagsOf(schema, 'type')[0] === operation)
    return z.strictObject({ ...(own && fieldsOfSchema(own)), ...toolFields })
  }
  if (argument !== undefined) {
    const { [argument]: inner } = toolFields
    const shared = ['expectedRevision', ...beside].flatMap((field) => {
      const schema = toolFields[field]
      return schema ? [[field, schema] as const] : []
    })
    return z.strictObject({ ...(inner && fieldsOfSchema(inner)), ...Object.fromEntries(shared) })
  }
  // The strict object refuses input that names a fixed field.
  if (fixed) return z.strictObject(divide(toolFields, (field) => Object.hasOwn(fixed, field))[1])
  return toolSchema
}

/** The kinds of operations that a batch tool lists. */
export function operationsOf(toolSchema: z.ZodType): readonly z.core.$ZodType[] {
  const schema = operationSchemaOf(toolSchema)
  const def = schema && defOf(unwrap(schema))
  return def?.type === 'union' ? def.options : []
}

function firstSentence(text: string): string {
  // A period counts if whitespace or the end follows, so "Wait 0.5 s. Then go." gives "Wait 0.5
  // s."
  const end = text.search(/\.(?=\s|$)/)
  return end > 0 ? text.slice(0, end + 1) : text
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
