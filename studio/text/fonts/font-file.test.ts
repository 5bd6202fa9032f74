/*
 * Checks the way from packed font files to plain tables, and what is then read from those tables.
 * The samples are WOFF2 files, so most tests first run woff2ToSfnt with Node's own Brotli; WOFF
 * input is made by repacking that result, and damaged input by cutting or overwriting bytes. One
 * test builds its glyph streams by hand to reach a size limit.
 */
import { readFile } from 'node:fs/promises'
import { brotliDecompressSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { switchableFeatures } from './feature-tables'
import { woffToSfnt } from './font-file'
import { readSfntTables, SfntReader, SfntWriter } from './sfnt'
import { readVerticalGlyphMetrics } from './vertical-metrics'
import { sfntToWoff } from './woff-fixture'
import { woff2ToSfnt } from './woff2'
import { rebuildGlyfAndLoca } from './woff2-glyphs'

const testFont = async (name: string) =>
  new Uint8Array(await readFile(new URL(`../test-fonts/${name}.woff2`, import.meta.url)))
const unpackBrotli = (block: Uint8Array) => new Uint8Array(brotliDecompressSync(block))

/**
 * Adds up the file as 32-bit words, where >>> 0 wraps the sum to an unsigned number. The length
 * must be a multiple of four, or the last read would run past the end.
 */
function checksumOf(bytes: Uint8Array): number {
  const reader = new SfntReader(bytes)
  let sum = 0
  while (reader.position < bytes.length) sum = (sum + reader.u32()) >>> 0
  return sum
}

it('turns a WOFF2 file into a font whose tables and sums are right', async () => {
  const bytes = woff2ToSfnt(await testFont('arabic'), unpackBrotli)
  // The head table holds an adjustment that brings the sum of a whole font file to this constant.
  expect(checksumOf(bytes)).toBe(0xb1b0afba)
  const tags = [...readSfntTables(bytes).keys()]
  expect(tags).toEqual([...tags].sort())
  const tables = readSfntTables(bytes)
  const glyphCount = new SfntReader(tables.get('maxp')!, 4).u16()
  // Short offsets take two bytes and store half the real offset. There is one more than there are
  // glyphs, so the last, at glyphCount * 2, marks the end of glyf.
  const locations = new SfntReader(tables.get('loca')!, glyphCount * 2)
  expect(locations.u16() * 2).toBe(tables.get('glyf')!.length)
})

it('reads a WOFF file with packed and plain tables', async () => {
  const plain = woff2ToSfnt(await testFont('hebrew'), unpackBrotli)
  const packed = sfntToWoff(plain)
  expect(packed.length).toBeLessThan(plain.length)
  expect(woffToSfnt(packed)).toEqual(plain)
  // Padding to four bytes takes at most three, so a cut of nine reaches into table data.
  expect(() => woffToSfnt(packed.subarray(0, -9))).toThrow('The font file is truncated.')
})

it('refuses damaged and hostile files in a sentence', async () => {
  const font = await testFont('thai')
  // Works on a copy, as the font is used again. Byte 4 starts the flavor, which the first case
  // turns into "ttcf"; byte 49 starts the first table's unpacked length, after the 48-byte header
  // and a flag byte.
  const changed = (at: number, ...bytes: number[]) => {
    const copy = font.slice()
    copy.set(bytes, at)
    return copy
  }
  const decode = (bytes: Uint8Array) => () => woff2ToSfnt(bytes, unpackBrotli)
  expect(decode(changed(4, 0x74, 0x74, 0x63, 0x66))).toThrow('Font collections are not supported.')
  expect(decode(font.subarray(0, 300))).toThrow('The font file is truncated.')
  expect(decode(changed(600, 1, 2, 3, 4, 5, 6, 7, 8))).toThrow('The font file is damaged.')
  // The first table claims to unpack to four gigabytes.
  expect(decode(changed(49, 0x8f, 0xff, 0xff, 0xff, 0x7f))).toThrow('The font is too large.')
})

// Short offsets reach 65,535 * 2 = 131,070 bytes. Two glyphs with 60,000 bytes of instructions
// each would still fit; three need over 180,000.
it('switches to long offsets for glyphs that outgrow the short ones', () => {
  const instructions = 60_000
  const glyphs = 3
  const streams = new SfntWriter()
  const sizes: number[] = []
  // Notes the size of each stream as it is written. The calls below must keep the order of the
  // format, because the reader tells the streams apart by position and size alone.
  const stream = (write: () => void) => {
    const start = streams.length
    write()
    sizes.push(streams.length - start)
  }
  const each = (write: () => void) => () => {
    for (let glyph = 0; glyph < glyphs; glyph++) write()
  }
  // One contour for each glyph, then one point in it, then that point's flag: 11 means a step to
  // the right, whose length is the next byte in the glyph stream.
  stream(each(() => streams.u16(1)))
  stream(each(() => streams.u8(1)))
  stream(each(() => streams.u8(11)))
  stream(
    each(() => {
      // The step of 5 becomes the glyph's xMin. After it, 253 announces that the instruction
      // length follows in two bytes.
      streams.u8(5)
      streams.u8(253)
      streams.u16(instructions)
    }),
  )
  // No glyph is composite, but the empty stream still needs its size of 0 in the header.
  stream(() => {})
  // A bitmap without set bits: no glyph brings its own bounding box, so xMin has to come from the
  // points.
  stream(() => streams.append(new Uint8Array(4)))
  stream(each(() => streams.append(new Uint8Array(instructions))))
  const table = new SfntWriter()
  // The last 0 declares short offsets, which the rebuilt table has to overrule.
  for (const value of [0, 0, glyphs, 0]) table.u16(value)
  for (const size of sizes) {
    // Sizes are 32-bit numbers written in halves: 180,000 becomes 2 and 48,928.
    table.u16(size >>> 16)
    table.u16(size)
  }
  table.append(streams.result())

  const { loca, hasLongOffsets, glyf, xMins } = rebuildGlyfAndLoca(table.result())
  expect(hasLongOffsets).toBe(true)
  // Long offsets take four bytes, so the end of the third glyph stands at 3 * 4 = 12.
  expect(new SfntReader(loca, 12).u32()).toBe(glyf.length)
  expect([...xMins]).toEqual([5, 5, 5])
})

it('finds where a font places its upright letters', async () => {
  const japanese = woff2ToSfnt(await testFont('japanese'), unpackBrotli)
  expect(readVerticalGlyphMetrics(japanese, '縦')).toEqual({ advance: 1000, originY: 880, unitsPerEm: 1000 })
  expect(readVerticalGlyphMetrics(japanese, 'я')).toBeNull()
  expect(readVerticalGlyphMetrics(woff2ToSfnt(await testFont('thai'), unpackBrotli), 'ก')).toBeNull()
  // A cut file gives null here, whereas unpacking one throws.
  expect(readVerticalGlyphMetrics(japanese.slice(0, 200), '縦')).toBeNull()
})

it.each([
  ['arabic', 'aalt dlig kern'],
  ['emoji', ''],
  ['japanese', 'aalt dlig fwid halt hwid kern palt pwid vhal'],
])('lists the features of the %s font that a person may switch', async (name, features) => {
  // Tags that drawing a script requires, such as init or vert, are filtered out before the
  // comparison.
  expect(switchableFeatures(woff2ToSfnt(await testFont(name), unpackBrotli)).join(' ')).toBe(features)
})
