/*
 * Reads and writes binary glTF containers: a 12-byte header, a JSON chunk and an optional data
 * chunk. Reading takes the end of the file from the header, then walks the chunks up to it, and
 * the JSON goes through the same bounded parser that serves a bare description. Writing works out
 * all lengths first, allocates the file once and fills it in place. Data that is read stays a view
 * into the given bytes, so changing one changes the other.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { parseBoundedJson, throwReaderError } from './bounded-reading'
import type { JsonObject } from './json-fields'
import { MODEL_LIMITS, type ModelLimits } from './model-limits'

export interface GlbContainer {
  json: JsonObject
  /**
   * Null when the chunk after the JSON is absent or of another type. Padding at the end of the
   * chunk is included.
   */
  bin: Uint8Array | null
}

const MAGIC = 0x46546c67
const VERSION = 2
const JSON_CHUNK = 0x4e4f534a
const BIN_CHUNK = 0x004e4942
const HEADER_BYTES = 12
const CHUNK_HEADER_BYTES = 8
/**
 * The JSON chunk counts as one of these.
 */
const MOST_CHUNKS = 16
const SPACE = 0x20

/** The description and the data of a binary model file, within limits but not checked any further. */
export function readGlbContainer(bytes: Uint8Array, limits: ModelLimits = MODEL_LIMITS): GlbContainer {
  const end = readGlbHeader(bytes, limits)
  const first = readChunk(bytes, HEADER_BYTES, end)
  if (first.type !== JSON_CHUNK) throwReaderError('malformed', 'The file does not start with JSON.')
  const json = parseModelJson(first.data, limits)
  let bin: Uint8Array | null = null
  let at = first.end
  // Numbering starts at 1 because the JSON chunk was number 0. Each chunk moves the position on by
  // at least its 8-byte header, so even empty chunks end the loop.
  for (let number = 1; at < end; number++) {
    if (number >= MOST_CHUNKS) throwReaderError('too_many', 'The file has too many chunks.')
    const chunk = readChunk(bytes, at, end)
    // Data counts only directly after the JSON. Chunks of unknown types are skipped, but a later
    // JSON or data chunk is refused.
    if (number === 1 && chunk.type === BIN_CHUNK) bin = chunk.data
    else if (chunk.type === JSON_CHUNK || chunk.type === BIN_CHUNK) {
      throwReaderError('malformed', 'A chunk is repeated.')
    }
    at = chunk.end
  }
  return { json, bin }
}

/** The description by itself, as a `.gltf` file holds it. */
export function parseModelJson(bytes: Uint8Array, limits: ModelLimits = MODEL_LIMITS): JsonObject {
  // The size is checked before decoding, so an oversized description is never turned into a
  // string.
  if (bytes.length > limits.jsonBytes) {
    throwReaderError('too_large', 'The model’s description is too large.')
  }
  const json = parseBoundedJson(decodeText(bytes), {
    maxLength: limits.jsonBytes,
    maxDepth: limits.jsonDepth,
    maxValues: limits.jsonValues,
  })
  return isRecord(json) ? json : throwReaderError('malformed', 'The model’s description is not an object.')
}

export function encodeGlb(description: JsonObject, bin: Uint8Array | null): Uint8Array {
  // An empty array still gets a data chunk of length 0, while null leaves the chunk out.
  const glb = allocateGlb(description, bin?.length ?? null)
  if (bin) glb.bin.set(bin)
  return glb.bytes
}

/** A file whose data is still to be written into `bin`. */
function allocateGlb(
  description: JsonObject,
  binLength: number | null,
): { bytes: Uint8Array<ArrayBuffer>; bin: Uint8Array } {
  const text = new TextEncoder().encode(JSON.stringify(description))
  const jsonLength = paddedLength(text.length)
  const binStart = HEADER_BYTES + 2 * CHUNK_HEADER_BYTES + jsonLength
  // The start of the data assumes two chunk headers, so without data the second one is taken off
  // again.
  const total = binLength === null ? binStart - CHUNK_HEADER_BYTES : binStart + paddedLength(binLength)
  const bytes = new Uint8Array(total)
  const view = new DataView(bytes.buffer)
  // Five little-endian words fill bytes 0 to 19: the file header, then the header of the JSON
  // chunk.
  for (const [index, value] of [MAGIC, VERSION, total, jsonLength, JSON_CHUNK].entries()) {
    view.setUint32(index * 4, value, true)
  }
  const jsonStart = HEADER_BYTES + CHUNK_HEADER_BYTES
  // Spaces go in first and the text over them, so the padding is still valid JSON whitespace. The
  // data chunk's padding is the zeros of the new array.
  bytes.fill(SPACE, jsonStart, jsonStart + jsonLength)
  bytes.set(text, jsonStart)
  if (binLength !== null) {
    view.setUint32(binStart - CHUNK_HEADER_BYTES, paddedLength(binLength), true)
    view.setUint32(binStart - 4, BIN_CHUNK, true)
  }
  // Without data the start lies past the end, and subarray gives an empty view.
  return { bytes, bin: bytes.subarray(binStart) }
}

/**
 * Rounds up to a multiple of four: 7 becomes 8, 8 stays 8 and 0 stays 0.
 */
export function paddedLength(length: number): number {
  return Math.ceil(length / 4) * 4
}

function readGlbHeader(bytes: Uint8Array, limits: ModelLimits): number {
  if (bytes.length > limits.fileBytes) throwReaderError('too_large', 'The model file is too large.')
  // The bytes may be a part of a larger buffer, so the view has to take over their offset.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The length test comes first, since reading a word from too few bytes would throw a RangeError
  // instead of a reader error.
  if (bytes.length < HEADER_BYTES + CHUNK_HEADER_BYTES || view.getUint32(0, true) !== MAGIC) {
    throwReaderError('malformed', 'The file is not a binary glTF (.glb).')
  }
  if (view.getUint32(4, true) !== VERSION) {
    throwReaderError('unsupported', 'Only glTF 2.0 files are read.')
  }
  const length = view.getUint32(8, true)
  return length <= bytes.length && length >= HEADER_BYTES + CHUNK_HEADER_BYTES
    ? length
    : throwReaderError('malformed', 'The file is shorter than it says.')
}

function readChunk(bytes: Uint8Array, start: number, end: number) {
  const dataStart = start + CHUNK_HEADER_BYTES
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The length is read only if the whole chunk header fits. With a start of 40 and an end of 44 it
  // counts as 0, and the next line refuses the chunk because 48 is past 44.
  const length = dataStart <= end ? view.getUint32(start, true) : 0
  if (dataStart + length > end) throwReaderError('malformed', 'The file ends inside a chunk.')
  return {
    type: view.getUint32(start + 4, true),
    data: bytes.subarray(dataStart, dataStart + length),
    end: dataStart + length,
  }
}

function decodeText(bytes: Uint8Array): string {
  try {
    // Without fatal, invalid bytes would silently become replacement characters.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    throwReaderError('malformed', 'The model’s description is not text.')
  }
}
