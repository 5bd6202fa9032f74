import { localFrameToSourceTime } from '@/animation/values/source-time'
import { firstOf } from '@/base/known-entries'
import type { Track } from '@/document/records'
import { type ClipFadeSpan, clipFadeSpanGain, FADE_CURVE_X, fadeGainAtFrame } from '@/document/values/fades'
import type { CachedWaveform } from '@/media/records'
import { volumeGain } from '../gains'
import type { AudioSegment } from '../mixdown/sound-plan'
import { sourceSecondAt, stageFrameAt, stageGains } from './segment-sound'

/** One clip as the meters see it. */
export interface MeterSegment {
  mediaId?: string
  from: number
  durationInFrames: number
  muted?: boolean
  volumeDb: number
  /** Seconds. */
  audioFadeIn: number
  audioFadeOut: number
  audioFadeInCurve?: number
  audioFadeOutCurve?: number
  audioFadeInCurveX?: number
  audioFadeOutCurveX?: number
  /** Frames. */
  contentStartOffsetFrames?: number
  contentEndOffsetFrames?: number
  fadeInDelayFrames?: number
  fadeOutLeadFrames?: number
  crossfadeFadeIn?: number
  crossfadeFadeOut?: number
  /** Stand for the clip's own fades. */
  clipFadeSpans?: readonly ClipFadeSpan[]
  /** The source frame at which the clip begins. */
  trimBefore: number
  sourceFps?: number
  playbackRate: number
  isReversed?: boolean
  reverseSourceEnd?: number
}

export interface MeterSource {
  mediaId: string
  gain: number
  trackVolumeGain: number
  sourceTimeSeconds: number
  windowSeconds: number
  /** Empty when it belongs to none. */
  trackId: string
}

export interface MeterLevel {
  left: number
  right: number
  resolvedSourceCount: number
  /** Their waveforms are not there yet. */
  unresolvedSourceCount: number
}

const SHORTEST_WINDOW_SECONDS = 0.05
const SILENT_GAIN = 0.0001
const HIGHEST_LEVEL = 1.5

/** Volume, fades and crossfades of a clip at one of its frames. */
function clipGainAt(segment: MeterSegment, localFrame: number, fps: number): number {
  const { durationInFrames } = segment
  const fadeGain = segment.clipFadeSpans
    ? clipFadeSpanGain(localFrame, segment.clipFadeSpans)
    : fadeGainAtFrame({
        frame: localFrame,
        durationInFrames,
        fadeInFrames: segment.audioFadeIn * fps,
        fadeOutFrames: segment.audioFadeOut * fps,
        contentStartOffsetFrames: segment.contentStartOffsetFrames,
        contentEndOffsetFrames: segment.contentEndOffsetFrames,
        fadeInDelayFrames: segment.fadeInDelayFrames,
        fadeOutLeadFrames: segment.fadeOutLeadFrames,
        fadeInCurve: segment.audioFadeInCurve,
        fadeOutCurve: segment.audioFadeOutCurve,
        fadeInCurveX: segment.audioFadeInCurveX ?? FADE_CURVE_X.default,
        fadeOutCurveX: segment.audioFadeOutCurveX ?? FADE_CURVE_X.default,
      })
  const crossfadeGain = fadeGainAtFrame({
    frame: localFrame,
    durationInFrames,
    fadeInFrames: segment.crossfadeFadeIn,
    fadeOutFrames: segment.crossfadeFadeOut,
    useEqualPower: true,
  })
  return Math.max(0, volumeGain(segment.volumeDb) * fadeGain * crossfadeGain)
}

/** Appends what sounds at the frame. */
export function collectMeterSources(
  request: {
    frame: number
    fps: number
    gainMultiplier: number
    trackVolumeGain: number
    segments: readonly MeterSegment[]
    trackId?: string
  },
  sources: MeterSource[],
): void {
  const { frame, fps, gainMultiplier, trackVolumeGain, trackId = '' } = request
  const windowSeconds = meterWindow(fps)
  for (const segment of request.segments) {
    const localFrame = frame - segment.from
    if (segment.muted || !segment.mediaId || localFrame < 0 || localFrame >= segment.durationInFrames)
      continue
    const gain = clipGainAt(segment, localFrame, fps) * gainMultiplier
    if (gain <= SILENT_GAIN) continue
    const sourceTimeSeconds = localFrameToSourceTime({
      localFrame,
      timelineFps: fps,
      sourceFps: segment.sourceFps ?? fps,
      sourceStart: segment.trimBefore,
      speed: segment.playbackRate,
      isReversed: segment.isReversed,
      reverseSourceEnd: segment.reverseSourceEnd,
    })
    const { mediaId } = segment
    sources.push({ mediaId, gain, trackVolumeGain, sourceTimeSeconds, windowSeconds, trackId })
  }
}

