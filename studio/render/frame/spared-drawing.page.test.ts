/*
 * Draws small compositions through the composition renderer in two ways and compares the pixels: a
 * part of the frame against the whole, a canvas in memory against the GPU, or a picture handed to
 * a taker against the canvas. `open` puts the renderer and its context into two shared variables,
 * which `pixelsOf`, `lightOf` and `differingShare` then use. Another `open` replaces both, so
 * pixels have to be read from the old context before it. Most comparisons leave room for rounding,
 * as a largest difference per value or a share of values that may lie beyond it.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { EffectsPipeline } from '@/effects/pipeline'
import { LinearCompositor } from '@/gpu/compositing/linear-compositor'
import { TexturePixels } from '@/gpu/compositing/texture-pixels'
import type { RenderMode } from '@/gpu/shaders/records'
import { makeTestPicture, makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition } from '@/media/records'
import {
  FRAME,
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
  makeTransition,
} from './frame-fixture'
import { createCompositionRenderer, type RenderOrchestrator } from './orchestrator'
import { largestDifference } from './picture-fixture'
import { makeTaker } from './renderer-fixture'

/**
 * Made once for all tests, as large as the frame. A JPEG has no alpha, so the photo is opaque
 * wherever it lies.
 */
const src = URL.createObjectURL(await makeTestPicture(FRAME.width, FRAME.height, 'image/jpeg'))
const photo = makeSolid('photo', '', { type: 'image', src, mediaId: 'photo' })

/**
 * Both belong to the composition opened last; `open` overwrites them without disposing what they
 * held.
 */
let renderer: RenderOrchestrator
let context: OffscreenCanvasRenderingContext2D

beforeAll(registerBuiltInEffects)

afterEach(() => {
  // Reaches only the renderer opened last. Where a loop has disposed that one already, this is a
  // second call, which `dispose` has to bear.
  renderer.dispose()
  // The spies sit on prototypes that all tests share, so a call count or a replaced method would
  // otherwise leak into the next test.
  vi.restoreAllMocks()
})

async function open(
  composition: ExportComposition,
  willReadFrequently = false,
  mode?: RenderMode,
): Promise<void> {
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  // With `willReadFrequently` the canvas is kept in memory; that is what makes the renderer take
  // its way without the GPU in the tests below.
  context = canvas.getContext('2d', { willReadFrequently })!
  renderer = await createCompositionRenderer(composition, canvas, context, { mode })
  // Media are loaded before the first frame, so that a comparison does not depend on how fast a
  // picture opens.
  await renderer.preload()
}

async function pixelsOf(
  composition: ExportComposition,
  frame = 0,
  isInMemory = false,
  mode?: RenderMode,
): Promise<Uint8ClampedArray> {
  await open(composition, isInMemory, mode)
  await renderer.renderFrame(frame)
  // Four values for each pixel, in the order red, green, blue, alpha, row by row from the top
  // left.
  return context.getImageData(0, 0, FRAME.width, FRAME.height).data
}

/**
 * At 70 by 40 it covers 2,800 pixels. That leaves room for a blur or a turn to widen the part to
 * be composed while it stays below half a frame.
 */
const small = { trackId: 'V2', transform: { width: 70, height: 40, x: 60, y: -30, opacity: 0.5 } }
const captions = makeSolid('captions', '', {
  type: 'subtitle',
  source: { type: 'transcript' },
  trackId: 'V2',
  fontSize: 12,
  transform: { y: 50, height: 40, opacity: 0.8 },
  cues: [{ id: 'cue', startSeconds: 0, endSeconds: 2, text: 'Hg' }],
  captionPresentation: { recipeId: 'noir', recipeVersion: 1, position: { xPercent: 50, yPercent: 20 } },
})
const fadedTitle = makeSolid('title', '', {
  type: 'text',
  text: 'Harbour',
  fontSize: 40,
  color: '#ffee88',
  trackId: 'V2',
  transform: { opacity: 0.7 },
})
/**
 * One effect on the small shape, with the type serving as id too. Without `params` the effect runs
 * on its defaults.
 */
