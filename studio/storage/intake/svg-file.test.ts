import { expect, it } from 'vitest'
import { linkedFilesOf, repairSvg } from './svg-file'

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
  const images = [
    'data:image/png;base64,AA',
    'img/a.png',
    './img/a.png',
    'https://example.com/b.png?x=1',
    '#c',
  ]
  const drawn = images.map((href) => `<image width="9" xlink:href="${href}"/>`).join('')
  expect(linkedFilesOf(`<svg>${drawn}<use href='parts.svg#d'/><a href="page.html"/><image href="`)).toEqual([
    'a.png',
    'b.png',
    'parts.svg',
  ])
})
