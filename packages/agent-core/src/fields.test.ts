/*
 * Feeds sample values to the schemas of the fields module and checks what they take, refuse and
 * fill in. A table covers plain accept-or-refuse cases, and separate tests follow for results that
 * need a closer look: defaults, rules between two fields, messages and issue paths. The schemas
 * keep no state between calls, so the tests can run in any order.
 */
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import * as fields from './fields'

const { easingNameSchema, easingNameSchemaOf, keyedRecord, maskShapeSchema, TWEEN_FAMILIES } = fields

/**
 * Thirty million characters that an id allows, so only the length can refuse them. A schema that
 * throws on such input instead of reporting it fails the row as well.
 */
const megabytes = 'a'.repeat(30_000_000)

// Samples sit close to the limits: 160 characters pass as an id and 161 do not. Three spaces fail
// as a timeline name because trimming comes before the minimum length. The range from 5 to 1.5 is
// accepted since the schema checks each end on its own.
it.each([
  [
    'idSchema',
    fields.idSchema,
    ['a', 'clip:1.a-b_c', 'x'.repeat(160)],
    ['', 'a b', 'x'.repeat(161), megabytes],
  ],
  ['idsSchema', fields.idsSchema, [['a', 'a']], [[], Array(101).fill('a')]],
  ['laneId', fields.laneId, ['sel.1'], ['sel:1']],
  ['timelineNameSchema', fields.timelineNameSchema, [' Main '], ['   ', 'x'.repeat(201)]],
  ['frameSchema', fields.frameSchema, [0, 100_000_000], [-1, 1.5, 100_000_001, Number.NaN]],
  [
    'sourceRangeSchema',
    fields.sourceRangeSchema,
    [{ startSeconds: 5, endSeconds: 1.5 }],
    [{ startSeconds: 0 }],
  ],
  ['colorSchema', fields.colorSchema, ['#A1b2C3', '#a1b2c3ff'], ['#abc', 'a1b2c3', '#a1b2c3f']],
  ['matteColorSchema', fields.matteColorSchema, ['#ff00aa'], ['#ff00aa80']],
  ['backgroundColorSchema', fields.backgroundColorSchema, ['transparent', '#ff00aa80'], ['Transparent']],
  ['projectFpsSchema', fields.projectFpsSchema, [29.97], [48, 29.970001]],
  ['webLinkSchema', fields.webLinkSchema, [' HTTPS://a.b '], ['ftp://a.b', 'https://a b', 'a.b']],
  ['spokenLanguageSchema', fields.spokenLanguageSchema, ['auto', 'de', 'zh-Hant'], ['DE', 'german']],
  ['insetsSchema', fields.insetsSchema, [4096, [1, 2, 3, 4]], [4097, [1, 2, 3]]],
  ['groupStyleSchema', fields.groupStyleSchema, [{ layout: null }], [{ layout: {} }, { fill: null }]],
  [
    'outputFileNameSchema',
    fields.outputFileNameSchema,
    ['My cut (2).mp4'],
    ['.hidden', '../cut.mp4', 'a\\b', 'a\tb', ' '],
  ],
  [
    'effectParams',
    fields.effectParams,
    [{}, { radius: 1, mode: 'soft', on: true }],
    [{ '2x': 1 }, { a: 'x'.repeat(101) }],
  ],
])('%s takes and refuses', (_, schema: z.ZodType, accepted: unknown[], refused: unknown[]) => {
  const passes = (value: unknown) => schema.safeParse(value).success
  // Comparing the leftovers with an empty list makes a failure show the offending samples, not a
  // bare false.
  expect(accepted.filter((value) => !passes(value))).toEqual([])
  expect(refused.filter(passes)).toEqual([])
})

