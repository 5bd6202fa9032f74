/*
 * Turns a composition into stereo samples, window by window. Mix.open plans the sounding segments,
 * finds their addresses and creates the decoder pool; windows() then reads the lines built from
 * those segments and adds them up. The pool and the record of what failed outlast a pass, while
 * the open streams belong to one pass. A line that cannot be read is first split into its clips,
 * and only what still fails is left out. Master gain and peak clipping are separate functions that
 * work on finished samples.
 */
import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { messageOf } from '@quobrix/agent-core/message-of'
import { isFatal } from '@/base/failures'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import type { ExportComposition, LeftOutItem } from '@/media/records'
import { decibelsToGain } from '../gains'
import { audioPorts } from '../ports'
import { AudioDecoderPool } from './decoder-pool'
import { assertNotCancelled, NoSoundTrackError } from './failures'
import { addInto, LineReader, lineSamples } from './line-stream'
import { MIX_RATE, type MixWindow, WINDOW_SAMPLES } from './mix-format'
import { type SoundLine, soundLines } from './sound-lines'
import { type AudioSegment, type DuckingVoice, planSound } from './sound-plan'
import { readSound, type SoundStream } from './sound-stream'

const logger = createLogger('mixdown')

export interface MixRequest {
  composition: ExportComposition
  signal: AbortSignal
  /** What cannot be decoded ends the mix instead of being left out. */
  strictMedia: boolean
  /** The windows are gone through more than once. */
  hasMorePasses?: boolean
  /**
   * Told once for an item, however many of its pieces or windows fail.
   */
  onLeftOut?(item: LeftOutItem): void
}

/** One mixdown: what sounds, and what was decoded of it, for as many passes as it takes. */
export class Mix {
  /** Samples of the whole. */
  readonly length: number
  /**
   * Replaced by a new array when a failing line is split, so a running loop over the old one is
   * not disturbed and the next window starts with the pieces.
   */
  private lines: readonly SoundLine[]
  /**
   * Lines given up for good: later windows and passes skip them instead of failing on them again.
   */
  private readonly silent = new Set<SoundLine>()
  private readonly heard = new Set<SoundLine>()
  private readonly leftOut = new Set<string>()

  private constructor(
    private readonly request: MixRequest,
    private readonly pool: AudioDecoderPool,
    readonly segments: readonly AudioSegment[],
    private readonly voices: readonly DuckingVoice[],
  ) {
    const { durationInFrames, fps } = request.composition
    // Rounded up so that the last frame is not cut short: one frame at 29.97 fps is 1601.6 samples
    // and gets 1602.
    this.length = Math.ceil((durationInFrames * MIX_RATE) / fps)
    this.lines = soundLines(segments, fps)
  }

  /**
   * The caller owns the opened mix and must dispose of it, which releases the decoder pool.
   * Addresses are found first, because both the check for sound tracks and the reading of lines
   * need them.
   */
  static async open(request: MixRequest): Promise<Mix> {
    const { segments, voices } = planSound(request.composition)
    await findAddresses(segments)
    const pool = new AudioDecoderPool(request.signal, { hasMorePasses: request.hasMorePasses === true })
    try {
      const sounding = request.strictMedia ? await withSoundTrack(segments, pool, request.signal) : segments
      return new Mix(request, pool, sounding, voices)
    } catch (error) {
      // No Mix exists yet that could release the pool, so a failure here has to do it.
      pool.dispose()
      throw error
    }
  }

  /** Some of it could be decoded. */
  get hasSounded(): boolean {
    return this.heard.size > 0
  }

  dispose(): void {
    this.pool.dispose()
  }

  /** The mix in windows of 30 s, before the master. Every pass gives the same samples. */
  async *windows(): AsyncGenerator<MixWindow> {
    const streams = new Map<SoundLine, SoundStream>()
    for (let start = 0; start < this.length; start += WINDOW_SAMPLES) {
      // The last window may be shorter: a mix of 70 s comes as 30, 30 and 10 s.
      const length = Math.min(WINDOW_SAMPLES, this.length - start)
      const samples = [new Float32Array(length), new Float32Array(length)]
      for (const line of this.lines) {
        await pauseAfterSlice()
        // Checked after the pause, since the signal may have been aborted during it.
        assertNotCancelled(this.request.signal)
        if (!this.silent.has(line)) await this.addLine(line, streams, samples, start)
      }
      yield { samples, sampleRate: MIX_RATE, channels: 2 }
    }
  }

