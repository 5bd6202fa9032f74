/*
 * Unpacks a WOFF2 file into a plain sfnt font, with the Brotli decoder handed in by the caller.
 * The directory is read first, because its lengths give both the size of the single compressed
 * block and the cuts between the tables in it. Tables stored in transformed form are then rebuilt,
 * and everything is passed on to be written as one font.
 */
import { buildSfnt, checkFontSize, DAMAGED_FONT, SfntReader, type SfntTable } from './sfnt'
import { rebuildGlyfAndLoca, rebuildHmtx } from './woff2-glyphs'

export type BrotliDecode = (block: Uint8Array, expectedSize: number) => Uint8Array

const COLLECTION = 0x74746366
const DIRECTORY = 48

/** By the number that stands for them in the table directory. */
const KNOWN_TAGS = (
  'cmap head hhea hmtx maxp name OS/2 post cvt  fpgm glyf loca prep CFF  VORG EBDT EBLC gasp hdmx kern LTSH ' +
  'PCLT VDMX vhea vmtx BASE GDEF GPOS GSUB EBSC JSTF MATH CBDT CBLC COLR CPAL SVG  sbix acnt avar bdat bloc ' +
  'bsln cvar fdsc feat fmtx fvar gvar hsty just lcar mort morx opbd prop trak Zapf Silf Glat Gloc Feat Sill'
)
  .match(/.{4}(?: |$)/g)!
  .map((tag) => tag.slice(0, 4))
/**
 * The list above fills 0 to 62, so this last six-bit value says that the tag itself follows.
 */
const EXPLICIT_TAG = 63

interface DirectoryEntry {
  tag: string
  isTransformed: boolean
  /** Bytes in the decompressed block. */
  storedLength: number
}

export function woff2ToSfnt(bytes: Uint8Array, brotliDecode: BrotliDecode): Uint8Array<ArrayBuffer> {
  const reader = new SfntReader(bytes, 4)
  const flavor = reader.u32()
  if (flavor === COLLECTION) throw new Error('Font collections are not supported.')
  reader.position = 12
  const count = reader.u16()
  reader.position = 20
  const packedSize = reader.u32()
  reader.position = DIRECTORY
  const directory = Array.from({ length: count }, () => readEntry(reader))
  const size = directory.reduce((sum, entry) => sum + entry.storedLength, 0)
  // Checked on the declared lengths, before any decompression.
  checkFontSize(size)

  const block = new SfntReader(unpackBlock(reader.bytes(packedSize), size, brotliDecode))
  // The block has no separators: tables are cut in directory order, each starting where the last
  // one ended.
  const stored = directory.map(({ tag, isTransformed, storedLength }) => ({
    tag,
    isTransformed,
    data: block.bytes(storedLength),
  }))
  return buildSfnt(flavor, rebuildTables(stored))
}

function unpackBlock(packed: Uint8Array, size: number, brotliDecode: BrotliDecode): Uint8Array {
  let block: Uint8Array
  try {
    block = brotliDecode(packed, size)
  } catch (error) {
    throw new Error(DAMAGED_FONT, { cause: error })
  }
  // A block of any other length would not match the cuts made from the directory.
  if (block.length !== size) throw new Error(DAMAGED_FONT)
  return block
}

function readEntry(reader: SfntReader): DirectoryEntry {
  const flags = reader.u8()
  const known = flags & 0x3f
  const tag = known === EXPLICIT_TAG ? reader.tag() : KNOWN_TAGS[known]!
  // The low six bits name the table, the top two its version. Byte 10 is a transformed glyf, byte
  // 202 (192 + 10) a plain one.
  const version = flags >> 6
  const length = readBase128(reader)
  // For the glyph tables version 3 means plain, for all others 0 does.
  const isTransformed = tag === 'glyf' || tag === 'loca' ? version !== 3 : version !== 0
  // A transformed table has a second length, and that one counts in the block. The first must
  // still be read to get past it.
  return { tag, isTransformed, storedLength: isTransformed ? readBase128(reader) : length }
}

function readBase128(reader: SfntReader): number {
  let value = 0
  for (let at = 0; at < 5; at++) {
    const byte = reader.u8()
    // A leading 0x80 would only add zeros and is refused, as are values above 32 bits or longer
    // than five bytes.
    if (at === 0 && byte === 0x80) break
    // Multiplied rather than shifted, as a shift would turn large values negative. Bytes 0x81,
    // 0x00 give 1 * 128 + 0 = 128.
    value = value * 128 + (byte & 0x7f)
    if (value > 0xffffffff) break
    if (byte < 0x80) return value
  }
  throw new Error(DAMAGED_FONT)
}

function rebuildTables(stored: readonly (SfntTable & { isTransformed: boolean })[]): SfntTable[] {
  // Plain tables go in first because the rebuilding looks up head, hhea and maxp here. Glyphs come
  // before hmtx, which needs their left edges.
  const tables = new Map<string, Uint8Array>(
    stored.filter((table) => !table.isTransformed).map(({ tag, data }) => [tag, data]),
  )
  let xMins: Int16Array | undefined
  const transformed = new Map(
    stored.filter((table) => table.isTransformed).map(({ tag, data }) => [tag, data]),
  )
  const glyf = transformed.get('glyf')
  if (glyf) {
    const glyphs = rebuildGlyfAndLoca(glyf)
    tables.set('glyf', glyphs.glyf)
    tables.set('loca', glyphs.loca)
    tables.set('head', withLocationFormat(tables.get('head'), glyphs.hasLongOffsets))
    xMins = glyphs.xMins
  }
  const hmtx = transformed.get('hmtx')
  if (hmtx) tables.set('hmtx', rebuildHmtx(hmtx, tables, xMins))
  // Catches a transformed table that nothing rebuilt, such as loca without a transformed glyf.
  if ([...transformed.keys()].some((tag) => !tables.has(tag))) throw new Error(DAMAGED_FONT)
  return [...tables].map(([tag, data]) => ({ tag, data }))
}

function withLocationFormat(head: Uint8Array | undefined, hasLongOffsets: boolean): Uint8Array {
  if (!head || head.length < 54) throw new Error(DAMAGED_FONT)
  // The copy has a buffer of its own, so byte 50 of the buffer is byte 50 of the table and the
  // unpacked block stays as it was.
  const copy = head.slice()
  new DataView(copy.buffer).setInt16(50, hasLongOffsets ? 1 : 0)
  return copy
}
