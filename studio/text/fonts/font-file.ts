/*
 * Turns WOFF and WOFF2 files into plain fonts, chosen by the first four bytes and not by file
 * name. A WOFF file is unpacked table by table and put together again by buildSfnt, while WOFF2
 * goes to its own decoder.
 */
import { unzlibSync } from 'fflate'
import { buildSfnt, checkFontSize, DAMAGED_FONT, SfntReader, type SfntTable } from './sfnt'
import { woff2ToSfnt } from './woff2'

const WOFF = 0x774f4646
const WOFF2 = 0x774f4632
/**
 * The WOFF header takes 44 bytes; the table directory follows.
 */
const WOFF_DIRECTORY = 44

/** The plain form of a font file, from which tables can be read; other files come back as they are. */
export async function toSfntBytes(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  if (bytes.length < 4) throw new Error(DAMAGED_FONT)
  const signature = new SfntReader(bytes).u32()
  if (signature === WOFF) return woffToSfnt(bytes)
  if (signature !== WOFF2) return bytes
  // Loaded on demand, so that the decoder costs nothing until a WOFF2 file comes.
  const { decompress } = await import('brotli/decompress')
  return woff2ToSfnt(bytes, decompress)
}

export function woffToSfnt(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const reader = new SfntReader(bytes, 4)
  const flavor = reader.u32()
  reader.position = 12
  const count = reader.u16()
  reader.position = WOFF_DIRECTORY
  let total = 0
  const tables: SfntTable[] = []
  for (let at = 0; at < count; at++) {
    const tag = reader.tag()
    const offset = reader.u32()
    const packedLength = reader.u32()
    const length = reader.u32()
    // Skips the checksum, so that the next entry is read from its start.
    reader.u32()
    total += length
    // Checked before unpacking, since inflate allocates whatever length the file claims.
    checkFontSize(total)
    const packed = new SfntReader(bytes, offset).bytes(packedLength)
    tables.push({ tag, data: unpackTable(packed, length) })
  }
  return buildSfnt(flavor, tables)
}

function unpackTable(packed: Uint8Array, length: number): Uint8Array {
  if (packed.length > length) throw new Error(DAMAGED_FONT)
  // WOFF packs a table only where that saves space; equal lengths mean plain data.
  if (packed.length === length) return packed
  const data = inflate(packed, length)
  if (data.length !== length) throw new Error(DAMAGED_FONT)
  return data
}

function inflate(packed: Uint8Array, length: number): Uint8Array {
  try {
    return unzlibSync(packed, { out: new Uint8Array(length) })
  } catch (error) {
    throw new Error(DAMAGED_FONT, { cause: error })
  }
}
