/*
 * Runs the transition shaders on a real device and reads the pixels back. The cases check how much
 * of a layer is left, which side goes first and what the backs of cards show.
 */
import { beforeAll, expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'

const { width, height } = TEST_SIZE

let pipeline: EffectsPipeline

// Effects are registered before any test asks effectEntry for one; all cases share this pipeline.
beforeAll(async () => {
  registerBuiltInEffects()
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
})

/** The share of a half transparent orange layer that is left, and at which places. */
function wipe(id: string, params: EffectValues) {
  const layer = testCanvas('rgb(240 120 0 / 0.5)')
  const pixel = readPixels(pipeline.applyEffectsToCanvas(layer, [effectEntry(id, params)])!)
  let left = 0
  for (let x = 0; x < width; x++) {
    for (let y = 0; y < height; y++) {
      const [red, green, blue, alpha] = pixel(x, y)
      // Half opacity is about 128 as a byte, so an untouched layer adds up to about 1.
      left += alpha / 128 / (width * height)
      // Fading may change the alpha but not the colour. Faint pixels are passed over, because few
      // alpha levels leave their colour imprecise.
      if (alpha > 100) expect(Math.max(Math.abs(red - 240), Math.abs(green - 120), blue)).toBeLessThan(4)
    }
  }
  return { left, isGone: (x: number, y: number) => pixel(x, y)[3] === 0 }
}

it.each([
  ['gpu-linear-wipe', { angle: 37, feather: 200 }],
  ['gpu-radial-wipe', { direction: 'both' }],
  ['gpu-venetian-blinds', { direction: 30 }],
  ['gpu-block-dissolve', {}],
  ['gpu-card-wipe', {}],
] as [string, EffectValues][])('%s ends with nothing left', (id, params) => {
  // Exactly 0: a feather or a late card that leaves even a faint rest fails here.
  expect(wipe(id, { ...params, completion: 100 }).left).toBe(0)
  const half = wipe(id, { ...params, completion: 50 }).left
  expect(half).toBeGreaterThan(0.3)
  expect(half).toBeLessThan(0.7)
})

// Each row names a pixel that must be gone at half completion and one that must remain. Blinds 18
// wide hide 9 pixels of each period, counted from the bottom edge at direction 0.
it.each<[string, EffectValues, gone: [number, number], left: [number, number]]>([
  ['gpu-linear-wipe', { angle: 90 }, [2, 18], [60, 18]],
  ['gpu-linear-wipe', { angle: 0 }, [32, 34], [32, 1]],
  ['gpu-radial-wipe', {}, [60, 18], [4, 18]],
  ['gpu-radial-wipe', { direction: 'counterclockwise' }, [4, 18], [60, 18]],
  ['gpu-radial-wipe', { direction: 'both' }, [32, 2], [32, 33]],
  ['gpu-venetian-blinds', { width: 18 }, [32, 34], [32, 20]],
  ['gpu-card-wipe', { flipOrder: 'rightToLeft', transitionWidth: 10 }, [60, 18], [4, 18]],
])('%s with %o takes its side first', (id, params, gone, left) => {
  const { isGone } = wipe(id, { ...params, completion: 50 })
  expect([isGone(...gone), isGone(...left)]).toEqual([true, false])
})

it('turns cards over to the layer on their backs', () => {
  // The entry carries the back layer itself; at completion 100 every card has made its half turn
  // and lies flat again.
  const entry = { ...effectEntry('gpu-card-wipe', { completion: 100 }), layer: testCanvas('rgb(0 0 200)') }
  const pixel = readPixels(pipeline.applyEffectsToCanvas(testCanvas('red'), [entry])!)
  expect(pixel(7, 7)).toEqual([0, 0, 200, 255])
})
