/*
 * Checks that the transfer tag inside an H.264 parameter set can be replaced while the other bytes
 * stay as they were. Two hex records that differ in one byte serve as input and expected result,
 * and the damaged variants are made from the first by position. The bit reader underneath is tried
 * on its own at the end.
 */
import { describe, expect, it } from 'vitest'
import { readExpGolomb, retagH264Transfer, rewriteSpsTransfer } from './h264-transfer'

/** The records of one encoder for the same picture, tagged as sRGB and as BT.709. */
const SRGB = '0164000affe1001b6764000aacd9447f9f016a021a0280000003008000000a078912cb01000668ebe3cb22c0'
const BT709 = '0164000affe1001b6764000aacd9447f9f016a02020280000003008000000a078912cb01000668ebe3cb22c0'

const bytesOf = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'))
const hexOf = (bytes: AllowSharedBufferSource | null | undefined) =>
  bytes && Buffer.from(bytes as Uint8Array).toString('hex')

it('tags the parameter sets as an encoder for BT.709 writes them', () => {
  expect(hexOf(rewriteSpsTransfer(bytesOf(SRGB), 1))).toBe(BT709)
})

// Two hex digits make a byte. `slice(0, 12)` keeps just the 6 bytes of the head, and `slice(0,
// 40)` leaves 12 of the 27 bytes that the length 001b promises. With e0 for e1 the count in the
// low five bits is 0.
it.each([
  ['another version', `00${SRGB.slice(2)}`],
  ['no parameter set', `${SRGB.slice(0, 10)}e0${SRGB.slice(12)}`],
  ['a head alone', SRGB.slice(0, 12)],
  ['a parameter set that is cut off', SRGB.slice(0, 40)],
  ['another kind of unit', SRGB.replace('001b67', '001b68')],
])('reads no record with %s', (_, hex) => {
  expect(rewriteSpsTransfer(bytesOf(hex), 1)).toBeNull()
})

describe('the decoder configuration', () => {
  const colorSpace = {
    primaries: 'bt709',
    transfer: 'iec61966-2-1',
    matrix: 'bt709',
    fullRange: false,
  } as const

  it('gets the same tag in its record and beside it', () => {
    // The config is changed in place, so the test looks at the object it passed in.
    const decoderConfig = { codec: 'avc1.64000a', colorSpace, description: bytesOf(SRGB) }
    retagH264Transfer({ decoderConfig })
    expect(hexOf(decoderConfig.description)).toBe(BT709)
    expect(decoderConfig.colorSpace).toEqual({ ...colorSpace, transfer: 'bt709' })
  })

  it('stays as it is without colours', () => {
    const decoderConfig = { codec: 'avc1.64000a', description: bytesOf(SRGB) }
    retagH264Transfer({ decoderConfig })
    expect(decoderConfig).toEqual({ codec: 'avc1.64000a', description: bytesOf(SRGB) })
  })
})

it('reads signed and unsigned codes until the bytes end', () => {
  // 1 010 011 00100 00101
  const { se, ue, bits } = readExpGolomb(new Uint8Array([0b10100110, 0b01000010, 0b10000000]))
  expect([se(), se(), se(), se(), ue()]).toEqual([0, 1, -1, 2, 4])
  // 17 of the 24 bits are read by now, so the eighth bit asked for here is missing.
  expect(() => bits(8)).toThrow('past the end of the parameter set')
  // Of these 40 zero bits the 32nd is refused, before the bytes run out.
  expect(() => readExpGolomb(new Uint8Array(5)).ue()).toThrow('malformed Exp-Golomb code')
})
