/*
 * Renders frame 0 of small compositions and reads single pixels, to check what a layer does with
 * that which lies behind it: blurring it, cutting through it, or leaving a matte unblended. Blur
 * and matte run in several ways of mixing colours, which must all meet the same expectations. Each
 * renderer goes into a shared list that is emptied after each test.
 */
import { afterEach, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeSolid } from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

const open: TestRenderer[] = []

afterEach(() => {
  // Taking the entries out while disposing leaves the list empty, so no renderer is disposed
  // twice.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

async function pixelsOf(
  items: readonly TimelineItem[],
  places: readonly [x: number, y: number][],
  fields: Partial<ExportComposition> = {},
) {
  const renderer = await openTestRenderer(makeComposition(items, fields))
  // Listed before its pixels are read, so that it is disposed even if reading fails.
  open.push(renderer)
  return renderer.pixelsAt(0, ...places)
}

const group = makeSolid('group', '', {
  type: 'controller',
  controllerKind: 'group',
  trackId: 'V9',
  groupStyle: { compositeAsOne: true },
})
/**
 * The whole frame, unturned. As it serves for child and parent alike, being in the group shouldn't
 * move a layer.
 */
const still = { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 }
const transformParent = {
  parentItemId: 'group',
  childLocalReference: still,
  childWorldReference: still,
  parentReference: still,
}

/** Black on the left and white on the right, behind a sheet of glass over the lower half. */
const halves = [
  makeSolid('black', '#000000'),
  makeSolid('white', '#ffffff', { trackId: 'V2', transform: { width: 160, x: 80 } }),
]
/**
 * With no fill of its own the white never shows; what is seen in its place is the blurred
 * backdrop.
 */
const glass = (fields = {}) =>
  makeSolid('glass', '#ffffff', {
    trackId: 'V3',
    layerStyles: { fillOpacity: 0, backgroundBlur: { size: 40 } },
    transform: { height: 90, y: 45 },
    ...fields,
  })
/** Has a blend mode that no canvas has, so that colours meet on the GPU. */
const lit = makeSolid('lit', '#808080', { trackId: 'V4', blendMode: 'linear-light', transform: { width: 1 } })

it.each<[string, TimelineItem[], Partial<ExportComposition>]>([
  ['light', [glass()], {}],
  ['encoded colours', [glass()], { colorBlending: 'srgb' }],
  ['encoded colours on the GPU', [glass(), lit], { colorBlending: 'srgb' }],
  ['a group', [glass({ transformParent }), group], {}],
])('blurs what lies behind a layer, in %s', async (_, layers, fields) => {
  const pixels = await pixelsOf(
    [...halves, ...layers],
    [
      [150, 45],
      [150, 135],
      [170, 135],
      [5, 135],
      [315, 175],
    ],
    fields,
  )
  // Black meets white at x = 160. The point above the glass must stay pure black, while those 10
  // pixels to either side of the edge below must have mixed, with the right one still the
  // brighter.
  const [above, left, right, farLeft, corner] = pixels.map(([red]) => red)
  expect(above).toBe(0)
  expect(left).toBeGreaterThan(60)
  expect(right! - left!).toBeGreaterThan(10)
  expect(right).toBeLessThan(215)
  // Far from the edge the colours stay as they were, so nothing bleeds in from outside the frame.
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58, so one code value off
  // passes.
  expect([farLeft, corner]).toEqual([expect.closeTo(0, -0.5), expect.closeTo(255, -0.5)])
})

it.each([
  ['shallow', 'through its group to what lies below', [255, 0, 0, 255]],
  ['deep', 'through all layers', [0, 0, 0, 0]],
])('a %s knockout cuts %s', async (knockout, _, expected) => {
  // Spans x from 110 to 210: the point at 160 lies in the hole, the one at 40 on the green panel
  // beside it.
  const hole = makeSolid('hole', '#000000', {
    trackId: 'V3',
    transformParent,
    transform: { width: 100 },
    layerStyles: { knockout, fillOpacity: 0 },
  })
  const panel = makeSolid('panel', '#00ff00', { trackId: 'V2', transformParent })
  const [inside, beside] = await pixelsOf(
    [makeSolid('red', '#ff0000'), panel, hole, group],
    [
      [160, 90],
      [40, 90],
    ],
  )
  expect([inside, beside]).toEqual([expected, [0, 255, 0, 255]])
})

it.each<[string, TimelineItem[], Partial<ExportComposition>]>([
  ['light', [], {}],
  ['encoded colours', [], { colorBlending: 'srgb' }],
  ['encoded colours on the GPU', [lit], { colorBlending: 'srgb' }],
])('lays a matte behind the film, and no layer blends with it, in %s', async (_, layers, fields) => {
  // Covers the right half only. Multiplied with the red matte it would lose its green and blue, so
  // an even 128 in all three shows that the matte took no part. The point at 20 sees the bare
  // matte.
  const grey = makeSolid('grey', '#808080', { blendMode: 'multiply', transform: { width: 160, x: 80 } })
  const seeThrough = { backgroundColor: 'transparent', matteColor: '#ff0000', ...fields }
  const places: [number, number][] = [
    [20, 90],
    [300, 90],
  ]
  expect(await pixelsOf([grey, ...layers], places, seeThrough)).toEqual([
    [255, 0, 0, 255],
    [128, 128, 128, 255],
  ])
})
