/** Bounds what a small hostile file can unpack to. */
const MAX_DECODED_FONT_BYTES = 128 * 1024 * 1024

export const DAMAGED_FONT = 'The font file is damaged.'

export interface SfntTable {
  tag: string
  data: Uint8Array
}

/** A cursor over the big-endian bytes of a font file. */
export class SfntReader {
  /**
   * Reads big-endian, which is what DataView does when no byte order is given.
   */
  readonly view: DataView

  constructor(
    readonly data: Uint8Array,
    public position = 0,
  ) {
    // The bytes may start partway into their buffer, as the tables from `readSfntTables` do, so
    // the view needs their offset and length.
    this.view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  }

  u8(): number {
    return this.view.getUint8(this.advance(1))
  }

  u16(): number {
    return this.view.getUint16(this.advance(2))
  }

  i16(): number {
    return this.view.getInt16(this.advance(2))
  }

  u32(): number {
    return this.view.getUint32(this.advance(4))
  }

  tag(): string {
    return String.fromCharCode(...this.bytes(4))
  }

  /** A view of the file, not a copy. */
  bytes(count: number): Uint8Array {
    const start = this.advance(count)
    return this.data.subarray(start, start + count)
  }

  /**
   * Moves past `count` bytes and returns where they began. The check comes before the move, so a
   * read that fails leaves the position as it was.
   */
  private advance(count: number): number {
    const start = this.position
    if (start + count > this.data.length) throw new RangeError('The font file is truncated.')
    this.position = start + count
    return start
  }
}

export class SfntWriter {
  length = 0
  private data = new Uint8Array(1024)

  u8(value: number): void {
    this.reserve(1)
    this.data[this.length++] = value
  }

  u16(value: number): void {
    this.reserve(2)
    this.data[this.length++] = value >> 8
    // A byte array keeps the low eight bits of what it is given: 0x1234 is stored as 0x12, then
    // 0x34.
    this.data[this.length++] = value
  }

  append(bytes: Uint8Array): void {
    this.reserve(bytes.length)
    this.data.set(bytes, this.length)
    this.length += bytes.length
  }

  padTo4(): void {
    while (this.length % 4 !== 0) this.u8(0)
  }

  result(): Uint8Array<ArrayBuffer> {
    return this.data.slice(0, this.length)
  }

  /**
   * Checks the size limit before allocating. Doubling keeps many small writes cheap, while one
   * long append gets exactly what it needs: with 1024 bytes full, one more byte makes 2048, but
   * 5000 more make 6024.
   */
  private reserve(count: number): void {
    const needed = this.length + count
    checkFontSize(needed)
    if (needed <= this.data.length) return
    const larger = new Uint8Array(Math.max(this.data.length * 2, needed))
    larger.set(this.data)
    this.data = larger
  }
}

export function checkFontSize(bytes: number): void {
  if (bytes > MAX_DECODED_FONT_BYTES) throw new Error('The font is too large.')
}

const HEADER_BYTES = 12
const RECORD_BYTES = 16
const CHECKSUM_MAGIC = 0xb1b0afba

/** A font file of these tables, with fresh checksums. */
export function buildSfnt(flavor: number, tables: readonly SfntTable[]): Uint8Array<ArrayBuffer> {
  // The format wants its directory in ascending order of tags; the copy leaves the caller's array
  // as it was.
  const sorted = [...tables].sort((a, b) => (a.tag < b.tag ? -1 : 1))
  const total = sorted.reduce(
    (sum, { data }) => sum + padded(data.length),
    HEADER_BYTES + RECORD_BYTES * sorted.length,
  )
  checkFontSize(total)
  const file = new Uint8Array(total)
  const view = new DataView(file.buffer)
  // Search hints for the directory, from the largest power of two that fits the count. Ten tables
  // give an entry selector of 3, a search range of 128 and a remainder of 160 - 128 = 32.
  const entrySelector = Math.floor(Math.log2(Math.max(1, sorted.length)))
  const searchRange = 2 ** entrySelector * 16
  view.setUint32(0, flavor)
  view.setUint16(4, sorted.length)
  view.setUint16(6, searchRange)
  view.setUint16(8, entrySelector)
  view.setUint16(10, sorted.length * 16 - searchRange)

  let offset = HEADER_BYTES + RECORD_BYTES * sorted.length
  let headOffset: number | undefined
  for (const [at, { tag, data }] of sorted.entries()) {
    file.set(data, offset)
    if (tag === 'head' && data.length >= 12) {
      headOffset = offset
      // The checksum of `head` and that of the file are both taken with this field at zero, so an
      // old value must go first. Only the new file changes, not the caller's table.
      view.setUint32(offset + 8, 0)
    }
    const record = HEADER_BYTES + RECORD_BYTES * at
    for (let letter = 0; letter < 4; letter++) view.setUint8(record + letter, tag.charCodeAt(letter))
    view.setUint32(record + 4, checksum(view, offset, padded(data.length)))
    view.setUint32(record + 8, offset)
    view.setUint32(record + 12, data.length)
    offset += padded(data.length)
  }
  if (headOffset !== undefined) {
    // Has to come last, since the sum covers the finished directory and all tables. The shift
    // turns a negative difference into an unsigned 32-bit number.
    view.setUint32(headOffset + 8, (CHECKSUM_MAGIC - checksum(view, 0, total)) >>> 0)
  }
  return file
}

/** The tables of a plain font file by tag; none when its directory points outside the file. */
export function readSfntTables(bytes: Uint8Array): Map<string, Uint8Array> {
  const tables = new Map<string, Uint8Array>()
  if (bytes.length < HEADER_BYTES) return tables
  const reader = new SfntReader(bytes)
  const version = reader.u32()
  if (version !== 0x00010000 && version !== 0x4f54544f) return tables
  const count = reader.u16()
  reader.position = HEADER_BYTES
  if (HEADER_BYTES + count * RECORD_BYTES > bytes.length) return tables
  for (let at = 0; at < count; at++) {
    const tag = reader.tag()
    reader.u32()
    const start = reader.u32()
    const length = reader.u32()
    // One bad record discards the tables already found too, so callers never see part of a
    // directory.
    if (start + length > bytes.length) return new Map()
    tables.set(tag, bytes.subarray(start, start + length))
  }
  return tables
}

/**
 * Rounds up to a multiple of four: 5 becomes 8, and 8 stays 8.
 */
function padded(length: number): number {
  return Math.ceil(length / 4) * 4
}

/**
 * Adds up 32-bit words, wrapping at 2^32. The length must be a multiple of four, hence the padded
 * lengths that callers pass; the padding bytes are zero and add nothing.
 */
function checksum(view: DataView, start: number, length: number): number {
  let sum = 0
  for (let offset = start; offset < start + length; offset += 4) sum = (sum + view.getUint32(offset)) >>> 0
  return sum
}