it('keeps the sample limit at or above the samples', () => {
  const settings = { shutterAngle: 180, shutterPhase: -90, samplesPerFrame: 16, adaptiveSampleLimit: 16 }
  expect(fields.motionBlurSettingsSchema.safeParse(settings).success).toBe(true)
  // 17 lies within the field's own range of 2 to 64, so only the comparison with the limit of 16
  // can refuse it.
  expect(fields.motionBlurSettingsSchema.safeParse({ ...settings, samplesPerFrame: 17 }).success).toBe(false)
})

it('fills in a mask that covers the layer', () => {
  expect(maskShapeSchema.parse({ shape: 'ellipse' })).toEqual({
    shape: 'ellipse',
    x: 0,
    y: 0,
    width: 1,
    height: 1,
  })
  const vertices = [{ position: [0, 0] }, { position: [1, 0] }, { position: [1, 1] }]
  const path = maskShapeSchema.parse({ shape: 'path', vertices })
  // The empty objects only require that a second and a third vertex exist; the first shows the
  // handle that was filled in.
  expect(path).toMatchObject({ vertices: [{ inHandle: [0, 0] }, {}, {}] })
  // Two vertices are left, one below the minimum for a path.
  expect(maskShapeSchema.safeParse({ shape: 'path', vertices: vertices.slice(1) }).success).toBe(false)
})

describe('easing names', () => {
  it.each(['ease-out-back', 'none', 'power2.inOut', 'elastic.out(1, 0.3)', 'quad.in-out', 'steps(4)'])(
    'takes %s',
    (name) => expect(easingNameSchema.safeParse(name).success).toBe(true),
  )

  // Case matters in a direction, and steps takes whole digits only. "constructor" would be found
  // by a lookup that reaches inherited object properties.
  it.each([
    ['power1.InOut', 'Unknown easing; did you mean "power1.inOut"?'],
    ['steps(0.5)', 'Unknown easing.'],
    ['constructor', 'Unknown easing.'],
  ])('refuses %s', (name, message) => {
    expect(easingNameSchema.safeParse(name).error?.issues[0]?.message).toBe(message)
  })

  it('takes the family "strong" only where it is asked for', () => {
    expect(easingNameSchema.safeParse('strong.in').success).toBe(false)
    expect(easingNameSchemaOf([...TWEEN_FAMILIES, 'strong']).safeParse('strong.in').success).toBe(true)
  })
})

describe('keyedRecord', () => {
  const settings = keyedRecord(z.string(), z.number(), 2, 'At most 2 settings.')

  it('refuses a name that would vanish and too many entries', () => {
    expect(settings.parse({ constructor: 1, b: 2 })).toEqual({ constructor: 1, b: 2 })
    // JSON.parse makes "__proto__" an own key; written in an object literal it would set the
    // prototype and leave no entry to refuse.
    const vanishing = settings.safeParse(JSON.parse('{"__proto__":1}'))
    expect(vanishing.error?.issues).toMatchObject([{ path: ['__proto__'] }])
    const crowded = settings.safeParse({ a: 1, b: 2, c: 3 })
    expect(crowded.error?.issues).toMatchObject([{ path: [], message: 'At most 2 settings.' }])
    // Each text has 250 characters where 100 are allowed, so checking the values would add an
    // issue per entry. The single expected issue proves that the count of 2001 stops the parse
    // first.
    const flood = Object.fromEntries(
      Array.from({ length: 2001 }, (_, index) => [`a${index}`, 'wrong'.repeat(50)]),
    )
    expect(fields.effectParams.safeParse(flood).error?.issues).toMatchObject([
      { message: 'At most 2000 entries.' },
    ])
  })

  it('publishes the record itself', () => {
    // The record sits behind a preprocessing step, and the published input must still show its
    // value type and mark the field as required.
    const published = z.toJSONSchema(z.strictObject({ settings }), { io: 'input', target: 'draft-7' })
    expect(published).toMatchObject({
      required: ['settings'],
      properties: { settings: { type: 'object', additionalProperties: { type: 'number' } } },
    })
  })
})
