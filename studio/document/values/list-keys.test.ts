/*
 * Pins down how keys of list entries and nested settings are read, written and listed on one
 * shared shape, and what switching properties give for small fragments of items. The cases share
 * the shape, so a write must return a new item and leave it as it was. Where `toBe` compares
 * objects, identity itself is the point: untouched parts and refused writes must not be copies.
 */
import { describe, expect, it } from 'vitest'
import type { ShapeItem, TimelineItem } from '../records'
import {
  discretePropertyValue,
  listColorAccessor,
  listPropertyAccessor,
  listPropertyKeysOf,
} from './list-keys'

/**
 * The gaps matter: the first stop has no opacity, the stroke has a dash but no gap, the twist has
 * no centre, and there is no `shapeMorph`.
 */
const shape = {
  type: 'shape',
  gradientStops: [
    { position: 0, color: '#ff0000' },
    { position: 80, color: '#00ff00', opacity: 0.4 },
  ],
  extraFills: [{ color: '#0000ff', fillType: 'linear' }, { color: '#123456' }],
  extraStrokes: [{ color: '#000000', width: 4, dash: 6 }],
  shapeOperators: [{ type: 'twist', angle: 30 }],
  shapeRepeater: { copies: 3 },
} as ShapeItem
/**
 * Undefined can mean two things here: no accessor for the key, as with `opacity`, or an accessor
 * that finds nothing, as with `gradientStop:5:position`.
 */
const read = (key: string) => listPropertyAccessor(key)?.get(shape)

// The gap of 6 is borrowed from the dash and the centre of 50 is a default, but `radius` stays
// undefined because a twist has no such field.
it.each([
  ['gradientStop:0:opacity', 1],
  ['gradientStop:1:opacity', 0.4],
  ['gradientStop:5:position', undefined],
  ['extraStroke:0:gap', 6],
  ['extraStroke:0:dashOffset', 0],
  ['shapeOperator:0:angle', 30],
  ['shapeOperator:0:centerX', 50],
  ['shapeOperator:0:radius', undefined],
  ['shapeRepeater:scale', 100],
  ['shapeMorph:x', undefined],
  ['opacity', undefined],
])('reads %s as %s', (key, value) => {
  expect(read(key)).toBe(value)
})

it('writes one entry and leaves the rest, and the item where there is none', () => {
  const changed = listPropertyAccessor('gradientStop:1:position')!.set(shape, 50) as ShapeItem
  expect(changed.gradientStops?.[1]).toEqual({ position: 50, color: '#00ff00', opacity: 0.4 })
  // The neighbouring entry must be the very same object, not an equal one.
  expect(changed.gradientStops?.[0]).toBe(shape.gradientStops?.[0])
  expect(listPropertyAccessor('shapeRepeater:offset')!.set(shape, 2).shapeRepeater).toEqual({
    copies: 3,
    offset: 2,
  })
  // Neither a missing entry nor a missing setting is created by a write.
  expect(listPropertyAccessor('gradientStop:5:position')!.set(shape, 50)).toBe(shape)
  expect(listPropertyAccessor('shapeMorph:x')!.set(shape, 50)).toBe(shape)
})

it('gives a colour only where an entry shows one', () => {
  // Entry 0 is a gradient, entry 1 counts as solid without a `fillType`, and entry 2 does not
  // exist.
  const colors = [0, 1, 2].map((index) => listColorAccessor({ list: 'extraFill', index }).get(shape))
  expect(colors).toEqual([undefined, '#123456', undefined])
  // The written colour is normalised: lower case, and without the alpha pair when it is fully
  // opaque.
  const changed = listColorAccessor({ list: 'extraFill', index: 1 }).set(shape, '#ABCDEFff') as ShapeItem
  expect(changed.extraFills?.[1]?.color).toBe('#abcdef')
})

it('lists the keys that a shape has, in the order of its lists', () => {
  // Fields with a default are listed although the shape does not store them; `miterLimit` is not,
  // since a twist does not use it.
  expect(listPropertyKeysOf(shape)).toEqual([
    'gradientStop:0:position',
    'gradientStop:0:opacity',
    'gradientStop:1:position',
    'gradientStop:1:opacity',
    'extraFill:0:opacity',
    'extraFill:1:opacity',
    ...['width', 'opacity', 'dash', 'gap', 'dashOffset'].map((field) => `extraStroke:0:${field}`),
    ...['angle', 'centerX', 'centerY'].map((field) => `shapeOperator:0:${field}`),
    ...[
      'copies',
      'offset',
      'positionX',
      'positionY',
      'rotation',
      'scale',
      'anchorX',
      'anchorY',
      'startOpacity',
      'endOpacity',
    ].map((field) => `shapeRepeater:${field}`),
  ])
  expect(listPropertyKeysOf({ type: 'video' } as TimelineItem)).toEqual([])
})

describe('discretePropertyValue', () => {
  const layerStyles = { dropShadow: {}, innerShadow: { enabled: false }, stroke: {} }
  // An empty style record counts as switched on and a missing one as off. An asset id is given
  // only for the matching item type, so the video's `mediaId` does not answer for `imageAssetId`.
  it.each([
    ['dropShadowEnabled', { layerStyles }, true],
    ['innerShadowEnabled', { layerStyles }, false],
    ['bevelEnabled', { layerStyles }, false],
    ['layerStrokeEnabled', { layerStyles }, true],
    ['videoAssetId', { type: 'video', mediaId: 'm' }, 'm'],
    ['imageAssetId', { type: 'video', mediaId: 'm' }, ''],
    ['castsShadows', { material: { castsShadows: 'only' } }, 'only'],
    ['falloff', { type: 'light', light: {} }, 'none'],
    ['strokeLineCap', {}, 'butt'],
    ['fillEnabled', {}, true],
    ['underline', {}, false],
  ])('%s of %j is %s', (key, item, value) => {
    expect(discretePropertyValue(item as TimelineItem, key)).toBe(value)
  })
})
