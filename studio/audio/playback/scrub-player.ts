import { itemSourceFrameAt } from '@/animation/values/source-time'
import { lookUp } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { createStore } from '@/base/store'
import { MAX_NESTING_DEPTH } from '@/document/compositions/composition-rules'
import { coversFrame } from '@/document/core/item-rules'
import { itemGainOverride } from '@/document/core/live-gains'
import { timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { Composition, TimelineItem, Track } from '@/document/records'
import { fadeGainAtFrame } from '@/document/values/fades'
import { isSilentMedia } from '@/storage/library/media-lookup'
import { volumeGain } from '../gains'

/** The one clip to hear while the playhead is dragged. */
export interface ScrubSource {
  item: TimelineItem
  /** Of its source. */
  timeSeconds: number
  gain: number
}

interface ScrubRequest {
  /** Decoded sound of the clip, and the source's second at which it begins. */
  buffer: AudioBuffer
  sliceStartTimeSeconds: number
  timeSeconds: number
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
const GRAIN_FADE_SECONDS = 0.006
const GRAIN_GAIN = 0.8
const DEFAULT_FPS = 30
/** Sound clips are heard before the sound of videos. */
const AUDIO_CLIP_LEAD = 1000

export function pickScrubSource(
  frame: number,
  items: readonly TimelineItem[],
  tracks: readonly Track[],
  fps: number,
  mediaDuration: MediaDuration,
  findComposition?: FindComposition,
  depth = 0,
  gainScale = 1,
): ScrubSource | null {
  const hasSolo = tracks.some((track) => track.solo)
  const heardTracks = new Map(
    tracks.filter((track) => !track.muted && (track.solo || !hasSolo)).map((track) => [track.id, track]),
  )
  const priorityOf = (item: TimelineItem) =>
    lookUp(heardTracks, item.trackId).order - (item.type === 'audio' ? AUDIO_CLIP_LEAD : 0)
  const topmost = (candidates: TimelineItem[]) =>
    candidates.reduce<TimelineItem | undefined>(
      (best, item) => (best && priorityOf(best) <= priorityOf(item) ? best : item),
      undefined,
    )
  const gainOf = (item: TimelineItem) =>
    gainScale * scrubClipGain(item, frame, fps, lookUp(heardTracks, item.trackId).volume)

  const covering = items.filter((item) => heardTracks.has(item.trackId) && coversFrame(item, frame))
  const clip = topmost(covering.filter(hasMediaSound))
  const compound =
    findComposition && depth < MAX_NESTING_DEPTH
      ? topmost(covering.filter((item) => item.compositionId))
      : undefined

  const hearClip = (): ScrubSource | null => {
    const timeSeconds = clip ? scrubSourceTime(clip, frame, fps, mediaDuration(clip, fps)) : null
    return clip && timeSeconds !== null ? { item: clip, timeSeconds, gain: gainOf(clip) } : null
  }
  const hearCompound = (): ScrubSource | null => {
    const inner = compound?.compositionId && findComposition?.(compound.compositionId)
    if (!inner) return null
    const innerFrame = itemSourceFrameAt(compound, frame, fps, inner.fps)
    const { items, tracks } = inner
    const gain = gainOf(compound)
    return pickScrubSource(
      innerFrame,
      items,
      tracks,
      inner.fps,
      mediaDuration,
      findComposition,
      depth + 1,
      gain,
    )
  }
  const clipIsFirst = clip && (!compound || priorityOf(clip) <= priorityOf(compound))
  return clipIsFirst ? (hearClip() ?? hearCompound()) : (hearCompound() ?? hearClip())
}

/** The source's second that a clip plays at a frame; null for what has no sound of its own. */
export function scrubSourceTime(
  item: TimelineItem,
  frame: number,
  fps: number,
  mediaDurationSeconds: number,
): number | null {
  if ((item.type !== 'audio' && item.type !== 'video') || !item.mediaId) return null
  if (!Number.isFinite(mediaDurationSeconds) || mediaDurationSeconds <= 0) return null
  const timelineFps = fps > 0 ? fps : DEFAULT_FPS
  const sourceFps = item.sourceFps ?? timelineFps
  const passed = timelineFramesToSourceFrames(
    localFrameOf(item, frame),
    item.speed ?? 1,
    sourceFps,
    timelineFps,
  )
  const mediaFrames = secondsToFrames(mediaDurationSeconds, sourceFps)
  const start = item.sourceStart ?? 0
  const end = item.sourceEnd ?? item.sourceDuration ?? Math.max(start + 1, mediaFrames)
  const sourceFrame = item.isReversed ? Math.max(start, end - 1 - passed) : start + passed
  return Math.max(0, Math.min(sourceFrame, mediaFrames - 1)) / sourceFps
}

function scrubClipGain(item: TimelineItem, frame: number, fps: number, trackVolumeDb = 0): number {
  const hasFades = item.type === 'audio' || item.type === 'video'
  const fadeGain = hasFades
    ? fadeGainAtFrame({
        frame: localFrameOf(item, frame),
        durationInFrames: item.durationInFrames,
        fadeInFrames: (item.audioFadeIn ?? 0) * fps,
        fadeOutFrames: (item.audioFadeOut ?? 0) * fps,
        fadeInCurve: item.audioFadeInCurve,
        fadeOutCurve: item.audioFadeOutCurve,
        fadeInCurveX: item.audioFadeInCurveX,
        fadeOutCurveX: item.audioFadeOutCurveX,
      })
    : 1
  return volumeGain(item.volume ?? 0) * volumeGain(trackVolumeDb) * fadeGain * itemGainOverride(item.id)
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
    const source = playing
    playing = null
    source?.stop()
    source?.disconnect()
  }
  return {
    async scrub({ buffer, sliceStartTimeSeconds, timeSeconds, gain = 1 }) {
      context ??= new AudioContext()
      const output = context
      if (output.state === 'suspended') await output.resume()
      stop()
      const duration = Math.min(GRAIN_SECONDS, buffer.duration)
      if (duration <= 0) return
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
        if (playing === source) playing = null
        source.disconnect()
        envelope.disconnect()
      }
      source.start(now, offset, duration)
      playing = source
      const peaks = scrubWindowPeaks({ buffer, sliceStartTimeSeconds, timeSeconds, windowSeconds: duration })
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
