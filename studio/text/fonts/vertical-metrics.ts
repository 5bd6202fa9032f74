/*
 * Works out how far a glyph advances in vertical text and how high its origin lies, from the
 * tables of a plain font file. The tables are parsed once per buffer and kept; each lookup then
 * goes from the first character of the text to a glyph number, and from there to its metrics and
 * origin. Parsing needs the character map and the vertical tables, while outlines and explicit
 * origins are optional.
 */
import { readSfntTables, SfntReader } from './sfnt'

/** Of one glyph, in font units. */
export interface VerticalGlyphMetrics {
  advance: number
  originY: number
  unitsPerEm: number
}

export interface VerticalMetricsTables {
  unitsPerEm: number
  glyphOf(codePoint: number): number
  /** Advance height and top side bearing of every glyph. */
  metrics: { advance: number; bearing: number }[]
  /** Top edge of a glyph; undefined for an empty one and in fonts without such outlines. */
  topOf(glyph: number): number | undefined
  origins: { standard: number; byGlyph: ReadonlyMap<number, number> } | null
}

/**
 * Keyed by buffer, so an entry can go when its buffer does, and each buffer should hold a single
 * font. A stored null means that the font gave nothing, which spares a second attempt; undefined
 * means not yet read.
 */
const tablesByBuffer = new WeakMap<ArrayBufferLike, VerticalMetricsTables | null>()

/** Where the font's designer put the glyph in a column; null where the font says nothing. */
export function readVerticalGlyphMetrics(bytes: Uint8Array, text: string): VerticalGlyphMetrics | null {
  let tables = tablesByBuffer.get(bytes.buffer)
  if (tables === undefined) {
    tables = readVerticalMetricsTables(bytes)
    tablesByBuffer.set(bytes.buffer, tables)
  }
  const glyph = tables?.glyphOf(text.codePointAt(0) ?? 0)
  // Glyph 0 stands for a missing character, so it counts as no answer, like empty text, which is
  // looked up as code point 0.
  const metrics = glyph ? tables?.metrics[glyph] : undefined
  if (!tables || !glyph || !metrics) return null
  const { origins, unitsPerEm } = tables
  // Such a font has no vertical design to follow.
  if (!origins && metrics.advance === unitsPerEm) return null
  const top = tables.topOf(glyph)
  // An origin stated by the font wins, with the standard one for glyphs that it doesn't list.
  // Otherwise the bearing is added to the top edge: a top of 800 and a bearing of 80 put the
  // origin at 880.
  const originY = origins
    ? (origins.byGlyph.get(glyph) ?? origins.standard)
    : top === undefined
      ? null
      : top + metrics.bearing
  return originY === null ? null : { advance: metrics.advance, originY, unitsPerEm }
}

/** Never throws: a font without these tables, or with damaged ones, gives null. */
export function readVerticalMetricsTables(bytes: Uint8Array): VerticalMetricsTables | null {
  try {
    return parseTables(readSfntTables(bytes))
  } catch {
    return null
  }
}

function parseTables(tables: ReadonlyMap<string, Uint8Array>): VerticalMetricsTables | null {
  const [head, maxp, cmap, vhea, vmtx] = ['head', 'maxp', 'cmap', 'vhea', 'vmtx'].map((tag) =>
    tables.get(tag),
  )
  if (!head || !maxp || !cmap || !vhea || !vmtx) return null
  const unitsPerEm = new SfntReader(head, 18).u16()
  const hasLongOffsets = new SfntReader(head, 50).i16() !== 0
  const glyphCount = new SfntReader(maxp, 4).u16()
  const advanceCount = new SfntReader(vhea, 34).u16()
  return {
    unitsPerEm,
    glyphOf: readCharacterMap(cmap),
    metrics: readMetrics(new SfntReader(vmtx), advanceCount, glyphCount),
    topOf: glyphTops(tables.get('loca'), tables.get('glyf'), hasLongOffsets),
    origins: readOrigins(tables.get('VORG')),
  }
}

function readMetrics(reader: SfntReader, advanceCount: number, glyphCount: number) {
  // Carried from glyph to glyph: once the advances run out, the last one holds for the rest and
  // only bearings follow. Two advances for four glyphs are stored as advance, bearing, advance,
  // bearing, bearing, bearing. The glyphs must therefore be read in order.
  let advance = 0
  return Array.from({ length: glyphCount }, (_, glyph) => {
    if (glyph < advanceCount) advance = reader.u16()
    return { advance, bearing: reader.i16() }
  })
}

