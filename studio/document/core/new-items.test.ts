/*
 * Runs the builders on one shared placement and compares the layers with numbers worked out from
 * its canvas. Most checks use toMatchObject, which names only the fields that matter and lets
 * others, such as the generated id, pass. Templates go through two stages, first the guard for
 * unknown values and then the building of a layer. The light test also covers the limits of a
 * scene, from the last count that is allowed to the first that is not.
 */
import { describe, expect, it } from 'vitest'
import {
  createNullObjectItem,
  createShapeItem,
  createTemplateLayer,
  createTextItem,
  isTemplateItem,
  lightLimitReached,
  makeLightItem,
} from './new-items'

/**
 * The sizes expected below follow from this canvas: its short side of 1080 gives shapes a side of
 * 270.
 */
const placement = { trackId: 'V1', from: 10, durationInFrames: 50, canvasWidth: 1920, canvasHeight: 1080 }

describe('createTextItem', () => {
  it('centres a plain line', () => {
    // The box is 0.8 × 1920 = 1536 wide and 0.3 × 1080 = 324 high.
    expect(createTextItem({ ...placement, text: 'Hi' })).toMatchObject({
      text: 'Hi',
      label: 'Text',
      fontSize: 60,
      transform: { x: 0, y: 0, width: 1536, height: 324 },
    })
  })

  // Without words the design keeps its samples. Two lines fill its two spans, while a single line
  // leaves the title without spans.
  it.each([
    [undefined, ['Name Surname', 'Role or subtitle']],
    ['Ada Lovelace\nMathematician', ['Ada Lovelace', 'Mathematician']],
    ['Ada Lovelace', undefined],
  ])('sets the words %j in a designed title', (text, lines) => {
    const title = createTextItem({ ...placement, textStylePresetId: 'lower-third', text })
    expect(title.textSpans?.map((span) => span.text)).toEqual(lines)
    // The y of 270 is 0.25 × 1080. With a height of 324 the box ends 432 below the centre, 108
    // short of the frame's edge at 540.
    expect(title).toMatchObject({
      textStylePresetId: 'lower-third',
      text: text ?? 'Name Surname\nRole or subtitle',
      transform: { x: 0, y: 270 },
    })
  })
})

it.each([
  ['star', { label: 'Star', points: 5, innerRadius: 0.5, transform: { width: 270, height: 270 } }],
  ['triangle', { label: 'Triangle', direction: 'up' }],
  ['rectangle', { cornerRadius: 0 }],
] as const)('gives a %s its own fields', (shapeType, fields) => {
  expect(createShapeItem({ ...placement, shapeType })).toMatchObject(fields)
})

// The small canvas would give 0.08 × 360 = 28.8, so the floor of 48 applies; the large one gives
// 0.08 × 2160 = 172.8.
it.each([
  [640, 360, 48],
  [3840, 2160, 172.8],
])('sizes a null for a canvas of %d × %d', (canvasWidth, canvasHeight, side) => {
  const item = createNullObjectItem({ ...placement, canvasWidth, canvasHeight })
  expect(item.transform?.width).toBeCloseTo(side)
})

describe('templates', () => {
  const template = { type: 'timeline-template', itemType: 'text', label: 'Title' } as const

  // A blank label, an unknown design, a shape without its type and effects that are no array are
  // each refused.
  it.each([
    [template, true],
    [{ ...template, label: ' ' }, false],
    [{ ...template, textStylePresetId: 'unknown' }, false],
    [{ ...template, itemType: 'shape' }, false],
    [{ ...template, itemType: 'shape', shapeType: 'heart' }, true],
    [{ ...template, effects: 'blur' }, false],
    [null, false],
  ])('recognises %j: %s', (value, known) => {
    expect(isTemplateItem(value)).toBe(known)
  })

  it('makes layers of all kinds', () => {
    const effects = [{ id: 'e', effect: { type: 'gpu-effect', gpuEffectType: 'x', params: {} } } as const]
    const layers = [
      template,
      { ...template, itemType: 'adjustment', effects } as const,
      { ...template, itemType: 'shape', shapePreset: 'gradient' } as const,
    ].map((entry) => createTemplateLayer({ template: entry as typeof template, placement }))
    expect(layers.map((layer) => [layer.type, layer.label])).toEqual([
      ['text', 'Title'],
      ['adjustment', 'Title'],
      ['shape', 'Title'],
    ])
    // The layer must not share effect ids with its template, or two layers made from it would
    // share them too.
    expect(layers[1]?.effects?.[0]?.id).not.toBe('e')
  })
})

it('makes a light and counts it', () => {
  const base = { id: 'l', trackId: 'V1', from: 0, durationInFrames: 9, label: 'Light' }
  const canvas = { width: 1920, height: 1080 }
  const light = makeLightItem(base, { castsShadows: true, position: [1, 2, 3], environment: {} }, canvas)
  // The environment is gone because the light stayed a spot.
  expect(light.light).toEqual({ lightType: 'spot', castsShadows: true })
  expect(light.transform).toMatchObject({ x: 1, y: 2, z: 3 })
  // The same item may be repeated, since the limits only count.
  const lights = (count: number, item = light) => Array.from({ length: count }, () => item)
  const dark = makeLightItem(base, {}, canvas)
  expect([lights(8), lights(9), lights(32, dark), lights(33, dark)].map(lightLimitReached)).toEqual([
    null,
    'too_many_shadow_lights',
    null,
    'too_many_lights',
  ])
})
