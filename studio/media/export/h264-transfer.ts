import { createLogger } from '@/base/logger'
import { bytesOf } from '../frames/key-packet-stream'

const AVC_RECORD_HEAD = 6
const SEQUENCE_PARAMETER_SET = 7
const BT709_TRANSFER = 1
/** Those whose parameter sets tell the chroma format and may hold scaling lists. */
const HIGH_PROFILES = [100, 110, 122, 244, 44, 83, 86, 118, 128, 138, 139, 134, 135]
const EXTENDED_ASPECT_RATIO = 255

const log = createLogger('ExportEncoding')

/**
 * Encoders tag pictures of a canvas as sRGB, which many players show darker than all other films. Call it with what
 * comes with the first packet, before the container records it.
 */
export function retagH264Transfer(meta: EncodedVideoChunkMetadata | undefined): void {
  const config = meta?.decoderConfig
  if (!config?.colorSpace) return
  const { codec, description } = config
  const record = description && rewriteSpsTransfer(bytesOf(description), BT709_TRANSFER)
  if (record) config.description = record
  else log.warn('H.264 parameter sets kept their transfer tag', { codec })
  const { primaries, matrix, fullRange } = config.colorSpace
  config.colorSpace = { primaries, transfer: 'bt709', matrix, fullRange }
}

/** An AVC decoder configuration record with another transfer in every parameter set; null when it can't be read. */
export function rewriteSpsTransfer(record: Uint8Array, transfer: number): Uint8Array<ArrayBuffer> | null {
  if (record.length <= AVC_RECORD_HEAD || record[0] !== 1) return null
  const count = record[AVC_RECORD_HEAD - 1]! & 31
  if (count === 0) return null
  const written = [...record.subarray(0, AVC_RECORD_HEAD)]
  let at = AVC_RECORD_HEAD
  try {
    for (let index = 0; index < count; index++) {
      const length = (record[at]! << 8) | record[at + 1]!
      const unit = record.subarray(at + 2, at + 2 + length)
      if (unit.length < length || (unit[0]! & 31) !== SEQUENCE_PARAMETER_SET) return null
      const rewritten = withTransfer(unit, transfer)
      written.push(rewritten.length >> 8, rewritten.length & 255, ...rewritten)
      at += 2 + length
    }
  } catch {
    return null
  }
  return new Uint8Array([...written, ...record.subarray(at)])
}

/** Bits of a parameter set, the highest of each byte first. */
export function readExpGolomb(bytes: Uint8Array) {
  let position = 0

  function bit(): number {
    const byte = bytes[position >> 3]
    if (byte === undefined) throw new Error('past the end of the parameter set')
    return (byte >> (7 - (position++ & 7))) & 1
  }
  function bits(count: number): number {
    let value = 0
    for (let read = 0; read < count; read++) value = value * 2 + bit()
    return value
  }
  function ue(): number {
    let zeros = 0
    while (bit() === 0) if (++zeros > 31) throw new Error('malformed Exp-Golomb code')
    return 2 ** zeros - 1 + bits(zeros)
  }
  function se(): number {
    const code = ue()
    return code % 2 === 1 ? (code + 1) / 2 : code === 0 ? 0 : -code / 2
  }
  return { bit, bits, ue, se, position: () => position }
}

/** Throws when the parameter set describes no colour. */
function withTransfer(unit: Uint8Array, transfer: number): Uint8Array {
  const bytes = withoutEmulationPrevention(unit)
  writeByte(bytes, transferPosition(bytes), transfer)
  return withEmulationPrevention(bytes)
}

/** In bits; the names are those of ITU-T H.264. */
function transferPosition(bytes: Uint8Array): number {
  const { bit, bits, ue, se, position } = readExpGolomb(bytes)
  const skip = (count: number, read: () => number) => {
    for (let index = 0; index < count; index++) read()
  }
  bits(8)
  const profile = bits(8)
  bits(16)
  ue()
  if (HIGH_PROFILES.includes(profile)) {
    const chromaFormat = ue()
    if (chromaFormat === 3) bit()
    skip(2, ue)
    bit()
    const hasScalingLists = bit()
    for (let list = 0; hasScalingLists && list < (chromaFormat === 3 ? 12 : 8); list++) {
      if (bit()) skipScalingList(list < 6 ? 16 : 64, se)
    }
  }
  ue()
  const pictureOrderType = ue()
  if (pictureOrderType === 0) ue()
  if (pictureOrderType === 1) {
    bit()
    skip(2, se)
    skip(ue(), se)
  }
  ue()
  bit()
  skip(2, ue)
  const frameMacroblocksOnly = bit()
  if (!frameMacroblocksOnly) bit()
  bit()
  if (bit()) skip(4, ue)

  const hasUsabilityInformation = bit()
  if (!hasUsabilityInformation) throw new Error('no colour description')
  if (bit() && bits(8) === EXTENDED_ASPECT_RATIO) bits(32)
  if (bit()) bit()
  const hasSignalType = bit()
  if (!hasSignalType) throw new Error('no colour description')
  bits(4)
  if (!bit()) throw new Error('no colour description')
  bits(8)
  return position()
}

function skipScalingList(size: number, se: () => number): void {
  let last = 8
  for (let index = 0; index < size; index++) {
    const next = (last + se() + 256) % 256
    if (next === 0) return
    last = next
  }
}

function writeByte(bytes: Uint8Array, position: number, value: number): void {
  for (let index = 0; index < 8; index++) {
    const at = (position + index) >> 3
    const mask = 1 << (7 - ((position + index) & 7))
    bytes[at] = (value >> (7 - index)) & 1 ? bytes[at]! | mask : bytes[at]! & ~mask
  }
}

/** Two zero bytes are followed by a 3 wherever a start code could be read. */
function withoutEmulationPrevention(unit: Uint8Array): Uint8Array {
  return unit.filter((byte, at) => !(byte === 3 && at >= 2 && unit[at - 1] === 0 && unit[at - 2] === 0))
}

function withEmulationPrevention(bytes: Uint8Array): Uint8Array {
  const unit: number[] = []
  let zeros = 0
  for (const byte of bytes) {
    if (zeros === 2 && byte <= 3) {
      unit.push(3)
      zeros = 0
    }
    unit.push(byte)
    zeros = byte === 0 ? zeros + 1 : 0
  }
  return new Uint8Array(unit)
}
