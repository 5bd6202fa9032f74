import { beforeAll, describe, expect, it } from 'vitest'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectValues } from '@/document/records'
import { TEST_SIZE, testCanvas, testDevice } from '@/gpu/test-pixels'
import { BUILT_IN_EFFECT_IDS, effectEntry, registerBuiltInEffects, tileParams } from './catalogue'
import { EffectsPipeline } from './pipeline'
import { effectPassCount } from './resolve-params'

/** The setting at which an effect returns its input, where it has one. */
const NEUTRAL: Record<string, EffectValues> = {
  'gpu-bilateral-blur': { radius: 0 },
  'gpu-box-blur': { radius: 0 },
  'gpu-brightness': {},
  'gpu-channel-blur': {},
  'gpu-channel-mixer': {},
  'gpu-color-balance': { midtonesYellowBlue: 0, highlightsCyanRed: 0 },
  'gpu-color-wheels': {},
  'gpu-compound-blur': { maximumBlur: 0 },
  'gpu-contrast': {},
  'gpu-curves': {},
  'gpu-difference-key': {},
  'gpu-directional-blur': { length: 0 },
  'gpu-displacement-map': {},
  'gpu-echo': {},
  'gpu-exposure': {},
  'gpu-gaussian-blur': { radius: 0 },
  'gpu-gradient-map': { mix: 0 },
  'gpu-gradient-wipe': {},
  'gpu-grayscale': { amount: 0 },
  'gpu-hue-shift': {},
  'gpu-lens-blur': { radius: 0 },
  'gpu-levels': {},
  'gpu-lut': {},
  'gpu-motion-blur': { amount: 0 },
  'gpu-photo-filter': { density: 0 },
  'gpu-pixel-motion-blur': {},
  'gpu-posterize-time': {},
  'gpu-power-window': { strength: 0 },
  'gpu-radial-blur': { amount: 0 },
  'gpu-saturation': {},
  'gpu-secondary-qualifier': {},
  'gpu-selective-color': { redsCyan: 0, redsYellow: 0, bluesCyan: 0 },
  'gpu-sepia': { amount: 0 },
  'gpu-shadows-highlights': { shadowsAmount: 0 },
  'gpu-temperature': {},
  'gpu-texturize': {},
  'gpu-time-displacement': {},
  'gpu-vibrance': {},
  'gpu-video-denoise': { strength: 0 },
  'gpu-zoom-blur': { amount: 0 },
}

const UNREADABLE = [Number.NaN, 'none', true, 1e9, -1e9]

let pipeline: EffectsPipeline
let source: OffscreenCanvas

beforeAll(async () => {
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
  source = testCanvas((context) => {
    for (let x = 0; x < TEST_SIZE.width; x++) {
      context.fillStyle = `hsl(${x * 6} ${(x * 13) % 101}% ${(x * 100) / 64}%)`
      context.fillRect(x, 0, 1, TEST_SIZE.height)
    }
    context.clearRect(20, 10, 12, 12)
  })
})

registerBuiltInEffects()

describe.each(BUILT_IN_EFFECT_IDS)('%s', (id) => {
  const definition = getGpuEffect(id)!

  it('packs as many bytes as its shader reads, whatever its parameters hold', () => {
    const settings = UNREADABLE.map((value) =>
      Object.fromEntries(Object.keys(definition.params).map((key) => [key, value])),
    )
    for (const values of [{}, tileParams(definition), ...settings]) {
      for (let pass = 0; pass < effectPassCount(definition, values); pass++) {
        const packed = definition.packUniforms(values, 64, 36, 1, pass)
        expect(packed?.byteLength ?? 0).toBe(definition.uniformSize)
      }
    }
  })

  it('draws on the GPU, and returns its input at its neutral setting', async () => {
    const device = pipeline.getDevice()
    device.pushErrorScope('validation')
    const drawn = pipeline.applyEffectsToCanvas(source, [effectEntry(id, tileParams(definition))])
    expect(drawn).not.toBeNull()
    expect((await device.popErrorScope())?.message).toBeUndefined()

    if (!NEUTRAL[id]) return
    const neutral = pipeline.applyEffectsToCanvas(source, [effectEntry(id, NEUTRAL[id])])!
    expect(largestDifference(pixelsOf(neutral), pixelsOf(source))).toBeLessThanOrEqual(1)
  })
})

function pixelsOf(picture: OffscreenCanvas): Uint8ClampedArray {
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0)
  return context.getImageData(0, 0, canvas.width, canvas.height).data
}

function largestDifference(first: Uint8ClampedArray, second: Uint8ClampedArray): number {
  return first.reduce((largest, value, index) => Math.max(largest, Math.abs(value - second[index]!)), 0)
}
