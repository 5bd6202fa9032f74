/*
 * Checks mixFilms, which changes the planes of a frame in place, against two slower ways to the
 * same picture. One test turns the film into colours and draws these pixel by pixel; the other
 * makes mixFilms itself take each pixel by its own share. Both compare the planes of the whole
 * frame and allow one level for rounding, so bytes changed outside the box count as errors too.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import { CHANNEL_BLENDS } from '@/gpu/compositing/channel-blends'
import { type Bt709Picture, colorOf, drawOnBt709 } from '@/media/export/bt709-frame'
import { mixFilms } from './film-mixing'
import { lightMixer } from './light-mixing'

/** Colours of each kind, those included that lie beyond white. */
function makePicture(width: number, height: number, seed: number): Bt709Picture {
  const random = seededRandom(seed)
  // Half as much again as the luma, for two chroma planes of a quarter each.
  const planes = Uint8Array.from({ length: width * height * 1.5 }, () => 16 + random() * 224)
  return { planes, width, height }
}

// Widths below, at and above the 16 bytes that the loops may run past a row.
it.each([2, 14, 16, 22])(
  'mixes a film %i pixels wide as pixels are mixed, and nothing beside it',
  (width) => {
    const box = { x: 4, y: 2, width, height: 6 }
    const frame = makePicture(30, 12, 1)
    const film = makePicture(width, 6, 2)
    const expected = { ...frame, planes: frame.planes.slice() }
    const words = Uint32Array.from({ length: width * 6 }, (_, at) => {
      // Four pixels share a chroma sample: at width 14, pixel 17 is column 3 of row 1 and takes cb
      // from 84 + 0 + 1 = 85, and cr 21 bytes later.
      const cb = width * 6 + Math.floor(at / width / 2) * (width / 2) + Math.floor((at % width) / 2)
      return colorOf(film.planes[at]!, film.planes[cb]!, film.planes[cb + (width * 6) / 4]!)
    })
    drawOnBt709(expected, box, words, 0.4, lightMixer(0.4))
    mixFilms(frame, { planes: film.planes, box, place: box, opacity: 0.4 })
    const errors = frame.planes.map((value, at) => Math.abs(value - expected.planes[at]!))
    expect(Math.max(...errors)).toBeLessThanOrEqual(1)
  },
)

it('blends a film in one go as it does pixel by pixel', () => {
  const box = { x: 4, y: 2, width: 22, height: 6 }
  const part = {
    planes: makePicture(22, 6, 2).planes,
    box,
    place: box,
    opacity: 0.7,
    blend: CHANNEL_BLENDS.screen,
  }
  const [whole, single] = [makePicture(30, 12, 1), makePicture(30, 12, 1)]
  mixFilms(whole, part)
  // A cover, even one that shows everything, sends the film down the path for single pixels.
  mixFilms(single, { ...part, cover: new Uint16Array(30 * 12).fill(0xffff) })
  const errors = whole.planes.map((value, at) => Math.abs(value - single.planes[at]!))
  expect(Math.max(...errors)).toBeLessThanOrEqual(1)
  // Without this, two calls that did nothing would pass as well.
  expect(whole.planes).not.toEqual(makePicture(30, 12, 1).planes)
})
