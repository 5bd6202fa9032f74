import { type EncodedPacket, EncodedPacketSink, type InputVideoTrack, VideoSample } from 'mediabunny'
import { type AvcLayout, isDisposablePacket, isPlainKeyPacket, readAvcLayout } from './avc-packets'
import { answeredWithin } from './video-readiness'

/** `wanted` answers the moment that is on its way by now, which may have moved on. */
export type OpenSamples = (
  seconds: number,
  wanted: () => number,
) => AsyncGenerator<VideoSample, void, unknown>

const MAX_QUEUED_CHUNKS = 3
/** For each step of the decoder. */
const LONGEST_SILENCE_MS = 10_000
const DECODED = { verifyKeyPackets: true }

/**
 * Decodes from the key frame before a moment and leaves out what no later frame refers to, which about halves the way
 * there. Null for films that it can't skip in: the container reader's own samples serve for those.
 */
export async function openKeyPacketStream(track: InputVideoTrack): Promise<OpenSamples | null> {
  const config = await track.getDecoderConfig()
  const ratio = await track.getPixelAspectRatio()
  const isPlain = (await track.getCodec()) === 'avc' && ratio.num === ratio.den && !(await track.getFlip())
  if (!isPlain || !config?.description) return null
  const layout = readAvcLayout(bytesOf(config.description))
  const packets = new EncodedPacketSink(track)
  const first = layout && (await packets.getFirstKeyPacket(DECODED))
  if (!layout || !first || !isPlainKeyPacket(first.data, layout)) return null
  const rotation = await track.getRotation()
  return (seconds, wanted) => decodeFromKeyPacket(packets, config, layout, rotation, seconds, wanted)
}

async function* decodeFromKeyPacket(
  packets: EncodedPacketSink,
  config: VideoDecoderConfig,
  layout: AvcLayout,
  rotation: VideoSample['rotation'],
  seconds: number,
  wanted: () => number,
): AsyncGenerator<VideoSample, void, unknown> {
  const startOf = async (time: number) =>
    (await packets.getPacket(time, { metadataOnly: true }))?.timestamp ?? Number.NEGATIVE_INFINITY
  let target = seconds
  let startTime = await startOf(target)
  let packet: EncodedPacket | null =
    (await packets.getKeyPacket(seconds, DECODED)) ?? (await packets.getFirstKeyPacket(DECODED))
  const decoder = createQueuedVideoDecoder(config)
  /** The decoder keeps whole microseconds, and no duration. */
  const timing = new Map<number, { timestamp: number; duration: number }>()
  try {
    let isFlushed = false
    while (true) {
      // Also when a picture is ready, so that the next ones are decoded while somebody works on it.
      const hasRoom = packet && decoder.queueSize < MAX_QUEUED_CHUNKS
      if (packet && hasRoom) {
        if (wanted() !== target) {
          target = wanted()
          startTime = await startOf(target)
        }
        if (packet.timestamp >= startTime || !isDisposablePacket(packet.data, layout)) {
          const { timestamp, duration, microsecondTimestamp } = packet
          timing.set(microsecondTimestamp, { timestamp, duration })
          decoder.decode(packet.toEncodedVideoChunk())
        }
        packet = await packets.getNextPacket(packet)
      }
      const frame = decoder.take()
      if (frame) {
        const times = timing.get(frame.timestamp)
        timing.delete(frame.timestamp)
        yield new VideoSample(frame, { rotation, ...times })
      } else if (packet) {
        if (!hasRoom) await decoder.changed()
      } else if (!isFlushed) {
        isFlushed = true
        await decoder.flush()
      } else return
    }
  } finally {
    decoder.close()
  }
}

function createQueuedVideoDecoder(config: VideoDecoderConfig) {
  const frames: VideoFrame[] = []
  let failure: Error | null = null
  let wake = () => {}
  const decoder = new VideoDecoder({
    output(frame) {
      frames.push(frame)
      wake()
    },
    error(error) {
      failure = error
      wake()
    },
  })
  decoder.addEventListener('dequeue', () => wake())
  decoder.configure(config)
  return {
    get queueSize(): number {
      return decoder.decodeQueueSize + frames.length
    },
    decode: (chunk: EncodedVideoChunk) => decoder.decode(chunk),
    flush: () => answeredWithin(decoder.flush(), LONGEST_SILENCE_MS),
    /** The oldest frame, the caller's own. */
    take(): VideoFrame | undefined {
      if (frames.length === 0 && failure) throw failure
      return frames.shift()
    },
    /** Resolves with the next frame, error or room for another chunk. */
    changed(): Promise<void> {
      const change = new Promise<void>((resolve) => {
        wake = resolve
      })
      return answeredWithin(change, LONGEST_SILENCE_MS)
    },
    close(): void {
      for (const frame of frames.splice(0)) frame.close()
      if (decoder.state !== 'closed') decoder.close()
    },
  }
}

export function bytesOf(data: AllowSharedBufferSource): Uint8Array {
  return ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data)
}
