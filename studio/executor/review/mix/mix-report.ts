import { LoudnessMeter } from '@/audio/loudness/loudness-meter'
import type { LoudnessSummary } from '@/audio/records'
import type { LoudnessTarget } from '@/media/records'
import type { EffectRecord } from './placed-effects'
import {
  type DropOut,
  findClicks,
  findDropOuts,
  measureEdges,
  type SoundClick,
  type SoundEdges,
  type SoundSpan,
} from './sound-faults'

export type NamedTarget = LoudnessTarget & { name: string }

export interface RenderedMix {
  samples: readonly Float32Array[]
  sampleRate: number
  master?: { inputLufs: number | null; gainDb: number } | null
}

/** The sound of a timeline in numbers; levels in LUFS and dB. */
export interface MixReport extends LoudnessSummary, SoundEdges {
  version: 1
  fps: number
  rangeStartSeconds: number
  target: NamedTarget | null
  premasterLufs: number | null
  masterGainDb: number
  /** One every half second. */
  shortTermLufs: (number | null)[]
  musicMedianLufs: number | null
  dropouts: DropOut[]
  /** Clicks that the mix made. */
  discontinuityCount: number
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
  musicSpans: readonly SoundSpan[]
  sfx: EffectRecord[]
  /** The attacks of effects. */
  attacks: readonly SoundSpan[]
  /** Seconds of the mix at which its recordings click themselves. */
  sourceClicks(clicks: readonly SoundClick[]): Promise<readonly number[]>
}

const SHORT_TERM_BLOCKS = 30
const VALUES_A_STEP = 5
const CLICKS_LISTED_MAX = 20
const SOURCE_CLICK_TOLERANCE_SECONDS = 0.01

export async function mixReport(measure: MixMeasure): Promise<MixReport> {
  const { mix, fps, rangeStartSeconds, target, sfx } = measure
  const { samples, sampleRate, master } = mix
  const meter = new LoudnessMeter(sampleRate, samples.length)
  meter.push(samples)
  const loudness = meter.summary()
  const { medianLufs, dropOuts } = findDropOuts(samples, sampleRate, measure.musicSpans)
  const clicks = findClicks(samples, sampleRate, { skip: measure.attacks })
  const known = clicks.length > 0 ? await measure.sourceClicks(clicks) : []
  const isKnown = ({ seconds }: SoundClick) =>
    known.some((time) => Math.abs(time - seconds) <= SOURCE_CLICK_TOLERANCE_SECONDS)
  const own = clicks.filter((click) => !isKnown(click))
  const recorded = clicks.filter(isKnown)
  const report: MixReport = {
    version: 1,
    ...{ fps, rangeStartSeconds, target },
    premasterLufs: target ? (master?.inputLufs ?? null) : loudness.integratedLufs,
    masterGainDb: master?.gainDb ?? 0,
    ...loudness,
    shortTermLufs: meter.windowLoudness(SHORT_TERM_BLOCKS).filter((_, index) => index % VALUES_A_STEP === 0),
    musicMedianLufs: medianLufs,
    dropouts: dropOuts,
    discontinuityCount: own.length,
    discontinuities: own.slice(0, CLICKS_LISTED_MAX),
    ...(recorded.length > 0 && {
      sourceDiscontinuityCount: recorded.length,
      sourceDiscontinuities: recorded.slice(0, CLICKS_LISTED_MAX),
    }),
    ...measureEdges(samples, sampleRate),
    musicSpans: measure.musicSpans.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds })),
    sfx,
  }
  return rounded(report)
}

/** Times to the millisecond, levels to hundredths. */
function rounded<Value>(value: Value, key = ''): Value {
  if (typeof value === 'number') {
    const factor = /seconds|size/i.test(key) ? 1000 : 100
    return (Math.round(value * factor) / factor) as Value
  }
  if (Array.isArray(value)) return value.map((entry) => rounded(entry, key)) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [name, rounded(entry, name)]),
  ) as Value
}
