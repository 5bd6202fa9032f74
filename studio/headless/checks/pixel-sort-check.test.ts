/*
 * Feeds the check a row of greys with a sorted output, right or spoilt in one way, and compares
 * the verdict.
 */
import { expect, it } from 'vitest'
import { pixelSortCheck } from './pixel-sort-check'

const WIDTH = 512
/** 32 greys, some 200 neighbours of which descend. */
const tones = Array.from({ length: WIDTH }, (_, at) => 40 + ((at * 13) % 32) * 5)

function pixelsOf(greys: readonly number[]): Uint8ClampedArray {
  return new Uint8ClampedArray(greys.flatMap((grey) => [grey, grey, grey, 255]))
}

/**
 * Sorts both halves separately, as the check takes stretches of 256 pixels.
 */
function sorted(greys: readonly number[]): number[] {
  const byTone = (part: readonly number[]) => part.toSorted((one, other) => one - other)
  return [...byTone(greys.slice(0, 256)), ...byTone(greys.slice(256))]
}

// The reversed stretch keeps its colours and fails by its descents alone; 61 fails because the
// tones are multiples of 5.
it.each<[string, (greys: number[]) => void, boolean]>([
  ['in order', () => {}, true],
  ['with one pair out of order', (greys) => greys.splice(40, 2, greys[41]! + 8, greys[40]! - 8), false],
  [
    'with a stretch in reverse',
    (greys) => void greys.splice(0, 256, ...greys.slice(0, 256).reverse()),
    false,
  ],
  ['with a tone of its own', (greys) => void greys.splice(10, 1, 61), false],
])('judges a sorted row %s', (_, change, ok) => {
  const output = sorted(tones)
  change(output)
  expect(pixelSortCheck(pixelsOf(tones), pixelsOf(output), WIDTH, 1, 0.1, 0.9)).toMatchObject({ ok })
})

it('leaves no tone outside the range to move', () => {
  const withLight = tones.map((tone, at) => (at % 50 === 0 ? 250 : tone))
  const verdict = pixelSortCheck(pixelsOf(withLight), pixelsOf(sorted(withLight)), WIDTH, 1, 0.1, 0.9)
  // Eleven pixels are light. Six of them sort to places 250 to 255, where the one at 250 already
  // was, so 10 count as moved and the text matches their first digit.
  expect(verdict).toMatchObject({ ok: false, detail: expect.stringContaining('fixed pixels moved 1') })
})
