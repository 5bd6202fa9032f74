import { isFatal } from '@/base/failures'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import type { ExportComposition, LeftOutItem } from '@/media/records'
import { decibelsToGain } from '../gains'
import { audioPorts } from '../ports'
import { AudioDecoderPool } from './decoder-pool'
import { assertNotCancelled, NoSoundTrackError } from './failures'
import { MIX_RATE, type MixWindow, WINDOW_SAMPLES } from './mix-format'
import { openSegment, segmentSamples } from './segment-stream'
import { type AudioSegment, type DuckingVoice, planSound } from './sound-plan'
import type { SoundStream } from './sound-stream'

const logger = createLogger('mixdown')

export interface MixRequest {
  composition: ExportComposition
  signal: AbortSignal
  /** What cannot be decoded ends the mix instead of being left out. */
  strictMedia: boolean
  /** The windows are gone through more than once. */
  hasMorePasses?: boolean
  onLeftOut?(item: LeftOutItem): void
}

/** One mixdown: what sounds, and what was decoded of it, for as many passes as it takes. */
export class Mix {
  /** Samples of the whole. */
  readonly length: number
  private readonly silent = new Set<AudioSegment>()
  private readonly heard = new Set<AudioSegment>()

  private constructor(
    private readonly request: MixRequest,
    private readonly pool: AudioDecoderPool,
    readonly segments: readonly AudioSegment[],
    private readonly voices: readonly DuckingVoice[],
  ) {
    const { durationInFrames, fps } = request.composition
    this.length = Math.ceil((durationInFrames * MIX_RATE) / fps)
  }

  static async open(request: MixRequest): Promise<Mix> {
    const { segments, voices } = planSound(request.composition)
    await findAddresses(segments)
    const pool = new AudioDecoderPool(request.signal, { hasMorePasses: request.hasMorePasses === true })
    try {
      const sounding = request.strictMedia ? await withSoundTrack(segments, pool, request.signal) : segments
      return new Mix(request, pool, sounding, voices)
    } catch (error) {
      pool.dispose()
      throw error
    }
  }

  /** A segment could be decoded. */
  get hasSounded(): boolean {
    return this.heard.size > 0
  }

  dispose(): void {
    this.pool.dispose()
  }

  /** The mix in windows of 30 s, before the master. Every pass gives the same samples. */
  async *windows(): AsyncGenerator<MixWindow> {
    const streams = new Map<AudioSegment, Promise<SoundStream>>()
    for (let start = 0; start < this.length; start += WINDOW_SAMPLES) {
      const length = Math.min(WINDOW_SAMPLES, this.length - start)
      const samples = [new Float32Array(length), new Float32Array(length)]
      for (const segment of this.segments) {
        assertNotCancelled(this.request.signal)
        if (!this.silent.has(segment)) await this.addSegment(segment, streams, samples, start)
      }
      yield { samples, sampleRate: MIX_RATE, channels: 2 }
    }
  }

  private async addSegment(
    segment: AudioSegment,
    streams: Map<AudioSegment, Promise<SoundStream>>,
    samples: readonly Float32Array[],
    windowStart: number,
  ): Promise<void> {
    const { fps } = this.request.composition
    const place = segmentSamples(segment, fps)
    const windowEnd = windowStart + firstOf(samples).length
    const start = Math.max(windowStart, place.start)
    const end = Math.min(windowEnd, place.end)
    if (start >= end) return
    try {
      if (!segment.src) throw new Error('The media has no address.')
      const opened = streams.get(segment) ?? openSegment(segment, this.pool, this.voices, fps)
      streams.set(segment, opened)
      const left = new Float32Array(end - start)
      const right = new Float32Array(end - start)
      await (await opened)(left, right)
      addInto(firstOf(samples), left, start - windowStart)
      addInto(samples[1]!, right, start - windowStart)
      this.heard.add(segment)
    } catch (error) {
      this.leaveOut(segment, error)
    }
    if (place.end <= windowEnd) streams.delete(segment)
  }

  private leaveOut(segment: AudioSegment, error: unknown): void {
    const isSilentVideo = segment.type === 'video' && error instanceof NoSoundTrackError
    if (isFatal(error) || (this.request.strictMedia && !isSilentVideo)) throw error
    const isKnown = [...this.silent].some(({ itemId }) => itemId === segment.itemId)
    this.silent.add(segment)
    if (isSilentVideo) return
    logger.error(`Failed to process audio segment ${segment.itemId}: ${messageOf(error)}`)
    if (isKnown) return
    const reason = segment.src ? 'Its sound could not be decoded.' : 'Its media could not be found.'
    this.request.onLeftOut?.({ itemId: segment.itemId, reason })
  }
}

/** The master gain of a mix, applied in place; 0 dB leaves it exact. */
export function applyMasterGain(samples: readonly Float32Array[], masterBusDb = 0): void {
  if (masterBusDb === 0) return
  const gain = decibelsToGain(masterBusDb)
  for (const channel of samples) {
    for (let i = 0; i < channel.length; i++) channel[i]! *= gain
  }
}

/** Holds samples beyond full scale at full scale; all others stay exact. */
export function clipPeaks(samples: readonly Float32Array[]): void {
  let clippedSamples = 0
  for (const channel of samples) {
    for (let i = 0; i < channel.length; i++) {
      if (Math.abs(channel[i]!) <= 1) continue
      channel[i] = Math.sign(channel[i]!)
      clippedSamples++
    }
  }
  if (clippedSamples > 0) logger.debug('Soft-clipped audio peaks', { clippedSamples })
}

async function findAddresses(segments: readonly AudioSegment[]): Promise<void> {
  const missing = segments.flatMap((segment) =>
    !segment.src && segment.mediaId ? [{ segment, mediaId: segment.mediaId }] : [],
  )
  if (missing.length === 0) return
  logger.debug('Pre-resolving sub-comp audio URLs', missing.length)
  const urls = await audioPorts.resolveMediaUrls([...new Set(missing.map(({ mediaId }) => mediaId))])
  for (const { segment, mediaId } of missing) segment.src = urls[mediaId] ?? ''
}

/** Leaves out videos without a sound track. */
async function withSoundTrack(
  segments: readonly AudioSegment[],
  pool: AudioDecoderPool,
  signal: AbortSignal,
): Promise<AudioSegment[]> {
  const sounding: AudioSegment[] = []
  for (const segment of segments) {
    assertNotCancelled(signal)
    if (segment.type === 'audio' || (await pool.hasSoundTrack(segment))) sounding.push(segment)
  }
  return sounding
}

function addInto(channel: Float32Array, samples: Float32Array, at: number): void {
  for (let i = 0; i < samples.length; i++) channel[at + i]! += samples[i]!
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
