/*
 * Writes and reads ZIP archives, with the format's 64-bit records where 32 bits do not suffice.
 * `ArchiveWriter` takes one file after the other through `add`, remembers where each began and
 * writes the directory from that in `finish`. `openArchive` goes the other way: it finds the
 * directory from the end of the file, checks it as a whole and returns entries whose bytes are cut
 * out, unpacked and compared with their checksum only on `read`. All numbers are little-endian.
 */
import type { ArchiveLimits } from '@/assets/archive'
import { ReaderError } from '@/assets/records'
import type { EditGuard } from '@/base/abort-guard'
import { mapTuple } from '@/base/map-tuple'
import { newReason } from '@/base/text-error'

/** One file of an archive; nothing of it is read yet. */
export interface ArchiveEntry {
  name: string
  size: number
  /** Fails when the bytes are not those that were packed. */
  read(): Promise<Blob>
}

/**
 * What `finish` has to repeat in the directory about a file already written; `offset` is where its
 * head begins.
 */
interface EntryRecord {
  name: Uint8Array<ArrayBuffer>
  size: number
  checksum: number
  offset: number
}

const SIGNATURES = {
  file: 0x04034b50,
  entry: 0x02014b50,
  end: 0x06054b50,
  largeEnd: 0x06064b50,
  largeEndPlace: 0x07064b50,
}
const FILE_HEAD_BYTES = 30
const ENTRY_HEAD_BYTES = 46
const END_BYTES = 22
const LARGE_END_BYTES = 56
const LARGE_END_PLACE_BYTES = 20
const LONGEST_COMMENT = 0xffff
/** Says that the number stands in a field of 64 bits. */
const TOO_LARGE = 0xffffffff
/**
 * The same for the number of files, whose field has 16 bits.
 */
const TOO_MANY = 0xffff
const LARGE_SIZES_FIELD = 1
/** Of the format that has 64-bit numbers. */
const VERSION = 45
const UTF8_NAMES = 1 << 11
const ENCRYPTED = 1
const STORED = 0
const DEFLATED = 8
/** The first day that the format can write: archives of equal content are equal. */
const DATE = (1 << 5) | 1
const SLICE_BYTES = 8 * 1024 * 1024
/**
 * The directory is read into memory in one piece, unlike the files.
 */
const MAX_DIRECTORY_BYTES = 64 * 1024 * 1024

/**
 * Writes a ZIP of any size as it goes. Media are compressed already, so that all files are stored as they are and any
 * reader can take one out without the rest.
 */
export class ArchiveWriter {
  /**
   * Bytes written so far, and thus the place of whatever comes next. The directory's offsets rest
   * on it, so all output has to pass through `write`.
   */
  size = 0
  private readonly entries: EntryRecord[] = []
  private readonly output: WritableStreamDefaultWriter<Uint8Array>

  constructor(
    output: WritableStream<Uint8Array>,
    private readonly guard?: EditGuard,
  ) {
    this.output = output.getWriter()
  }

  /**
   * Wait for each call before the next: the offset is taken from `size`, and the parts of two
   * files would mingle in the output.
   */
  async add(name: string, data: Blob): Promise<void> {
    // The head precedes the data and carries the checksum, so the blob is read twice, once to hash
    // and once to copy.
    const checksum = await checksumOf(data, this.guard)
    const entry = { name: new TextEncoder().encode(name), size: data.size, checksum, offset: this.size }
    // The marker value itself already counts as too large, since a reader could not tell it from a
    // real size. The head then shows the marker twice and this field holds both sizes.
    const largeSizes = data.size >= TOO_LARGE ? largeField([data.size, data.size]) : new Uint8Array()
    const size = Math.min(data.size, TOO_LARGE)
    // The order of the calls is the layout of the record; the fields add up to its 30 bytes.
    const head = new Fields(FILE_HEAD_BYTES).long(SIGNATURES.file).short(VERSION).short(UTF8_NAMES)
    head.short(STORED).short(0).short(DATE).long(checksum).long(size).long(size)
    await this.write(head.short(entry.name.length).short(largeSizes.length).bytes)
    await this.write(entry.name)
    await this.write(largeSizes)
    for await (const slice of slicesOf(data)) {
      this.guard?.assertCurrent()
      await this.write(slice)
    }
    this.entries.push(entry)
  }

