import { expect, it } from 'vitest'
import { parseCubeLut, writeCubeLut } from './lut'

const CORNERS = Array.from({ length: 8 }, (_, index) => [index & 1, (index >> 1) & 1, index >> 2])
const entries = (scale = 1) => CORNERS.map((corner) => corner.map((value) => value * scale).join(' '))
const identity = CORNERS.flatMap((corner) => [...corner.map((value) => value * 255), 255])

it.each([
  [
    'comments and a quoted title',
    ['# made by hand', 'TITLE "Warm"', 'LUT_3D_SIZE 2', '', ...entries()],
    'Warm',
  ],
  ['a plain title', ['TITLE Warm look', 'LUT_3D_SIZE 2', ...entries()], 'Warm look'],
  ['a domain', ['DOMAIN_MIN 0 0 0', 'DOMAIN_MAX 2 2 2', 'LUT_3D_SIZE 2', ...entries(2)], undefined],
  ['keywords of other tools', ['LUT_3D_SIZE 2', 'LUT_3D_INPUT_RANGE 0 1', ...entries()], undefined],
])('reads a file with %s', (_, lines, title) => {
  for (const lineEnd of ['\n', '\r\n']) {
    const lut = parseCubeLut(lines.join(lineEnd))
    expect(lut).toEqual({ ...(title && { title }), size: 2, data: new Uint8Array(identity) })
  }
})

it.each([
  ['1D LUTs are not supported', ['LUT_1D_SIZE 2']],
  ['missing LUT_3D_SIZE', ['TITLE "Empty"']],
  ['data encountered before LUT_3D_SIZE', ['0 0 0']],
  ['expected 8 data entries for LUT_3D_SIZE 2, got 7', ['LUT_3D_SIZE 2', ...entries().slice(1)]],
  ['too many data entries (expected 8 for LUT_3D_SIZE 2)', ['LUT_3D_SIZE 2', ...entries(), '1 1 1']],
  ['data line "0.5 1" must contain three values', ['LUT_3D_SIZE 2', '0.5 1']],
  ['data entry 0 is not a number', ['LUT_3D_SIZE 2', '0 0 x']],
  ['whole number from 2 to 256', ['LUT_3D_SIZE 100000']],
  ['LUT_3D_SIZE is given twice', ['LUT_3D_SIZE 2', 'LUT_3D_SIZE 3']],
  ['DOMAIN_MAX must be above DOMAIN_MIN', ['DOMAIN_MAX 0 1 1', 'LUT_3D_SIZE 2', '0 0 0']],
])('refuses a file: %s', (message, lines) => {
  expect(() => parseCubeLut(lines.join('\n'))).toThrow(message)
})

it('reads back what it writes, whatever the title holds', () => {
  const text = writeCubeLut('A "bold"\nlook', 2, new Float32Array(CORNERS.flat()))
  expect(parseCubeLut(text)).toEqual({ title: "A 'bold' look", size: 2, data: new Uint8Array(identity) })
})
