/*
 * Works out meter levels from waveforms, without touching the sound that plays. `meterSources`
 * reduces the segments at a frame to a gain and a place in their media; `mixedLevel` looks up the
 * waveforms and adds the sources, and `trackLevels` does so for each track. A waveform that is not
 * there yet adds nothing to the level but is counted.
 */
import { firstOf } from '@/base/known-entries'
import type { Track } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { sourceSecondAt, stageFrameAt } from '../mixdown/segment-time'
import type { AudioSegment } from '../mixdown/sound-plan'
import { stageGains } from '../mixdown/sound-stage'

export interface MeterSource {
  mediaId: string
  /** Of clip, track and what holds them. */
  gain: number
  sourceTimeSeconds: number
  windowSeconds: number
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

/** What sounds at the frame, on the tracks of the timeline that plays. */
export function meterSources(frame: number, fps: number, segments: readonly AudioSegment[]): MeterSource[] {
  const windowSeconds = meterWindow(fps)
  const sources: MeterSource[] = []
  for (const segment of segments) {
    const { mediaId, startFrame, endFrame, fades, stages, path } = segment
    // The end frame is exclusive, so two clips that meet at a cut are not both counted there.
    if (!mediaId || frame < startFrame || frame >= endFrame) continue
    // Multiplies the louder side of each fade and stage. The result is one gain for both sides, so
    // a difference between their gains does not show.
    const gain = [...fades, ...stages].reduce(
      (product, stage) => product * Math.max(...stageGains(stage, stageFrameAt(stage, frame))),
      1,
    )
    if (gain <= SILENT_GAIN) continue
    const sourceTimeSeconds = sourceSecondAt(segment, frame, fps)
    sources.push({ mediaId, gain, sourceTimeSeconds, windowSeconds, trackId: firstOf(path).trackId })
  }
  return sources
}

function meterWindow(fps: number): number {
  // At 30 fps a frame is shorter than 0.05 s, so 0.05 counts; at 10 fps it is 0.1 s. A rate below
  // 1 is taken as 1, which also keeps 0 from dividing.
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
    const { gain } = source
    const left = windowLevel(waveform, 0, source)
    // A mono waveform has no second side to read, so its level counts for both.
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
  // Without a set the lookup gives `undefined`, which is not `false`, so all tracks but groups
  // pass.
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
  // Written as negations so that a rate or peak that is `NaN` reads as silence too.
  if (!(sampleRate > 0) || !(maxPeak > 0) || center < 0 || center >= count) return 0
  // 0.05 s at 200 peaks a second are 10, half of that is 5, so with the centre 11 peaks are read,
  // fewer at either end of the waveform.
  const half = Math.floor(Math.max(1, Math.ceil(source.windowSeconds * sampleRate)) / 2)
  const from = Math.max(0, center - half)
  const to = Math.min(count, center + half + 1)
  let largest = 0
  let second = 0
  let sum = 0
  for (let index = from; index < to; index++) {
    const peak = peaks[index * stride + side]!
    sum += peak
    // A peak equal to the largest becomes the second, so two equal peaks leave no lead for the
    // attack.
    if (peak > largest) {
      second = largest
      largest = peak
    } else if (peak > second) second = peak
  }
  const top = Math.min(HIGHEST_LEVEL, largest / maxPeak)
  const next = Math.min(HIGHEST_LEVEL, second / maxPeak)
  const mean = Math.min(HIGHEST_LEVEL, sum / (to - from) / maxPeak)
  // Even peaks at half of the maximum give 0.36. A single full peak among 11, the rest 0, gives
  // about 2.38 and is capped at 1.5, which the power below lifts to about 1.53.
  const value = Math.min(HIGHEST_LEVEL, 0.38 * mean + 0.34 * next + 2.35 * Math.max(0, top - next))
  return value <= 0.001 ? 0 : value ** 1.05
}
