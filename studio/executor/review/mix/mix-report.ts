/*
 * Builds the numeric report of a rendered mix. The samples go to the music worker, which returns
 * levels and clicks; clicks that also occur in the source recordings are then set apart from those
 * the mix made. The results are joined with the music and effect measurements passed in, and the
 * whole report is rounded once at the end.
 */
import type { MixMeasures } from '@/audio/analysis/mix-measures'
import type { SoundClick } from '@/audio/analysis/sound-faults'
import { runMusicWorkerRequest } from '@/audio/music/music'
import type { SoundSpan } from '@/audio/records'
import type { LoudnessTarget } from '@/media/records'
import type { MusicCourse } from './music-gaps'
import type { EffectRecord } from './placed-effects'

export type NamedTarget = LoudnessTarget & { name: string }

/** Its samples are gone once it was judged. */
export interface RenderedMix {
  samples: readonly Float32Array[]
  sampleRate: number
  /**
   * Absent or null where no master was applied; the report then takes the gain as 0 dB.
   */
  master?: { inputLufs: number | null; gainDb: number } | null
}

/** The sound of a timeline in numbers; levels in LUFS and dB. */
export interface MixReport extends Omit<MixMeasures, 'clicks'>, Omit<MusicCourse, 'musicSpans'> {
  version: 1
  fps: number
  rangeStartSeconds: number
  target: NamedTarget | null
  /**
   * With a target this is the level before mastering, null if unknown; without one it is the level
   * of the mix itself.
   */
  premasterLufs: number | null
  masterGainDb: number
  /** Clicks that the mix made. */
  discontinuityCount: number
  /**
   * At most 20 entries, so it can be shorter than the count.
   */
  discontinuities: SoundClick[]
  /** Clicks that the recordings hold already. */
  sourceDiscontinuityCount?: number
  sourceDiscontinuities?: SoundClick[]
  musicSpans: { startSeconds: number; endSeconds: number }[]
  sfx: EffectRecord[]
}

export interface MixMeasure {
  mix: RenderedMix
  fps: number
  rangeStartSeconds: number
  target: NamedTarget | null
  music: MusicCourse
  sfx: EffectRecord[]
  /** The attacks of effects. */
  attacks: readonly SoundSpan[]
  /** Seconds of the mix at which its recordings click themselves. */
  sourceClicks(clicks: readonly SoundClick[]): Promise<readonly number[]>
  signal?: AbortSignal
}

const CLICKS_LISTED_MAX = 20
const SOURCE_CLICK_TOLERANCE_SECONDS = 0.01

export async function mixReport(measure: MixMeasure): Promise<MixReport> {
  const { mix, fps, rangeStartSeconds, target, sfx, attacks, signal } = measure
  // The spans come as pairs and are reported as objects, so they are kept out of the fields copied
  // as they stand.
  const { musicSpans, ...music } = measure.music
  const { samples: channels, sampleRate, master } = mix
  const { clicks, ...heard } = await runMusicWorkerRequest(
    { type: 'judge', channels, sampleRate, attacks },
    signal,
  )
  // Looking into the recordings means loading them, which a mix without clicks is spared.
  const known = clicks.length > 0 ? await measure.sourceClicks(clicks) : []
  // A recording's click at 1.000 s explains one at 1.008 s in the mix, but not one at 1.015 s.
  const isKnown = ({ seconds }: SoundClick) =>
    known.some((time) => Math.abs(time - seconds) <= SOURCE_CLICK_TOLERANCE_SECONDS)
  const own = clicks.filter((click) => !isKnown(click))
  const recorded = clicks.filter(isKnown)
  const report: MixReport = {
    version: 1,
    fps,
    rangeStartSeconds,
    target,
    premasterLufs: target ? (master?.inputLufs ?? null) : heard.integratedLufs,
    masterGainDb: master?.gainDb ?? 0,
    ...heard,
    ...music,
    discontinuityCount: own.length,
    discontinuities: own.slice(0, CLICKS_LISTED_MAX),
    ...(recorded.length > 0 && {
      sourceDiscontinuityCount: recorded.length,
      sourceDiscontinuities: recorded.slice(0, CLICKS_LISTED_MAX),
    }),
    musicSpans: musicSpans.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds })),
    sfx,
  }
  // Rounding comes last, so clicks are matched on their exact times.
  return rounded(report)
}

/** Times to the millisecond, levels to hundredths. */
function rounded<Value>(value: Value, key = ''): Value {
  if (typeof value === 'number') {
    // The field's name picks the precision: a startSeconds of 1.23456 becomes 1.235, a level of
    // -14.236 becomes -14.24.
    const factor = /seconds|size/i.test(key) ? 1000 : 100
    return (Math.round(value * factor) / factor) as Value
  }
  // Entries have no names of their own, so they take that of their list.
  if (Array.isArray(value)) return value.map((entry) => rounded(entry, key)) as Value
  // Text, null and undefined pass through as they are.
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [name, rounded(entry, name)]),
  ) as Value
}
