import { Inflate } from 'fflate'
import { throwReaderError } from './bounded-reading'
import type { ExrCompression } from './exr-header'
import { ReaderError } from './records'

/** So small that no single one inflates to much. */
const INFLATE_STEP_BYTES = 0x4000
const ZLIB_HEADER_BYTES = 2
const ZLIB_TRAILER_BYTES = 4
const ADLER_MODULUS = 65521
/** So many bytes add up without passing 2^53. */
const ADLER_STEP_BYTES = 0x10000

/** Decodes one block after the other into the same memory: use each before the next. */
export class ExrBlockDecoder {
  private readonly packed: Uint8Array
  private readonly lines: Uint8Array

  constructor(
    private readonly compression: ExrCompression,
    blockBytes: number,
  ) {
    this.packed = new Uint8Array(blockBytes)
    this.lines = new Uint8Array(blockBytes)
  }

  decode(data: Uint8Array, length: number): Uint8Array {
    // A writer keeps a block as it is where compression would not shorten it.
    if (this.compression === 'none' || data.length === length) {
      if (data.length < length) refuseShort()
      return data.subarray(0, length)
    }
    const packed = this.packed.subarray(0, length)
    if (this.compression === 'zip') inflateBlock(data, packed)
    else expandRuns(data, packed)
    return restoreOrder(packed, this.lines.subarray(0, length))
  }
}

function refuseShort(): never {
  throwReaderError('malformed', 'An EXR block is shorter than its lines.')
}

/** A count below 0 stands before plain bytes, another before one byte to repeat. */
function expandRuns(data: Uint8Array, out: Uint8Array): void {
  let at = 0
  let filled = 0
  while (at < data.length) {
    const count = (data[at++]! << 24) >> 24
    const length = count < 0 ? -count : count + 1
    const taken = count < 0 ? length : 1
    if (filled + length > out.length || at + taken > data.length) {
      throwReaderError('malformed', 'An EXR run goes past its block.')
    }
    if (count < 0) out.set(data.subarray(at, at + length), filled)
    else out.fill(data[at]!, filled, filled + length)
    at += taken
    filled += length
  }
  if (filled < out.length) refuseShort()
}

function inflateBlock(data: Uint8Array, out: Uint8Array): void {
  const [method = 0, flags = 0] = data
  const isZlib = (method & 15) === 8 && method >> 4 <= 7 && (method * 256 + flags) % 31 === 0 && !(flags & 32)
  if (data.length < 7 || !isZlib) refuseDamaged()
  const filled = inflateInto(data.subarray(ZLIB_HEADER_BYTES, -ZLIB_TRAILER_BYTES), out)
  if (filled < out.length) refuseShort()
  const trailer = new DataView(data.buffer, data.byteOffset + data.length - ZLIB_TRAILER_BYTES)
  if (trailer.getUint32(0) !== adler32(out)) {
    throwReaderError('malformed', 'An EXR block’s checksum does not match its lines.')
  }
}

function refuseDamaged(): never {
  throwReaderError('malformed', 'An EXR block’s compressed data is damaged.')
}

function inflateInto(data: Uint8Array, out: Uint8Array): number {
  let filled = 0
  const inflater = new Inflate((piece) => {
    if (filled + piece.length > out.length) {
      throwReaderError('malformed', 'An EXR block inflates past its lines.')
    }
    out.set(piece, filled)
    filled += piece.length
  })
  try {
    for (let start = 0; start < data.length; start += INFLATE_STEP_BYTES) {
      const end = start + INFLATE_STEP_BYTES
      inflater.push(data.subarray(start, end), end >= data.length)
    }
  } catch (error) {
    if (error instanceof ReaderError) throw error
    refuseDamaged()
  }
  if (filled === out.length && untakenBytes(inflater) > 0) {
    throwReaderError('malformed', 'An EXR block has data after its compressed lines.')
  }
  return filled
}

/** The library tells nobody where a stream ended, but keeps the bytes from there on, with the bits taken of the first. */
function untakenBytes(inflater: Inflate): number {
  const { p: kept, s: state } = inflater as unknown as { p: Uint8Array; s: { p: number } }
  return kept.length - (state.p > 0 ? 1 : 0)
}

function adler32(bytes: Uint8Array): number {
  let low = 1
  let high = 0
  for (let start = 0; start < bytes.length; start += ADLER_STEP_BYTES) {
    const end = Math.min(bytes.length, start + ADLER_STEP_BYTES)
    for (let at = start; at < end; at++) {
      low += bytes[at]!
      high += low
    }
    low %= ADLER_MODULUS
    high %= ADLER_MODULUS
  }
  return high * 0x10000 + low
}

/** Each byte is stored as its difference to the one before, and even bytes stand before odd ones. */
function restoreOrder(packed: Uint8Array, lines: Uint8Array): Uint8Array {
  const half = Math.ceil(packed.length / 2)
  let value = 128
  for (let at = 0; at < packed.length; at++) {
    value = (value + packed[at]! - 128) & 0xff
    lines[at < half ? at * 2 : (at - half) * 2 + 1] = value
  }
  return lines
}
