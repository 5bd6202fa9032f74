/*
 * Runs the keying effects on the GPU and checks single pixels of the result. One pipeline is made
 * after the test device and the built-in effects are set up, and the tests share it. Flat colours
 * cover the thresholds, while drawn shapes cover the effects that look at neighbouring pixels.
 */
import { beforeAll, expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { readPixels, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'

let pipeline: EffectsPipeline

beforeAll(async () => {
  await testDevice()
  registerBuiltInEffects()
  pipeline = (await EffectsPipeline.create())!
})

/**
 * Applies one effect and returns a reader that gives red, green, blue and alpha at a position.
 * Tests pass just the values they care about.
 */
function keyed(id: string, values: EffectValues, source: OffscreenCanvas) {
  return readPixels(pipeline.applyEffectsToCanvas(source, [effectEntry(id, values)])!)
}

it.each<[id: string, values: EffectValues, color: string, alpha: number]>([
  ['gpu-chroma-key', {}, '#00ff00', 0],
  ['gpu-chroma-key', {}, '#ff0000', 255],
  ['gpu-chroma-key', { keyColor: 'blue' }, '#0000ff', 0],
  ['gpu-chroma-key', { keyColor: 'orange' }, '#00ff00', 0],
  ['gpu-luma-key', { threshold: 0.5, softness: 0 }, '#404040', 0],
  ['gpu-luma-key', { threshold: 0.5, softness: 0, keyType: 'keyOutBrighter' }, '#404040', 255],
  ['gpu-luma-key', { threshold: 0, softness: 0.1 }, '#000000', 128],
  ['gpu-luma-key', { threshold: 0.5, keyType: 'keyOutSimilar' }, '#808080', 0],
  ['gpu-luma-key', { threshold: 0.5, keyType: 'keyOutDissimilar' }, '#ffffff', 0],
  ['gpu-linear-color-key', {}, '#00b140', 0],
  ['gpu-linear-color-key', { operation: 'keepColors' }, '#ff0000', 0],
  ['gpu-linear-color-key', { keyColor: '#ff0000', matchSpace: 'hue' }, '#400000', 0],
  ['gpu-linear-color-key', { keyColor: '#ff0000', matchSpace: 'hue', tolerance: 0.9 }, '#808080', 255],
  ['gpu-matte-choker', { softness: 0 }, 'rgb(255 0 0 / 0.54)', 0],
  ['gpu-matte-choker', { softness: 0 }, 'rgb(255 0 0 / 0.66)', 255],
  ['gpu-matte-choker', { softness: 0, choke: -50, iterations: 2 }, 'rgb(255 0 0 / 0.4)', 255],
  ['gpu-key-cleaner', { clipBlack: 20, clipWhite: 60 }, 'rgb(255 0 0 / 0.4)', 128],
  ['gpu-key-cleaner', { clipBlack: 50, clipWhite: 50 }, 'rgb(255 0 0 / 0.6)', 255],
  ['gpu-refine-edge', {}, 'rgb(255 0 0 / 0.5)', 128],
])('%s with %o gives %s an alpha of %d', (id, values, color, alpha) => {
  const [, , , result] = keyed(id, values, testCanvas(color))(20, 20)
  // Two levels of slack absorb rounding to bytes, such as 127 for a half.
  expect(Math.abs(result - alpha)).toBeLessThanOrEqual(2)
})

it('takes green light off the subject and keeps its brightness', () => {
  const spill = testCanvas('rgb(100 200 60)')
  // Green is limited to the average of red and blue, (100 + 60) / 2 = 80.
  expect(keyed('gpu-spill-suppressor', { restoreLuminance: false }, spill)(5, 5)).toEqual([100, 80, 60, 255])
  const [red, green, blue] = keyed('gpu-spill-suppressor', {}, spill)(5, 5)
  // A precision of -1 allows a difference of up to 5 levels around the original luminance of about
  // 168.6.
  expect(0.2126 * red + 0.7152 * green + 0.0722 * blue).toBeCloseTo(
    0.2126 * 100 + 0.7152 * 200 + 0.0722 * 60,
    -1,
  )
})

it('removes specks and fills holes of a matte', () => {
  const source = testCanvas((context) => {
    context.fillRect(0, 0, 32, 36)
    context.clearRect(10, 10, 2, 2)
    context.fillRect(50, 20, 2, 2)
  })
  // The hole and the speck are 2 pixels wide, so discs of radius 3 cover them; the third position
  // checks that solid areas survive.
  const alphaAt = keyed('gpu-key-cleaner', { despotBlack: 3, despotWhite: 3 }, source)
  expect([alphaAt(10, 10)[3], alphaAt(50, 20)[3], alphaAt(20, 20)[3]]).toEqual([255, 0, 255])
})

it('moves a soft matte to the edge between two colours', () => {
  const source = testCanvas((context) => {
    // The matte fades from column 24 to 40, while the colours meet sharply at 32, in the middle of
    // the fade.
    const matte = context.createLinearGradient(24, 0, 40, 0)
    matte.addColorStop(0, '#000')
    matte.addColorStop(1, 'transparent')
    context.fillStyle = '#c02020'
    context.fillRect(0, 0, 32, 36)
    context.fillStyle = '#2020c0'
    context.fillRect(32, 0, 32, 36)
    // Keeps the painted colours and multiplies their alpha by that of the gradient.
    context.globalCompositeOperation = 'destination-in'
    context.fillStyle = matte
    context.fillRect(0, 0, 64, 36)
  })
  const alphaAt = keyed('gpu-refine-edge', { radius: 8 }, source)
  // The source has an alpha of about 151 here and 104 at column 33; refining must move them apart
  // by more than 20 levels each.
  expect(alphaAt(30, 18)[3]).toBeGreaterThan(readPixels(source)(30, 18)[3] + 20)
  expect(alphaAt(33, 18)[3]).toBeLessThan(readPixels(source)(33, 18)[3] - 20)
})
