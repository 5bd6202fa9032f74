/*
 * Renders small compositions and checks effects that draw on other frames or other layers by
 * reading single red values along the middle row. Most tests use a white bar that moves at a
 * constant 8 px per frame, so an expected place follows from a frame number by arithmetic. Tests
 * open renderers through openRenderer, which puts them in a shared list that is emptied and
 * disposed after each test. Where a result must not depend on playback order, a cut or an export
 * range, two renders of the same moment are compared.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { CanvasPool } from '@/base/canvas-pool'
import { splitClip } from '@/document/core/clip-pieces'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import type { EffectValues, ItemKeyframes, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeKeys, makeSolid } from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

beforeAll(registerBuiltInEffects)

const open: TestRenderer[] = []

afterEach(() => {
  // splice empties the list while handing over its contents, so a renderer is not disposed again
  // after the next test.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
  // The canvas test spies on the prototype of the pool, which all pools share, so the spies have
  // to go before another test runs.
  vi.restoreAllMocks()
})

/**
 * The id equals the type, which is why the keyframe path in the write-on test holds the same name
 * twice.
 */
const effect = (type: string, params: EffectValues = {}) => ({
  id: type,
  effect: { type: 'gpu-effect', gpuEffectType: type, params },
})

/** 30 px wide and 8 px further right on each frame, its centre at 160 on frame 10. */
const runner = (effects: object[], fields = {}): TimelineItem =>
  makeSolid('runner', '#ffffff', { transform: { width: 30, height: 120 }, effects, ...fields })

/**
 * Offsets from the middle of the frame. On frame 12 x is -80 + 12 * 8 = 16, which puts the centre
 * at 176 and the bar over 161 to 191.
 */
const way = makeKeys('runner', {
  x: [
    [0, -80],
    [20, 80],
  ],
})

/** Black on the left, white on the right; it only feeds effects. */
const ramp = makeSolid('ramp', '', {
  trackId: 'V9',
  hidden: true,
  fillType: 'linear',
  gradientStops: [
    { position: 0, color: '#000000' },
    { position: 100, color: '#ffffff' },
  ],
})

async function openRenderer(
  items: readonly TimelineItem[],
  fields: Partial<ExportComposition> = {},
): Promise<TestRenderer> {
  // The fields come last, so a test that brings its own keyframes replaces the usual motion
  // instead of adding to it.
  const composition = makeComposition(items, { backgroundColor: '#000000', keyframes: [way], ...fields })
  const renderer = await openTestRenderer(composition)
  open.push(renderer)
  return renderer
}

/** The red of the pixels across the middle of the frame. */
async function redsAt({ pixelsAt }: TestRenderer, frame: number, ...places: number[]): Promise<number[]> {
  const pixels = await pixelsAt(frame, ...places.map((x): [number, number] => [x, 90]))
  return pixels.map(([red]) => red)
}

it.each([
  ['alone', {}],
  ['in 3D', { threeD: true }],
])('trails fading echoes behind a layer %s, the same whichever frame came before', async (_, fields) => {
  const echoes = [runner([effect('gpu-echo', { echoTime: -0.2, numberOfEchoes: 2 })], fields)]
  // At 30 frames a second, 0.2 seconds are 6 frames or 48 px. From 176 on frame 12 the two echoes
  // therefore lie at 128 and 80, and 32 is where a third one would be.
  const places = [176, 128, 80, 32]
  const reds = await redsAt(await openRenderer(echoes), 12, ...places)
  expect(reds[0]).toBe(255)
  expect(reds[1]).toBeGreaterThan(reds[2]! + 20)
  expect(reds[2]).toBeGreaterThan(20)
  expect(reds[3]).toBe(0)

  const playing = await openRenderer(echoes)
  // Frames 0 and 6 are the very ones that frame 12 echoes, and 18 lies after it, so leftovers from
  // earlier drawing or from a jump backwards would show up as a difference.
  for (const frame of [0, 6, 18]) await playing.pixelsAt(frame)
  expect(await redsAt(playing, 12, ...places)).toEqual(reds)
})

