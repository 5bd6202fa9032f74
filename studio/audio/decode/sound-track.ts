import { ALL_FORMATS, type AudioSample, Input, type Source } from 'mediabunny'
import { mediaStartOf } from '@/assets/media-start'
import { isAc3Codec, registerAc3DecoderOnce } from '@/media/workers/ac3-decoder'
import { soundSamples } from '@/media/workers/sound-samples'

/** Some decoded sound, one array a channel. */
export interface SoundPiece {
  /** Seconds of the media at the first sample; never below 0. */
  time: number
  sampleRate: number
  channels: Float32Array<ArrayBuffer>[]
}

export interface SoundTrack {
  /**
   * In order, from the last piece that begins by `from` to the one at `to`; seconds of the media. That first piece may
   * end before `from`.
   */
  pieces(from?: number, to?: number): AsyncGenerator<SoundPiece>
  dispose(): void
}

/** The main sound of a file; null when it has none. */
export async function openSoundTrack(source: Source): Promise<SoundTrack | null> {
  const input = new Input({ source, formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (!track) {
      input.dispose()
      return null
    }
    if (isAc3Codec((await track.getCodec()) ?? '')) await registerAc3DecoderOnce()
    const lead = await mediaStartOf(input)
    return {
      async *pieces(from = 0, to = Number.POSITIVE_INFINITY) {
        for await (const sample of soundSamples(track, from + lead, to + lead)) {
          const piece = readPiece(sample, lead)
          sample.close()
          if (piece) yield piece
        }
      },
      dispose: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** Null when all of it lies before the media's time 0, as an encoder's delay does. */
function readPiece(sample: AudioSample, lead: number): SoundPiece | null {
  const { timestamp, sampleRate, numberOfChannels, numberOfFrames } = sample
  const time = timestamp - lead
  const frameOffset = Math.max(0, Math.round(-time * sampleRate))
  const frameCount = numberOfFrames - frameOffset
  if (frameCount <= 0) return null
  const channels = Array.from({ length: numberOfChannels }, (_, planeIndex) => {
    const plane = new Float32Array(frameCount)
    sample.copyTo(plane, { planeIndex, format: 'f32-planar', frameOffset, frameCount })
    return plane
  })
  return { time: Math.max(0, time), sampleRate, channels }
}

export function endOfPiece({ time, sampleRate, channels }: SoundPiece): number {
  return time + channels[0]!.length / sampleRate
}
