/*
 * Brings the sound of an export into the container, either by encoding a mix or by copying the
 * packets of an untouched source. Encoding takes the mix whole or window by window and cuts it
 * into pieces whose timestamps follow on from each other. Copying has two steps: the preparation
 * opens the input or returns null, and the copy then uses it up and closes it. In both ways `pace`
 * can hold the sound back, and an aborted signal ends the work with an `AbortError`.
 */
import {
  ALL_FORMATS,
  type AudioCodec,
  type AudioSample,
  type AudioSampleSource,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  type InputAudioTrack,
} from 'mediabunny'
import { mediaStartOf } from '@/assets/media-start'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { visibleTracks } from '@/document/core/tracks'
import type { StorageScope } from '@/storage/records'
import { guardScopeWait } from '@/storage/workspace/storage-scope'
import type { CanvasAudio, ExportComposition, LeftOutItem, MixdownResult } from '../records'
import { mediaSourceOfUrl } from '../workers/media-source'
import { playedTimelines } from './played-timelines'

/** Sound goes to the encoder in pieces of half a second. */
const CHUNK_SAMPLES = 24_000

/** Waits until the picture has come near enough. */
type Pace = (seconds: number) => Promise<void>

const log = createLogger('ExportAudio')

export interface AudioJob {
  audioSource: Pick<AudioSampleSource, 'add'>
  /** The container library's own class. */
  sampleType: typeof AudioSample
  canvasAudio: CanvasAudio
  composition: ExportComposition
  signal: AbortSignal
  /** Samples a channel so far. */
  onProgress?(samples: number): void
  pace?: Pace
  /** Silence before the sound. */
  leadSamples?: number
  /** Mixes in pieces, so that a long film needs no more memory than a short one. */
  useWindowedAudio?: boolean
  /**
   * Handed on to the mixer; without windows, a missing mix then throws instead of counting as
   * silence.
   */
  strictMedia?: boolean
  onLeftOut?(item: LeftOutItem): void
  /** The loudness of a mastered sound so far. */
  onLoudness?(lufs: number | null): void
}

/** The whole sound of an export; the samples a channel without the lead. */
export async function encodeCompositionAudio(job: AudioJob): Promise<number> {
  const { audioSource, sampleType, canvasAudio, composition, signal, pace, leadSamples = 0 } = job
  const { strictMedia, onLeftOut } = job
  let count = 0
  let lead = 0
  const countSamples = (samples: number) => {
    count += samples
    job.onProgress?.(count)
  }
  const encodeWindow = async (window: MixdownResult) => {
    // Written once, with the first window, because rate and channel count are known only from
    // there. Without any window there is no lead either.
    if (leadSamples > 0 && lead === 0) {
      const silence = { ...window, samples: window.samples.map(() => new Float32Array(leadSamples)) }
      // Neither counted nor paced, so progress and the returned count cover the content alone.
      await encodeExportAudio(audioSource, sampleType, silence, signal, 0)
      lead = leadSamples / window.sampleRate
    }
    // Worked out from the total count, so that rounding doesn't add up over many windows. With a
    // lead of 960 and 30,000 samples done at 48,000 Hz, the next window starts at 0.02 + 0.625 =
    // 0.645 s.
    const start = lead + count / window.sampleRate
    await encodeExportAudio(audioSource, sampleType, window, signal, start, countSamples, pace)
    if (window.reachedLufs !== undefined) job.onLoudness?.(window.reachedLufs)
  }

  if (job.useWindowedAudio) {
    for await (const window of canvasAudio.processAudioWindows(composition, signal, strictMedia, onLeftOut)) {
      await encodeWindow(window)
    }
    return count
  }
  const mix = await canvasAudio.processAudio(composition, signal, strictMedia, onLeftOut)
  if (mix) await encodeWindow(mix)
  else if (strictMedia) {
    throw new TextError(newReason('errors.soundUndecoded'))
  }
  return count
}

async function encodeExportAudio(
  source: Pick<AudioSampleSource, 'add'>,
  sampleType: typeof AudioSample,
  { samples, sampleRate, channels }: MixdownResult,
  signal: AbortSignal,
  startSeconds: number,
  onSamples?: (samples: number) => void,
  pace?: Pace,
): Promise<void> {
  const length = samples[0]!.length
  for (let start = 0; start < length; start += CHUNK_SAMPLES) {
    const end = Math.min(length, start + CHUNK_SAMPLES)
    // Waits for the end of the piece, not its start. The signal is looked at afterwards, since a
    // cancel may come during the wait.
    await pace?.(startSeconds + end / sampleRate)
    if (signal.aborted) throw new DOMException('Audio encoding cancelled', 'AbortError')
    const data = new Float32Array((end - start) * channels)
    samples.forEach((channel, index) => {
      // Planar layout: in a full piece of 24,000 frames the second channel begins at index 24,000.
      data.set(channel.subarray(start, end), index * (end - start))
    })
    const sample = new sampleType({
      data,
      format: 'f32-planar',
      numberOfChannels: channels,
      sampleRate,
      timestamp: startSeconds + start / sampleRate,
    })
    try {
      // Awaited, so that the next piece isn't built before the source has taken this one. Progress
      // counts only what was added.
      await source.add(sample)
      onSamples?.(end - start)
    } finally {
      sample.close()
    }
  }
}

