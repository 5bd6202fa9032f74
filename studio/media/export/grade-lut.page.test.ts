/*
 * Bakes real effects into `.cube` text and parses that text again, so the numbers checked are
 * those a reader of the file would get. One case takes an animated exposure at two frames beside a
 * blur that is left out, the other a clip without effects.
 */
import { beforeAll, expect, it } from 'vitest'
import type { EffectEntry } from '@/document/records'
import { effectEntry, registerBuiltInEffects } from '@/effects/catalogue'
import { parseCubeLut } from '@/effects/lut'
import { bakeGradeLutFile } from './grade-lut'

// The entries below are built from the registered effects, so registration has to come first.
beforeAll(registerBuiltInEffects)

function entryOf(id: string, type: string, params = {}): EffectEntry {
  const { params: values } = effectEntry(type, params)
  return {
    id,
    enabled: true,
    effect: { type: 'gpu-effect', gpuEffectType: type, params: values },
  } as EffectEntry
}

const request = { keyframes: undefined, frame: 0, fps: 30, timeSeconds: 0, size: 5, title: 'Night' }

it('bakes the grade as it stands at the frame, and names what a LUT cannot carry', async () => {
  const effects = [entryOf('light', 'gpu-exposure'), entryOf('soft', 'gpu-gaussian-blur')]
  const key = (frame: number, value: number) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })
  // Exposure falls from 0 at frame 0 to -2 at frame 30, so the two bakes below must differ.
  const keyframes = {
    itemId: 'clip',
    properties: [{ property: 'effect:gpu-exposure:light:exposure', keyframes: [key(0, 0), key(30, -2)] }],
  }
  const { text, baked, leftOut } = await bakeGradeLutFile({ ...request, effects, keyframes, frame: 30 })
  expect([baked, leftOut]).toEqual([['Exposure'], ['Gaussian Blur']])
  const { title, data } = parseCubeLut(text)
  expect(title).toBe('Night')
  // A value of the last lattice point: 255 while exposure is 0, below 200 at -2.
  expect(data.at(-2)).toBeLessThan(200)
  const atStart = parseCubeLut((await bakeGradeLutFile({ ...request, effects, keyframes })).text)
  expect(atStart.data.at(-2)).toBe(255)
})

it('says so when there is no grade', async () => {
  await expect(bakeGradeLutFile({ ...request, effects: [] })).rejects.toThrow(
    'This clip has no colour effect a LUT can carry.',
  )
})
