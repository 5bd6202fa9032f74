/*
 * Checks single pixels of rendered frames to see how layers are warped and blurred: corner pins,
 * masks under a pin, puppet pins and motion blur. The rendering cases go through redsOf, which
 * draws red layers over a black one and answers the red channel at chosen places, so 255 means
 * covered and 0 means empty. The case of the smaller preview asks pinnedQuad for its corners and
 * draws nothing. The places are worked out for layers centred on (160, 90).
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { CanvasSettings } from '@/animation/records'
import { CanvasPool } from '@/base/canvas-pool'
import type { TimelineItem } from '@/document/records'
import { EffectsPipeline } from '@/effects/pipeline'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeKeys, makeSolid } from '../frame/frame-fixture'
import { openTestRenderer } from '../frame/renderer-fixture'
import { pinnedQuad } from './pinned-quad'

afterEach(() => {
  vi.restoreAllMocks()
})

/** The red at each place, over black; every canvas has to come back. */
async function redsOf(
  items: readonly TimelineItem[],
  places: readonly [x: number, y: number][],
  { frame = 0, ...fields }: Partial<ExportComposition> & { frame?: number } = {},
): Promise<number[]> {
  // The spies must be in place before the renderer opens, or canvases taken while opening would
  // escape the count.
  const acquire = vi.spyOn(CanvasPool.prototype, 'acquire')
  const release = vi.spyOn(CanvasPool.prototype, 'release')
  const below = makeSolid('below', '#000000', { trackId: 'V0' })
  const renderer = await openTestRenderer(makeComposition([below, ...items], fields))
  const pixels = await renderer.pixelsAt(frame, ...places)
  renderer.orchestrator.dispose()
  const returned = new Set(release.mock.calls.map(([canvas]) => canvas))
  // Compared after dispose, so a canvas that is given back only there still counts as returned.
  expect(acquire.mock.results.filter(({ value }) => !returned.has(value.canvas))).toEqual([])
  return pixels.map(([red]) => red)
}

/** 100 × 100 px in the middle, whose right side is half as high as its left one. */
const pinned = (fields = {}) =>
  makeSolid('pinned', '#ff0000', {
    transform: { width: 100, height: 100 },
    cornerPin: {
      topLeft: { x: 0, y: 0 },
      bottomLeft: { x: 0, y: 0 },
      referenceWidth: 200,
      referenceHeight: 200,
      topRight: { x: 0, y: 50 },
      bottomRight: { x: 0, y: -50 },
    },
    ...fields,
  })

/**
 * The pin's 50 px are measured against a reference of 200, so on this 100 px box they come to 25.
 * The left side runs from y 40 to 140, the right one from 65 to 115. At x = 205 the top edge lies
 * near 64, which leaves y 45 outside and y 75 inside.
 */
const corners: [number, number][] = [
  [115, 45],
  [205, 45],
  [205, 75],
  [205, 90],
]

it.each(['with', 'without'])('pins the corners of a layer, %s a GPU', async (gpu) => {
  if (gpu === 'without') vi.spyOn(EffectsPipeline, 'create').mockResolvedValue(null)
  expect(await redsOf([pinned()], corners)).toEqual([255, 0, 255, 255])
  const turned = pinned({ transform: { width: 100, height: 100, rotation: 180 } })
  // The next project may mix its colours otherwise.
  for (const colorBlending of ['linear', 'srgb'] as const) {
    const reds = await redsOf([turned], corners, { colorBlending })
    // Half a turn brings the short side to the left, so now (115, 45) is empty and (205, 45) is
    // covered.
    expect(reds.map((red) => red > 250)).toEqual([false, true, true, true])
  }
})

