/*
 * Checks the filter with hand-built H.264 packets: signatures go, other units and the packet's
 * timing stay.
 */
import { EncodedPacket } from 'mediabunny'
import { expect, it } from 'vitest'
import { filterVideoPacketNalUnits } from './packet-filter'

/**
 * A length in four bytes, then the content, which must stay below 256 bytes.
 */
const unit = (...bytes: number[]) => [0, 0, 0, bytes.length, ...bytes]
const picture = unit(0x65, 1, 2, 3)
const signature = unit(0x06, 5, 16, 99)
/**
 * The same unit type as the signature but another message type, so it must survive.
 */
const recoveryPoint = unit(0x06, 6, 1, 0)
const packetOf = (...units: number[][]) => new EncodedPacket(new Uint8Array(units.flat()), 'key', 1, 0.1)

it('drops what an encoder tells of itself and nothing else', () => {
  const filtered = filterVideoPacketNalUnits(packetOf(signature, recoveryPoint, picture), 'avc')
  expect([...filtered.data]).toEqual([...recoveryPoint, ...picture])
  expect([filtered.type, filtered.timestamp, filtered.duration]).toEqual(['key', 1, 0.1])
})

it.each([
  ['without a signature', packetOf(picture), 'avc'],
  ['with nothing else in it', packetOf(signature), 'avc'],
  ['that is cut off', packetOf(signature, picture.slice(0, -1)), 'avc'],
  ['of another codec', packetOf(signature, picture), 'vp9'],
] as const)('passes on a packet %s', (_, packet, codec) => {
  // Compares identity: an equal copy would fail.
  expect(filterVideoPacketNalUnits(packet, codec)).toBe(packet)
})
