/*
 * Draws the built-in effects on a real GPU and checks their uniforms against what their
 * definitions declare. One pipeline and one source picture, made in `beforeAll`, serve the drawing
 * tests. A drawing test passes an effect through the pipeline twice: first with its tile values,
 * to catch validation errors, then with its neutral setting, to compare the result with the source
 * pixel by pixel. The packing test needs no device, as it calls `packUniforms` alone.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectValues } from '@/document/records'
import { TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { BUILT_IN_EFFECT_IDS, effectEntry, registerBuiltInEffects, tileParams } from './catalogue'
import { EffectsPipeline } from './pipeline'
import { effectPassCount } from './resolve-params'

/** The setting at which an effect returns its input, where it has one. */
const NEUTRAL: Record<string, EffectValues> = {
  'gpu-audio-spectrum': { opacity: 0 },
  'gpu-audio-waveform': { opacity: 0 },
  'gpu-beam': { length: 0 },
  'gpu-bezier-warp': {},
  'gpu-bilateral-blur': { radius: 0 },
  'gpu-block-dissolve': {},
  'gpu-block-glitch': { coverage: 0 },
  'gpu-blocks': { size: 1, depth: 0, gap: 0 },
  'gpu-box-blur': { radius: 0 },
  'gpu-brightness': {},
  'gpu-bulge': { amount: 1 },
  'gpu-card-wipe': {},
  'gpu-cell-pattern': { blend: 100 },
  'gpu-channel-blur': {},
  'gpu-channel-mixer': {},
  'gpu-checkerboard': { opacity: 0 },
  'gpu-color-balance': { midtonesYellowBlue: 0, highlightsCyanRed: 0 },
  'gpu-color-glitch': { intensity: 0 },
  'gpu-color-wheels': {},
  'gpu-compound-blur': { maximumBlur: 0 },
  'gpu-contrast': {},
  'gpu-curves': {},
  'gpu-denoise': { strength: 0 },
  'gpu-difference-key': {},
  'gpu-directional-blur': { length: 0 },
  'gpu-displacement-map': {},
  'gpu-dust-and-scratches': { threshold: 255 },
  'gpu-echo': {},
  'gpu-emboss': { blend: 100 },
  'gpu-exposure': {},
  'gpu-four-color-gradient': { blend: 100 },
  'gpu-fractal-noise': { blend: 100 },
  'gpu-gaussian-blur': { radius: 0 },
  'gpu-glass-mosaic': { amount: 0, shadows: 0, highlights: 0 },
  'gpu-glow': { amount: 0 },
  'gpu-gradient-map': { mix: 0 },
  'gpu-gradient-ramp': { blend: 100 },
  'gpu-gradient-wipe': {},
  'gpu-grain': { amount: 0 },
  'gpu-grayscale': { amount: 0 },
  'gpu-grid': { opacity: 0 },
  'gpu-hue-shift': {},
  'gpu-key-cleaner': {},
  'gpu-lens-blur': { radius: 0 },
  'gpu-lens-distortion': {},
  'gpu-lens-flare': { brightness: 0 },
  'gpu-levels': {},
  'gpu-linear-color-key': { keyColor: '#123456', tolerance: 0, softness: 0 },
  'gpu-linear-wipe': {},
  'gpu-liquify': {},
  'gpu-luma-key': { threshold: 0, softness: 0 },
  'gpu-lut': {},
  'gpu-matte-choker': { softness: 0, choke: 0, grayLevelSoftness: 100 },
  'gpu-median': { radius: 0 },
  'gpu-mesh-warp': {},
  'gpu-mirror': { horizontal: false },
  'gpu-motion-blur': { amount: 0 },
  'gpu-motion-tile': {},
  'gpu-offset': { shiftX: 0, shiftY: 0 },
  'gpu-photo-filter': { density: 0 },
  'gpu-pixel-motion-blur': {},
  'gpu-pixel-sort': { low: 1, high: 0 },
  'gpu-pixel-sort-hq': { low: 1, high: 0 },
  'gpu-pixelate': { size: 1 },
  'gpu-polar-coordinates': { interpolation: 0 },
  'gpu-posterize-time': {},
  'gpu-power-window': { strength: 0 },
  'gpu-radial-blur': { amount: 0 },
  'gpu-radial-wipe': {},
  'gpu-radio-waves': { opacity: 0 },
  'gpu-rgb-split': { amount: 0 },
  'gpu-ripple': { height: 0 },
  'gpu-ripple-glass': { amount: 0, shadows: 0, highlights: 0 },
  'gpu-roughen-edges': { border: 0 },
  'gpu-saturation': {},
  'gpu-scanlines': { opacity: 0 },
  'gpu-scatter': { amount: 0 },
  'gpu-secondary-qualifier': {},
  'gpu-selective-color': { redsCyan: 0, redsYellow: 0, bluesCyan: 0 },
  'gpu-sepia': { amount: 0 },
  'gpu-shadows-highlights': { shadowsAmount: 0 },
  'gpu-sharpen': { amount: 0 },
  'gpu-spherize': { amount: 0 },
  'gpu-spill-suppressor': { amount: 0 },
  'gpu-strobe-light': { probability: 0 },
  'gpu-temperature': {},
  'gpu-texturize': {},
  'gpu-time-displacement': {},
  'gpu-transform': {},
  'gpu-trigger-wave': { strength: 0, chroma: 0, scanlineMix: 0 },
  'gpu-turbulent-displace': { amount: 0 },
  'gpu-twirl': { amount: 0 },
  'gpu-upscale': { scale: 1, sharpen: 0 },
  'gpu-venetian-blinds': {},
  'gpu-vibrance': {},
  'gpu-video-denoise': { strength: 0 },
  'gpu-vignette': { amount: 0 },
  'gpu-wave': { amplitudeX: 0, amplitudeY: 0 },
  'gpu-write-on': { opacity: 0 },
  'gpu-zoom-blur': { amount: 0 },
}