const withEffect = (type: string, params = {}) =>
  makeSolid('dot', '#ff0000', {
    ...small,
    effects: [{ id: type, effect: { type: 'gpu-effect', gpuEffectType: type, params } }],
  })
/**
 * The gradient runs from pure green to pink, so the key meets a whole range of colours instead of
 * a single one, and the saturation after it has something left to grade.
 */
const keyed = makeSolid('keyed', '', {
  trackId: 'V2',
  fillType: 'linear',
  gradientStartColor: '#00ff00',
  gradientEndColor: '#ff4080',
  effects: ['gpu-chroma-key', 'gpu-saturation'].map((gpuEffectType) => ({
    id: gpuEffectType,
    effect: { type: 'gpu-effect', gpuEffectType, params: {} },
  })),
})
const nested = {
  compositionById: new Map([['inner', makeNested('inner', [photo, makeSolid('dot', '#ff0000', small)])]]),
}

// Each row holds a name, the items and further fields of the composition. The layer above the
// lowest one must stay small, since the test demands a part of less than half the frame.
it.each<[string, TimelineItem[], Partial<ExportComposition>]>([
  ['a faded shape', [photo, makeSolid('dot', '#ff0000', small)], {}],
  ['a blend mode', [photo, makeSolid('dot', '#ff0000', { ...small, blendMode: 'linear-light' })], {}],
  [
    'a title in a box as large as the frame',
    [photo, makeSolid('title', '', { type: 'text', text: 'Hg', fontSize: 30, color: '#fff', trackId: 'V2' })],
    {},
  ],
  ['captions that were moved off their box', [photo, captions], {}],
  [
    'a layer that reaches past the frame',
    [photo, makeSolid('dot', '#0f0', { ...small, rotation: 30, transform: { ...small.transform, x: 160 } })],
    {},
  ],
  ['a graded layer', [photo, withEffect('gpu-hue-shift', { shift: 0.3 })], {}],
  ['a layer that blurs past its edges', [photo, withEffect('gpu-gaussian-blur', { radius: 8 })], {}],
  ['a key', [photo, withEffect('gpu-chroma-key')], {}],
  ['a streak', [photo, withEffect('gpu-directional-blur', { angle: 30, length: 8 })], {}],
  ['a lens blur', [photo, withEffect('gpu-lens-blur')], {}],
  ['the same in a nested composition', [makeCompoundClip('clip', 'inner')], nested],
  ['a faded shape on a colour instead', [makeSolid('dot', '#ff0000', small)], { backgroundColor: '#3060a0' }],
])('composes only the part of a photo that %s lies on, with the same pixels', async (_, items, fields) => {
  // The spy still calls the real method; it only records the size with which composing begins.
  const begin = vi.spyOn(LinearCompositor.prototype, 'begin')
  const spared = await pixelsOf(makeComposition(items, fields))
  // The last call counts, because composing may begin more than once, as for a nested composition.
  const [width, height] = begin.mock.lastCall!
  expect(width * height).toBeLessThan((FRAME.width * FRAME.height) / 2)
  renderer.dispose()

  // Taken before the spy replaces it. Read afterwards it would be the spy itself, which would then
  // call itself without end.
  const { applyTextureEffectsToTexture: applyEffects } = EffectsPipeline.prototype
  vi.spyOn(EffectsPipeline.prototype, 'applyTextureEffectsToTexture').mockImplementation(function (
    this: EffectsPipeline,
    ...request
  ) {
    // Only these six arguments are passed on, so that anything after `colorSpace` is dropped and
    // the effects run without it for the picture to compare with.
    const [input, effects, output, width, height, colorSpace] = request
    return applyEffects.call(this, input, effects, output, width, height, colorSpace)
  })
  // It shows nothing, yet it might anywhere.
  const anywhere = makeSolid('anywhere', '#ffffff', { trackId: 'V9', transform: { opacity: 0 } })
  // The spy on `begin` is still in place here, so its last call now belongs to this second
  // drawing.
  const whole = await pixelsOf(makeComposition([...items, anywhere], fields))
  // Makes sure that the extra layer did force the whole frame. Otherwise two pictures composed in
  // part would be compared, and their agreement would prove nothing.
  expect(begin.mock.lastCall!.slice(0, 2)).toEqual([FRAME.width, FRAME.height])
  // A value may be off by one for rounding. On failure the index tells the place: divided by four
  // it gives the pixel, and the remainder gives the channel.
  expect(spared.findIndex((value, at) => Math.abs(value - whole[at]!) > 1)).toBe(-1)
})

