/** What skipping frames of an H.264 film needs to know. */
export interface AvcLayout {
  /** Bytes of the length that stands before each unit of a packet. */
  lengthSize: number
}

const UNIT = { slice: 1, keySlice: 5, info: 6, sequence: 7, picture: 8 }
/** Profiles that describe their colour format. */
const HIGH_PROFILES = [100, 110, 122, 244, 44, 83, 86, 118, 128, 138, 139, 134, 135]

/**
 * Null for films that a decoder only takes after repairs: interlaced ones, and those that don't tell how far their
 * frames are out of order.
 */
export function readAvcLayout(decoderRecord: Uint8Array): AvcLayout | null {
  const sequenceCount = (decoderRecord[5] ?? 0) & 31
  if (decoderRecord[0] !== 1 || sequenceCount !== 1) return null
  const length = (decoderRecord[6]! << 8) | decoderRecord[7]!
  const isPlain = isPlainSequence(new BitReader(decoderRecord.subarray(9, 8 + length)))
  return isPlain ? { lengthSize: (decoderRecord[4]! & 3) + 1 } : null
}

/** No other frame refers to it, so it may be left out. */
export function isDisposablePacket(data: Uint8Array, layout: AvcLayout): boolean {
  return unitHeaders(data, layout)
    .filter((header) => (header & 31) >= UNIT.slice && (header & 31) <= UNIT.keySlice)
    .every((header) => header >> 5 === 0)
}

/** Holds what decoders expect of a first packet, and nothing else. */
export function isPlainKeyPacket(data: Uint8Array, layout: AvcLayout): boolean {
  const types = unitHeaders(data, layout).map((header) => header & 31)
  return types.every((type) => type >= UNIT.keySlice && type <= UNIT.picture)
}

function unitHeaders(data: Uint8Array, { lengthSize }: AvcLayout): number[] {
  const headers: number[] = []
  for (let at = 0; at + lengthSize < data.length; ) {
    let length = 0
    for (let byte = 0; byte < lengthSize; byte++) length = length * 256 + data[at + byte]!
    headers.push(data[at + lengthSize]!)
    at += lengthSize + length
  }
  return headers
}

/** Walks through a sequence parameter set, from its profile on, as ITU-T H.264 lays it out. */
function isPlainSequence(bits: BitReader): boolean {
  const profile = bits.read(8)
  bits.skip(16)
  bits.readNumber()
  if (HIGH_PROFILES.includes(profile)) {
    if (bits.readNumber() === 3) bits.skip(1)
    bits.readNumber()
    bits.readNumber()
    bits.skip(1)
    // Scaling lists are rare, and long to walk through.
    if (bits.read(1)) return false
  }
  bits.readNumber()
  const orderType = bits.readNumber()
  if (orderType === 0) bits.readNumber()
  else if (orderType === 1) return false
  bits.readNumber()
  bits.skip(1)
  bits.readNumber()
  bits.readNumber()
  const isProgressive = bits.read(1) === 1
  bits.skip(1)
  if (bits.read(1)) for (let edge = 0; edge < 4; edge++) bits.readNumber()
  const hasUsabilityInfo = bits.read(1) === 1
  return isProgressive && hasUsabilityInfo && tellsFrameOrder(bits)
}

function tellsFrameOrder(bits: BitReader): boolean {
  const OTHER_ASPECT = 255
  if (bits.read(1) && bits.read(8) === OTHER_ASPECT) bits.skip(32)
  if (bits.read(1)) bits.skip(1)
  if (bits.read(1)) {
    bits.skip(4)
    if (bits.read(1)) bits.skip(24)
  }
  if (bits.read(1)) {
    bits.readNumber()
    bits.readNumber()
  }
  if (bits.read(1)) bits.skip(65)
  const buffers = [skipBufferModel(bits), skipBufferModel(bits)]
  if (buffers.includes(true)) bits.skip(1)
  bits.skip(1)
  return bits.read(1) === 1
}

function skipBufferModel(bits: BitReader): boolean {
  if (!bits.read(1)) return false
  const count = bits.readNumber() + 1
  bits.skip(8)
  for (let index = 0; index < count; index++) {
    bits.readNumber()
    bits.readNumber()
    bits.skip(1)
  }
  bits.skip(20)
  return true
}

class BitReader {
  private at = 0
  private readonly bytes: number[]

  constructor(data: Uint8Array) {
    // After two zeros a 3 only keeps the data from looking like a start code.
    this.bytes = [...data].filter(
      (byte, index) => byte !== 3 || data[index - 1] !== 0 || data[index - 2] !== 0,
    )
  }

  read(count: number): number {
    let value = 0
    for (let bit = 0; bit < count; bit++, this.at++) {
      value = value * 2 + (((this.bytes[this.at >> 3] ?? 0) >> (7 - (this.at & 7))) & 1)
    }
    return value
  }

  skip(count: number): void {
    this.at += count
  }

  /** An Exp-Golomb code. */
  readNumber(): number {
    let zeros = 0
    while (zeros < 32 && this.read(1) === 0) zeros++
    return 2 ** zeros - 1 + this.read(zeros)
  }
}
