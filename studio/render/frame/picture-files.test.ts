/*
 * Checks both readers of a picture's head against one table of small, hand-made heads: each row
 * gives the bytes, the expected format and whether the picture counts as opaque. The heads hold
 * little more than the marks that the readers look for.
 */
import { expect, it } from 'vitest'
import { isOpaquePicture, pictureFormatOf } from './picture-files'

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))
/**
 * The signature (8 bytes) and the filler (17) take up bytes 0 to 24, so the first letter of the
 * chunks lands on byte 25 and gives way to the colour type.
 */
const png = (colorType: number, chunks: string) => {
  const head = bytes(`\x89PNG\r\n\x1a\n${'.'.repeat(17)}${chunks}`)
  head[25] = colorType
  return head
}

it.each([
  ['a GIF', bytes('GIF89a'), 'gif', false],
  ['an animated WebP', bytes('RIFF....WEBPVP8X....\x02'), 'animated-webp', false],
  ['a WebP without alpha', bytes('RIFF....WEBPVP8 '), 'still', true],
  ['a lossless WebP', bytes('RIFF....WEBPVP8L'), 'still', false],
  ['a JPEG', bytes('\xff\xd8\xff'), 'still', true],
  [
    'an SVG behind a prologue',
    bytes('<?xml version="1.0"?>\n<!-- made by hand -->\n<svg xmlns="…">'),
    'svg',
    false,
  ],
  ['a PNG of plain colours', png(2, '........IDAT'), 'still', true],
  ['a PNG with one transparent colour', png(2, '....tRNS....IDAT'), 'still', false],
  ['a PNG with alpha', png(6, '........IDAT'), 'still', false],
  ['an animated PNG', png(6, '....acTL....IDAT'), 'animated-png', false],
  ['a PNG whose pixels begin later', png(2, '........iCCP'), 'still', false],
])('tells %s', (_, head, format, opaque) => {
  expect([pictureFormatOf(head), isOpaquePicture(head)]).toEqual([format, opaque])
})
