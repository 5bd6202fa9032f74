import {
  itemKinds,
  type JsonSchemaNode,
  jsonOf,
  type SchemaKind,
  schemaKinds,
} from '@quobrix/agent-core/commands/flags'
import type { z } from 'zod'
import { renderRequestSchema } from './contract'

/** A text of the command line as the kind of value that the field takes; what doesn't convert is left to its schema. */
export function fieldValue(schema: z.ZodType, raw: unknown): unknown {
  if (typeof raw !== 'string') return raw
  const kinds = schemaKinds(jsonOf(schema))
  const kindOf = (...types: SchemaKind['type'][]) => kinds.find(({ type }) => types.includes(type))
  if (kindOf('boolean') && (raw === 'true' || raw === 'false')) return raw === 'true'
  if (kindOf('integer', 'number')) return numberOr(raw)
  const list = kindOf('array')
  if (list) return listValue(itemKinds(list), raw)
  return kindOf('object') ? jsonText(raw) : raw
}

/** Records come as JSON, anything else as a list with commas. */
function listValue(items: readonly SchemaKind[], text: string): unknown {
  if (items.some(({ type }) => type === 'object')) return jsonText(text)
  const parts = text.split(',').map((part) => part.trim())
  return items.some(({ type }) => type === 'integer' || type === 'number') ? parts.map(numberOr) : parts
}

function jsonText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

function numberOr(text: string): number | string {
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : text
}

/** Options of the command line as a render request that is still to be checked. */
export function renderInput(options: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const fields = new Map<string, z.ZodType>(Object.entries(renderRequestSchema.shape))
  const entries = Object.entries(options).map(([option, raw]) => {
    const name = option.replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase())
    const schema = fields.get(name)
    return [name, schema ? fieldValue(schema, raw) : raw]
  })
  return Object.fromEntries(entries)
}

/** What a field takes, as the help shows it; empty for a switch. */
export function valueHint(schema: z.ZodType): string {
  return hint(jsonOf(schema))
}

function hint(node: JsonSchemaNode): string {
  if (node.enum) return node.enum.join('|')
  const kinds = schemaKinds(node)
  if (kinds.length > 1) return kinds.map(hint).join('|')
  const [kind = {}] = kinds
  switch (kind.type) {
    case 'boolean':
      return ''
    case 'integer':
    case 'number':
      return numberHint(kind)
    case 'array':
      return `${itemKinds(kind).map(hint).join('|') || 'text'},…`
    case 'object':
      return objectHint(kind)
    default:
      return kind.const === undefined ? 'text' : String(kind.const)
  }
}

/** Maxima from here on only stand for "any number". */
const UNBOUNDED = 1_000_000

function numberHint({ type, minimum, maximum = UNBOUNDED }: SchemaKind): string {
  if (minimum === undefined) return String(type)
  return maximum >= UNBOUNDED ? `${type} ≥ ${minimum}` : `${minimum}–${maximum}`
}

function objectHint({ properties = {} }: SchemaKind): string {
  if (Object.hasOwn(properties, 'fromFrame')) return 'from:to frames'
  return Object.hasOwn(properties, 'startSeconds') ? 'from,to seconds' : 'JSON'
}
