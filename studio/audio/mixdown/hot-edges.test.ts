/*
 * Checks how long a fade becomes for the level at an edge, and that a fade at the end crosses from
 * one piece into another.
 */
import { describe, expect, it } from 'vitest'
import { fadeHotEdges } from './hot-edges'

const samplesOf = (milliseconds: number) => Math.round(milliseconds * 48)

describe('fadeHotEdges', () => {
  // Level 1 needs 480 / 0.266 samples, rounded up to 1805; 0.005 lies just under -46 dB and stays
  // untouched; 1e6 stops at the limit of 2400.
  it.each([
    [1, 1805],
    [0.5, 1517],
    [0.005, 0],
    [1e6, 2400],
  ])('fades a level of %d over %d samples', (level, expected) => {
    const left = new Float32Array(10_000).fill(level)
    expect(samplesOf(fadeHotEdges([[left, left.slice()]], 'head'))).toBe(expected)
    expect(left[expected]).toBe(Math.fround(level))
    expect(left[0]).toBe(expected > 0 ? 0 : Math.fround(level))
  })

  it('reaches from the last piece into the ones before', () => {
    const pieces = [new Float32Array(5000).fill(1), new Float32Array(100).fill(1)]
    const length = samplesOf(
      fadeHotEdges(
        pieces.map((piece) => [piece]),
        'tail',
      ),
    )
    const whole = [...pieces[0]!, ...pieces[1]!]
    expect(whole.at(-1)).toBe(0)
    // 1805 / 5 is 361, beyond the 100 samples of the last piece, so this reads the piece before
    // it.
    expect(whole.at(-1 - length / 5)).toBeCloseTo(0.2 ** 4, 5)
    expect(whole.at(-1 - length)).toBe(1)
  })
})
