/*
 * Reads the words after a command's name as an input object, and lists the flags that the command
 * takes. Both rest on the command's schema, converted once to JSON Schema: fieldsOf lists its
 * fields, flagOf and fieldOf translate between field and flag names, and flagValue picks a
 * conversion by the types a field allows. A text that fits no conversion mostly passes through as
 * it is, to be refused when the values are checked. takeSequence has to run before parseFlags,
 * which has no handling of its own for --sequence.
 */
import { z } from 'zod'
import { messageOf } from '../message-of'
import { nearest } from '../wording/issues'
import type { CommandRecord } from './command-record'
import { type CommandLineHost, isCommandInput, parseJsonArgument, UsageError } from './host'

export type JsonSchemaNode = z.core.JSONSchema.JSONSchema

/** A node without alternatives. */
export type SchemaKind = JsonSchemaNode & { type?: z.core.JSONSchema.SchemaType }

export interface CommandField {
  name: string
  node: JsonSchemaNode
  /** Whether the caller has to give it; a revision, a summary and the newest history entry are filled in. */
  required: boolean
}

type FileReader = Pick<CommandLineHost, 'readFile'>

/**
 * These may be required by the schema, yet fieldsOf reports them as optional.
 */
const FILLED_IN = ['expectedRevision', 'summary', 'entryId']

/**
 * Keyed by the schema object, so an entry can go when its schema does. Callers share the stored
 * node and must not change it.
 */
const published = new WeakMap<z.ZodType, JsonSchemaNode>()

/** What a caller may pass; what JSON Schema cannot express takes any value. */
export function jsonOf(schema: z.ZodType): JsonSchemaNode {
  const known = published.get(schema)
  if (known) return known
  // In input mode a field with a default counts as optional. Without the second option, a type
  // that JSON Schema lacks would throw.
  const node = z.toJSONSchema(schema, { io: 'input', unrepresentable: 'any' })
  published.set(schema, node)
  return node
}

/** The alternatives of a node, each with one type. */
export function schemaKinds(node: JsonSchemaNode): SchemaKind[] {
  // Alternatives may nest, hence the recursion. A list of types yields one copy of the node per
  // type, which keeps the other keywords.
  const alternatives = node.anyOf ?? node.oneOf
  if (alternatives) return alternatives.flatMap(schemaKinds)
  return Array.isArray(node.type) ? node.type.map((type) => ({ ...node, type })) : [node as SchemaKind]
}

/** What the entries of a list may be. */
export function itemKinds(list: SchemaKind): SchemaKind[] {
  return [list.prefixItems ?? [], list.items ?? []].flat().filter(isNode).flatMap(schemaKinds)
}

export function fieldsOf(command: CommandRecord): CommandField[] {
  const { properties = {}, required = [] } = jsonOf(command.schema)
  return Object.entries(properties)
    .filter(([name]) => !(command.operation && name === 'type'))
    .map(([name, node]) => ({
      name,
      node: isNode(node) ? node : {},
      required: required.includes(name) && !FILLED_IN.includes(name),
    }))
}

/** The names that a command takes after two dashes. */
export function commandFlags(command: CommandRecord): string[] {
  return [...fieldsOf(command).map(({ name }) => flagOf(name)), 'args', 'help', 'sequence']
}

export function flagOf(field: string): string {
  return field === 'expectedRevision' ? 'revision' : kebabCase(field)
}

function fieldOf(flag: string): string {
  if (flag === 'revision') return 'expectedRevision'
  // The flag "item-id" becomes "itemId". A flag written as "itemId" has no dash to replace and
  // works too, as does "expected-revision".
  return flag.replace(/-([a-z0-9])/g, (_, first: string) => first.toUpperCase())
}

export function kebabCase(name: string): string {
  return name.replace(/[A-Z]/g, (capital) => `-${capital.toLowerCase()}`)
}

/** Reads the words after a command's name as its input. Whoever runs the command checks the values. */
export async function parseFlags(
  command: CommandRecord,
  words: readonly string[],
  host: FileReader,
): Promise<Record<string, unknown>> {
  // A map, unlike a plain object, finds nothing for a flag such as --constructor.
  const nodes = new Map(fieldsOf(command).map(({ name, node }) => [name, node]))
  const input = new Map<string, unknown>()
  // Reversed so that pop takes the next word and at(-1) looks at it without taking it.
  const unread = [...words].reverse()
  for (let word = unread.pop(); word !== undefined; word = unread.pop()) {
    if (!word.startsWith('--')) {
      throw new UsageError(`Unexpected "${word}": every value goes after its --flag.`)
    }
    const { flag, inline } = splitFlag(word)
    if (flag === 'args') {
      const given = await readArguments(inline ?? unread.pop(), host)
      // Merged at the place where --args stands: it overrides earlier flags, and later flags
      // override it. Names are not compared with the command's fields here.
      for (const [name, value] of Object.entries(given)) input.set(name, value)
      continue
    }
    const field = fieldOf(flag)
    const node = nodes.get(field)
    if (!node) throw new UsageError(wordUnknownFlag(command, flag))
    // A field that may be boolean needs no value if another flag or nothing follows. In "--behind
    // --smoothing 0.5" behind becomes true and --smoothing is left to be read next.
    const isSwitch = typesOf(node).has('boolean') && (unread.at(-1)?.startsWith('--') ?? true)
    // Other fields take the next word even if it starts with dashes, so "--text --stop" sets the
    // text "--stop".
    const text = inline ?? (isSwitch ? 'true' : unread.pop())
    if (text === undefined) throw new UsageError(`--${flag} needs a value.`)
    input.set(field, await flagValue(node, text, host))
  }
  return Object.fromEntries(input)
}

