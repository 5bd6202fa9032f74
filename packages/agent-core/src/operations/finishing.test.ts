/*
 * Runs whole batches through the finishing schema and compares the paths at which it tells a
 * problem, not the wording. One helper wraps operations in an otherwise valid batch, and two more
 * build the deep inputs: text animators with their selectors, and shapes nested in shapes. The
 * cases cover what passes, what is refused and where, the defaults filled in, and input of extreme
 * size. At the end, the argument schemas of four batches are converted to JSON Schema.
 */
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import type { FinishingOperation } from './finishing'
import { finishingBatchSchema } from './finishing'
import { scene3DBatchSchema } from './scene-3d'
import { shaderBatchSchema } from './shaders'
import { editBatchSchema } from './timeline'

const layers = { itemIds: ['a'] }
const selector = { id: 's', mode: 'add', basedOn: 'words' }
/**
 * A complete selector of its kind; one case below takes a single field away, after which it fits
 * no kind at all.
 */
const wiggle = {
  id: 'w',
  type: 'wiggly',
  mode: 'add',
  basedOn: 'lines',
  maxAmount: 100,
  minAmount: -100,
  wigglesPerSecond: 60,
  correlation: 0,
  temporalPhase: 0,
  spatialPhase: 0,
  lockDimensions: true,
  randomSeed: 1,
}

function animate(...selectors: object[]): object {
  // The name is a single blank, which has to pass here, unlike a blank font family.
  const animator = { id: 'a', name: ' ', enabled: true, properties: {}, selectors }
  return { type: 'set_text_animators', itemId: 'a', animators: [animator] }
}

function nest(levels: number): object {
  const part = { shapeType: 'star', operation: 'union' }
  // The innermost part carries an empty list, so nest(4) also shows that the fourth level may have
  // the field as long as nothing is in it.
  return levels > 1 ? { ...part, shapeBooleans: [nest(levels - 1)] } : { ...part, shapeBooleans: [] }
}

function problemsOf(...operations: unknown[]): string[] {
  const { error } = finishingBatchSchema.safeParse({ expectedRevision: 0, summary: 'Look', operations })
  // Paths begin with 'operations', which the slice cuts off: operations, 0, crop, top becomes
  // '0.crop.top'. A batch that passes gives an empty list.
  return error?.issues.map(({ path }) => path.slice(1).join('.')) ?? []
}

describe('operations', () => {
  it.each<[string, object]>([
    ['a style that removes another', { type: 'set_layer_styles', ...layers, styles: { dropShadow: null } }],
    ['four levels of boolean parts', { type: 'style_shape', ...layers, style: { shapeBooleans: [nest(4)] } }],
    [
      'three levels in a morph',
      {
        type: 'style_shape',
        ...layers,
        style: { shapeMorph: { shapeType: 'path', shapeBooleans: [nest(3)] } },
      },
    ],
    ['an effect with its defaults', { type: 'add_effect', ...layers, effectType: 'blur', params: {} }],
    [
      'a look that adds a grade',
      { type: 'apply_look', itemId: 'a', lookId: 'b', intensity: 1, effectId: null },
    ],
    [
      'an emoji taken away',
      { type: 'caption_edit', itemId: 'a', cueId: 'b', edit: { type: 'emoji', emoji: null } },
    ],
    ['a selector with an expression', animate({ ...selector, type: 'expression', amount: 'time' }, wiggle)],
  ])('take %s', (_, operation) => {
    expect(problemsOf(operation)).toEqual([])
  })

  // A field that does not belong is told at the operation itself, hence the bare '0'. Plain
  // objects inherit a "constructor", so a lookup by type must not take that name for a known
  // operation. Five levels fail at the list inside the fourth part. A selector that fits no kind
  // is told as a whole, while the behaviour's known type lets the exact field be named.
  it.each<[string, object, string[]]>([
    ['a field of another operation', { type: 'set_crop', ...layers, itemId: 'a', crop: null }, ['0']],
    ['a misspelt type', { type: 'set_text_stile', ...layers }, ['0.type']],
    ['the type "constructor"', { type: 'constructor' }, ['0.type']],
    [
      'a fifth level of boolean parts',
      { type: 'style_shape', ...layers, style: { shapeBooleans: [nest(5)] } },
      [`0.style.${'shapeBooleans.0.'.repeat(4)}shapeBooleans`],
    ],
    [
      'alpha in a style colour',
      { type: 'set_layer_styles', ...layers, styles: { stroke: { color: '#ff00aa80' } } },
      ['0.styles.stroke.color'],
    ],
    [
      'quotes in a font family',
      { type: 'set_text_style', ...layers, style: { fontFamily: 'Inter", serif' } },
      ['0.style.fontFamily'],
    ],
    [
      'a blank family',
      { type: 'style_text', itemId: 'a', ranges: [{ text: ' ', style: { fontFamily: '  ' } }] },
      ['0.ranges.0.style.fontFamily'],
    ],
    [
      'a selector that fits no kind',
      animate({ ...wiggle, lockDimensions: undefined }),
      ['0.animators.0.selectors.0'],
    ],
    [
      'a rotation that looks elsewhere',
      {
        type: 'set_behaviours',
        itemId: 'a',
        behaviours: [
          { type: 'look-at', targetProperty: 'position', enabled: true, sourceItemId: 'b', angleOffset: 0 },
        ],
      },
      ['0.behaviours.0.targetProperty'],
    ],
  ])('refuse %s', (_, operation, problems) => {
    expect(problemsOf(operation)).toEqual(problems)
  })

  it('are picked by their type', () => {
    // The annotation is a test for the type checker: without a literal type in the union, Extract
    // would give never and this object could not be assigned.
    const operation: Extract<FinishingOperation, { type: 'style_shape' }> = {
      type: 'style_shape',
      itemIds: ['a'],
      style: { shapeBooleans: [{ shapeType: 'star', operation: 'subtract' }], shapeRepeater: null },
    }
    expect(problemsOf(operation)).toEqual([])
  })
})