it('draws each frame of a layer once for all frames that echo it, and gives every canvas back', async () => {
  const acquire = vi.spyOn(CanvasPool.prototype, 'acquire')
  const release = vi.spyOn(CanvasPool.prototype, 'release')
  const renderer = await openRenderer([runner([effect('gpu-echo', { numberOfEchoes: 5 })])])
  await renderer.pixelsAt(10)
  const first = acquire.mock.calls.length
  await renderer.pixelsAt(11)
  // If the echoed frames were drawn anew, frame 11 would take about as many canvases as frame 10
  // did.
  expect(acquire.mock.calls.length - first).toBeLessThan(first / 2)
  const returned = new Set(release.mock.calls.map(([canvas]) => canvas))
  // Canvases are compared by identity, as a pool can hand out the same one several times.
  expect(acquire.mock.results.filter(({ value }) => !returned.has(value.canvas))).toEqual([])
})

it('shows the past where a map is dark and the future where it is bright', async () => {
  const params = { mapLayer: 'ramp', maxTime: 0.2, timeResolution: 30 }
  // On frame 10 the bar covers 145 to 175. The places 142 and 178 lie outside it, so they can be
  // white only through a slightly earlier and a slightly later frame.
  const renderer = await openRenderer([runner([effect('gpu-time-displacement', params)]), ramp])
  // The ramp runs the way that the layer moves, so its sides are taken from where it was and will be.
  expect(await redsAt(renderer, 10, 130, 142, 178, 190)).toEqual([0, 255, 255, 0])
})

it('blurs a layer along its motion, and one without another frame not at all', async () => {
  const blur = effect('gpu-pixel-motion-blur', { shutterAngle: 360 })
  // The bar starts at 145 on frame 10, so light at 143 comes from the blur alone.
  const moving = await redsAt(await openRenderer([runner([blur])]), 10, 160, 143)
  expect(moving[0]).toBe(255)
  expect(moving[1]).toBeGreaterThan(10)
  // Keyframes count from the start of the item, so frame 10 is its frame 0: the centre is at 80,
  // the bar starts at 65, and 63 has to stay black.
  const short = await openRenderer([runner([blur], { from: 10, durationInFrames: 1 })])
  expect(await redsAt(short, 10, 80, 63)).toEqual([255, 0])
})

it.each([
  ['echoes', runner([effect('gpu-echo', { echoTime: -0.2, numberOfEchoes: 2 })])],
  [
    'pixels from other frames',
    runner([effect('gpu-time-displacement', { mapLayer: 'ramp', maxTime: 0.2, timeResolution: 30 })]),
  ],
  ['blur along the motion', runner([effect('gpu-pixel-motion-blur', { shutterAngle: 360 })])],
  ['a fade', runner([], { fadeIn: 0.6, fadeOut: 0.6 })],
])('%s of a layer go on over a cut', async (_, layer) => {
  const { left, right } = splitClip(layer, 11, 30)!
  // The right half starts 11 frames later, so its keys move by as much to keep the motion
  // unbroken.
  const keyframes = [way, shiftItemKeyframes(way, right.id, 11)]
  const whole = await openRenderer([layer, ramp])
  const cut = await openRenderer([left, right, ramp], { keyframes })
  const places = Array.from({ length: 80 }, (_, at) => 2 + 4 * at)
  // Frame 10 is the last of the left half and 11 the first of the right. On frame 16 the first
  // echo comes from frame 10, across the cut.
  for (const frame of [7, 10, 11, 12, 16]) {
    expect(await redsAt(cut, frame, ...places), `frame ${frame}`).toEqual(
      await redsAt(whole, frame, ...places),
    )
  }
})