function readOrigins(table: Uint8Array | undefined): VerticalMetricsTables['origins'] {
  if (!table) return null
  const reader = new SfntReader(table, 4)
  const standard = reader.i16()
  const count = reader.u16()
  const byGlyph = new Map(Array.from({ length: count }, () => [reader.u16(), reader.i16()] as const))
  return { standard, byGlyph }
}

function glyphTops(loca: Uint8Array | undefined, glyf: Uint8Array | undefined, hasLongOffsets: boolean) {
  return (glyph: number): number | undefined => {
    if (!loca || !glyf) return undefined
    const reader = new SfntReader(loca, glyph * (hasLongOffsets ? 4 : 2))
    if (reader.position + (hasLongOffsets ? 8 : 4) > loca.length) return undefined
    // A glyph ends where the next one starts, so two neighbouring offsets are read. Short offsets
    // are stored halved; equal ones mean an empty glyph.
    const [start, end] = hasLongOffsets ? [reader.u32(), reader.u32()] : [reader.u16() * 2, reader.u16() * 2]
    if (end <= start || start + 10 > glyf.length) return undefined
    return new SfntReader(glyf, start + 8).i16()
  }
}

function readCharacterMap(cmap: Uint8Array): (codePoint: number) => number {
  const reader = new SfntReader(cmap, 2)
  const count = reader.u16()
  const subtables = Array.from({ length: count }, () => {
    const platform = reader.u16()
    const encoding = reader.u16()
    const offset = reader.u32()
    const isUnicode = platform === 3 && (encoding === 1 || encoding === 10)
    return { offset, format: isUnicode ? new SfntReader(cmap, offset).u16() : 0 }
  }).filter(({ format }) => format === 4 || format === 12)
  // Format 12 is preferred because it also reaches code points above 0xffff, which format 4 can't
  // express.
  const chosen = subtables.find(({ format }) => format === 12) ?? subtables[0]
  if (!chosen) return () => 0
  return chosen.format === 12 ? readGroups(cmap, chosen.offset) : readSegments(cmap, chosen.offset)
}

function readGroups(cmap: Uint8Array, offset: number): (codePoint: number) => number {
  const reader = new SfntReader(cmap, offset + 12)
  // A group takes 12 bytes, so the table's size caps a count that is damaged and would ask for a
  // huge array.
  const groups = Array.from({ length: Math.min(reader.u32(), cmap.length / 12) }, () => ({
    first: reader.u32(),
    last: reader.u32(),
    glyph: reader.u32(),
  }))
  return (codePoint) => {
    const group = groups.find(({ first, last }) => codePoint >= first && codePoint <= last)
    // Glyphs run on with the characters: in a group from 65 to 90 that starts at glyph 36,
    // character 67 gets glyph 38.
    return group ? group.glyph + codePoint - group.first : 0
  }
}

function readSegments(cmap: Uint8Array, offset: number): (codePoint: number) => number {
  // The table stores twice the number of segments. Four parallel arrays follow, with two spare
  // bytes after the first, hence the extra 2 below.
  const count = new SfntReader(cmap, offset + 6).u16() / 2
  const lasts = offset + 14
  const firsts = lasts + count * 2 + 2
  const deltas = firsts + count * 2
  const rangeOffsets = deltas + count * 2
  const valueAt = (position: number) => new SfntReader(cmap, position).u16()
  return (codePoint) => {
    for (let segment = 0; segment < count; segment++) {
      // Segments are sorted by their last character, so the first one that ends at or after the
      // character is the only one that can hold it.
      if (codePoint > valueAt(lasts + segment * 2)) continue
      const first = valueAt(firsts + segment * 2)
      if (codePoint < first) return 0
      const delta = valueAt(deltas + segment * 2)
      const place = rangeOffsets + segment * 2
      const rangeOffset = valueAt(place)
      // The sum wraps at 65536, which lets a delta lower the number: 65 + 65500 gives glyph 29.
      if (rangeOffset === 0) return (codePoint + delta) & 0xffff
      // The range offset counts from the place where it is itself stored, not from the start of
      // the table.
      const glyph = valueAt(place + rangeOffset + (codePoint - first) * 2)
      return glyph === 0 ? 0 : (glyph + delta) & 0xffff
    }
    return 0
  }
}
