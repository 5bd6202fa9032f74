/*
 * Turns an sfnt font into WOFF bytes: reads its tables, compresses each with zlib, then writes
 * header, directory and table data. The directory's offsets are worked out before any data is
 * written, so both loops must keep the same table order and padding.
 */
import { zlibSync } from 'fflate'
import { readSfntTables, SfntReader, SfntWriter } from './sfnt'

const HEADER_BYTES = 44
const RECORD_BYTES = 20

/** For tests: the same font as a WOFF file, its tables packed where that makes them smaller. */
export function sfntToWoff(sfnt: Uint8Array): Uint8Array<ArrayBuffer> {
  const tables = Array.from(readSfntTables(sfnt), ([tag, data]) => {
    const smaller = zlibSync(data)
    // Equal length keeps the plain bytes, since equal lengths in the directory mean an unpacked
    // table.
    return { tag, data, packed: smaller.length < data.length ? smaller : data }
  })
  const padded = (length: number) => Math.ceil(length / 4) * 4
  // Data begins right after the directory: 10 tables give 44 + 20 * 10 = 244.
  const start = HEADER_BYTES + RECORD_BYTES * tables.length
  const writer = new SfntWriter()
  const u32 = (value: number) => {
    writer.u16(value >>> 16)
    writer.u16(value)
  }
  u32(0x774f4646)
  u32(0x00010000)
  u32(tables.reduce((sum, { packed }) => sum + padded(packed.length), start))
  writer.u16(tables.length)
  writer.u16(0)
  u32(tables.reduce((sum, { data }) => sum + padded(data.length) + 16, 12))
  while (writer.length < HEADER_BYTES) writer.u8(0)
  let offset = start
  for (const { tag, data, packed } of tables) {
    writer.append(new TextEncoder().encode(tag))
    u32(offset)
    u32(packed.length)
    u32(data.length)
    u32(checksumOf(data))
    offset += padded(packed.length)
  }
  for (const { packed } of tables) {
    writer.append(packed)
    writer.padTo4()
  }
  return writer.result()
}

function checksumOf(table: Uint8Array): number {
  // Zeros fill the last word, as u32 takes four bytes at a time: 5 bytes are summed as 8.
  const padded = new Uint8Array(Math.ceil(table.length / 4) * 4)
  padded.set(table)
  const reader = new SfntReader(padded)
  let sum = 0
  while (reader.position < padded.length) sum = (sum + reader.u32()) >>> 0
  return sum
}