/** Appends what sounds within compound clips at the frame, for the tracks that hold them. */
export function collectNestedSources(
  { frame, fps, segments }: { frame: number; fps: number; segments: readonly AudioSegment[] },
  sources: MeterSource[],
): void {
  const windowSeconds = meterWindow(fps)
  for (const segment of segments) {
    const { mediaId, startFrame, endFrame, stages, path } = segment
    if (!mediaId || frame < startFrame || frame >= endFrame) continue
    const gain = stages.reduce(
      (product, stage) => product * Math.max(...stageGains(stage, stageFrameAt(stage, frame))),
      1,
    )
    if (gain <= SILENT_GAIN) continue
    const sourceTimeSeconds = sourceSecondAt(segment, frame, fps)
    const { trackId } = firstOf(path)
    sources.push({ mediaId, gain, trackVolumeGain: 1, sourceTimeSeconds, windowSeconds, trackId })
  }
}

function meterWindow(fps: number): number {
  return Math.max(SHORTEST_WINDOW_SECONDS, 1 / Math.max(1, fps))
}

/** All sources together, summed by power. */
export function mixedLevel(
  sources: readonly MeterSource[],
  waveforms: ReadonlyMap<string, CachedWaveform>,
): MeterLevel {
  const powers = [0, 0]
  let resolvedSourceCount = 0
  for (const source of sources) {
    const waveform = waveforms.get(source.mediaId)
    if (!waveform) continue
    resolvedSourceCount++
    const gain = source.gain * source.trackVolumeGain
    const left = windowLevel(waveform, 0, source)
    const right = waveform.stereo ? windowLevel(waveform, 1, source) : left
    powers[0]! += (left * gain) ** 2
    powers[1]! += (right * gain) ** 2
  }
  const [left, right] = powers.map(Math.sqrt) as [number, number]
  return { left, right, resolvedSourceCount, unresolvedSourceCount: sources.length - resolvedSourceCount }
}

/** The level of every track, or of the given ones. Groups have none of their own. */
export function trackLevels(
  sources: readonly MeterSource[],
  tracks: readonly Track[],
  waveforms: ReadonlyMap<string, CachedWaveform>,
  trackIds?: ReadonlySet<string>,
): Map<string, MeterLevel> {
  const metered = tracks.filter(({ id, isGroup }) => !isGroup && trackIds?.has(id) !== false)
  const levelOf = (id: string) =>
    mixedLevel(
      sources.filter(({ trackId }) => trackId === id),
      waveforms,
    )
  return new Map(metered.map(({ id }) => [id, levelOf(id)]))
}

/** One side of a waveform around a time. Single high peaks count most, as one hears attacks. */
function windowLevel(waveform: CachedWaveform, side: 0 | 1, source: MeterSource): number {
  const { peaks, sampleRate, maxPeak } = waveform
  const stride = waveform.stereo ? 2 : 1
  const count = Math.floor(peaks.length / stride)
  const center = Math.floor(source.sourceTimeSeconds * sampleRate)
  if (!(sampleRate > 0) || !(maxPeak > 0) || center < 0 || center >= count) return 0
  const half = Math.floor(Math.max(1, Math.ceil(source.windowSeconds * sampleRate)) / 2)
  const from = Math.max(0, center - half)
  const to = Math.min(count, center + half + 1)
  let largest = 0
  let second = 0
  let sum = 0
  for (let index = from; index < to; index++) {
    const peak = peaks[index * stride + side]!
    sum += peak
    if (peak > largest) {
      second = largest
      largest = peak
    } else if (peak > second) second = peak
  }
  const top = Math.min(HIGHEST_LEVEL, largest / maxPeak)
  const next = Math.min(HIGHEST_LEVEL, second / maxPeak)
  const mean = Math.min(HIGHEST_LEVEL, sum / (to - from) / maxPeak)
  const value = Math.min(HIGHEST_LEVEL, 0.38 * mean + 0.34 * next + 2.35 * Math.max(0, top - next))
  return value <= 0.001 ? 0 : value ** 1.05
}
