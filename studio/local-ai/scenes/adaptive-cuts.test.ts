/*
 * Feeds plain coloured frames, or scores made by hand, through the comparison of frames and the
 * search for cuts. Frame numbers serve as times, so the expected cuts read as frame numbers.
 */
import { expect, it } from 'vitest'
import { detectAdaptiveCuts } from './adaptive-cuts'
import { extractFrameFeatures, FrameChanges, type FrameScore, scoreFramePair } from './frame-changes'

const plain = (...color: [number, number, number]) =>
  extractFrameFeatures(
    Uint8ClampedArray.from({ length: 64 }, (_, at) => [...color, 255][at % 4]!),
    4,
    4,
  )

/** The frames at which a film of these colours, one a frame, is cut. */
function cutsOf(colors: readonly [number, number, number][]): number[] {
  const changes = new FrameChanges()
  for (const [frame, color] of colors.entries()) changes.add(plain(...color), frame)
  return detectAdaptiveCuts(changes.scores).map(({ time }) => time)
}

const RED: [number, number, number] = [200, 20, 20]
const BLUE: [number, number, number] = [20, 20, 200]
const WHITE: [number, number, number] = [255, 255, 255]

it('finds a cut, but no flash and no fade', () => {
  const shot = (color: [number, number, number], length: number) => Array(length).fill(color)
  expect(cutsOf([...shot(RED, 10), ...shot(BLUE, 10)])).toEqual([10])
  expect(cutsOf([...shot(RED, 10), WHITE, ...shot(RED, 10)])).toEqual([])
  // Each step changes only luma, by 20, which gives a content score of 20 / 3, about 6.7, below
  // the least of 15.
  expect(cutsOf(Array.from({ length: 12 }, (_, frame) => [20 * frame, 20 * frame, 20 * frame]))).toEqual([])
  // Two frames give one change, fewer than the three the search needs.
  expect(cutsOf([RED, BLUE])).toEqual([])
})

it('keeps the stronger of two cuts that lie too close together', () => {
  const strong = new Map([
    [10, 40],
    [12, 90],
  ])
  const scores = Array.from({ length: 30 }, (_, frameIndex): FrameScore => {
    const parts = { hueDelta: 0, saturationDelta: 0, lumaDelta: 0 }
    return { frameIndex, time: frameIndex, contentScore: strong.get(frameIndex) ?? 0.5, ...parts }
  })
  // Each counts among the other's neighbours: 40 is only 1.7 times its surrounding mean of 22.9,
  // below the least ratio of 3, while 90 is 8.7 times its mean of 10.4.
  expect(detectAdaptiveCuts(scores).map(({ time }) => time)).toEqual([12])
})

it('measures hue around its circle, and only where there is colour', () => {
  // The hues are about 253.3 and 1.7 of 255: 3.3 apart across zero, doubled to 6.7.
  expect(scoreFramePair(plain(255, 0, 10), plain(255, 10, 0)).hueDelta).toBeLessThan(10)
  // Opposite hues, but a saturation of about 2.6 is below 8, so neither counts as coloured.
  expect(scoreFramePair(plain(100, 99, 100), plain(99, 100, 99)).hueDelta).toBe(0)
})