// Against a reference of 100, 50 px on a box of 50 come to 25. A reference of 0 gives no such
// ratio, and there the same 25 is 50 px at the canvas's 160 / 320.
it.each([0, 100])('pins a layer alike in a smaller preview, set at a size of %s', (reference) => {
  const cornerPin = { ...pinned().cornerPin, referenceWidth: reference, referenceHeight: reference }
  const halved = { x: 0, y: 0, width: 50, height: 50, rotation: 0, opacity: 1 }
  const canvas = { width: 160, height: 90, logicalWidth: 320, logicalHeight: 180 } as CanvasSettings
  const quad = pinnedQuad({ item: pinned({ cornerPin }), transform: halved }, canvas)
  expect(quad?.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [50, 25],
    [50, 25],
    [0, 50],
  ])
})

it('cuts a pinned layer by the masks above before it is warped', async () => {
  // At the right edge the cut at y 60 moves to 65 + 0.2 × 50 = 75. So (207, 68) lies within the
  // pinned shape and is still empty, which a mask applied after the warp would not give.
  const mask = makeSolid('mask', '#ffffff', { trackId: 'V2', isMask: true, transform: { height: 60 } })
  // The mask leaves the middle 60 px, which the pin halves on the right.
  expect(
    await redsOf(
      [pinned(), mask],
      [
        [112, 65],
        [112, 55],
        [207, 78],
        [207, 68],
      ],
    ),
  ).toEqual([255, 0, 255, 0])
})

it('bends a layer by its puppet pins', async () => {
  const pins = [0, 0.5, 1].map((x) => ({ id: `${x}`, x, y: 0.5 }))
  const bar = makeSolid('bar', '#ff0000', { puppet: { pins }, transform: { width: 200, height: 40 } })
  const places: [number, number][] = [
    [160, 90],
    [160, 130],
    [65, 90],
  ]
  // The bar reaches from y 70 to 110. A height of 1.5 puts its middle pin at 70 + 1.5 × 40 = 130,
  // while the left end stays where it was.
  const raised = makeKeys('bar', { 'puppetPin:0.5:y': [[0, 1.5]] })
  expect(await redsOf([bar], places)).toEqual([255, 0, 255])
  expect(await redsOf([bar], places, { keyframes: [raised] })).toEqual([0, 255, 255])
})

const runner = (fields = {}) =>
  makeSolid('runner', '#ff0000', { motionBlur: true, transform: { width: 40, height: 40 }, ...fields })
/** 40 px a frame, so that the shutter sees 20 px. */
const keyframes = [
  makeKeys('runner', {
    x: [
      [0, -100],
      [5, 100],
    ],
  }),
]

it.each(['linear', 'srgb'] as const)('blurs a layer along its way in %s', async (colorBlending) => {
  const places: [number, number][] = [
    [112, 90],
    [120, 90],
    [140, 90],
    [160, 90],
    [168, 90],
  ]
  // At frame 2 the square covers x 120 to 160, and the shutter moves it 10 px either way. The
  // place at 120 is therefore covered half the time: 128 when encoded values are mixed, 188 when
  // light is mixed linearly and then encoded.
  const half = colorBlending === 'linear' ? 188 : 128
  const reds = await redsOf([runner()], places, { frame: 2, keyframes, colorBlending })
  expect(reds[1]).toBeGreaterThan(half - 25)
  expect(reds[1]).toBeLessThan(half + 25)
  expect([reds[0]! < half, reds[2], reds[4]! < half]).toEqual([true, 255, true])
  // So many faint moments still come to a whole layer.
  const motionBlur = { samplesPerFrame: 48, adaptiveSampleLimit: 48 }
  expect(
    (await redsOf([runner()], places, { frame: 2, keyframes, colorBlending, motionBlur }))[2],
  ).toBeGreaterThan(252)
  // Without blur the square ends before x = 160. A closed shutter has to give the same picture as
  // a layer with blur turned off.
  const sharp = [0, 255, 255, 0, 0]
  expect(await redsOf([runner({ motionBlur: false })], places, { frame: 2, keyframes })).toEqual(sharp)
  expect(await redsOf([runner()], places, { frame: 2, keyframes, motionBlur: { shutterAngle: 0 } })).toEqual(
    sharp,
  )
})