  async finish(): Promise<void> {
    const offset = this.size
    for (const { name, size, checksum, offset: place } of this.entries) {
      // Sizes and place overflow independently: a small file that begins beyond 4 GiB needs only
      // its place here, a field of 12 bytes. `readLargeNumbers` relies on sizes standing before
      // the place.
      const large = [...(size >= TOO_LARGE ? [size, size] : []), ...(place >= TOO_LARGE ? [place] : [])]
      const field = large.length > 0 ? largeField(large) : new Uint8Array()
      const shownSize = Math.min(size, TOO_LARGE)
      const head = new Fields(ENTRY_HEAD_BYTES).long(SIGNATURES.entry).short(VERSION).short(VERSION)
      head.short(UTF8_NAMES).short(STORED).short(0).short(DATE).long(checksum).long(shownSize).long(shownSize)
      head.short(name.length).short(field.length).short(0).short(0).short(0).long(0)
      await this.write(head.long(Math.min(place, TOO_LARGE)).bytes)
      await this.write(name)
      await this.write(field)
    }
    // Taken before the closing records are written, which make `size` grow further.
    const [count, length, end] = [this.entries.length, this.size - offset, this.size]
    // `end` is offset plus length, so this one test covers both.
    if (count >= TOO_MANY || end >= TOO_LARGE) {
      // The record's own length leaves out its signature and the length field: 56 - 12 = 44.
      const large = new Fields(LARGE_END_BYTES).long(SIGNATURES.largeEnd).large(LARGE_END_BYTES - 12)
      large
        .short(VERSION)
        .short(VERSION)
        .long(0)
        .long(0)
        .large(count)
        .large(count)
        .large(length)
        .large(offset)
      await this.write(large.bytes)
      // Points to the 64-bit record, which began at `end`. A reader meets this pointer just before
      // the last record.
      const place = new Fields(LARGE_END_PLACE_BYTES).long(SIGNATURES.largeEndPlace).long(0).large(end)
      await this.write(place.long(1).bytes)
    }
    // Capping yields exactly the marker that sends a reader to the 64-bit record.
    const shownCount = Math.min(count, TOO_MANY)
    const last = new Fields(END_BYTES).long(SIGNATURES.end).short(0).short(0).short(shownCount)
    last.short(shownCount).long(Math.min(length, TOO_LARGE)).long(Math.min(offset, TOO_LARGE)).short(0)
    await this.write(last.bytes)
    await this.output.close()
  }

  /** The file that is being written goes. */
  async abort(reason: unknown): Promise<void> {
    await this.output.abort(reason).catch(() => {})
  }

  private async write(bytes: Uint8Array): Promise<void> {
    await this.output.write(bytes)
    this.size += bytes.length
  }
}

