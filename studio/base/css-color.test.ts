/*
 * Feeds `parseCssColor` one text per notation or colour space, along with odd spellings,
 * out-of-range parts and texts it must refuse.
 */
import { expect, it } from 'vitest'
import { parseCssColor } from './css-color'

// As a browser paints them.
it.each([
  ['hwb(0.3turn 10% 10% / .5)', [66, 230, 26, 128]],
  ['hwb(0 80% 60%)', [146, 146, 146, 255]],
  ['hsl(3.5rad 50% 40%)', [51, 118, 153, 255]],
  ['lab(50% 40 -20)', [171, 90, 154, 255]],
  ['lch(52.2% 72.2 50deg)', [205, 86, 26, 255]],
  ['oklab(0.7 -20% 20%)', [127, 174, 101, 255]],
  ['oklch(70% 0.4 140)', [0, 205, 0, 255]],
  ['color(srgb-linear .2 none .6)', [124, 0, 203, 255]],
  ['color(display-p3 80% 30% 30% / 50%)', [221, 64, 71, 128]],
  ['color(a98-rgb 0.3 0.7 0.2)', [0, 180, 27, 255]],
  ['color(prophoto-rgb 0.01 0.3 0.02)', [0, 105, 0, 255]],
  ['color(rec2020 0.7 0.2 0.3)', [228, 2, 90, 255]],
  ['color(xyz 0.2 0.3 0.4)', [0, 167, 164, 255]],
  ['RGBA(300, 20%, 30, 1)', [255, 51, 30, 255]],
  [`rgb(${'3'.repeat(40)}.${'3'.repeat(90)}%, 20%, 0%)`, [255, 51, 0, 255]],
  ['lab(50 20)', undefined],
  ['color(cmyk 0 1 1)', undefined],
  ['rgb(1px 2 3)', undefined],
])('reads %s', (text, color) => {
  // Unit channels are compared as bytes, so 80 / 140 in the second row becomes 146. A refused text
  // gives null, which the optional call turns into the undefined of the table.
  expect(parseCssColor(text)?.map((part) => Math.round(part * 255))).toEqual(color)
})
