/*
 * Checks the sentences told for inputs that a schema refuses, from the zod error through to the
 * finished message. The `tell` helper parses an input and passes the issues on with the same
 * schema and input, as the telling code needs both to look up what a place takes and what it got.
 * Further cases cover unions, aliases, hidden values, oversized inputs, suggestions and the form
 * used for refused tool calls.
 */
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import { nearest, tellSchemaIssues, toToolIssue } from './issues'

/**
 * The two shapes have different fields, so the options listed for an unknown field show which
 * shape was looked up.
 */
const shape = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('text'), text: z.string().max(3), size: z.number().optional() }),
  z.strictObject({ type: z.literal('image'), assetId: z.string() }),
])

const look = z.strictObject({
  mode: z.enum(['add', 'subtract']),
  color: z.string().optional(),
  weight: z.enum(['normal', 'bold']).optional(),
  size: z.union([z.string(), z.number()]).optional(),
  count: z.int().min(1).max(12).optional(),
  link: z
    .string()
    .regex(/^https:/, 'a full link')
    .optional(),
  layers: z.array(shape).max(2).optional(),
})

/**
 * An input that passes has no error and gives an empty list. The extra options are spread last, so
 * a case can override the schema or the input.
 */
function tell(schema: z.ZodType, input: unknown, options = {}) {
  const { error } = schema.safeParse(input)
  return tellSchemaIssues(error?.issues ?? [], { schema, input, ...options })
}

describe('tellSchemaIssues', () => {
  it.each([
    [{ mode: 'ad' }, '`mode` takes "add" or "subtract"; got "ad" (did you mean "add"?).'],
    [{}, '`mode` is missing: it takes "add" or "subtract".'],
    [{ mode: 'add', colour: 'red' }, 'There is no `colour` option; did you mean `color`?'],
    [{ mode: 'add', imageLayers: [] }, 'There is no `imageLayers` option; did you mean `layers`?'],
    [{ mode: 'add', weight: 700 }, '`weight` takes "normal" or "bold"; got 700 (did you mean "bold"?).'],
    [{ mode: 'add', size: true }, '`size` takes text or a number; got true.'],
    [{ mode: 'add', count: 20 }, '`count` takes at most 12; got 20.'],
    [{ mode: 'add', count: 1.5 }, '`count` takes a whole number from 1 to 12; got 1.5.'],
    [{ mode: 'add', link: 'x' }, '`link`: a full link Got "x".'],
    [{ mode: 'add', layers: [1, 2, 3] }, '`layers` takes at most 2 items; got 3 items.'],
    [
      { mode: 'add', layers: [{ type: 'imge' }] },
      '`layers[0].type` takes "text" or "image"; got "imge" (did you mean "image"?).',
    ],
    [
      { mode: 'add', layers: [{ type: 'text', text: 'long' }] },
      '`layers[0].text` takes at most 3 characters; got 4 characters.',
    ],
    [
      { mode: 'add', layers: [{ type: 'image', assetId: 'a', src: 'b' }] },
      '`layers[0]` has no `src` option; the options are `assetId`.',
    ],
  ])('tells %j', (input, message) => {
    // Compares the whole list, so a second sentence about the same mistake would fail the case
    // too.
    expect(tell(look, input).map((issue) => issue.message)).toEqual([message])
  })

  it('tells the one alternative of a plain union that the value got deepest into', () => {
    const range = z.strictObject({ range: z.strictObject({ from: z.number(), to: z.number() }) })
    // For this input the number branch fails at the union itself, while the `range` branch gets
    // two steps in, to `range.to`, and is the one told.
    const schema = z.strictObject({ at: z.union([z.number(), range]) })
    expect(tell(schema, { at: { range: { from: 1, to: 'x' } } })).toMatchObject([
      { field: 'at.range.to', pointer: '/at/range/to', message: '`at.range.to` takes a number; got "x".' },
    ])
  })

  it('names fields as the caller knows them and keeps the whole path in the pointer', () => {
    const schema = z.strictObject({ 'a/b': z.strictObject({ sizePx: z.number().optional() }) })
    const aliases = new Map([['breadth', 'sizePx']])
    // The alias is kept in lower case, yet `Breadth` finds it. Leaving out one path part empties
    // the field name, hence "There is no" in place of "`a/b` has no".
    expect(tell(schema, { 'a/b': { Breadth: 1 } }, { omit: () => 1, aliases })).toMatchObject([
      { pointer: '/a~1b/Breadth', message: 'There is no `Breadth` option; did you mean `sizePx`?' },
    ])
  })

  it('hides given values and cuts long ones', () => {
    expect(tell(look, { mode: 'secret' }, { echo: false })[0]?.given).toBe('text')
    // The first 60 letters with their opening quote are cut to 57 characters, which leaves 56
    // letters before the ellipsis.
    expect(tell(look, { mode: 'x'.repeat(80) })[0]?.given).toBe(`"${'x'.repeat(56)}…`)
  })

  it('stays quick and never throws with hostile input', () => {
    const unknownFields = Object.fromEntries(Array.from({ length: 20_000 }, (_, index) => [`f${index}`, 1]))
    // Nested deeply enough that a recursive walk, such as that of `JSON.stringify`, can run out of
    // stack.
    const deep = JSON.parse(`${'['.repeat(50_000)}${']'.repeat(50_000)}`)
    const inputs = [
      { mode: 'x'.repeat(1_000_000) },
      JSON.parse('{"mode":"constructor","__proto__":1,"constructor":2}'),
      unknownFields,
      { mode: deep },
      { mode: 'add', size: unknownFields },
    ]
    // Only asks that something is told: the point is that no input throws, hangs or passes in
    // silence.
    for (const input of inputs) expect(tell(look, input).length).toBeGreaterThan(0)
  })
})

it('lists many options once', () => {
  const month = z.enum(Array.from({ length: 12 }, (_, at) => `month-${at + 1}`) as [string])
  // Neither word is close to a month name, so both sentences would repeat the full list of twelve.
  const told = tell(z.array(month), ['may', 'June'])
  expect(told[0]!.message).toMatch(/^`\[0\]` takes "month-1", .* or "month-12"; got "may"\.$/)
  expect(told[1]!.message).toBe('`[1]` takes what `[0]` takes; got "June".')
})

describe('nearest', () => {
  // The cases are a swapped pair of letters, a tie that the first candidate wins, a known synonym,
  // and a word near to nothing.
  it.each([
    ['hieght', ['width', 'height'], 'height'],
    ['cat', ['bat', 'car'], 'bat'],
    ['centre', ['left', 'center', 'right'], 'center'],
    ['ab', ['xy', 'constructor'], undefined],
  ])('suggests for %s', (word, candidates, suggestion) => {
    expect(nearest(word, candidates)).toBe(suggestion)
  })
})

describe('toToolIssue', () => {
  it('suggests a field that only the caller knows', () => {
    const schema = z.strictObject({ mode: z.string().optional() })
    const issue = schema.safeParse({ opacty: 1 }).error!.issues[0]!
    const [told] = tell(schema, { opacty: 1 })
    // The schema knows only `mode`, so the sentence lists that option, and the hint comes from the
    // extra names passed by the caller.
    expect(toToolIssue(issue, told!, ['opacity'], false)).toEqual({
      code: 'unknown_field',
      pointer: '/opacty',
      message: 'There is no `opacty` option; the options are `mode` (did you mean `opacity`?).',
      expected: 'mode',
      suggestion: 'opacity',
    })
  })
})
