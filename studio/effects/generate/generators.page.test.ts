/*
 * Draws the generators on a real GPU device and checks single pixels. One pipeline serves the
 * whole run, and a helper applies one effect to a small canvas and returns a reader for its
 * pixels. The tests cover three promises: nothing appears outside the layer, shapes land where
 * their settings say, and noise depends on the seed.
 */
import { beforeAll, expect, it } from 'vitest'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectValues } from '@/document/records'
import { readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'
import { GENERATE_EFFECTS } from './generate-effects'

const { width, height } = TEST_SIZE

/**
 * Set once before the tests, after the effects are registered and the device is ready.
 */
let pipeline: EffectsPipeline

beforeAll(async () => {
  registerBuiltInEffects()
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
})

/**
 * Without a layer it draws on a fresh black canvas, so brightness in the result comes from the
 * effect.
 */
function draw(id: string, params: EffectValues = {}, layer = testCanvas('black'), seconds = 0) {
  const entry = { ...effectEntry(id, params), timeSeconds: seconds }
  return readPixels(pipeline.applyEffectsToCanvas(layer, [entry])!)
}

// Only the left half is filled, so the right half must keep alpha 0.
it.each(GENERATE_EFFECTS.map(({ id }) => id))('%s covers no more than its layer', (id) => {
  const layer = testCanvas((context) => context.fillRect(0, 0, width / 2, height))
  const pixel = draw(id, {}, layer)
  for (let x = width / 2 + 1; x < width; x += 3) expect(pixel(x, 18)[3]).toBe(0)
  // The rest applies only to effects that can be shown without their layer.
  if (!getGpuEffect(id)!.params.compositeOnOriginal) return
  // Shown alone, an element must leave at least one of two pixels near the left edge not fully
  // opaque.
  const alone = draw(id, { compositeOnOriginal: false }, layer)
  expect(Math.min(alone(1, 1)[3], alone(1, 34)[3])).toBeLessThan(255)
})

// Each row names one pixel that must be bright and one that must stay dark. For the beam, time 50
// and length 40 light the path from 0.3 to 0.7; for the spectrum, the band at 0 draws no bar.
it.each<[what: string, id: string, EffectValues, lit: [number, number], dark: [number, number]]>([
  ['a ramp', 'gpu-gradient-ramp', {}, [32, 35], [32, 1]],
  ['a ramp without a way', 'gpu-gradient-ramp', { endY: 0 }, [32, 1], [-1, -1]],
  ['the square right below the anchor', 'gpu-checkerboard', { size: 8 }, [35, 21], [29, 21]],
  ['lines through the anchor', 'gpu-grid', { size: 16, border: 4 }, [32, 9], [40, 9]],
  ['the lit stretch of a beam', 'gpu-beam', { time: 50, length: 40 }, [32, 18], [12, 18]],
  [
    'a ring as old as the wave',
    'gpu-radio-waves',
    { speed: 10, startWidth: 4, endWidth: 4 },
    [42, 18],
    [37, 18],
  ],
  [
    'the way of the brush',
    'gpu-write-on',
    { trail: '0.2,0.5;0.8,0.5;0.8,0.1', brushSize: 6 },
    [32, 18],
    [32, 4],
  ],
  ['the brush without a way', 'gpu-write-on', { brushX: 0.25, brushSize: 8 }, [16, 18], [32, 18]],
  [
    'bars above the line',
    'gpu-audio-spectrum',
    { audio: '1,0', frequencyBands: 2, startY: 0.5, endY: 0.5, maxHeight: 12, thickness: 10 },
    [19, 12],
    [45, 12],
  ],
  [
    'a wave on both sides of the line',
    'gpu-audio-waveform',
    {
      audio: '1,-1',
      displayedSamples: 2,
      display: 'bars',
      startY: 0.5,
      endY: 0.5,
      maxHeight: 12,
      thickness: 10,
    },
    [45, 24],
    [19, 24],
  ],
])('draws %s', (_, id, params, lit, dark) => {
  // The clock stands at 1 second, and at speed 10 the radio waves row expects its ring at x 42.
  const pixel = draw(id, params, undefined, 1)
  expect(pixel(...lit)[0]).toBeGreaterThan(150)
  // A negative x marks a row without a dark pixel, as when the ramp fills the whole frame with its
  // end colour.
  if (dark[0] >= 0) expect(pixel(...dark)[0]).toBeLessThan(30)
})

it('draws the same noise for the same seed and another one for another', () => {
  const row = (id: string, seed: number) => {
    // Scale is for the noise and size for the cells; both are small so that a single row crosses
    // several features.
    const pixel = draw(id, { seed, scale: 12, size: 12, contrast: 200 })
    return Array.from({ length: width }, (_, x) => pixel(x, 18)[0])
  }
  for (const id of ['gpu-fractal-noise', 'gpu-cell-pattern']) {
    expect(row(id, 1)).toEqual(row(id, 1))
    const others = row(id, 2)
    // More than half the row must differ by over 10 levels, so slight rounding does not count as
    // another pattern.
    expect(row(id, 1).filter((value, x) => Math.abs(value - others[x]!) > 10).length).toBeGreaterThan(
      width / 2,
    )
  }
})
