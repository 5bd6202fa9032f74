/*
 * Holds `changeToBt709` against the browser's own colour conversion. Frames of a single colour are
 * drawn to a canvas, the same planes are converted, and the two results may differ by at most 2
 * codes in each of red, green and blue.
 */
import { expect, it } from 'vitest'
import { canBecomeBt709, changeToBt709 } from './bt709-film'
import { colorOf } from './bt709-frame'

const SIDE = 16
/** Luma and both chromas of colours that all of these films have. */
const PATCHES = [
  [60, 128, 128],
  [200, 128, 128],
  [100, 100, 170],
  [120, 90, 110],
  [90, 160, 120],
] as const

it.each([
  ['a phone', { primaries: 'bt709', matrix: 'smpte170m', transfer: 'smpte170m', fullRange: true }],
  ['an action camera', { primaries: 'bt709', matrix: 'bt709', transfer: 'bt709', fullRange: true }],
  ['a screen', { primaries: 'bt709', matrix: 'bt709', transfer: 'iec61966-2-1', fullRange: true }],
  ['American television', { primaries: 'smpte170m', matrix: 'smpte170m', transfer: 'smpte170m' }],
  ['European television', { primaries: 'bt470bg', matrix: 'bt470bg', transfer: 'smpte170m' }],
])('gives films of %s the colours that browsers show', (_, colors) => {
  for (const [luma, cb, cr] of PATCHES) {
    // I420 takes 1.5 bytes a pixel: for 16 by 16 that is 256 of luma, then 64 of each chroma.
    const planes = new Uint8Array(SIDE ** 2 * 1.5)
    planes.fill(luma, 0, SIDE ** 2).fill(cb, SIDE ** 2, SIDE ** 2 * 1.25)
    planes.fill(cr, SIDE ** 2 * 1.25)
    const film = new VideoFrame(planes, {
      format: 'I420',
      codedWidth: SIDE,
      codedHeight: SIDE,
      timestamp: 0,
      colorSpace: { fullRange: false, ...colors } as VideoColorSpaceInit,
    })
    const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!
    context.drawImage(film, 0, 0)
    const shown = context.getImageData(SIDE / 2, SIDE / 2, 1, 1).data
    expect(canBecomeBt709(film)).toBe(true)
    // Changes the planes in place, so the picture for comparison is drawn and read before.
    changeToBt709(planes, { width: SIDE, height: SIDE }, film.colorSpace)
    film.close()

    // One value of each plane is enough, as the whole picture has one colour. Red sits in the
    // lowest byte of the word.
    const word = colorOf(planes[0]!, planes[SIDE ** 2]!, planes.at(-1)!)
    const written = [word & 255, (word >> 8) & 255, (word >> 16) & 255]
    const distance = Math.max(...written.map((code, channel) => Math.abs(code - shown[channel]!)))
    expect(distance, `${written} for ${shown.slice(0, 3)}`).toBeLessThanOrEqual(2)
  }
})