/** The files of a ZIP by name, which is as foreign as the bytes; `ReaderError` for a damaged one. */
export async function openArchive(file: Blob, limits: ArchiveLimits): Promise<Map<string, ArchiveEntry>> {
  const { count, length, offset } = await findDirectory(file)
  if (count > limits.maxEntries) throw new ReaderError('too_many', 'The archive holds too many files.')
  // Both bounds are tested before the directory is read, so an invented length cannot demand a
  // huge buffer.
  if (offset + length > file.size || length > MAX_DIRECTORY_BYTES) throw damaged()
  const directory = await viewOf(file, offset, length)
  const entries = new Map<string, ArchiveEntry>()
  let packedBytes = 0
  let totalBytes = 0
  let at = 0
  for (let index = 0; index < count; index++) {
    if (at + ENTRY_HEAD_BYTES > length || directory.getUint32(at, true) !== SIGNATURES.entry) throw damaged()
    const short = (place: number) => directory.getUint16(at + place, true)
    const long = (place: number) => directory.getUint32(at + place, true)
    const [nameAt, nameLength, extraLength] = [at + ENTRY_HEAD_BYTES, short(28), short(30)]
    const next = nameAt + nameLength + extraLength + short(32)
    // Also keeps the name and the extra field within the buffer; the views below would otherwise
    // throw a `RangeError`.
    if (next > length) throw damaged()
    const name = new TextDecoder().decode(new Uint8Array(directory.buffer, nameAt, nameLength))
    const extra = new DataView(directory.buffer, nameAt + nameLength, extraLength)
    // The directory has the packed size before the full one, but the extra field has the full one
    // first, hence the order 24, 20, 42.
    const [size, packedSize, place] = readLargeNumbers([long(24), long(20), long(42)], extra)
    const method = short(10)
    const isReadable = method === STORED ? size === packedSize : method === DEFLATED
    // A second file of the same name would silently replace the first in the map.
    if (short(8) & ENCRYPTED || !isReadable || entries.has(name)) throw damaged()
    // Packed data must fit in front of the directory: with the directory at byte 100, two entries
    // of 60 packed bytes add up to 120 and are refused.
    packedBytes += packedSize
    totalBytes += size
    // Files that share their bytes would expand without end.
    if (packedBytes > offset) throw damaged()
    // These are sizes that the directory claims; `inflate` and the test in `read` hold the data to
    // them.
    if (size > limits.maxEntryBytes || totalBytes > limits.maxTotalBytes) {
      throw new ReaderError('too_large', 'The archive expands too far.')
    }
    const checksum = long(16)
    const read = async () => {
      const packed = await packedDataOf(file, place, packedSize, offset)
      const data = method === STORED ? packed : await inflate(packed, size)
      if (data.size !== size || (await checksumOf(data)) !== checksum) throw damaged()
      return data
    }
    entries.set(name, { name, size, read })
    at = next
  }
  return entries
}

async function findDirectory(file: Blob): Promise<{ count: number; length: number; offset: number }> {
  // The last record is followed by a comment of up to 65,535 bytes, so it begins somewhere in the
  // final 65,557 bytes.
  const start = Math.max(0, file.size - END_BYTES - LONGEST_COMMENT)
  const tail = await viewOf(file, start, file.size - start)
  let at = tail.byteLength - END_BYTES
  // The signature may occur by chance within a comment, so the comment's length must also lead
  // exactly to the end of the file.
  const isEnd = () =>
    tail.getUint32(at, true) === SIGNATURES.end &&
    at + END_BYTES + tail.getUint16(at + 20, true) === tail.byteLength
  while (at >= 0 && !isEnd()) at--
  // Also reached by a file of fewer than 22 bytes, for which the search starts below 0.
  if (at < 0) throw damaged()
  const count = tail.getUint16(at + 10, true)
  const length = tail.getUint32(at + 12, true)
  const offset = tail.getUint32(at + 16, true)
  if (count !== TOO_MANY && length !== TOO_LARGE && offset !== TOO_LARGE) return { count, length, offset }

  const placeAt = at - LARGE_END_PLACE_BYTES
  // Without the pointer the numbers are taken literally: an archive of exactly 65,535 files may do
  // without 64-bit records.
  if (placeAt < 0 || tail.getUint32(placeAt, true) !== SIGNATURES.largeEndPlace) {
    return { count, length, offset }
  }
  const large = await viewOf(file, readLarge(tail, placeAt + 8), LARGE_END_BYTES)
  if (large.getUint32(0, true) !== SIGNATURES.largeEnd) throw damaged()
  return { count: readLarge(large, 32), length: readLarge(large, 40), offset: readLarge(large, 48) }
}

async function packedDataOf(file: Blob, place: number, size: number, end: number): Promise<Blob> {
  const head = await viewOf(file, place, FILE_HEAD_BYTES)
  if (head.getUint32(0, true) !== SIGNATURES.file) throw damaged()
  // The lengths come from the file's own head, because its extra field may differ from the
  // directory's: for a small file far back, `add` writes none and `finish` writes 12 bytes.
  const start = place + FILE_HEAD_BYTES + head.getUint16(26, true) + head.getUint16(28, true)
  // `end` is where the directory begins; no file's data may reach into it.
  if (start + size > end) throw damaged()
  return file.slice(start, start + size)
}

