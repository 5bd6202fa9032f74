/**
 * Reads the face and point counts from the start of a Draco stream without decoding it. Damaged
 * bytes give 'malformed', a version or kind that isn't handled gives 'unsupported', and neither
 * throws.
 */
export interface DracoStreamHeader {
  faces: number
  points: number
  edgebreaker: boolean
}

const SIGNATURE = [68, 82, 65, 67, 79]
const METADATA_FLAG = 0x8000
const EDGEBREAKER = 1

/** How much a Draco stream will decode to. */
export function readDracoHeader(bytes: Uint8Array): DracoStreamHeader | 'malformed' | 'unsupported' {
  if (bytes.length < 11 || SIGNATURE.some((byte, at) => bytes[at] !== byte)) return 'malformed'
  const method = bytes[8]!
  const flags = bytes[9]! + bytes[10]! * 256
  const isRead = bytes[5] === 2 && bytes[6] === 2 && bytes[7] === 1 && method <= EDGEBREAKER
  if (!isRead || (flags & METADATA_FLAG) !== 0) return 'unsupported'
  const edgebreaker = method === EDGEBREAKER
  // With edgebreaker one more byte stands before the counts, and the points come before the faces.
  const first = readVariableLength(bytes, edgebreaker ? 12 : 11)
  const second = first && readVariableLength(bytes, first.end)
  if (!second) return 'malformed'
  return edgebreaker
    ? { faces: second.value, points: first.value, edgebreaker }
    : { faces: first.value, points: second.value, edgebreaker }
}

function readVariableLength(bytes: Uint8Array, start: number): { value: number; end: number } | null {
  let value = 0
  for (let position = 0; position < 5; position++) {
    const byte = bytes[start + position]
    if (byte === undefined) return null
    // Seven bits a byte, lowest first: 0x85 0x01 is 5 + 128 = 133. Five bytes hold 35 bits, which
    // a 32-bit shift would lose.
    value += (byte & 0x7f) * 2 ** (7 * position)
    if (byte < 0x80) return { value, end: start + position + 1 }
  }
  return null
}