/**
 * Wrong in kind or far out of range. Parameters get these whatever type they declare, so a number
 * may receive a word and a colour may receive `true`.
 */
const UNREADABLE = [Number.NaN, 'none', true, 1e9, -1e9]

let pipeline: EffectsPipeline
let source: OffscreenCanvas

beforeAll(async () => {
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
  source = testCanvas((context) => {
    for (let x = 0; x < TEST_SIZE.width; x++) {
      // Neighbouring columns differ in hue, saturation and lightness, so a shift or a blur shows
      // up as a difference. Column 10, for example, is `hsl(60 29% 15.625%)`, as 130 % 101 is 29.
      context.fillStyle = `hsl(${x * 6} ${(x * 13) % 101}% ${(x * 100) / 64}%)`
      context.fillRect(x, 0, 1, TEST_SIZE.height)
    }
    // Leaves a transparent hole, so that the comparison also covers how an effect treats alpha and
    // the edge around it.
    context.clearRect(20, 10, 12, 12)
  })
})

// Has to run while the module loads: the callback of `describe.each` looks up its definition when
// the tests are collected, which comes before `beforeAll`.
registerBuiltInEffects()

describe.each(BUILT_IN_EFFECT_IDS)('%s', (id) => {
  const definition = getGpuEffect(id)!

  it('packs as many bytes as its shader reads, whatever its parameters hold', () => {
    // One setting for each unreadable value, with that value in all the parameters at once.
    const settings = UNREADABLE.map((value) =>
      Object.fromEntries(Object.keys(definition.params).map((key) => [key, value])),
    )
    for (const values of [{}, tileParams(definition), ...settings]) {
      // The number of passes is worked out from the same values, so an unreadable parameter is
      // tried there too.
      for (let pass = 0; pass < effectPassCount(definition, values); pass++) {
        const packed = definition.packUniforms(values, 64, 36, 1, pass)
        // An effect that packs nothing counts as 0 bytes and must then declare a `uniformSize` of
        // 0.
        expect(packed?.byteLength ?? 0).toBe(definition.uniformSize)
      }
    }
  })

  it('draws on the GPU, and returns its input at its neutral setting', async () => {
    const device = pipeline.getDevice()
    // WebGPU doesn't throw on an invalid call but reports it to the open error scope. Popping the
    // scope gives null when nothing went wrong, which leaves `message` undefined.
    device.pushErrorScope('validation')
    const drawn = pipeline.applyEffectsToCanvas(source, [effectEntry(id, tileParams(definition))])
    expect(drawn).not.toBeNull()
    expect((await device.popErrorScope())?.message).toBeUndefined()

    // An empty entry is truthy and goes on to the comparison with the effect's defaults; an id
    // without an entry stops here.
    if (!NEUTRAL[id]) return
    const neutral = pipeline.applyEffectsToCanvas(source, [effectEntry(id, NEUTRAL[id])])!
    // One step of 255 is left for rounding: 127 against 128 passes, 126 against 128 doesn't.
    expect(largestDifference(pixelsOf(neutral), pixelsOf(source))).toBeLessThanOrEqual(1)
  })
})

/**
 * A canvas keeps the kind of context it was first given, so the picture is drawn into a new 2D
 * canvas whose pixels can be read.
 */
function pixelsOf(picture: OffscreenCanvas): Uint8ClampedArray {
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0)
  return context.getImageData(0, 0, canvas.width, canvas.height).data
}

/**
 * The largest gap in any channel: `[10, 20]` against `[12, 19]` gives 2. Both arrays must be
 * equally long; a shorter second one gives NaN, which fails the comparison.
 */
function largestDifference(first: Uint8ClampedArray, second: Uint8ClampedArray): number {
  return first.reduce((largest, value, index) => Math.max(largest, Math.abs(value - second[index]!)), 0)
}
