import { ALL_FORMATS, type AudioSample, Input, type InputAudioTrack } from 'mediabunny'
import { mediaStartOf } from '@/assets/media-start'
import type { LruCache } from '@/base/lru-cache'
import { isAc3Codec, registerAc3DecoderOnce } from '@/media/workers/ac3-decoder'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import { soundSamples } from '@/media/workers/sound-samples'
import { audioPorts } from '../ports'
import { placeAtSeam } from '../sound-seams'
import { downmixChannels } from './downmix'
import { NoSoundTrackError } from './failures'

/** Sound is decoded and kept in pieces of this length. */
const BLOCK_SECONDS = 5

/** Pieces around a seam; with other time stamps the next block may begin with any of them. */
const SEAM_PIECES = 3

/** Samples of one or two channels. */
export type ChannelSamples = Float32Array[]
export type DecodedSounds = LruCache<string, ChannelSamples>

/** One file's sound in blocks; the first begins at the media's time 0. */
export interface SoundFile {
  readonly sampleRate: number
  readonly blockLength: number
  readBlock(index: number): Promise<ChannelSamples>
  dispose(): void
}

/** Opens a file with the container reader, which decodes only the blocks that are read. */
export async function openSoundFile(src: string, decoded: DecodedSounds): Promise<SoundFile> {
  const input = new Input({ source: mediaSourceOfUrl(src), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (!track) throw new NoSoundTrackError()
    if (isAc3Codec((await track.getCodec()) ?? '')) await registerAc3DecoderOnce()
    const sampleRate = await decodedRate(track)
    const blockLength = BLOCK_SECONDS * sampleRate
    const lead = await mediaStartOf(input)
    /** The samples of the file at which the last pieces of the block before were laid, and where they end. */
    const seams = new Map<number, number[]>()

    return {
      sampleRate,
      blockLength,
      async readBlock(index) {
        const key = `${src}#${index}`
        const kept = decoded.get(key)
        if (kept) return kept
        const start = index * BLOCK_SECONDS + lead
        const block = new BlockWriter(blockLength)
        const laid: number[] = []
        let shift: number | undefined
        for await (const sample of soundSamples(track, start, start + BLOCK_SECONDS)) {
          const stamped = Math.round((sample.timestamp - lead) * sampleRate)
          shift ??= placeAtSeam(stamped, seams.get(index) ?? [], sampleRate) - stamped
          const place = stamped + shift
          block.write(sample, place - index * blockLength)
          laid.push(place, place + sample.numberOfFrames)
          sample.close()
        }
        seams.set(index + 1, laid.slice(-2 * SEAM_PIECES))
        decoded.set(key, block.channels)
        return block.channels
      },
      dispose: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** The browser's own decoder takes more codecs, but only whole files and only on pages. */
export async function openSoundFileInBrowser(
  src: string,
  decoded: DecodedSounds,
  sampleRate: number,
  signal: AbortSignal,
): Promise<SoundFile> {
  const isOnPage = typeof OfflineAudioContext !== 'undefined'
  const decode = isOnPage ? decodeInBrowser : audioPorts.decodeOnPage
  const blockLength = BLOCK_SECONDS * sampleRate

  async function wholeSound(): Promise<ChannelSamples> {
    const kept = decoded.get(src)
    if (kept) return kept
    const channels = await decode(src, sampleRate, signal)
    const whole = channels.length > 2 ? downmixChannels(channels, 2) : channels
    decoded.set(src, whole)
    return whole
  }

  await wholeSound()
  return {
    sampleRate,
    blockLength,
    async readBlock(index) {
      const whole = await wholeSound()
      return whole.map((channel) => channel.subarray(index * blockLength, (index + 1) * blockLength))
    },
    dispose: () => decoded.delete(src),
  }
}

/** All channels of a whole sound; only on pages. */
export async function decodeInBrowser(
  src: string,
  sampleRate: number,
  signal: AbortSignal,
): Promise<Float32Array<ArrayBuffer>[]> {
  const response = await fetch(src, { signal })
  if (!response.ok) throw new Error(`Failed to fetch audio: ${response.status}`)
  const context = new OfflineAudioContext(2, 1, sampleRate)
  const buffer = await context.decodeAudioData(await response.arrayBuffer())
  return Array.from({ length: buffer.numberOfChannels }, (_, c) => buffer.getChannelData(c))
}

/** Some codecs decode to another rate than their track tells. */
async function decodedRate(track: InputAudioTrack): Promise<number> {
  for await (const sample of soundSamples(track)) {
    sample.close()
    return sample.sampleRate
  }
  throw new Error('Audio decode produced no output')
}

/** Lays decoded pieces into a block. Its sides are one until a piece has two: mono sounds on both. */
class BlockWriter {
  readonly channels: ChannelSamples

  constructor(private readonly length: number) {
    this.channels = [new Float32Array(length)]
  }

  /** What lies outside the block is dropped. */
  write(sample: AudioSample, at: number): void {
    const frameOffset = Math.max(0, -at)
    const frameCount = Math.min(sample.numberOfFrames, this.length - at) - frameOffset
    if (frameCount <= 0) return
    const planes = Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
      const plane = new Float32Array(frameCount)
      sample.copyTo(plane, { planeIndex, format: 'f32-planar', frameOffset, frameCount })
      return plane
    })
    if (planes.length > 1 && this.channels.length === 1) this.channels.push(this.channels[0]!.slice())
    const sides = downmixChannels(planes, this.channels.length)
    this.channels.forEach((channel, side) => {
      channel.set(sides[side]!, at + frameOffset)
    })
  }
}
