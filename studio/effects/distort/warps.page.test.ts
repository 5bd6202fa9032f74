/*
 * Runs the warps on a real GPU device and checks where pixels came from. The source canvas stores
 * each pixel's coordinates in its colour, so a drawn colour can be turned back into a source
 * place. Setup builds one pipeline and one such canvas, which the table of cases shares; the last
 * two tests paint their own layers to check colour and edges instead.
 */
import { beforeAll, expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'

const { width, height } = TEST_SIZE
const MIDDLE = [width / 2, height / 2] as const

let pipeline: EffectsPipeline
/** Red and green tell the place of each pixel. */
let map: OffscreenCanvas

beforeAll(async () => {
  // The effects have to be registered before `effectEntry` is asked for them by id.
  registerBuiltInEffects()
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
  map = testCanvas((context) => {
    for (let x = 0; x < width; x++) {
      for (let y = 0; y < height; y++) {
        // Steps of 3 and 6 per pixel stay below 255 in a 64 by 36 frame, the size the expected
        // places are written for.
        context.fillStyle = `rgb(${x * 3} ${y * 6} 0)`
        context.fillRect(x, y, 1, 1)
      }
    }
  })
})

/** Which place of the picture shows at a pixel; null where nothing does. */
function sourceAt(id: string, params: EffectValues, x: number, y: number): [x: number, y: number] | null {
  const drawn = pipeline.applyEffectsToCanvas(map, [effectEntry(id, params)])!
  const [red, green, , alpha] = readPixels(drawn)(x, y)
  // A transparent pixel has no colour to decode, so it can't be mistaken for place (0, 0).
  return alpha === 0 ? null : [red / 3, green / 6]
}

/**
 * Builds the liquify parameter as the JSON text it is stored in, with one stroke whose points are
 * shares of the frame.
 */
const painted = (tool: string, ...points: number[][]) =>
  JSON.stringify({ aspect: width / height, strokes: [{ tool, size: 0.5, pressure: 100, points }] })

it.each<
  [what: string, id: string, EffectValues, at: readonly [number, number], from: [number, number] | null]
>([
  ['a layer scaled to nothing', 'gpu-transform', { scaleHeight: 0 }, MIDDLE, null],
  ['a layer moved by a quarter', 'gpu-transform', { positionX: 0.75 }, [40, 20], [24, 20]],
  ['a quarter turn clockwise', 'gpu-transform', { rotation: 90 }, [32, 26], [40, 18]],
  ['what left on the right', 'gpu-offset', { shiftX: 0.25, shiftY: 0 }, [4, 9], [52, 9]],
  ['the rim that a lens opens', 'gpu-lens-distortion', { amount: 0.5 }, [1, 1], null],
  ['the middle of a tile', 'gpu-motion-tile', { tileWidth: 50, tileHeight: 50 }, MIDDLE, [32, 18]],
  ['a tile folded over at its edge', 'gpu-motion-tile', { tileWidth: 50 }, [12, 9], [7, 9]],
  ['a grid point and the picture on it', 'gpu-mesh-warp', { mesh33X: 0.5625 }, [36, 18], [32, 18]],
  ['what a corner pulled inward left', 'gpu-bezier-warp', { topLeftX: 0.3, topLeftY: 0.3 }, [2, 2], null],
  [
    'what the brush took along',
    'gpu-liquify',
    { strokes: painted('warp', [0.375, 0.5], [0.5, 0.5]) },
    MIDDLE,
    [24, 18],
  ],
  ['a painting that nobody can read', 'gpu-liquify', { strokes: '{"strokes":3}' }, MIDDLE, [32, 18]],
  ['a pinned edge in a storm', 'gpu-turbulent-displace', { amount: 1000, pinning: 'all' }, [0, 9], [0, 9]],
])('shows %s', (_, id, params, [x, y], expected) => {
  const source = sourceAt(id, params, x, y)
  if (expected === null) return expect(source).toBeNull()
  // The margin of 1.5 pixels leaves room for filtering and for colours rounded to whole levels.
  expect(Math.abs(source![0] - expected[0])).toBeLessThan(1.5)
  expect(Math.abs(source![1] - expected[1])).toBeLessThan(1.5)
})

it('weighs the colour behind glass by its opacity', () => {
  const layer = testCanvas('rgb(200 100 40 / 0.5)')
  const clear = { distortion: 0, shadows: 0, highlights: 0, edges: 0 }
  const glass = pipeline.applyEffectsToCanvas(layer, [effectEntry('gpu-fluted-glass', clear)])!
  const [red, green, blue, alpha] = readPixels(glass)(...MIDDLE)
  // The expected values are the layer's colour times its opacity of 0.5, so 200 reads as 100.
  // Taking the colour unweighted would give about twice that.
  expect(Math.max(Math.abs(red - 100), Math.abs(green - 50), Math.abs(blue - 20))).toBeLessThan(4)
  expect(Math.abs(alpha - 128)).toBeLessThan(2)
})

it('rebuilds an enlarged edge without overshooting its sides', () => {
  const enlarged = testCanvas((context) => {
    context.fillStyle = 'rgb(60 60 60)'
    context.fillRect(0, 0, width, height)
    context.fillStyle = 'rgb(200 200 200)'
    // Draws a staircase of blocks 4 pixels wide and high, like a diagonal edge enlarged four
    // times. Row 18 lies in the band that starts at 16, so its edge is at x 16.
    for (let y = 0; y < height; y += 4) context.fillRect(y, y, width, 4)
  })
  const rebuilt = pipeline.applyEffectsToCanvas(enlarged, [
    effectEntry('gpu-upscale', { scale: 4, sharpen: 0 }),
  ])!
  const row = Array.from({ length: width }, (_, x) => readPixels(rebuilt)(x, 18)[0])
  // Exact limits: a filter that rings would go below 60 or above 200 beside the edge.
  expect(Math.min(...row)).toBe(60)
  expect(Math.max(...row)).toBe(200)
  // Several values in between show that the hard step was smoothed and not merely copied.
  expect(row.filter((value) => value > 70 && value < 190).length).toBeGreaterThan(1)
})