/** Stops as soon as there is more than the archive told. */
async function inflate(packed: Blob, size: number): Promise<Blob> {
  // ZIP holds bare deflate data, without the header and checksum of zlib.
  const reader = packed.stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader()
  const parts: Uint8Array<ArrayBuffer>[] = []
  let read = 0
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      read += next.value.length
      // Tested before the part is kept, so no more than the promised size piles up in memory.
      if (read > size) throw damaged()
      parts.push(next.value)
    }
  } catch {
    // Ends the unpacking early. Whatever went wrong, the caller sees a damaged archive.
    await reader.cancel().catch(() => {})
    throw damaged()
  }
  return new Blob(parts)
}

async function checksumOf(data: Blob, guard?: EditGuard): Promise<number> {
  const { createCRC32 } = await import('hash-wasm')
  const hash = (await createCRC32()).init()
  for await (const slice of slicesOf(data)) {
    guard?.assertCurrent()
    hash.update(slice)
  }
  // The digest is hexadecimal text, while the records hold a number: 'cbf43926' becomes
  // 3421780262.
  return Number.parseInt(hash.digest('hex'), 16)
}

async function* slicesOf(data: Blob): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  // A blob of 20 MiB comes as 8, 8 and 4 MiB, an empty one as no slice at all.
  for (let start = 0; start < data.size; start += SLICE_BYTES) {
    yield new Uint8Array(await data.slice(start, start + SLICE_BYTES).arrayBuffer())
  }
}

/** Those that did not fit stand, in their order, in a field of their own. */
function readLargeNumbers(
  numbers: [number, number, number],
  extra: DataView,
): [size: number, packedSize: number, place: number] {
  if (!numbers.includes(TOO_LARGE)) return numbers
  // The extra data is a chain of fields, each with two bytes of id, two of length and then its
  // content.
  for (let at = 0; at + 4 <= extra.byteLength; at += 4 + extra.getUint16(at + 2, true)) {
    if (extra.getUint16(at, true) !== LARGE_SIZES_FIELD) continue
    const end = at + 4 + extra.getUint16(at + 2, true)
    let next = at + 4
    // Only marked numbers take a value from the field. With sizes of 10 and a marked place, the
    // first eight bytes are the place.
    return mapTuple(numbers, (number) => {
      if (number !== TOO_LARGE) return number
      if (next + 8 > Math.min(end, extra.byteLength)) throw damaged()
      next += 8
      return readLarge(extra, next - 8)
    })
  }
  return numbers
}

function largeField(numbers: readonly number[]): Uint8Array {
  // The length told excludes the four bytes of id and length: two numbers give 16 in a field of
  // 20.
  const field = new Fields(4 + numbers.length * 8).short(LARGE_SIZES_FIELD).short(numbers.length * 8)
  for (const number of numbers) field.large(number)
  return field.bytes
}

function readLarge(view: DataView, at: number): number {
  const number = Number(view.getBigUint64(at, true))
  // Above 2^53 - 1 a number is no longer exact, and offsets reckoned with it would be wrong.
  if (!Number.isSafeInteger(number)) throw damaged()
  return number
}

async function viewOf(file: Blob, start: number, length: number): Promise<DataView<ArrayBuffer>> {
  const view = new DataView(await file.slice(start, start + length).arrayBuffer())
  // `slice` stops at the end of the blob without complaint, so a short result is how a truncated
  // archive shows.
  if (view.byteLength < length) throw damaged()
  return view
}

function damaged(): ReaderError {
  return new ReaderError('malformed', newReason('errors.archiveDamaged'))
}

/** A record of the format, field after field. */
class Fields {
  /**
   * Shares its buffer with `view`: what the methods write there appears here.
   */
  readonly bytes: Uint8Array<ArrayBuffer>
  private readonly view: DataView
  private at = 0

  /**
   * The length must match the fields that follow: one too many throws a `RangeError`, one too few
   * leaves zeros at the end.
   */
  constructor(length: number) {
    this.bytes = new Uint8Array(length)
    this.view = new DataView(this.bytes.buffer)
  }

  short(value: number): this {
    this.view.setUint16(this.at, value, true)
    this.at += 2
    return this
  }

  long(value: number): this {
    // Keeps only the low 32 bits, so 4294967296 would be written as 0; callers cap sizes and
    // places beforehand.
    this.view.setUint32(this.at, value, true)
    this.at += 4
    return this
  }

  large(value: number): this {
    this.view.setBigUint64(this.at, BigInt(value), true)
    this.at += 8
    return this
  }
}
