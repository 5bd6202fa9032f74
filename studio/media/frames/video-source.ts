import {
  ALL_FORMATS,
  EncodedPacketSink,
  Input,
  type InputVideoTrack,
  type Source,
  type VideoSample,
  VideoSampleSink,
  type VideoSinkDecoderOptions,
} from 'mediabunny'
import type { Size } from '@/base/geometry'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import { reasonOf, TextError } from '@/base/text-error'
import { hdrSourceColorOf } from '@/effects/hdr-source'
import type { HdrSourceColor } from '@/effects/records'
import { mediaSourceOfUrl } from '../workers/media-source'
import { withExactBlue } from './exact-blue'
import { inFilmShape } from './film-shape'
import { type OpenSamples, openKeyPacketStream } from './key-packet-stream'

/** An open video file; times are seconds from where its picture begins, or nearly. */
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

export class UndecodableVideoError extends TextError {
  override name = 'UndecodableVideoError'

  constructor(message: string) {
    super(reasonOf(message, 'errors.freezeUndecoded'))
  }
}

/** Of television before HD, which has the colours of BT.601. */
const MAX_SD_LINES = 576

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
    await completeColors(track)
    const packets = new EncodedPacketSink(track)
    const [end, start, delay, width, height, colorSpace] = await Promise.all([
      input.computeDuration(),
      track.getFirstTimestamp(),
      mediaStartOf(input),
      track.getDisplayWidth(),
      track.getDisplayHeight(),
      track.getColorSpace(),
    ])
    const firstTimestamp = start - delay
    const size = { width, height }
    const settle = (sample: VideoSample) => {
      sample.setTimestamp(sample.timestamp - delay)
      return inFilmShape(sample, size)
    }
    const sink = new SettledSampleSink(track, await decoderOptionsOf(track), delay, settle)
    const openStream = await openKeyPacketStream(track)
    return {
      input,
      track,
      sink,
      duration: end - delay,
      firstTimestamp,
      openSamples: openStream
        ? (seconds, wanted) =>
            changed(
              openStream(seconds + delay, () => wanted() + delay),
              settle,
            )
        : (seconds) => sink.decodedSamples(seconds),
      async keyTimeBefore(seconds) {
        const packet = await packets.getKeyPacket(seconds + delay, { metadataOnly: true })
        return packet ? packet.timestamp - delay : firstTimestamp
      },
      size,
      canBeTransparent: await track.canBeTransparent().catch(() => false),
      hdr: hdrSourceColorOf(colorSpace),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** Asks for pictures, and hands them out, as if the film began earlier. */
class SettledSampleSink extends VideoSampleSink {
  constructor(
    track: InputVideoTrack,
    options: VideoSinkDecoderOptions,
    private readonly delay: number,
    /** Gives a picture its time and shape in the film. */
    private readonly settle: (sample: VideoSample) => VideoSample,
  ) {
    super(track, options)
  }

  override async getSample(seconds: number): Promise<VideoSample | null> {
    const sample = await super.getSample(seconds + this.delay)
    return sample && withExactBlue(this.settle(sample))
  }

  override samples(start?: number, end?: number): AsyncGenerator<VideoSample, void, unknown> {
    return changed(this.decodedSamples(start, end), withExactBlue)
  }

  /** As the decoder has them, for those who pass over most. */
  decodedSamples(start?: number, end?: number): AsyncGenerator<VideoSample, void, unknown> {
    const [from, to] = [start, end].map((seconds) => seconds && seconds + this.delay)
    return changed(super.samples(from, to), this.settle)
  }

  override samplesAtTimestamps(times: readonly number[]): AsyncGenerator<VideoSample | null, void, unknown> {
    const samples = super.samplesAtTimestamps(times.map((seconds) => seconds + this.delay))
    return changed(samples, (sample) => withExactBlue(this.settle(sample)))
  }
}

/** Its `return` stays the reader's own, which ends a decoder that is still at work. */
function changed<Sample extends VideoSample | null>(
  samples: AsyncGenerator<Sample, void, unknown>,
  change: (sample: VideoSample) => VideoSample | Promise<VideoSample>,
): AsyncGenerator<Sample, void, unknown> {
  const next = samples.next.bind(samples)
  samples.next = async () => {
    const result = await next()
    if (result.value) result.value = (await change(result.value)) as Sample
    return result
  }
  return samples
}

/** Browsers forget a description that is only given in part, and take small films without one for large ones. */
async function completeColors(track: InputVideoTrack): Promise<void> {
  const config = await track.getDecoderConfig()
  if (!config) return
  const { primaries, transfer, matrix, fullRange } = config.colorSpace ?? {}
  const colorSpace = {
    primaries: primaries ?? 'bt709',
    transfer: transfer ?? 'bt709',
    matrix: matrix ?? usualMatrix(primaries, config.codedHeight ?? 0),
    fullRange: fullRange ?? false,
  }
  track.getDecoderConfig = async () => ({ ...config, colorSpace })
}

function usualMatrix(primaries: string | null | undefined, lines: number): VideoMatrixCoefficients {
  if (primaries === 'bt2020') return 'bt2020-ncl' as VideoMatrixCoefficients
  return lines <= MAX_SD_LINES ? 'smpte170m' : 'bt709'
}

/** Hardware decoders read full-range VP9 as if it were limited. */
async function decoderOptionsOf(track: InputVideoTrack): Promise<VideoSinkDecoderOptions> {
  if ((await track.getCodec()) !== 'vp9') return {}
  const config = await track.getDecoderConfig()
  return config?.colorSpace?.fullRange ? { hardwareAcceleration: 'prefer-software' } : {}
}