it('evens out noise and keeps edges', async () => {
  const canvas = new OffscreenCanvas(320, 180)
  const context = canvas.getContext('2d')!
  const noise = context.createImageData(320, 180)
  for (let at = 0, seed = 1; at < noise.data.length; at += 4) {
    // A generator with a fixed seed gives the same noise on each run. The products stay below
    // 2^53, so they are exact.
    seed = (seed * 16807) % 2147483647
    // A row is 320 * 4 = 1280 bytes, so the left 160 pixels are around 60 and the others around
    // 180, each off by at most 12. The first seed is 16807, whose remainder by 25 is 7, which
    // gives 60 + 7 - 12 = 55.
    const gray = (at % 1280 < 640 ? 60 : 180) + (seed % 25) - 12
    noise.data.set([gray, gray, gray, 255], at)
  }
  context.putImageData(noise, 0, 0)
  const src = URL.createObjectURL(await canvas.convertToBlob())
  const film = (strength: number) =>
    makeSolid('film', '', {
      type: 'image',
      src,
      mediaId: 'noise',
      effects: [effect('gpu-video-denoise', { strength })],
    })
  const places = Array.from({ length: 60 }, (_, at) => 20 + at)
  const spreadOf = async (strength: number) => {
    const reds = await redsAt(await openRenderer([film(strength)]), 5, ...places)
    return Math.max(...reds) - Math.min(...reds)
  }
  expect(await spreadOf(60)).toBeLessThan((await spreadOf(0)) / 2)
  // These places lie on both sides of the edge at 160, where the gray steps by 120 before noise;
  // smoothing across the edge would shrink that.
  const [left, right] = await redsAt(await openRenderer([film(60)]), 5, 157, 162)
  expect(right! - left!).toBeGreaterThan(90)
})

it('moves the pixels of a layer, and of all below an adjustment layer, by another one', async () => {
  const shift = effect('gpu-displacement-map', { mapLayer: 'ramp', maxHorizontal: 60, maxVertical: 0 })
  const box = (fields = {}) =>
    makeSolid('box', '#ff0000', { transform: { width: 100, height: 100 }, ...fields })
  const lens = makeSolid('lens', '', { type: 'adjustment', trackId: 'V2', effects: [shift] })
  for (const items of [
    [box({ effects: [shift] }), ramp],
    [box(), lens, ramp],
  ]) {
    // Both edges come nearer, as the map looks outwards on both sides.
    expect(await redsAt(await openRenderer(items), 0, 115, 130, 190, 205)).toEqual([0, 255, 255, 0])
  }
})

it('writes on along the way that its brush has come', async () => {
  const brush = effect('gpu-write-on', { brushX: 0.1, brushY: 0.5, brushSize: 20 })
  const keyframes = [
    makeKeys('board', {
      'effect:gpu-write-on:gpu-write-on:brushX': [
        [0, 0.1],
        [20, 0.9],
      ],
    }),
  ]
  const renderer = await openRenderer([makeSolid('board', '#000000', { effects: [brush] })], { keyframes })
  // Halfway through its keys the brush is at 0.5 of the width, which is 160. It started at 32, so
  // 40 and 150 lie on its way and 250 is still ahead.
  const [start, halfway, ahead] = await redsAt(renderer, 10, 40, 150, 250)
  expect([start, halfway, ahead]).toEqual([255, 255, 0])
})

it('draws a part of a film as the whole shows it', async () => {
  await loadExpressionEngine()
  const source = 'value + time * 90'
  const moving: ItemKeyframes = {
    itemId: 'runner',
    properties: [],
    expressions: [{ type: 'expression', targetProperty: 'x', enabled: true, source }],
  }
  const grain = makeSolid('film', '#808080', { effects: [effect('gpu-grain', { amount: 1, speed: 1 })] })
  const whole = makeComposition([grain, runner([], { trackId: 'V2' })], { keyframes: [moving] })
  const items = whole.tracks.flatMap((track) => track.items)
  // The part begins at frame 30, so its frame 10 has to match frame 40 of the whole.
  const part = convertTimelineToComposition({ ...whole, items, inPoint: 30, outPoint: 60, compositions: [] })
  const places = [20, 60, 100, 140, 180, 230, 280, 300]
  const inWhole = await redsAt(await openRenderer(items, whole), 40, ...places)
  // By frame 40 the expression has moved the bar 40 / 30 * 90 = 120 px, to 280. Had time started
  // again with the part, the bar would be at 190 there.
  expect(inWhole[6]).toBe(255)
  expect(await redsAt(await openRenderer([], part), 10, ...places)).toEqual(inWhole)
})
