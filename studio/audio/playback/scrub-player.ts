/*
 * Chooses the single clip to hear at a playhead frame and plays a very short grain of it. The
 * choice goes down into nested compositions, turning the frame into inner frames and multiplying
 * gains on the way, and yields a source second, a length and a gain. The player takes these
 * together with a decoded buffer that its caller has to supply. Its audio context and the grain
 * now sounding are kept between calls, so a new grain replaces the last one. Each grain also
 * leaves its levels in a store for metering.
 */
import { itemSourceFrameAt, itemSourceMomentAt } from '@/animation/values/source-time'
import { lookUp } from '@/base/known-entries'
import { createStore } from '@/base/store'
import { MAX_NESTING_DEPTH } from '@/document/compositions/composition-rules'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { itemGainOverride } from '@/document/core/live-gains'
import type { Composition, ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { isSilentMedia } from '@/storage/library/media-lookup'
import { volumeGain } from '../gains'
import { isContinuousSound } from '../mixdown/crossings'
import { fadeRuns } from '../mixdown/fade-runs'
import { type SoundStage, stageGains } from '../mixdown/sound-stage'
import { timedClips } from '../mixdown/timed-pieces'

/** The one clip to hear while the playhead is dragged. */
export interface ScrubSource {
  item: TimelineItem
  /** Of its source. */
  timeSeconds: number
  /** How long it goes on there, at most as long as a grain: what was cut off behind it stays silent. */
  lengthSeconds: number
  gain: number
}

interface ScrubRequest {
  /** Decoded sound of the clip, and the source's second at which it begins. */
  buffer: AudioBuffer
  sliceStartTimeSeconds: number
  timeSeconds: number
  lengthSeconds?: number
  gain?: number
}

export interface ScrubPlayer {
  /** Waits only for the audio context. */
  scrub(request: ScrubRequest): Promise<void>
  stop(): void
  dispose(): void
}

type MediaDuration = (item: TimelineItem, fps: number) => number
type FindComposition = (compositionId: string) => Composition | undefined

const GRAIN_SECONDS = 0.08
/**
 * Rises from silence over this time, since starting in the middle of a waveform at full level
 * would click.
 */
const GRAIN_FADE_SECONDS = 0.006
const GRAIN_GAIN = 0.8
/** Sound clips are heard before the sound of videos. */
const AUDIO_CLIP_LEAD = 1000

export function pickScrubSource(
  frame: number,
  items: readonly TimelineItem[],
  tracks: readonly Track[],
  fps: number,
  mediaDuration: MediaDuration,
  findComposition?: FindComposition,
  keyframes: readonly ItemKeyframes[] = [],
  depth = 0,
  gainScale = 1,
): ScrubSource | null {
  // One soloed track silences all tracks that are not soloed; a muted track stays silent even when
  // soloed.
  const hasSolo = tracks.some((track) => track.solo)
  const heardTracks = new Map(
    tracks.filter((track) => !track.muted && (track.solo || !hasSolo)).map((track) => [track.id, track]),
  )
  // The lowest number wins: a sound clip on a track of order 3 gets -997 and so beats a video on
  // order 0. Only items on heard tracks may be asked about, which `covering` ensures.
  const priorityOf = (item: TimelineItem) =>
    lookUp(heardTracks, item.trackId).order - (item.type === 'audio' ? AUDIO_CLIP_LEAD : 0)
  const topmost = (candidates: TimelineItem[]) =>
    candidates.reduce<TimelineItem | undefined>(
      (best, item) => (best && priorityOf(best) <= priorityOf(item) ? best : item),
      undefined,
    )
  const gainOf = (item: TimelineItem) => {
    // Crossfades are left at 0 because only one clip is heard, so no neighbour would make up for
    // the lost level.
    const stage: SoundStage = {
      item,
      keyframes: keyframes.find(({ itemId }) => itemId === item.id),
      fps,
      startFrame: item.from,
      pace: 1,
      from: 0,
      to: item.durationInFrames,
      crossfadeIn: 0,
      crossfadeOut: 0,
      fadeRun: fadeRuns(items, fps).get(item.id),
      trackGain: volumeGain(lookUp(heardTracks, item.trackId).volume),
    }
    // The grain has one gain for both sides, so the louder side counts. `gainScale` carries the
    // product of the compounds around this composition.
    return gainScale * Math.max(...stageGains(stage, localFrameOf(item, frame))) * itemGainOverride(item.id)
  }

  const covering = items.filter((item) => heardTracks.has(item.trackId) && coversFrame(item, frame))
  const clip = topmost(covering.filter(hasMediaSound))
  // The depth limit also ends the recursion should compositions contain each other.
  const compound =
    findComposition && depth < MAX_NESTING_DEPTH
      ? topmost(covering.filter((item) => item.compositionId))
      : undefined

  const hearClip = (): ScrubSource | null => {
    const timed =
      clip && timedClips(new Map(items.map((item) => [item.id, item])), items, keyframes).get(clip.id)
    const timeSeconds = clip ? scrubSourceTime(clip, frame, fps, mediaDuration(clip, fps), timed) : null
    if (!clip || timeSeconds === null) return null
    return {
      item: clip,
      timeSeconds,
      lengthSeconds: soundingSeconds(clip, frame, items, fps),
      gain: gainOf(clip),
    }
  }
  const hearCompound = (): ScrubSource | null => {
    const inner = compound?.compositionId && findComposition?.(compound.compositionId)
    if (!inner) return null
    const keys = keyframes.find(({ itemId }) => itemId === compound.id)
    // The inner composition may have its own frame rate, so the frame is converted before going
    // down, and `inner.fps` is used from there on.
    const innerFrame = itemSourceFrameAt(compound, frame, fps, inner.fps, undefined, keys)
    const { items, tracks } = inner
    // `gainOf` still reads the outer items, tracks and frame; the names unpacked above shadow them
    // only within this function.
    const gain = gainOf(compound)
    return pickScrubSource(
      innerFrame,
      items,
      tracks,
      inner.fps,
      mediaDuration,
      findComposition,
      inner.keyframes,
      depth + 1,
      gain,
    )
  }
  // On equal priority the clip goes before the compound. The other one is a fallback, heard when
  // the first yields null, such as a compound with nothing audible at this frame.
  const clipIsFirst = clip && (!compound || priorityOf(clip) <= priorityOf(compound))
  return clipIsFirst ? (hearClip() ?? hearCompound()) : (hearCompound() ?? hearClip())
}

/** The source's second that a clip plays at a frame; null for what has no sound of its own. */
export function scrubSourceTime(
  item: TimelineItem,
  frame: number,
  fps: number,
  mediaDurationSeconds: number,
  timed: { item: TimelineItem; keyframes?: ItemKeyframes } = { item },
): number | null {
  if ((item.type !== 'audio' && item.type !== 'video') || !item.mediaId) return null
  if (!Number.isFinite(mediaDurationSeconds) || mediaDurationSeconds <= 0) return null
  // Holds the frame inside the clip: from 100 with 50 frames, frame 160 counts as 149.
  const shown = item.from + localFrameOf(item, frame)
  const seconds = itemSourceMomentAt(timed.item, shown, fps, undefined, timed.keyframes)
  // Stays one source frame before the end, so that there is something left to play: 10 seconds at
  // 25 fps allow 9.96 at most.
  return Math.max(0, Math.min(seconds, mediaDurationSeconds - 1 / (item.sourceFps ?? fps)))
}

function soundingSeconds(
  clip: TimelineItem,
  frame: number,
  items: readonly TimelineItem[],
  fps: number,
): number {
  const end = itemEnd(clip)
  const left = (end - frame) / fps
  // At 30 fps a grain spans 2.4 frames. With 2 frames left it shrinks to about 0.067 seconds,
  // unless the next clip on the track carries the same sound on.
  if (left >= GRAIN_SECONDS) return GRAIN_SECONDS
  const goesOn = items.some(
    (next) => next.trackId === clip.trackId && next.from === end && isContinuousSound(clip, next, fps),
  )
  return goesOn ? GRAIN_SECONDS : left
}

/** The highest samples of both sides in a short stretch. */
export function scrubWindowPeaks(request: {
  buffer: AudioBuffer
  sliceStartTimeSeconds: number
  timeSeconds: number
  windowSeconds: number
}): { left: number; right: number } {
  const { buffer, sliceStartTimeSeconds, timeSeconds, windowSeconds } = request
  const { sampleRate, length, numberOfChannels } = buffer
  const first = Math.max(0, Math.floor((timeSeconds - sliceStartTimeSeconds) * sampleRate))
  // At least one sample is wanted, but never past the buffer; a start behind its end leaves the
  // loop empty and the peak 0.
  const end = Math.min(length, Math.max(first + 1, first + Math.ceil(windowSeconds * sampleRate)))
  const peakOf = (channel: number) => {
    const samples = buffer.getChannelData(channel)
    let peak = 0
    for (let i = first; i < end; i++) peak = Math.max(peak, Math.abs(samples[i]!))
    return peak
  }
  const left = peakOf(0)
  return { left, right: numberOfChannels > 1 ? peakOf(1) : left }
}

/** The grain that was played last, for the output's meter: linear levels, and when it has faded. */
export const ScrubGrainStore = createStore(() => ({ left: 0, right: 0, endsAtMs: 0 }))

/** Plays one short grain at each move of the playhead. */
export function createScrubPlayer(): ScrubPlayer {
  let context: AudioContext | null = null
  let playing: AudioBufferSourceNode | null = null

  const stop = () => {
    // Cleared first, so the ended grain's `onended` finds nothing of its own to reset.
    const source = playing
    playing = null
    source?.stop()
    source?.disconnect()
  }
  return {
    async scrub({ buffer, sliceStartTimeSeconds, timeSeconds, lengthSeconds = GRAIN_SECONDS, gain = 1 }) {
      context ??= new AudioContext()
      const output = context
      if (output.state === 'suspended') await output.resume()
      // Comes after the wait, and nothing below waits: of overlapping calls, the later one to get
      // here cuts off the other's grain.
      stop()
      const duration = Math.min(lengthSeconds, buffer.duration)
      if (duration <= 0) return
      // Moves the start back so that the whole grain fits: with 2 seconds of buffer, an offset of
      // 1.99 becomes 1.92.
      const offset = Math.max(0, Math.min(timeSeconds - sliceStartTimeSeconds, buffer.duration - duration))
      const now = output.currentTime
      const envelope = new GainNode(output, { gain: 0 })
      envelope.gain.setValueAtTime(0, now)
      envelope.gain.linearRampToValueAtTime(GRAIN_GAIN * gain, now + GRAIN_FADE_SECONDS)
      envelope.gain.linearRampToValueAtTime(0, now + duration)
      envelope.connect(output.destination)
      const source = new AudioBufferSourceNode(output, { buffer })
      source.connect(envelope)
      source.onended = () => {
        // May run after a newer grain has started, which must stay stoppable.
        if (playing === source) playing = null
        source.disconnect()
        envelope.disconnect()
      }
      source.start(now, offset, duration)
      playing = source
      const peaks = scrubWindowPeaks({ buffer, sliceStartTimeSeconds, timeSeconds, windowSeconds: duration })
      // Scaled like the envelope's highest point; the end is on the page's clock, not the
      // context's.
      ScrubGrainStore.setState({
        left: peaks.left * GRAIN_GAIN * gain,
        right: peaks.right * GRAIN_GAIN * gain,
        endsAtMs: performance.now() + 1000 * duration,
      })
    },
    stop,
    dispose() {
      stop()
      void context?.close()
      // A later scrub then opens a new context instead of using the closed one.
      context = null
    },
  }
}

function hasMediaSound(item: TimelineItem): boolean {
  if (!item.mediaId || isSilentMedia(item.mediaId)) return false
  return item.type === 'audio' || (item.type === 'video' && !item.embeddedAudioMuted)
}

function localFrameOf(item: TimelineItem, frame: number): number {
  return Math.max(0, Math.min(frame - item.from, item.durationInFrames - 1))
}
