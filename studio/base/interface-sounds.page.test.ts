/*
 * Renders one cue into an offline context and compares the loudest sample in chosen windows of
 * time with what its envelope lets through.
 */
import { expect, test } from 'vitest'
import { type InterfaceSoundCue, playInterfaceCue } from './interface-sounds'

const cue: InterfaceSoundCue = {
  layers: [{ type: 'sine', freq: 440, freqEnd: 220, gain: 1 }],
  duration: 0.1,
  filter: { type: 'lowpass', freq: 2000 },
}

async function loudestIn(volume: number, from: number, to: number): Promise<number> {
  // 9600 frames at 48,000 a second make 0.2 seconds, of which the cue fills 0.05 to 0.15.
  const context = new OfflineAudioContext(1, 9600, 48_000)
  playInterfaceCue(context, context.destination, cue, 0.05, volume, () => 0.5)
  const samples = (await context.startRendering()).getChannelData(0)
  return Math.max(...samples.slice(from * 48_000, to * 48_000).map(Math.abs))
}

test('a cue sounds for its length only, as loud as asked', async () => {
  expect(await loudestIn(0.2, 0, 0.05)).toBe(0)
  expect(await loudestIn(0.2, 0.05, 0.1)).toBeGreaterThan(0.1)
  // Begins 0.01 seconds after the cue's end, which lets the filter ring out.
  expect(await loudestIn(0.2, 0.16, 0.2)).toBeLessThan(0.001)
  expect(await loudestIn(0, 0, 0.2)).toBe(0)
})
