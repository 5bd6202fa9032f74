/*
 * Checks the plain words into which schemas and values are turned. One table pairs zod schemas
 * with their descriptions, and the later cases cover shortened lists, joined words, kinds of
 * values and the lookup of a nested schema along a path. Small builders make schemas of a chosen
 * size, so that a case can step just past a limit.
 */
import { expect, it } from 'vitest'
import { z } from 'zod'
import { describeSchema, inWords, kindOf, valuesList } from './describe-schema'
import { schemaAt } from './schema-tree'

/**
 * A count of 3 gives v0, v1 and v2, so the last name shown tells where a list was cut.
 */
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `v${index}`)
const fields = (count: number) => Object.fromEntries(numbered(count).map((name) => [name, z.string()]))
/**
 * Both branches have an `x` of a different type, so the description of `x` tells which branch was
 * taken.
 */
const tagged = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('a'), x: z.number() }),
  z.strictObject({ type: z.literal('b'), x: z.string() }),
])

it.each([
  [z.int().min(0).max(100), 'a whole number from 0 to 100'],
  [z.number().int().positive(), 'a whole number of at least 0'],
  [z.number().min(-1e9).max(1e9), 'a number'],
  [z.number().max(5).optional().nullable(), 'a number of at most 5'],
  [z.tuple([z.number(), z.number()]).default([0, 0]), '[number, number]'],
  [z.strictObject({ x: z.number(), y: z.string().optional() }), 'an object {x: number, y?: text}'],
  [z.strictObject(fields(5)), 'an object {v0, v1, v2, v3, v4}'],
  [z.array(z.strictObject({ x: z.number() })), 'a list of {x}'],
  [z.strictObject({ list: z.array(z.strictObject({ x: z.number() })) }), 'an object {list: [{…}, …]}'],
  [z.record(z.string(), z.union([z.string(), z.number()])), 'an object of text or number values'],
  [z.record(z.string(), z.unknown()), 'an object of named values'],
  [z.preprocess((value) => value, z.boolean()), 'true or false'],
  [z.lazy(() => z.null()), 'null'],
  [tagged, 'an object whose `type` is "a" or "b"'],
  [z.union([z.string(), z.string().max(3), z.literal([1, 2])]), 'text or 1 or 2'],
  [z.string().meta({ expects: 'a font' }).optional(), 'a font'],
])('describes a schema as %$', (schema, description) => {
  expect(describeSchema(schema)).toBe(description)
})

it('shortens long lists of fields and values', () => {
  // 17 fields are one more than the 16 that are shown, so v15 is the last name before the
  // ellipsis.
  expect(describeSchema(z.strictObject(fields(17)))).toMatch(/v15, …}$/)
  expect(valuesList(numbered(30))).toMatch(/"v23", … \(30 in all\)$/)
})

it('joins words and names kinds of values', () => {
  expect([[], ['a'], ['a', 'b'], ['a', 'b', 'c']].map((texts) => inWords(texts))).toEqual([
    '',
    'a',
    'a or b',
    'a, b or c',
  ])
  expect([undefined, null, [1, 2, 3], {}, 'x', 5, false].map(kindOf)).toEqual([
    'nothing',
    'null',
    'a list of 3',
    'an object',
    'text',
    'a number',
    'true or false',
  ])
})

it('finds the schema of a place by the tag that the input gives there', () => {
  const schema = z.strictObject({ operations: z.array(tagged) })
  const input = { operations: [{ type: 'b' }, { type: 'c' }] }
  const at = (...path: (string | number)[]) => describeSchema(schemaAt(schema, path, input))
  expect(at('operations', 0, 'x')).toBe('text')
  // The tag "c" fits neither branch, yet a schema is still found: the number is the `x` of branch
  // "a".
  expect(at('operations', 1, 'x')).toBe('a number')
  expect(at('operations', 0)).toBe('an object {type: "b", x: text}')
  // Plain objects inherit a `constructor`, which must not pass for a field of the schema.
  expect(at('operations', 0, 'constructor')).toBeUndefined()
  expect(at('operations', 0, 'x', 'y')).toBeUndefined()
})
