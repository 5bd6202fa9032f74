import {
  ALL_FORMATS,
  EncodedPacketSink,
  Input,
  type InputVideoTrack,
  type Source,
  VideoSampleSink,
  type VideoSinkDecoderOptions,
} from 'mediabunny'
import type { Size } from '@/base/geometry'
import '@/base/reader-worker'
import { hdrSourceColorOf } from '@/effects/hdr-source'
import type { HdrSourceColor } from '@/effects/records'
import { mediaSourceOfUrl } from '../workers/media-source'
import { type OpenSamples, openKeyPacketStream } from './key-packet-stream'

/** An open video file; times are seconds. */
export interface VideoSource {
  input: Input
  track: InputVideoTrack
  sink: VideoSampleSink
  /** The pictures in a row from a moment on, or from an earlier one. */
  openSamples: OpenSamples
  /** Where decoding begins for a moment. */
  keyTimeBefore(seconds: number): Promise<number>
  duration: number
  /** Some cameras begin late; until then the first picture stands. */
  firstTimestamp: number
  /** As it is shown. */
  size: Size
  canBeTransparent: boolean
  hdr: HdrSourceColor | null
}

/** Its message is a sentence for the person. */
export class UndecodableVideoError extends Error {
  override name = 'UndecodableVideoError'
}

const sharedSources = new Map<string, { opening: Promise<VideoSource>; users: number }>()

/** As `openVideoSource`; the decoders of one address share its file, which ends with the last of them. */
export async function shareVideoSource(src: string): Promise<{ source: VideoSource; release(): void }> {
  const shared = sharedSources.get(src) ?? { opening: openVideoSource(mediaSourceOfUrl(src)), users: 0 }
  sharedSources.set(src, shared)
  shared.users++
  const leave = () => {
    if (--shared.users === 0 && sharedSources.get(src) === shared) sharedSources.delete(src)
    return shared.users === 0
  }
  try {
    const source = await shared.opening
    return { source, release: () => leave() && source.input.dispose() }
  } catch (error) {
    leave()
    throw error
  }
}

/** Rejects when the file has no picture that this browser decodes. */
export async function openVideoSource(source: Source): Promise<VideoSource> {
  const input = new Input({ source, formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track) throw new UndecodableVideoError('No video track found')
    if (!(await track.canDecode())) {
      throw new UndecodableVideoError(
        `This browser cannot decode ${(await track.getCodec()) ?? 'this'} video`,
      )
    }
    const [duration, firstTimestamp, width, height, colorSpace] = await Promise.all([
      input.computeDuration(),
      track.getFirstTimestamp(),
      track.getDisplayWidth(),
      track.getDisplayHeight(),
      track.getColorSpace(),
    ])
    const sink = new VideoSampleSink(track, await decoderOptionsOf(track))
    const packets = new EncodedPacketSink(track)
    return {
      ...{ input, track, sink, duration, firstTimestamp },
      openSamples: (await openKeyPacketStream(track)) ?? ((seconds) => sink.samples(seconds)),
      async keyTimeBefore(seconds) {
        const packet = await packets.getKeyPacket(seconds, { metadataOnly: true })
        return packet?.timestamp ?? firstTimestamp
      },
      size: { width, height },
      canBeTransparent: await track.canBeTransparent().catch(() => false),
      hdr: hdrSourceColorOf(colorSpace),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** Hardware decoders read full-range VP9 as if it were limited. */
async function decoderOptionsOf(track: InputVideoTrack): Promise<VideoSinkDecoderOptions> {
  if ((await track.getCodec()) !== 'vp9') return {}
  const config = await track.getDecoderConfig()
  return config?.colorSpace?.fullRange ? { hardwareAcceleration: 'prefer-software' } : {}
}