it('tells the light of the whole frame where it composed a part of it on a colour', async () => {
  const dot = makeSolid('dot', '#ff0000', small)
  const anywhere = makeSolid('anywhere', '#ffffff', { trackId: 'V9', transform: { opacity: 0 } })
  const part = await lightOf([dot])
  renderer.dispose()
  const whole = await lightOf([dot, anywhere])
  // Two empty readouts would be equal as well, so the length is checked first: it must exceed one
  // value per pixel of the whole frame.
  expect(part.length).toBeGreaterThan(FRAME.width * FRAME.height)
  // No tolerance here, unlike for canvas pixels: the halves have to agree bit for bit.
  expect(part).toEqual(whole)
})

async function lightOf(items: TimelineItem[]): Promise<Uint16Array> {
  await open(makeComposition(items, { backgroundColor: '#3060a0' }))
  await renderer.renderFrame(0)
  const { device, texture } = renderer.getLinearLight()!
  // The halves are copied with `slice`, so the result does not depend on what becomes of the array
  // that the callback was given.
  return new TexturePixels(device).readHalves(texture, (halves) => halves.slice())
}

/**
 * Follows the first photo at frame 30 and is mirrored. Both sides of the cut would look alike
 * otherwise, and a transition that showed the wrong one would pass.
 */
const next = { ...photo, id: 'next', from: 30, transform: { ...photo.transform, flipHorizontal: true } }
const cut = [{ ...photo, durationInFrames: 30 }, next as TimelineItem]
const joinedBy = (presentation: string) => ({
  transitions: [makeTransition('photo', 'next', { presentation })],
})

it.each<[string, TimelineItem[], Partial<ExportComposition>]>([
  ['a faded shape', [photo, makeSolid('dot', '#ff0000', small)], {}],
  ['a fading title over a colour', [fadedTitle], { backgroundColor: '#3060a0' }],
  ['a fade with a title', [...cut, fadedTitle], joinedBy('fade')],
  ['a dissolve', cut, joinedBy('dissolve')],
  ['a faded layer that blends', [photo, makeSolid('dot', '#ff8000', { ...small, blendMode: 'overlay' })], {}],
])('draws %s on a canvas in memory without the GPU, with the same pixels', async (_, items, fields) => {
  const composition = makeComposition(items, fields)
  // Frame 26 lies four frames before the cut at 30, for the rows that have a transition.
  const drawn = await pixelsOf(composition, 26)
  renderer.dispose()
  // Set up only after the first drawing, so that just the calls of the drawing in memory are
  // counted.
  const begin = vi.spyOn(LinearCompositor.prototype, 'begin')
  const inMemory = await pixelsOf(composition, 26, true)
  expect(begin).not.toHaveBeenCalled()
  // Where a picture is scaled, hard edges inside it fall between pixels in another way.
  const others = drawn.filter((value, at) => Math.abs(value - inMemory[at]!) > 1)
  // Less than one value in a hundred may be off by more than one: of 1,000 values, nine at most.
  expect(others.length / drawn.length).toBeLessThan(0.01)
})

// Once with plain drawing over the photo and once with a blend mode, as the keyed layer has to be
// put on what lies below in both cases.
it.each([{}, { blendMode: 'screen' } as const])(
  'keys and grades a layer of a preview in memory: %o',
  async (blend) => {
    const composition = makeComposition([photo, { ...keyed, ...blend }])
    const drawn = await pixelsOf(composition, 0, false, 'preview')
    renderer.dispose()
    const begin = vi.spyOn(LinearCompositor.prototype, 'begin')
    const inMemory = await pixelsOf(composition, 0, true, 'preview')
    expect(begin).not.toHaveBeenCalled()
    // Bounds the worst single value instead of a share, so not even one pixel at the soft edge of
    // the key may stray by 8 or more.
    expect(largestDifference(drawn, inMemory)).toBeLessThan(8)
  },
)

