import type { VideoCodec } from '@quobrix/agent-core/export-formats'
import { EncodedPacket, type Output } from 'mediabunny'

/** Where a codec keeps messages beside the picture. */
const MESSAGE_UNITS: Partial<
  Record<VideoCodec, { headBytes: number; typeOf(first: number): number; types: number[] }>
> = {
  avc: { headBytes: 1, typeOf: (first) => first & 31, types: [6] },
  hevc: { headBytes: 2, typeOf: (first) => (first >> 1) & 63, types: [39, 40] },
}
/** The message type of free data, which encoders sign their streams with. */
const UNREGISTERED_DATA = 5

interface PacketWriter {
  addEncodedVideoPacket(track: unknown, packet: EncodedPacket, meta?: unknown): Promise<void>
}

/** Call it before the output starts: its video packets are then filtered on their way into the file. */
export function patchMuxerPackets(output: Output, { videoCodec }: { videoCodec: VideoCodec }): void {
  if (!MESSAGE_UNITS[videoCodec]) return
  // The container library has no public place between its encoder and its file.
  const { _muxer: writer } = output as unknown as { _muxer: PacketWriter }
  const add = writer.addEncodedVideoPacket.bind(writer)
  writer.addEncodedVideoPacket = (track, packet, meta) =>
    add(track, filterVideoPacketNalUnits(packet, videoCodec), meta)
}

/** The packet without what its encoder tells of itself; the same packet when there is nothing to drop. */
export function filterVideoPacketNalUnits(packet: EncodedPacket, codec: VideoCodec): EncodedPacket {
  const messages = MESSAGE_UNITS[codec]
  if (!messages) return packet
  const { data } = packet
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const kept: Uint8Array[] = []
  let at = 0
  let dropped = 0
  while (at + 4 <= data.length) {
    const end = at + 4 + view.getUint32(at)
    if (end > data.length) return packet
    const unit = data.subarray(at + 4, end)
    const isSignature =
      unit.length > messages.headBytes &&
      messages.types.includes(messages.typeOf(unit[0]!)) &&
      unit[messages.headBytes] === UNREGISTERED_DATA
    if (isSignature) dropped++
    else kept.push(data.subarray(at, end))
    at = end
  }
  if (at !== data.length || kept.length === 0 || dropped === 0) return packet
  const { type, timestamp, duration, sequenceNumber, sideData } = packet
  const bytes = new Uint8Array(kept.reduce((length, unit) => length + unit.length, 0))
  let written = 0
  for (const unit of kept) {
    bytes.set(unit, written)
    written += unit.length
  }
  return new EncodedPacket(bytes, type, timestamp, duration, sequenceNumber, undefined, sideData)
}
