/*
 * Turns a schema, or a plain value, into a few words that fit inside a sentence. `describeSchema`
 * gives the full wording for one place and hands nested parts to `brief`, which uses shorter words
 * and carries a depth. The depth grows on the way down through lists and objects, until an object
 * is shown only as {…}. Wrappers are taken off before the type is looked at, except where the
 * wrapper itself matters, as for optional fields.
 */
import type { z } from 'zod'
import type { SchemaNode } from './schema-tree'
import { defOf, expectsOf, literalValues, tagFieldOf, tagsOf, unwrap } from './schema-tree'

const MAX_VALUES = 24
const MAX_KEYS = 16
const MAX_ALTERNATIVES = 6
const MAX_BRIEF_VALUES = 8
/** Bounds from here on only stand for "any number". */
const UNBOUNDED = 1e9

/** What a schema takes, in plain words. */
export function describeSchema(schema: SchemaNode | undefined): string | undefined {
  if (!schema) return undefined
  const expects = expectsOf(schema)
  // Wording attached to the schema wins over what its structure would give: a string marked with
  // `expects: 'a font'` reads "a font", not "text".
  if (expects) return expects
  const plain = unwrap(schema)
  const def = defOf(plain)
  switch (def?.type) {
    case 'string':
      return 'text'
    case 'number':
      return numberRange(def)
    case 'boolean':
      return 'true or false'
    case 'null':
      return 'null'
    case 'literal':
    case 'enum':
      return valuesList(literalValues(plain))
    case 'array':
      // Starting at depth 1 leaves the entry's field names but drops their types: a list of
      // objects with a number `x` reads "a list of {x}".
      return `a list of ${brief(def.element, 1)}`
    case 'tuple':
      return brief(plain, 0)
    case 'object':
      return `an object ${objectShape(def, 0)}`
    case 'record': {
      const values = brief(def.valueType, 1)
      // "a value" is the fallback of `brief`, which would read badly as "an object of a value
      // values".
      return values === 'a value' ? 'an object of named values' : `an object of ${values} values`
    }
    case 'union':
      return describeUnion(def)
    default:
      return undefined
  }
}

/**
 * A tagged union is told by its tag values alone, since its branches can be long; other unions are
 * told branch by branch.
 */
function describeUnion(union: z.core.$ZodUnionDef): string {
  const tagField = tagFieldOf(union)
  if (tagField) {
    const tags = union.options.flatMap((option) => tagsOf(option, tagField)).map(quote)
    return `an object whose \`${tagField}\` is ${inWords(tags.slice(0, MAX_VALUES))}`
  }
  const descriptions = union.options.map((option) => describeSchema(option) ?? 'a value')
  // Equal descriptions are merged before the cut, so that repeats do not use up the six places:
  // two string branches and the literals 1 and 2 give "text or 1 or 2".
  return inWords([...new Set(descriptions)].slice(0, MAX_ALTERNATIVES))
}

function numberRange(number: z.core.$ZodNumberDef): string {
  let min = Number.NEGATIVE_INFINITY
  let max = Number.POSITIVE_INFINITY
  let isWhole = isWholeFormat(number)
  // A later check of the same kind replaces an earlier one. Whether the limit itself is included
  // is not told, so `positive()` reads "at least 0".
  for (const check of number.checks ?? []) {
    const def = check._zod.def as z.core.$ZodChecks['_zod']['def']
    if (def.check === 'greater_than') min = Number(def.value)
    if (def.check === 'less_than') max = Number(def.value)
    isWhole ||= isWholeFormat(def)
  }
  const noun = isWhole ? 'a whole number' : 'a number'
  // Infinity fails this test as well, so a bound that was never set needs no case of its own.
  const hasMin = Math.abs(min) < UNBOUNDED
  const hasMax = Math.abs(max) < UNBOUNDED
  if (hasMin && hasMax) return `${noun} from ${min} to ${max}`
  if (hasMin) return `${noun} of at least ${min}`
  return hasMax ? `${noun} of at most ${max}` : noun
}

/**
 * Matches integer formats such as "safeint", "int32" and "uint32", whether they stand on the
 * number itself or on one of its checks.
 */