// A half turn or a mirroring keeps the size of the picture. Only the anchor at its left edge
// throws it out of the frame, so a check of the size alone would wrongly take all below it as
// hidden.
it.each([
  ['turned', { rotation: 180, anchorX: 0 }],
  ['mirrored', { flipHorizontal: true, anchorX: 0 }],
])('shows what lies below a picture that is %s aside', async (_, transform) => {
  const below = makeSolid('below', '#00ff00')
  const aside = { ...photo, trackId: 'V2', transform: { ...photo.transform, ...transform } } as TimelineItem
  const pixels = await pixelsOf(makeComposition([below, aside]))
  // The last four values are the bottom right pixel, which must be the pure, opaque green of the
  // lowest layer.
  expect([...pixels.slice(-4)]).toEqual([0, 255, 0, 255])
})

it('shows the background through a hole in a nested composition that is opaque otherwise', async () => {
  // Its blend mode cuts its own shape out of the photo below instead of painting white, which
  // leaves a strip 100 wide without any cover.
  const hole = makeSolid('hole', '#ffffff', {
    trackId: 'V2',
    blendMode: 'silhouette-alpha',
    transform: { width: 100 },
  })
  const inner = makeNested('inner', [photo, hole])
  const composition = makeComposition([makeCompoundClip('clip', 'inner')], {
    compositionById: new Map([['inner', inner]]),
    backgroundColor: '#00ff00',
  })
  const pixels = await pixelsOf(composition)
  // Index of the red value of the pixel in the middle: rows above times width, plus the column,
  // times four. In a frame of 8 by 4 that is 4 * (2 * 8 + 4) = 80. Both sides must be even, or the
  // index is no whole number.
  const middle = 4 * ((FRAME.height / 2) * FRAME.width + FRAME.width / 2)
  expect([...pixels.slice(middle, middle + 4)]).toEqual([0, 255, 0, 255])
})

it.each([
  ['a still', (still: TimelineItem) => still],
  ['a compound clip that stands still', () => makeCompoundClip('clip', 'inner')],
])('draws a frame of %s anew only when it shows something else', async (_, makeLowest) => {
  const grade = { type: 'gpu-effect', gpuEffectType: 'gpu-saturation', params: { amount: 0.5 } }
  const still = { ...photo, effects: [{ id: 'grade', effect: grade }] } as TimelineItem
  // Visible from frame 10 up to and including 29.
  const late = makeSolid('late', '#ff0000', { trackId: 'V2', from: 10, durationInFrames: 20 })
  // Keyframes count from the start of their item, so the opacity falls from 1 at frame 10 to 0.5
  // at frame 12 and stays there.
  const keyframes = [
    makeKeys('late', {
      opacity: [
        [0, 1],
        [2, 0.5],
      ],
    }),
  ]
  const compositionById = new Map([['inner', makeNested('inner', [still])]])
  await open(makeComposition([makeLowest(still), late], { keyframes, compositionById }))
  const drawn: number[] = []
  for (const frame of [0, 1, 9, 10, 11, 15, 22, 23, 24, 30, 31]) {
    // Clears one pixel as a tell-tale. If the renderer skips the frame, the pixel stays
    // transparent; if it draws, the lowest layer fills it again and its alpha is back at 255.
    context.clearRect(0, 0, 1, 1)
    await renderer.renderFrame(frame)
    if (context.getImageData(0, 0, 1, 1).data[3] === 255) drawn.push(frame)
  }
  // The first frame is drawn in any case. The late layer appears at 10, is fading at 11, has
  // settled by 15 and is gone at 30; 22 to 24 and 31 repeat what is already there.
  expect(drawn).toEqual([0, 10, 11, 15, 30])
})

