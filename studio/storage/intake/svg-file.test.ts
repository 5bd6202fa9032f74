/*
 * Checks which text is stored for an SVG file, which linked files are named, and which drawings
 * are refused for multiplying their parts.
 */
import { expect, it } from 'vitest'
import { linkedFilesOf, repairSvg } from './svg-file'
import { assertDrawable } from './svg-uses'

/**
 * Makes one byte of each letter, so that `\xcf` stays a single byte and the cases can spell out
 * other encodings.
 */
const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

it.each([
  ['<svg viewBox="0 0 9 9"/>', null],
  ['<?xml version="1.0" encoding="utf-8"?><svg width="9" height="9px"/>', null],
  ['<svg stroke-width="2"/>', '<svg width="300" height="150" stroke-width="2"/>'],
  ['<svg width="100%" height="1in"/>', '<svg width="300" height="96"/>'],
  [
    '<?xml version="1.0" encoding="Windows-1251"?><svg viewBox="0 0 9 9" id="\xcf"/>',
    '<?xml version="1.0"?><svg viewBox="0 0 9 9" id="П"/>',
  ],
  ['<svg viewBox="0 0 9 9" id="\xfc"/>', '<svg viewBox="0 0 9 9" id="ü"/>'],
  [
    '\xff\xfe<\0s\0v\0g\0 \0v\0i\0e\0w\0B\0o\0x\0=\0"\x000\0 \x000\0 \x009\0 \x009\0"\0/\0>\0',
    '<svg viewBox="0 0 9 9"/>',
  ],
])('stores %j as %j', (file, stored) => {
  expect(repairSvg(bytes(file))).toBe(stored)
})

it('names the files that a drawing takes pictures from, once', () => {
  // Data addresses and fragments name no file, and both spellings of `a.png` shorten to the same
  // name.
  const images = [
    'data:image/png;base64,AA',
    'img/a.png',
    './img/a.png',
    'https://example.com/b.png?x=1',
    '#c',
  ]
  const drawn = images.map((href) => `<image width="9" xlink:href="${href}"/>`).join('')
  // The last tag is never closed, which ends the search without an error.
  expect(linkedFilesOf(`<svg>${drawn}<use href='parts.svg#d'/><a href="page.html"/><image href="`)).toEqual([
    'a.png',
    'b.png',
    'parts.svg',
  ])
})

it.each<[kind: string, part: (level: number, name: string) => string, last: string]>([
  [
    'use',
    (level, name) => `<g id="${name}">${'<use href="#p'.concat(`${level}"/>`).repeat(10)}</g>`,
    '<use href="#p9"/>',
  ],
  [
    'mask',
    (level, name) =>
      `<mask id="${name}">${`<rect width="9" style="mask: url('#p${level}')"/>`.repeat(10)}</mask>`,
    '<rect mask="url(#p9)"/>',
  ],
])(
  'refuses a small drawing whose %s elements multiply, and none that repeats as people do',
  (_, part, last) => {
    // Each of nine levels refers ten times to the one before, so the last element stands for 10^9
    // copies of `p0`.
    const parts = Array.from({ length: 9 }, (_, level) => part(level, `p${level + 1}`)).join('')
    expect(() => assertDrawable(`<svg><rect id="p0"/>${parts}${last}</svg>`)).toThrow(
      'repeats its parts too often',
    )
    expect(() => assertDrawable(`<svg><rect id="p0"/>${part(0, 'p1')}${last}</svg>`)).not.toThrow()
    // Draws 20 × 1000 = 20,000 paths, yet through a single level of references, which must pass.
    const map = `<svg><g id="tree">${'<path/>'.repeat(20)}</g>${'<use href="#tree"/>'.repeat(1000)}</svg>`
    expect(() => assertDrawable(map)).not.toThrow()
  },
)