describe('a batch', () => {
  it('comes back trimmed and with its defaults', () => {
    const summary = 'x'.repeat(160)
    const operations = [
      { type: 'set_text_style', ...layers, style: { fontFamily: ' Inter ' } },
      { type: 'set_text_preset', ...layers, presetId: 'b' },
    ]
    // The blanks around the summary and the font family are gone, and the fields left out, scope
    // and scale, are filled in.
    expect(finishingBatchSchema.parse({ expectedRevision: 0, summary: ` ${summary} `, operations })).toEqual({
      expectedRevision: 0,
      summary,
      operations: [
        { ...operations[0], style: { fontFamily: 'Inter' }, scope: 'block' },
        { ...operations[1], scale: 1 },
      ],
    })
  })

  it('tells the problems of all its operations', () => {
    const crop = { top: 1, bottom: 0, left: 0, right: 0 }
    // A problem in one operation does not hide those of the next. The second has a type this batch
    // does not take, so only the type is told; the third has a known type and lacks two fields.
    expect(
      problemsOf({ type: 'set_crop', ...layers, crop }, { type: 'ungroup' }, { type: 'layout' }),
    ).toEqual(['0.crop.top', '1.type', '2.itemIds', '2.mode'])
  })

  it('is refused without a throw, however large', () => {
    const text = 'a'.repeat(1_000_000)
    // JSON.parse makes "__proto__" a key of the object's own. In an object literal it would set
    // the prototype instead, and there would be no such key to refuse.
    const settings = JSON.parse('{"__proto__":{"x":1}}')
    for (const operation of [
      { type: text },
      { type: 'set_text_style', itemIds: Array(1_000_000).fill('a'), style: { fontFamily: `"${text}` } },
      { type: 'set_expression', itemId: text, property: `effect:${text}`, source: text },
      { type: 'add_effect', ...layers, effectType: 'blur', params: settings },
      { type: 'set_text_style', ...layers, style: { fontAxes: settings } },
      { type: 'style_shape', ...layers, style: { shapeBooleans: [nest(2000)] } },
    ]) {
      // A throw would escape from the helper and fail the test, so this asks for an ordinary
      // refusal even of 2000 nested levels or a million IDs.
      expect(problemsOf(operation)).not.toEqual([])
    }
    // Only the refusal counts here; how many issues a million bad entries give is left open.
    const operations = Array(1_000_000).fill(null)
    expect(finishingBatchSchema.safeParse({ expectedRevision: 0, summary: 'Look', operations }).success).toBe(
      false,
    )
  })
})

it.each([
  ['finish_timeline', finishingBatchSchema],
  ['edit_timeline', editBatchSchema],
  ['edit_3d', scene3DBatchSchema],
  ['edit_shader', shaderBatchSchema],
])('the argument of %s can be published', (_, schema) => {
  // The conversion throws on zod types that JSON Schema cannot express. With io set to 'input' it
  // describes what a caller sends, so a field with a default is not listed as required.
  expect(() => z.toJSONSchema(schema, { io: 'input', target: 'draft-7' })).not.toThrow()
})
