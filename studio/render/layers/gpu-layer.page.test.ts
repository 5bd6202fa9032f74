/*
 * Draws a set of compositions twice in a browser, once with layers on the GPU and once with that
 * way shut, and compares the pixels. The second drawing makes ensureMedia answer false, on which
 * renderLayerOnGpu gives up. Each case builds its composition afresh for both runs. The first run
 * is also watched for half-float reads from canvases, which would mean that a layer's pixels went
 * back through the processor.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { GpuPipelineManager } from '@/gpu/pipeline-manager'
import type { ExportComposition } from '@/media/records'
import {
  FRAME,
  makeComposition,
  makeCompoundClip,
  makeNested,
  makeSolid,
  makeTransition,
} from '../frame/frame-fixture'
import { createCompositionRenderer } from '../frame/orchestrator'

/**
 * Set before the tests run; it is still unset while the tables below are built.
 */
let photo = ''

beforeAll(async () => {
  registerBuiltInEffects()
  photo = await makePhoto()
})

// Without this, ensureMedia would go on answering false, and the first drawing of the next case
// would be on a canvas too.
afterEach(() => vi.restoreAllMocks())

/** Soft colours, with an edge between them. */
async function makePhoto(): Promise<string> {
  // Gradients show small errors of colour across the picture, and the hard rectangle shows errors
  // of place.
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  const context = canvas.getContext('2d')!
  const sky = context.createLinearGradient(0, 0, FRAME.width, FRAME.height)
  sky.addColorStop(0, '#f4b860')
  sky.addColorStop(1, '#274060')
  context.fillStyle = sky
  context.fillRect(0, 0, FRAME.width, FRAME.height)
  context.fillStyle = '#30a080'
  context.fillRect(40, 30, 100, 60)
  return URL.createObjectURL(await canvas.convertToBlob())
}

const effect = (gpuEffectType: string, params: object) => ({
  id: gpuEffectType,
  effect: { type: 'gpu-effect', gpuEffectType, params },
})
/**
 * Handles of zero length make the sides between vertices straight.
 */
const vertex = (x: number, y: number) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] })
/**
 * Points lie in shares of the box, one in the middle of each side.
 */
const diamond = [vertex(0.5, 0), vertex(1, 0.5), vertex(0.5, 1), vertex(0, 0.5)]
/**
 * The transform is merged by field, so a case can give just a rotation and keep the size of 160 by
 * 90. Other fields replace the defaults whole.
 */
const picture = (fields: Record<string, unknown> = {}): TimelineItem => {
  const { transform, ...rest } = fields
  return makeSolid('layer', '', {
    type: 'image',
    src: photo,
    trackId: 'V2',
    transform: { width: 160, height: 90, ...(transform as object) },
    ...rest,
  })
}
const below = () => makeSolid('below', '#607080')
const bevel = {
  style: 'inner',
  technique: 'smooth',
  direction: 'up',
  depth: 100,
  size: 8,
  soften: 2,
  angle: 120,
  altitude: 30,
  highlightColor: '#ffffff',
  highlightOpacity: 0.75,
  highlightMode: 'screen',
  shadowColor: '#000000',
  shadowOpacity: 0.75,
  shadowMode: 'multiply',
}
const shadow = { color: '#000000', opacity: 0.6, size: 12, spread: 0, distance: 8, angle: 120 }

/**
 * Functions rather than finished compositions, as picture() reads the photo, which exists once
 * beforeAll has run.
 */