it('hands over the picture of a film with the layers above it', async () => {
  const file = await makeTestVideo({ ...FRAME, fps: 30, frames: 12, format: 'mp4' })
  const source = { src: URL.createObjectURL(file), sourceStart: 3, sourceFps: 30, sourceDuration: 12 }
  const film = (fields = {}) => makeSolid('film', '', { type: 'video', ...source, ...fields })
  const dot = makeSolid('dot', '#ff8000', small)
  const compositionById = new Map([['inner', makeNested('inner', [film(), dot])]])
  // Gives the picture that the renderer hands over for frame 4, or undefined if it hands over
  // none. The caller owns the picture and has to close it.
  const handedOver = async (...items: TimelineItem[]) => {
    const taken: VideoFrame[] = []
    await open(makeComposition(items, { backgroundColor: '#000000', compositionById }), true)
    await renderer.renderFrame(
      4,
      makeTaker((picture) => taken.push(picture)),
    )
    return taken[0]
  }
  const plain = await handedOver(makeSolid('lower', '#ff0000'), film({ trackId: 'V2' }))
  // The film starts at its frame 3, so frame 4 of the composition shows number 3 + 4 = 7. The red
  // layer below is covered and must not prevent the handing over.
  expect(readFrameNumber(plain!)).toBe(7)
  plain!.close()

  const large = await makeTestVideo({ width: 960, height: 540, fps: 30, frames: 12, format: 'mp4' })
  const largeFilm = { src: URL.createObjectURL(large) }
  const whole = await handedOver(film(largeFilm))
  // At least, not exactly: the coded width of a video frame may include padding.
  expect(whole!.codedWidth).toBeGreaterThanOrEqual(960) // for the encoder to scale
  whole!.close()

  const zoomed = { transform: { width: 480, height: 270, x: -30, y: 20 } }
  for (const items of [
    [film(), dot],
    [film(largeFilm), dot],
    [film(zoomed)],
    [film({ ...largeFilm, ...zoomed }), dot],
    [film({ transform: { x: 40, opacity: 0.99 } }), dot],
    [film({ crop: { left: 0.1 } })],
    [makeCompoundClip('clip', 'inner')],
  ]) {
    renderer.dispose()
    const picture = await handedOver(...items)
    // The same frame once more, now without a taker, so that it lands on the canvas.
    await renderer.renderFrame(4)
    const drawn = context.getImageData(0, 0, FRAME.width, FRAME.height).data
    // Drawn at its own size over the whole canvas, so what is read next is the picture and no
    // longer the drawing.
    context.drawImage(picture!, 0, 0)
    picture!.close()
    const given = context.getImageData(0, 0, FRAME.width, FRAME.height).data
    // Films have half as many colours as pixels, so that those at edges differ.
    const others = drawn.filter((value, at) => at % 4 < 3 && Math.abs(value - given[at]!) > 4)
    // Alpha is left out of the count but not of the total. As a quarter of all values cannot
    // differ, 0.015 of all means 0.02 of the colour values.
    expect(others.length / drawn.length).toBeLessThan(0.015)
  }

  // With each of these changes the renderer must hand over nothing.
  for (const change of [
    { transform: { flipHorizontal: true } },
    { transform: { rotation: 180 } },
    { isReversed: true },
    {
      effects: [{ id: 'glow', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-glow', params: {} } }],
    },
  ]) {
    renderer.dispose()
    // The change stands on both sides only so that a failure names it.
    expect([change, await handedOver(film(change))]).toEqual([change, undefined])
  }
})

it('joins and grades films on their planes, with the same pixels', async () => {
  // Sixty frames leave film beyond the cut on both sides: the left clip uses 0 to 29 and could run
  // on, and the right one starts at 20 and could begin earlier.
  const file = await makeTestVideo({ ...FRAME, fps: 30, frames: 60, format: 'mp4' })
  const source = { type: 'video', src: URL.createObjectURL(file), sourceFps: 30, sourceDuration: 60 }
  const withEffects = (...effects: [gpuEffectType: string, params: object][]) => ({
    effects: effects.map(([gpuEffectType, params]) => ({
      id: gpuEffectType,
      effect: { type: 'gpu-effect', gpuEffectType, params },
    })),
  })
  const graded = withEffects(['gpu-color-wheels', { temperature: 60, gain: 1.2 }])
  const shaded = withEffects(['gpu-vignette', { amount: 0.8, roundness: 1.3 }])
  // Within this test it hides the `small` shape from above.
  const small = { ...graded, transform: { width: 200, height: 120, x: 20 } }
  // Spread after the fields of the film, `src: undefined` takes its source away, so the right side
  // is a title alone.
  const card = { type: 'text', text: 'At sea', fontSize: 60, color: '#ffee88', src: undefined }
  const compound = { type: 'composition', compositionId: 'inner', src: undefined }
  const inner = makeSolid('inner film', '', { ...source, ...graded, sourceStart: 0 })
  const left = makeSolid('left', '', { ...source, sourceStart: 0, durationInFrames: 30 })
  // The cut is at frame 30. The frames lie between 25 and 34, on either side of it, except for 50,
  // where the right clip is well past the transition.
  for (const [frame, presentation, direction, changes] of [
    [26, 'fade', undefined, graded],
    [33, 'dissolve', undefined, graded],
    [50, 'fade', undefined, graded],
    [31, 'fade', undefined, small],
    [33, 'dissolve', undefined, card],
    [33, 'wipe', 'from-left', compound],
    [31, 'fade', undefined, shaded],
    [27, 'wipe', 'from-right', graded],
    [33, 'wipe', 'from-top', small],
    [29, 'slide', 'from-left', shaded],
    [32, 'slide', 'from-bottom', small],
    [31, 'cover', 'from-top', small],
    [25, 'zoomThrough', undefined, shaded],
    [30, 'zoomThrough', undefined, graded],
    [33, 'additiveDissolve', undefined, graded],
    [28, 'nonAdditiveDissolve', undefined, shaded],
    [25, 'dipToColorDissolve', undefined, graded],
    [34, 'dipToColorDissolve', undefined, shaded],
    [27, 'blurDissolve', undefined, graded],
    [31, 'clockWipe', undefined, graded],
    [27, 'iris', undefined, {}],
    [29, 'edgeWipe', 'from-top', { transform: { width: 200, height: 120 } }],
  ] as const) {
    // The changes come last, since they may replace even the type and the source of the film.
    const right = makeSolid('right', '', {
      ...source,
      sourceStart: 20,
      from: 30,
      durationInFrames: 30,
      ...changes,
    })
    const transitions = [makeTransition('left', 'right', { presentation, direction })]
    const compositionById = new Map([['inner', makeNested('inner', [inner])]])
    const settings = { transitions, compositionById, backgroundColor: '#204060' }
    await open(makeComposition([left, right, fadedTitle], settings), true)
    const taken: VideoFrame[] = []
    await renderer.renderFrame(
      frame,
      makeTaker((picture) => taken.push(picture)),
    )
    // Both pictures come from the same renderer and the same frame, so the way of drawing is all
    // that can differ.
    await renderer.renderFrame(frame)
    const drawn = context.getImageData(0, 0, FRAME.width, FRAME.height).data
    context.drawImage(taken[0]!, 0, 0)
    taken[0]!.close()
    const given = context.getImageData(0, 0, FRAME.width, FRAME.height).data
    const others = drawn.filter((value, at) => Math.abs(value - given[at]!) > 5)
    // Up to 3 values in 100 may be off by more than 5; the message names the transition and the
    // frame.
    expect(others.length / drawn.length, `${presentation} ${frame}`).toBeLessThan(0.03)
    renderer.dispose()
  }
})

it('cuts, blends and tilts films on the processor, with the same pixels', async () => {
  const file = await makeTestVideo({ ...FRAME, fps: 30, frames: 12, format: 'mp4' })
  const source = { type: 'video', src: URL.createObjectURL(file), sourceFps: 30, sourceDuration: 12 }
  const under = makeSolid('under', '', { ...source, sourceStart: 0 })
  // Same film as the lower one but six frames ahead: at frame 4 they show numbers 4 and 10, so a
  // layer taken for the other shows up in the pixels.
  const over = (fields: object) =>
    makeSolid('over', '', { ...source, trackId: 'V2', sourceStart: 6, ...fields })
  const corners = [
    [0.2, 0.1],
    [0.8, 0.3],
    [0.6, 0.9],
  ]
  // Handles of zero length give the triangle straight sides.
  const path = corners.map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] }))
  const masked = (mask = {}) => ({ masks: [{ id: 'mask', path, mode: 'add', ...mask }] })
  const star = (fields = {}) =>
    makeSolid('star', '#ffffff', {
      trackId: 'V3',
      shapeType: 'star',
      points: 5,
      transform: { width: 150, height: 150 },
      ...fields,
    })
  // Refers to its matte by the id of an item, so the rows below must also contain the star or the
  // bright film.
  const matte = (itemId: string, mode: string) => ({ trackMatte: { itemId, mode } })
  const bright = makeSolid('bright', '', { ...source, trackId: 'V3', sourceStart: 3 })
  const glass = { shapeType: 'rectangle', transform: { width: 160, height: 90, x: 20 } }
  const frosted = { backgroundBlur: { size: 16 }, fillOpacity: 0.3 }
  const tilted = { threeD: true, transform: { width: 200, height: 112, rotationY: 40, rotationX: 10 } }
  const camera = makeSolid('camera', '', {
    type: 'camera',
    trackId: 'V4',
    camera: {},
    transform: { x: 30, z: -300 },
  })
  // Three corners move by different amounts and one stays, which no mere shift, turn or scaling
  // could imitate.
  const pins = { topLeft: { x: 30, y: 10 }, topRight: { x: -20, y: 30 }, bottomRight: { x: 0, y: 0 } }
  const cornerPin = {
    ...pins,
    bottomLeft: { x: 5, y: -20 },
    referenceWidth: FRAME.width,
    referenceHeight: FRAME.height,
  }
  const inner = makeNested('inner', [under, over({ blendMode: 'luminosity' })])
  const compositionById = new Map([['inner', inner]])
  for (const [name, ...items] of [
    ['a mask', under, over(masked())],
    ['a soft mask', under, over({ ...masked({ feather: 20, inverted: true }), transform: { x: 20 } })],
    ['a mask above', under, over({}), star({ isMask: true, maskType: 'alpha', maskFeather: 6 })],
    ['a matte', under, over(matte('star', 'alpha')), star()],
    ['a matte by brightness', under, over(matte('bright', 'luma-inverted')), bright],
    ['a blend mode', under, over({ blendMode: 'hue', transform: { opacity: 0.8 } })],
    ['a masked blend mode', under, over({ ...masked(), blendMode: 'screen' })],
    ['blending in a compound clip', makeCompoundClip('clip', 'inner')],
    ['frosted glass', under, star({ ...glass, layerStyles: frosted })],
    ['a plane in space', under, over(tilted)],
    ['a plane before a camera', under, over(tilted), camera],
    ['pinned corners', under, over({ cornerPin })],
  ] as [string, ...TimelineItem[]][]) {
    // Opened in memory, as the test is about the way without the GPU.
    await open(makeComposition(items, { backgroundColor: '#204060', compositionById }), true)
    expect(await differingShare(name), name).toBeLessThan(0.03)
    renderer.dispose()
  }
})