  /**
   * Adds the part of a line that falls into the window. A failed line that consists of several
   * pieces calls this again for each of them, with the same window and the same streams.
   */
  private async addLine(
    line: SoundLine,
    streams: Map<SoundLine, SoundStream>,
    samples: readonly Float32Array[],
    windowStart: number,
  ): Promise<void> {
    const { fps } = this.request.composition
    const place = lineSamples(line, fps)
    const windowEnd = windowStart + firstOf(samples).length
    const start = Math.max(windowStart, place.start)
    const end = Math.min(windowEnd, place.end)
    // The line lies wholly before or behind this window. Returning here also keeps a stream from
    // being opened before it is needed.
    if (start >= end) return
    try {
      if (!firstOf(line.pieces).src) throw new Error('The media has no address.')
      // A stream is opened at the first sample wanted and then read on from window to window, so
      // windows have to be taken in order. A line that begins at sample 1,500,000 is opened in the
      // window from 1,440,000 and laid 60,000 samples into it.
      const stream = streams.get(line) ?? new LineReader(line, this.pool, fps).open(this.voices, start)
      streams.set(line, stream)
      const [left, right] = await readSound(stream, end - start)
      // Nothing is added before the whole read has succeeded. A failure thus leaves the window as
      // it was, and the pieces can be laid into it without doubling a part.
      addInto(firstOf(samples), left, start - windowStart)
      addInto(samples[1]!, right, start - windowStart)
      this.heard.add(line)
    } catch (error) {
      const pieces = this.piecesOf(line)
      // A line of one piece cannot be split further, which also ends the recursion. For strict
      // mixes and fatal errors splitting would be pointless, as leaveOut decides whether to throw.
      if (pieces.length === 1 || this.request.strictMedia || isFatal(error)) this.leaveOut(line, error)
      else {
        // A damaged place silences the clip that plays it, not all that were cut from the same sound.
        this.lines = this.lines.flatMap((other) => (other === line ? pieces : [other]))
        for (const piece of pieces) await this.addLine(piece, streams, samples, windowStart)
      }
    }
    if (place.end <= windowEnd) streams.delete(line)
  }

  private piecesOf({ pieces }: SoundLine): SoundLine[] {
    const { fps } = this.request.composition
    // The planned segments of a piece are found by the identity of their `stages` array, so a copy
    // of that array would not match.
    return pieces.flatMap(({ stages }) =>
      soundLines(
        this.segments.filter((segment) => segment.stages === stages),
        fps,
      ),
    )
  }

  private leaveOut(line: SoundLine, error: unknown): void {
    const { type, src } = firstOf(line.pieces)
    // A video without a sound track is no failure: it is silenced without a report, even in a
    // strict mix.
    const isSilentVideo = type === 'video' && error instanceof NoSoundTrackError
    if (isFatal(error) || (this.request.strictMedia && !isSilentVideo)) throw error
    this.silent.add(line)
    if (isSilentVideo) return
    const reason = newReason(src ? 'errors.itsSoundUndecoded' : 'errors.itsMediaMissing')
    for (const { itemId } of line.pieces) {
      // One item can own several pieces, and pieces can fail in different windows; the set keeps
      // the log and the callback to one entry.
      if (this.leftOut.has(itemId)) continue
      this.leftOut.add(itemId)
      logger.error(`Failed to process the sound of ${itemId}: ${messageOf(error)}`)
      this.request.onLeftOut?.({ itemId, reason })
    }
  }
}

/** The master gain of a mix, applied in place; 0 dB leaves it exact. */
export function applyMasterGain(samples: readonly Float32Array[], masterBusDb = 0): void {
  // The early return spares the samples a needless multiplication and also serves compositions
  // that set no master gain.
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
      // A sample of -1.4 becomes -1 and one of 1.99 becomes 1; exactly full scale is already let
      // through above.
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
  // Clips cut from the same media share an id, which is asked for once. The answers are written
  // into the segments themselves.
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
    // Audio items are taken without asking the pool, so a damaged one shows up only when it is
    // read.
    if (segment.type === 'audio' || (await pool.hasSoundTrack(segment))) sounding.push(segment)
  }
  return sounding
}
