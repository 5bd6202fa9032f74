/*
 * Finds the part of a Zod schema that governs one place of an input, and reads the wording and
 * fixed values that describe it. The walk follows a path step by step and peels off wrappers
 * before each step; at a union it looks at the input to narrow the alternatives by their tag.
 * Nothing is validated here: a place that the schema doesn't describe gives undefined, and a
 * schema without fixed values gives an empty list.
 */
import { z } from 'zod'

export type SchemaNode = z.core.$ZodType

type SchemaDef = z.core.$ZodTypes['_zod']['def']

export type Path = readonly (string | number)[]

/**
 * A lazy schema may lead back to itself, so peeling needs an upper bound.
 */
const MAX_WRAPPERS = 20
const MAX_NESTED_UNIONS = 4

export function defOf(schema: SchemaNode | undefined): SchemaDef | undefined {
  return (schema as z.core.$ZodTypes | undefined)?._zod?.def
}

/** The schema inside a wrapper, a lazy schema or the side of a pipe that describes what it takes. */
function innerOf(schema: SchemaNode): SchemaNode | undefined {
  const def = defOf(schema)
  switch (def?.type) {
    case 'optional':
    case 'nullable':
    case 'default':
    case 'prefault':
    case 'readonly':
    case 'catch':
    case 'nonoptional':
    case 'success':
      return def.innerType
    case 'pipe':
      // A pipe that begins with a transform, as `z.preprocess` builds it, has no shape on its
      // input side, so the output side has to describe it.
      return defOf(def.in)?.type === 'transform' ? def.out : def.in
    case 'lazy':
      return def.getter()
    default:
      return undefined
  }
}

export function unwrap(schema: SchemaNode): SchemaNode {
  let current = schema
  for (let depth = 0; depth < MAX_WRAPPERS; depth++) {
    const inner = innerOf(current)
    if (!inner) break
    current = inner
  }
  return current
}

/** What the schema takes in its author's own words, kept as `expects` in its metadata. */
export function expectsOf(schema: SchemaNode): string | undefined {
  let current: SchemaNode | undefined = schema
  // Goes from the outside in and checks before it peels, so the words on a wrapper win over those
  // on the schema inside.
  for (let depth = 0; current && depth <= MAX_WRAPPERS; depth++) {
    const expects = z.globalRegistry.get(current)?.expects
    if (typeof expects === 'string') return expects
    current = innerOf(current)
  }
  return undefined
}

export function valueAtPath(input: unknown, path: Path): unknown {
  let value = input
  for (const part of path) {
    // Own fields only, so that a part such as `constructor` finds nothing on the prototype.
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, part)) return undefined
    value = (value as Record<string | number, unknown>)[part]
  }
  return value
}

/** The allowed values of a literal or an enumeration. */
export function literalValues(schema: SchemaNode | undefined): readonly unknown[] {
  const def = schema && defOf(unwrap(schema))
  if (def?.type === 'literal') return def.values
  if (def?.type === 'enum') return Object.values(def.entries)
  return []
}

/** The fixed values that a record, or any alternative of a union, takes at a field. */
export function tagsOf(schema: SchemaNode, field: string): unknown[] {
  const def = defOf(unwrap(schema))
  if (def?.type === 'object') return [...literalValues(ownField(def.shape, field))]
  if (def?.type === 'union') return def.options.flatMap((option) => tagsOf(option, field))
  return []
}

/** The first field at which every alternative takes only fixed values. */
export function commonTag(alternatives: readonly SchemaNode[]): string | undefined {
  // A shared tag has to be a field of the first alternative too, so its keys are the only ones to
  // try: with `{ kind: 'a' }` and `{ kind: 'b' }` that gives `kind`.
  const [first] = alternatives
  const def = first && defOf(unwrap(first))
  if (alternatives.length < 2 || def?.type !== 'object') return undefined
  return Object.keys(def.shape).find((field) =>
    alternatives.every((alternative) => tagsOf(alternative, field).length > 0),
  )
}

/** The alternatives that the tag of the value names, or all of them. */
function unionOption(union: z.core.$ZodUnionDef, value: unknown): SchemaNode[] {
  const alternatives = union.options.map(unwrap)
  const tagField = tagFieldOf(union) ?? commonTag(alternatives)
  if (!tagField || typeof value !== 'object' || value === null) return alternatives
  const tag = valueAtPath(value, [tagField])
  const fitting = alternatives.filter((alternative) => tagsOf(alternative, tagField).includes(tag))
  // A tag that fits no alternative rules none out, so the caller still gets every choice.
  return fitting.length > 0 ? fitting : alternatives
}

export function tagFieldOf(union: z.core.$ZodUnionDef): string | undefined {
  return (union as Partial<z.core.$ZodDiscriminatedUnionDef>).discriminator
}

/** The schema that governs a place of the input; without `resolve` a union at the end stays a union. */
export function schemaAt(
  schema: SchemaNode,
  path: Path,
  input: unknown,
  resolve = true,
): SchemaNode | undefined {
  let current: SchemaNode | undefined = schema
  for (const [position, part] of path.entries()) {
    const def: SchemaDef | undefined = defOf(unwrap(current))
    if (def?.type === 'union' || def?.type === 'intersection') {
      const here = valueAtPath(input, path.slice(0, position))
      const options = def.type === 'union' ? unionOption(def, here) : [def.left, def.right]
      // The options are tried with the rest of the path, and `here` becomes the input because that
      // rest starts from it. For the path `['items', 0, 'kind']` with a union at `items`, `here`
      // is the value of `items` and the rest is `[0, 'kind']`.
      return firstFound(options, (option) => schemaAt(option, path.slice(position), here, resolve))
    }
    current = childOf(def, part)
    if (!current) return undefined
  }
  return resolve ? resolveUnion(current, valueAtPath(input, path)) : current
}

function childOf(def: SchemaDef | undefined, part: string | number): SchemaNode | undefined {
  switch (def?.type) {
    case 'object':
      return ownField(def.shape, String(part))
    case 'array':
      return def.element
    case 'tuple':
      // An index past the fixed items falls to the rest schema, which is null in a tuple that has
      // none.
      return typeof part === 'number' ? (def.items[part] ?? def.rest ?? undefined) : undefined
    case 'record':
      return def.valueType
    default:
      return undefined
  }
}

function resolveUnion(schema: SchemaNode, value: unknown): SchemaNode {
  let current = schema
  for (let pass = 0; pass < MAX_NESTED_UNIONS; pass++) {
    const def = defOf(unwrap(current))
    if (def?.type !== 'union') break
    const [only, ...others] = unionOption(def, value)
    // Only a single remaining alternative settles a union. With several left, the union itself is
    // returned, and its wrappers stay on.
    if (!only || others.length > 0) break
    current = only
  }
  return current
}

function ownField(shape: Readonly<Record<string, SchemaNode>>, field: string): SchemaNode | undefined {
  return Object.hasOwn(shape, field) ? shape[field] : undefined
}

function firstFound<Item, Found>(
  items: readonly Item[],
  find: (item: Item) => Found | undefined,
): Found | undefined {
  for (const item of items) {
    const found = find(item)
    if (found) return found
  }
  return undefined
}