/** One flag's text as the kind of value that its field takes. */
async function flagValue(node: JsonSchemaNode, text: string, host: FileReader): Promise<unknown> {
  const types = typesOf(node)
  // Where null is not allowed, the word stays text.
  if (text === 'null' && types.has('null')) return null
  if (text.startsWith('@')) {
    // A field that also takes an object or a list reads its file as JSON, and so does one without
    // a stated type.
    const takesText = types.has('string') && !types.has('object') && !types.has('array')
    return takesText ? readText(text, host) : readJson(text, host)
  }
  if (types.has('boolean') && (text === 'true' || text === 'false')) return text === 'true'
  const number = types.has('integer') || types.has('number') ? numberOf(text) : undefined
  if (number !== undefined) return number
  if (types.has('array')) {
    if (/^\s*\[/.test(text)) return parseJsonArgument(text, text)
    // Splitting a blank text would give a list with one empty entry.
    if (text.trim() === '') return []
    const takesNumbers = schemaKinds(node).flatMap(itemKinds).some(isNumeric)
    // For a list of numbers "1,,x,0x10" gives 1, "", "x" and 16: parts that are no numbers stay as
    // text, so that the check of the values can refuse them.
    return text.split(',').map((part) => (takesNumbers ? numberOf(part) : undefined) ?? part.trim())
  }
  return types.has('object') && /^\s*\{/.test(text) ? parseJsonArgument(text, text) : text
}

/** Takes the timeline that a command line names out of its words. */
export function takeSequence(words: readonly string[]): { rest: string[]; sequence?: string } {
  const rest: string[] = []
  let sequence: string | undefined
  for (let index = 0; index < words.length; index++) {
    const word = words[index]!
    const { flag, inline } = splitFlag(word)
    // The test for dashes is needed because splitFlag cuts two characters off whatever it gets.
    if (!word.startsWith('--') || flag !== 'sequence') {
      rest.push(word)
      continue
    }
    // At the end of the line this steps past the last word, which leaves sequence undefined and
    // leads to the error below. If the flag is repeated, the last one counts.
    if (inline === undefined) index++
    sequence = inline ?? words[index]
    if (!sequence?.trim() || sequence.startsWith('--')) {
      throw new UsageError('--sequence takes Main or a sequence’s name or ID: quobrix sequence list.')
    }
  }
  return sequence === undefined ? { rest } : { rest, sequence }
}

function splitFlag(word: string): { flag: string; inline?: string } {
  // Splits at the first equals sign alone, so "--item-id=a=b" keeps "a=b" as its value.
  const equals = word.indexOf('=')
  return equals < 0
    ? { flag: word.slice(2) }
    : { flag: word.slice(2, equals), inline: word.slice(equals + 1) }
}

function wordUnknownFlag(command: CommandRecord, flag: string): string {
  const { name } = command
  const flags = fieldsOf(command).map((field) => flagOf(field.name))
  const begun = flags.filter((candidate) => candidate.startsWith(flag))
  // A beginning that fits exactly one flag wins, as --fr does for --frames. With none or several,
  // the closest spelling decides.
  const meant = begun.length === 1 ? begun[0] : nearest(flag, flags)
  const advice = meant === undefined ? '' : ` Did you mean --${meant}?`
  return `quobrix ${name} has no --${flag}.${advice} quobrix ${name} --help lists its flags.`
}

async function readArguments(text: string | undefined, host: FileReader): Promise<Record<string, unknown>> {
  if (text === undefined) throw new UsageError('--args takes JSON or @file.json.')
  const value = await parseJsonOrFile(text, host)
  if (!isCommandInput(value)) throw new UsageError('--args takes a JSON object of the command’s fields.')
  return value
}

/** JSON as the user gives it: the text itself, or "@" and the name of its file. */
export async function parseJsonOrFile(text: string, host: FileReader): Promise<unknown> {
  return text.startsWith('@') ? readJson(text, host) : parseJsonArgument(text, text)
}

async function readJson(reference: string, host: FileReader): Promise<unknown> {
  // The reference goes along so that an error names the file instead of quoting its content.
  return parseJsonArgument(await host.readFile(reference.slice(1)), reference)
}

/** A text such as a social handle begins with "@" as well, so a missing file says how to pass it. */
async function readText(reference: string, host: FileReader): Promise<string> {
  try {
    return await host.readFile(reference.slice(1))
  } catch (error) {
    const reason = messageOf(error)
    throw new Error(`${reason}\nText that begins with "@" goes in --args, which takes it as it is.`, {
      cause: error,
    })
  }
}

function typesOf(node: JsonSchemaNode): Set<SchemaKind['type']> {
  return new Set(schemaKinds(node).map(({ type }) => type))
}

function isNumeric({ type }: SchemaKind): boolean {
  return type === 'integer' || type === 'number'
}

function numberOf(text: string): number | undefined {
  // Number reads a blank text as 0, hence the check. It also accepts "1e1" as 10 and "0x10" as 16,
  // while "Infinity" is turned away below.
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : undefined
}

/**
 * JSON Schema also allows true or false in place of a node.
 */
function isNode(schema: JsonSchemaNode | boolean): schema is JsonSchemaNode {
  return typeof schema === 'object'
}
