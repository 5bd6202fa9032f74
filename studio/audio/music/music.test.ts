/*
 * Holds the bar grid and the composer to promises that can be measured without listening. The
 * first table checks that whole bars plus the ring fill the wanted time. The other tests render
 * pieces and check their samples, loudness and beats, and that the seed decides the piece.
 */
import { expect, it } from 'vitest'
import { loudnessOfChannels } from '../loudness/loudness-meter'
import { largestDifference } from '../signals-fixture'
import { fitMusicBars } from './bar-grid'
import { generateMusic } from './generate-music'

// Each row gives style, seconds, bpm and bars as asked, then the grid wanted. Eleven bars at 120
// bpm would take 22 s, so a request for 20 s gets nine bars (18 s) and a ring of 2 s.
it.each([
  ['launch', 30, undefined, undefined, { bpm: 120.86, bars: 14, ring: 2.199 }],
  ['ambient', 30, undefined, undefined, { bpm: 74.56, bars: 8, ring: 4.249 }],
  ['launch', 20, 120, 9, { bpm: 120, bars: 9, ring: 2 }],
  ['launch', 20, 120, 11, { bpm: 120, bars: 9, ring: 2 }],
  ['ambient', 3, undefined, undefined, { bpm: 96, bars: 1, ring: 0.5 }],
  ['ambient', 3.1, undefined, undefined, { bpm: 240 / 2.6, bars: 1, ring: 0.5 }],
  ['launch', 4.1, 60, undefined, { bpm: 240 / 3.6, bars: 1, ring: 0.5 }],
] as const)('fills %s of %d s with whole bars', (style, seconds, bpm, bars, wanted) => {
  const grid = fitMusicBars(style, seconds, bpm, bars)
  expect(grid).toMatchObject({ bpm: wanted.bpm, bars: wanted.bars })
  expect(grid.ring).toBeCloseTo(wanted.ring, 2)
  expect((grid.bars * 240) / grid.bpm + grid.ring).toBeCloseTo(seconds, 6)
})

it.each(['launch', 'corporate', 'ambient', 'cinematic'] as const)(
  'composes %s music of the exact length and loudness that ends in silence',
  (style) => {
    const request = { type: 'generate', style, durationSeconds: 9.5, seed: 5 } as const
    const { channels, sampleRate, grid } = generateMusic(request)
    const { integratedLufs, truePeakDbtp } = loudnessOfChannels(channels, sampleRate)
    expect(channels.map(({ length }) => length)).toEqual([9.5 * sampleRate, 9.5 * sampleRate])
    // With 0 digits toBeCloseTo accepts a value less than 0.5 LUFS away.
    expect(integratedLufs).toBeCloseTo(-14, 0)
    expect(truePeakDbtp).toBeLessThanOrEqual(-0.98)
    expect(Math.abs(channels[0]!.at(-1)!)).toBeLessThan(1e-4)
    expect(grid.beats).toHaveLength(4 * grid.downbeats.length)
    expect(grid.finalHit).toBeGreaterThan(grid.beats.at(-1)!)
  },
)

it('composes the same piece again, and another one from another seed', () => {
  const compose = (seed: number) =>
    generateMusic({ type: 'generate', style: 'corporate', durationSeconds: 4, seed }).channels[0]!
  const first = compose(1)
  // Zero means equal sample for sample, not just alike to the ear.
  expect(largestDifference(first, compose(1))).toBe(0)
  expect(largestDifference(first, compose(2))).toBeGreaterThan(0.01)
})