/** Of the values of a frame that was handed over, those that the canvas has otherwise. */
async function differingShare(name?: string): Promise<number> {
  const taken: VideoFrame[] = []
  await renderer.renderFrame(
    4,
    makeTaker((picture) => taken.push(picture)),
  )
  // Fails with the name of the case if nothing was handed over, before the missing picture could
  // break the drawing below.
  expect(taken, name).toHaveLength(1)
  await renderer.renderFrame(4)
  const drawn = context.getImageData(0, 0, FRAME.width, FRAME.height).data
  context.drawImage(taken[0]!, 0, 0)
  taken[0]!.close()
  const given = context.getImageData(0, 0, FRAME.width, FRAME.height).data
  // Alpha counts too, both among the differing values and in the total.
  return drawn.filter((value, at) => Math.abs(value - given[at]!) > 5).length / drawn.length
}

it('lays films over a blurred one on their planes, with the same pixels', async () => {
  const tall = await makeTestVideo({ width: 180, height: 320, fps: 30, frames: 12, format: 'mp4' })
  const source = { type: 'video', src: URL.createObjectURL(tall), sourceFps: 30, sourceDuration: 12 }
  const blur = { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur', params: { radius: 12 } }
  // The height follows from the 9 to 16 shape of the film, rounded down: a width of 320 would give
  // 568. The inset of 75 by 133 keeps nearly the same shape.
  const behind = makeSolid('behind', '', {
    ...source,
    transform: { width: FRAME.width, height: Math.floor((FRAME.width * 16) / 9) },
    effects: [{ id: 'blur', effect: blur }],
  })
  const inset = makeSolid('inset', '', {
    ...source,
    trackId: 'V2',
    transform: { width: 75, height: 133, x: 31, y: 11, opacity: 0.8 },
  })
  await open(makeComposition([behind, inset]), true)
  expect(await differingShare()).toBeLessThan(0.02)
})

it('enlarges and moves photos on their planes by less than a pixel, as the GPU does', async () => {
  // Odd sides do not halve evenly: half of them is 500.5 by 375.5, a hard case for planes that
  // store colour at half the size.
  const drawing = new OffscreenCanvas(1001, 751)
  const pen = drawing.getContext('2d')!
  pen.fillStyle = '#4070a0'
  pen.fillRect(0, 0, drawing.width, drawing.height)
  // From the largest ring to the smallest, as each one is filled and would cover any smaller one
  // drawn before it. Light and dark alternate, which leaves many edges where a shift by part of a
  // pixel would show.
  for (let ring = 40; ring > 0; ring--) {
    pen.fillStyle = `hsl(${ring * 9} 25% ${ring % 2 ? 35 : 65}%)`
    pen.beginPath()
    // An end angle of 7 is beyond a full turn of about 6.28, so the ellipse closes.
    pen.ellipse(480, 390, ring * 12, ring * 9, ring / 9, 0, 7)
    pen.fill()
  }
  const large = {
    src: URL.createObjectURL(await drawing.convertToBlob({ type: 'image/jpeg' })),
    mediaId: 'large',
  }
  // From about a third of the photo's own width over exactly its size to 1.4 times as large, with
  // fractions among them.
  for (const width of [322, 390.4, 495, 501, 700.3, 1001, 1400]) {
    const transform = { width, height: (width * 751) / 1001, x: 0.45, y: -0.7 }
    const inset = { trackId: 'V2', transform: { width: 90, height: 67.5, x: 50.3, opacity: 0.8 } }
    const composition = makeComposition([
      makeSolid('large', '', { type: 'image', ...large, transform }),
      makeSolid('inset', '', { type: 'image', ...large, ...inset }),
    ])
    await open(composition, true)
    // Two frames in a row, each cleared before it is drawn, so the later picture is what remains.
    // As nothing in the composition moves, it can be compared with frame 4 below.
    for (const frame of [4, 5]) {
      const take = (picture: VideoFrame) => {
        context.clearRect(0, 0, FRAME.width, FRAME.height)
        context.drawImage(picture, 0, 0)
        picture.close()
      }
      await renderer.renderFrame(frame, makeTaker(take))
    }
    // Has to be read before `pixelsOf`, which opens a new canvas and replaces `context`.
    const given = context.getImageData(0, 0, FRAME.width, FRAME.height).data
    renderer.dispose()
    const drawn = await pixelsOf(composition, 4)
    const squares = drawn.reduce((sum, value, at) => sum + (value - given[at]!) ** 2, 0)
    // The ratio of the peak to the mean squared error. The limit of 38 decibels stands for a mean
    // square of about 10.3, or roughly 3.2 steps of 255 per value; equal pictures give infinity
    // and pass.
    const decibels = 10 * Math.log10((255 ** 2 * drawn.length) / squares)
    expect(decibels, `${width}`).toBeGreaterThan(38)
    renderer.dispose()
  }
})