function isWholeFormat(def: object): boolean {
  return 'format' in def && String(def.format).includes('int')
}

/** Short type words, for use inside other descriptions. */
function brief(schema: SchemaNode, depth: number): string {
  const plain = unwrap(schema)
  const def = defOf(plain)
  switch (def?.type) {
    case 'string':
      return 'text'
    case 'number':
      return 'number'
    case 'boolean':
      return 'true/false'
    case 'literal':
    case 'enum':
      return literalValues(plain).slice(0, MAX_BRIEF_VALUES).map(quote).join('|')
    case 'array':
      return `[${brief(def.element, depth + 1)}, …]`
    case 'tuple':
      return `[${def.items.map((item) => brief(item, depth + 1)).join(', ')}]`
    case 'object':
      // This ends the descent through objects: an object in a list in an object is reached at
      // depth 2 and shows as {…}.
      return depth > 1 ? '{…}' : objectShape(def, depth + 1)
    case 'record':
      return '{…}'
    case 'union': {
      // As deep as the union itself: the fields of an entry are what one has to know of its list.
      const inner = def.options.length > MAX_ALTERNATIVES ? depth + 1 : depth
      // One level deeper, many object branches at depth 1 all become {…}, which the set then
      // merges into a single entry.
      const options = new Set(def.options.map((option) => brief(option, inner)))
      return [...options].slice(0, MAX_ALTERNATIVES).join(' or ')
    }
    case 'null':
      return 'null'
    default:
      return 'a value'
  }
}

function objectShape(object: z.core.$ZodObjectDef, depth: number): string {
  const fields = Object.entries(object.shape)
  // Types are shown only near the top and for up to four fields; an object of five reads {v0, v1,
  // v2, v3, v4}.
  const showsTypes = depth <= 1 && fields.length <= 4
  const shown = fields.slice(0, MAX_KEYS).map(([name, schema]) => {
    // What tells the kinds of a record apart has one value alone.
    const isKind = defOf(schema)?.type === 'literal'
    const type = showsTypes || isKind ? `: ${brief(schema, depth + 1)}` : ''
    return `${name}${isOptional(schema) ? '?' : ''}${type}`
  })
  return `{${shown.join(', ')}${fields.length > MAX_KEYS ? ', …' : ''}}`
}

function isOptional(schema: SchemaNode): boolean {
  // Looks at the outermost wrapper without unwrapping, because unwrapping would remove the very
  // thing that is asked for.
  return ['optional', 'default', 'prefault'].includes(defOf(schema)?.type ?? '')
}

/** Values as in "a", "b" or "c". */
export function valuesList(values: readonly unknown[]): string {
  if (values.length <= MAX_VALUES) return inWords(values.map(quote))
  // 30 values show the first 24 and then "(30 in all)", so that a reader knows that the list goes
  // on.
  return `${values.slice(0, MAX_VALUES).map(quote).join(', ')}, … (${values.length} in all)`
}

export function inWords(texts: readonly string[], joiner = 'or'): string {
  // An empty list gives an empty string, which callers can test for, and one text stands without a
  // joiner.
  if (texts.length < 2) return texts.join('')
  return `${texts.slice(0, -1).join(', ')} ${joiner} ${texts.at(-1)}`
}

export function quote(value: unknown): string {
  // JSON has no text for undefined and throws on a bigint; both fall back to `String`.
  return jsonText(value) ?? String(value)
}

/** Compact JSON; nothing for a value that JSON cannot hold. */
export function jsonText(value: unknown): string | undefined {
  try {
    // Throws on circular values and bigints, and can run out of stack on very deep nesting.
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}

/** A value told by its kind alone. */
export function kindOf(value: unknown): string {
  if (value === undefined) return 'nothing'
  // Null and lists must be told apart before the switch, since `typeof` calls both of them
  // "object".
  if (value === null) return 'null'
  if (Array.isArray(value)) return `a list of ${value.length}`
  switch (typeof value) {
    case 'object':
      return 'an object'
    case 'string':
      return 'text'
    case 'boolean':
      return 'true or false'
    default:
      return `a ${typeof value}`
  }
}
