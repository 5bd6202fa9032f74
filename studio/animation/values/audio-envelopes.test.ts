import { expect, it } from 'vitest'
import { audioBandBiquad, clipLevelWindow, SILENCE_DB } from './audio-envelopes'
import { makeLayer } from './layer-fixture'

const source = Float32Array.from({ length: 40 }, (_, at) => -at)

it.each([
  [{}, [-4, -5, -6]],
  [{ speed: 2 }, [-4, -6, -8]],
  [{ isReversed: true }, [-6, -5, -4]],
])('places the levels of a clip with %j', (fields, played) => {
  const clip = makeLayer('a', {}, { from: 1, durationInFrames: 3, sourceStart: 8, sourceFps: 60, ...fields })
  expect([...clipLevelWindow(source, clip, 6, 30)]).toEqual([SILENCE_DB, ...played, SILENCE_DB, SILENCE_DB])
})

it('lets through each band alone', () => {
  const gain = (band: 'low' | 'mid' | 'high', hz: number) => {
    const { b0, b1, b2, a1, a2 } = audioBandBiquad(band, 48_000)!
    const turn = (2 * Math.PI * hz) / 48_000
    const size = (c0: number, c1: number, c2: number) =>
      Math.hypot(
        c0 + c1 * Math.cos(turn) + c2 * Math.cos(2 * turn),
        c1 * Math.sin(turn) + c2 * Math.sin(2 * turn),
      )
    return size(b0, b1, b2) / size(1, a1, a2)
  }
  expect(
    [gain('low', 10), gain('mid', 1000), gain('high', 20_000)].map((value) => Math.round(value * 10) / 10),
  ).toEqual([1, 1, 1])
  expect(Math.max(gain('low', 5000), gain('mid', 30), gain('high', 250))).toBeLessThan(0.05)
  expect(audioBandBiquad('full', 48_000)).toBeNull()
})
