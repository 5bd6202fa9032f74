/*
 * Draws scopes of pictures made of two flat halves and checks where bright trace appears, instead
 * of comparing whole images. traces reduces the returned bytes to a coarse set of places, and the
 * tests look for the places that follow from the colours.
 */
import { expect, it } from 'vitest'
import { renderScope } from './scope-picture'

const SIZE = { width: 64, height: 64 }

/** Left half grey, right half a colour. */
function halves(left: readonly number[], right: readonly number[]) {
  const rows = Array.from({ length: SIZE.width * SIZE.height }, (_, at) =>
    at % SIZE.width < SIZE.width / 2 ? left : right,
  )
  return { ...SIZE, data: rows.flatMap((color) => [...color, 255]) }
}

/** Where the trace is bright, in percent from the left and from the bottom. */
function traces(pixels: readonly number[], width: number, height: number): Set<string> {
  const found = new Set<string>()
  for (let at = 0; at < width * height; at++) {
    const brightness = Math.max(...pixels.slice(at * 4, at * 4 + 3))
    // Places snap to quarters across and tenths upwards: in a scope of 200 by 200, column 60 and
    // row 160 become 25:20.
    const x = Math.round(((at % width) / width) * 4) * 25
    const y = Math.round((1 - Math.floor(at / width) / height) * 10) * 10
    if (brightness > 150) found.add(`${x}:${y}`)
  }
  return found
}

it.each([
  ['waveform', ['0:20', '25:20', '50:20', '50:70', '75:70', '100:70']],
  ['vectorscope', ['50:50', '25:50']],
  ['histogram', ['25:0']],
] as const)('draws the %s of a picture', async (scope, places) => {
  // Grey 51 is 20 percent of 255, hence the waveform's places at height 20 on the left. Yellow at
  // three quarters has a luma near 70 percent, hence those on the right.
  const image = halves(
    [51, 51, 51],
    [255, 255, 0].map((value) => value * 0.75),
  )
  const size = { width: 200, height: 200 }
  const found = traces(await renderScope({ ...size, image, scope }), 200, 200)
  for (const place of places) expect([...found]).toContain(place)
})

it('keeps the channels of the parade apart', async () => {
  const image = halves([255, 128, 0], [255, 128, 0])
  const found = traces(await renderScope({ width: 300, height: 100, image, scope: 'parade' }), 300, 100)
  expect(found.has('25:100') && found.has('50:50') && found.has('75:0')).toBe(true)
  expect(found.has('50:100') || found.has('0:50')).toBe(false)
})