/** Without decoding; a video may turn out to be silent. */
export function hasItemsWithSound(composition: ExportComposition): boolean {
  // One item is enough: it lies on a visible, unmuted track, names some source, and is a sound or
  // a video whose own sound isn't muted.
  return playedTimelines(composition).some(({ tracks, items }) => {
    const audible = new Set(
      visibleTracks(tracks)
        .filter((track) => !track.muted)
        .map((track) => track.id),
    )
    return items.some(
      (item) =>
        audible.has(item.trackId) &&
        Boolean(item.src || item.audioSrc || item.mediaId) &&
        (item.type === 'audio' || (item.type === 'video' && !item.embeddedAudioMuted)),
    )
  })
}

export interface PreparedAudioCopy {
  input: Input
  track: InputAudioTrack
  source: EncodedAudioPacketSource
  /** Seconds by which the packets are moved forward. */
  lead: number
  durationSeconds: number
}

/** Opens the one untouched sound of a composition to copy its packets; null: encode. */
export async function prepareAudioCopy(job: {
  canvasAudio: CanvasAudio
  composition: ExportComposition
  scope: StorageScope
  supportedCodecs: readonly AudioCodec[]
  /** The container keeps what an encoder put before the sound out of hearing. */
  hidesPriming: boolean
}): Promise<PreparedAudioCopy | null> {
  const { canvasAudio, composition, scope, supportedCodecs, hidesPriming } = job
  const plan = canvasAudio.getAudioPacketPassthroughPlan(composition)
  if (!plan) return null
  const input = new Input({ source: mediaSourceOfUrl(plan.src), formats: ALL_FORMATS })
  try {
    const track = await guardScopeWait(scope, input.getPrimaryAudioTrack())
    const codec = track && (await guardScopeWait(scope, track.getCodec()))
    const lead = track ? await guardScopeWait(scope, mediaStartOf(input)) : 0
    // Measured from the start of the medium. Exactly 0 can be copied; a start below 0, as priming
    // gives, only where the container hides it. A later start leads to null, and so to encoding.
    const start = track && (await guardScopeWait(scope, track.getFirstTimestamp())) - lead
    const startsInTime = start === 0 || (hidesPriming && start !== null && start < 0)
    if (codec && supportedCodecs.includes(codec) && startsInTime) {
      const source = new EncodedAudioPacketSource(codec)
      // From here the input belongs to the caller, and `copyExportAudio` disposes of it. The other
      // ways out of this function dispose of it themselves.
      return { input, track, source, lead, durationSeconds: plan.durationSeconds }
    }
  } catch (error) {
    input.dispose()
    // Stands before the warning, so that an error thrown here reaches the caller instead of a null
    // that would mean encoding.
    scope.assertCurrent()
    log.warn('Could not prepare the sound to be copied', error)
    return null
  }
  input.dispose()
  return null
}

/** Packets as they are; the last one may end behind the film. */
export async function copyExportAudio(job: {
  prepared: PreparedAudioCopy
  signal: AbortSignal
  /** Seconds so far. */
  onProgress?(seconds: number): void
  pace?: Pace
}): Promise<void> {
  const { prepared, signal, onProgress, pace } = job
  const { input, track, source, lead, durationSeconds } = prepared
  try {
    const decoderConfig = (await track.getDecoderConfig()) ?? undefined
    for await (const packet of new EncodedPacketSink(track).packets()) {
      const timestamp = packet.timestamp - lead
      await pace?.(timestamp + packet.duration)
      if (signal.aborted) throw new DOMException('Audio copy cancelled', 'AbortError')
      // Only a packet that starts at or after the end is left out. With an end at 10 s, one from
      // 9.99 to 10.011 s is still copied whole, while the progress stops at 10.
      if (timestamp >= durationSeconds) break
      await source.add(packet.clone({ timestamp }), { decoderConfig })
      onProgress?.(Math.min(durationSeconds, timestamp + packet.duration))
    }
  } finally {
    // Runs after a cancel or an error too, so a prepared copy can be used only once.
    source.close()
    input.dispose()
  }
}