const FRAMES: Record<string, () => ExportComposition> = {
  'a picture': () => makeComposition([below(), picture()]),
  'one that is enlarged, turned and faded': () =>
    makeComposition([
      below(),
      picture({
        transform: { width: 480, height: 270, rotation: 20, opacity: 0.7, anchorX: 60, anchorY: 20 },
      }),
    ]),
  'one that is turned': () =>
    makeComposition([below(), picture({ transform: { width: 320, height: 180, rotation: 20 } })]),
  'its own mask': () => makeComposition([below(), picture({ masks: [{ path: diamond, mode: 'add' }] })]),
  'a soft mask': () =>
    makeComposition([below(), picture({ masks: [{ path: diamond, mode: 'add', feather: 20 }] })]),
  'a mask above': () =>
    makeComposition([
      below(),
      picture(),
      makeSolid('mask', '#ffffff', {
        trackId: 'V3',
        isMask: true,
        maskType: 'alpha',
        maskFeather: 6,
        shapeType: 'circle',
        transform: { width: 120, height: 120 },
      }),
    ]),
  'a luma matte': () =>
    makeComposition([
      below(),
      picture({ trackMatte: { itemId: 'matte', mode: 'luma-inverted' } }),
      makeSolid('matte', '#b0a070', { trackId: 'V3', transform: { width: 90, height: 60, opacity: 0.8 } }),
    ]),
  'an effect on a faded picture': () =>
    makeComposition([
      below(),
      picture({ transform: { opacity: 0.6 }, effects: [effect('gpu-saturation', { amount: 1.4 })] }),
    ]),
  'a shadow': () => makeComposition([below(), picture({ layerStyles: { dropShadow: shadow } })]),
  'a bevel and a stroke': () =>
    makeComposition([
      below(),
      picture({ layerStyles: { bevel, stroke: { color: '#ffffff', size: 4, position: 'outside' } } }),
    ]),
  'a satin': () =>
    makeComposition([
      below(),
      picture({ layerStyles: { satin: { color: '#000000', size: 20, distance: 16 } } }),
    ]),
  'a dissolve': () => {
    // The id is put last because picture() names its item 'layer', and the transition has to tell
    // the two clips apart.
    const clip = (id: string, from: number, fields = {}) => ({
      ...picture({ from, durationInFrames: 30, ...fields }),
      id,
    })
    // The clips meet at frame 30, which is the frame that pixelsOf draws when there is a
    // transition. The turn of the second one makes a mix-up of the two visible.
    const clips = [clip('left', 0), clip('right', 30, { transform: { rotation: 30 } })]
    return makeComposition([below(), ...clips], {
      transitions: [makeTransition('left', 'right', { trackId: 'V2', presentation: 'dissolve' })],
    })
  },
  'a composition in a box': () =>
    makeComposition(
      [below(), makeCompoundClip('clip', 'inner', { trackId: 'V2', transform: { width: 160, height: 90 } })],
      {
        compositionById: new Map([
          [
            'inner',
            makeNested('inner', [
              { ...picture(), trackId: 'V1' },
              makeSolid('dot', '#ff0000', { trackId: 'V2', blendMode: 'multiply', transform: { width: 50 } }),
            ]),
          ],
        ]),
      },
    ),
}

async function pixelsOf(composition: ExportComposition): Promise<Uint8ClampedArray> {
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  // One in memory would be drawn without the GPU.
  const context = canvas.getContext('2d')!
  const orchestrator = await createCompositionRenderer(composition, canvas, context)
  // Sources have to be loaded before the frame is drawn, or the picture might be missing from it.
  await orchestrator.preload()
  const frame = composition.transitions.length > 0 ? 30 : 0
  await orchestrator.renderFrame(frame)
  orchestrator.dispose()
  return context.getImageData(0, 0, FRAME.width, FRAME.height).data as Uint8ClampedArray
}

/** The share of the values that lie further apart than one step of 255, in percent; both as they cover what is below. */
function shareApart(first: Uint8ClampedArray, second: Uint8ClampedArray): number {
  // Colours are weighed by their alpha, so that a difference in nearly clear pixels counts for
  // little. A value of 200 under an alpha of 51 counts as 40; the alpha itself, each fourth value,
  // is compared as it is.
  const valueAt = (pixels: Uint8ClampedArray, at: number) =>
    at % 4 === 3 ? pixels[at]! : (pixels[at]! * pixels[at - (at % 4) + 3]!) / 255
  // The hundredth above 1 leaves room for what multiplying and dividing adds to a difference of
  // one step.
  const apart = first.filter((_, at) => Math.abs(valueAt(first, at) - valueAt(second, at)) > 1.01)
  return (100 * apart.length) / first.length
}

it.each(Object.keys(FRAMES))('draws %s on the GPU as on a canvas, and reads no half floats', async (name) => {
  // The spy still calls the real method, which pixelsOf needs for its result.
  const read = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData')
  const onGpu = await pixelsOf(FRAMES[name]!())
  // Checked before the second drawing, whose reads would be counted as well. The read in pixelsOf
  // passes no settings and so drops out of the filter.
  expect(read.mock.calls.filter(([, , , , settings]) => settings?.pixelFormat === 'rgba-float16')).toEqual([])
  // Set after the first drawing is finished, so that just the second one falls back to canvases.
  vi.spyOn(GpuPipelineManager.prototype, 'ensureMedia').mockReturnValue(false)
  // Canvases soften edges and blurs a little otherwise, and an effect can make a rounding larger.
  expect(shareApart(onGpu, await pixelsOf(FRAMES[name]!()))).toBeLessThan(1.5)
})
