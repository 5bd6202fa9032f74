/*
 * Checks how the sound of a layer reaches an audio-driven effect, with real decoding of a
 * generated clip. The clip starts at frame 30 and its source is silent up to 2.5 s, so the
 * expected bands follow from which source second a frame plays. A helper runs the effect entry
 * through the analysis and turns the resulting text back into numbers, or null when the entry
 * gained none.
 */
import { expect, it, vi } from 'vitest'
import { registerGpuEffects } from '@/document/core/effect-registry'
import type { EffectEntry, ItemKeyframes } from '@/document/records'
import { audioSpectrum } from '@/effects/generate/audio-visuals'
import { soundClip } from '../mixdown/mix-fixture'
import { sine, sumOf } from '../signals-fixture'
import { applyAudioAnalysis, readAnalysisWindow } from './effect-audio'

registerGpuEffects([audioSpectrum])

const tone = new Float32Array(48_000 * 5)
tone.set(sumOf(sine(300, -6, 2)), 48_000 * 2.5)
const heard = soundClip('music', tone, { from: 30 })

const entry = (audioLayer: string): EffectEntry => ({
  id: 'spectrum',
  effect: {
    type: 'gpu-effect',
    gpuEffectType: 'gpu-audio-spectrum',
    params: { audioLayer, startFrequency: 100, endFrequency: 1600, frequencyBands: 4 },
  },
})

async function bandsAt(
  frame: number,
  layer = 'music',
  item = heard,
  keyframes: ItemKeyframes[] = [],
): Promise<number[] | null> {
  const { effect } = await applyAudioAnalysis(entry(layer), { items: [item], frame, fps: 30, keyframes })
  return effect.params.audio === undefined ? null : String(effect.params.audio).split(',').map(Number)
}

it('gives an effect the frequencies that its layer plays at the frame', async () => {
  // At 30 fps, frame 60 plays source second 1, which is silent, and frame 120 plays second 3,
  // within the tone.
  expect(await bandsAt(30 + 30)).toEqual([0, 0, 0, 0])
  const bands = (await bandsAt(30 + 90))!
  // Split by octaves, 100 to 1600 Hz gives borders at 200, 400 and 800, so 300 Hz belongs to the
  // second band.
  expect(bands.indexOf(Math.max(...bands))).toBe(1)
  expect(await bandsAt(120, 'gone')).toBeNull()
  // With 90 frames the clip ends before frame 120: a layer that isn't playing gives zeros, whereas
  // a missing one gives null.
  expect(await bandsAt(30 + 90, 'music', { ...heard, durationInFrames: 90 })).toEqual([0, 0, 0, 0])
})

it('follows the time keys of its layer', async () => {
  const key = { id: 'k', frame: 0, value: 2, easing: 'linear' } as const
  const ramp = { itemId: 'music', properties: [{ property: 'speedRamp', keyframes: [key] }] }
  // Frame 75 plays source second 1.5 at normal speed, before the tone, but second 3 at double
  // speed.
  expect((await bandsAt(30 + 45))!.some((band) => band > 0)).toBe(false)
  expect((await bandsAt(30 + 45, 'music', heard, [ramp]))!.some((band) => band > 0)).toBe(true)
})

it('reads a stretch across the blocks it is decoded in, and silence before its start', async () => {
  // From 3.9 to 4.1 s the window crosses the block border at 4 s; sound at both ends shows that
  // both blocks were copied.
  const { samples } = (await readAnalysisWindow(heard.src!, 3.9, 0.2))!
  expect(Math.max(...samples.subarray(0, 480))).toBeGreaterThan(0.4)
  expect(Math.max(...samples.subarray(-480))).toBeGreaterThan(0.4)
  expect((await readAnalysisWindow(heard.src!, -1, 0))!.samples).toEqual(new Float32Array(1))
})

it('leaves the effect alone where nothing can be decoded', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const url = URL.createObjectURL(new Blob(['no sound']))
  expect(await readAnalysisWindow(url, 0, 1)).toBeNull()
  expect(warned).toHaveBeenCalled()
})
