/*
 * Draws small films of coloured blocks, feeds them frame by frame to the finder and compares the
 * cuts, turned back from seconds into frame numbers. Besides real cuts there are flashes, a pan
 * and a fade, which must give none.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import { HistogramCuts } from './histogram-cuts'

const [WIDTH, HEIGHT, FPS] = [48, 27, 25]

interface View {
  place: number
  /** px to the right. */
  pan?: number
  light?: number
  flash?: number
}

/** Coloured blocks; places 0 and 1 have the same ones, the other way round. */
function picture({ place, pan = 0, light = 1, flash = 0 }: View): Uint8ClampedArray {
  // Places 0 and 1 share the seed 1 and so their colours; only the mirrored x below tells them
  // apart.
  const random = seededRandom(Math.max(1, place))
  const blocks = Array.from({ length: 600 }, () => random() * 255)
  return Uint8ClampedArray.from({ length: 4 * WIDTH * HEIGHT }, (_, at) => {
    const [x, y] = [(at >> 2) % WIDTH, Math.floor((at >> 2) / WIDTH)]
    const column = Math.floor(((place === 0 ? WIDTH - 1 - x : x) + pan) / 6)
    // Three values make a block and 20 blocks a row. The furthest pan reaches column 14, (47 + 40)
    // / 6 rounded down, so no row runs into the next.
    const value = light * blocks[(3 * (column + 20 * Math.floor(y / 6)) + (at % 4)) % 600]!
    // A flash of 1 gives white, 0 leaves the picture as it is.
    return value + flash * (255 - value)
  })
}

const hold = (view: View, frames: number) => Array<View>(frames).fill(view)
const [A, B, C] = [{ place: 0 }, { place: 1 }, { place: 2 }]

// The flash lasts four frames, 0.16 s, so the old picture is back within the 0.25 s for which a
// cut has to last.
it.each<[string, View[], number[]]>([
  ['two sides of one place', [...hold(A, 12), ...hold(B, 9), ...hold(A, 12)], [12, 21]],
  ['short shots', [...hold(A, 4), ...hold(C, 5), ...hold(B, 8)], [4, 9]],
  ['a dark film', [...hold({ ...A, light: 0.1 }, 12), ...hold({ ...C, light: 0.1 }, 12)], [12]],
  ['flashes', [0, 0, 0, 0, 0, 0, 1, 0.8, 0.5, 0.3, 0, 0, 0, 0, 0, 0].map((flash) => ({ ...A, flash })), []],
  [
    'a fast pan',
    Array.from({ length: 30 }, (_, at) => ({ ...B, pan: 5 * Math.max(0, Math.min(8, at - 10)) })),
    [],
  ],
  ['a fade', Array.from({ length: 20 }, (_, at) => ({ ...A, light: 1 - at / 20 })), []],
])('finds the cuts of %s', (_, film, cuts) => {
  const finder = new HistogramCuts()
  for (const [frame, view] of film.entries()) finder.add(picture(view), WIDTH, HEIGHT, frame / FPS)
  expect(finder.finish().map(({ time }) => time * FPS)).toEqual(cuts)
})
