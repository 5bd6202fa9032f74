import { allCompositions } from '@/document/compositions/compositions'
import type {
  AudioEqSettings,
  Composition,
  ItemKeyframes,
  TimelineItem,
  Track,
  Transition,
} from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { LoudnessTarget } from '@/media/records'
import { LoudnessMeter } from '../loudness/loudness-meter'
import { canvasAudio } from './canvas-audio'
import { MIX_RATE } from './mix-format'

export interface MixedTimeline {
  tracks: Track[]
  items: TimelineItem[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
  fps: number
  width: number
  height: number
  busAudioEq?: AudioEqSettings
  masterBusDb?: number
}

export interface SequenceMix {
  samples: Float32Array[]
  sampleRate: number
  master: { inputLufs: number | null; gainDb: number } | null
}

/** How loud a range of a timeline is, however long; without mastering. */
export async function meterSequence(
  timeline: MixedTimeline,
  compositions: readonly Composition[],
  { fromFrame, toFrame }: { fromFrame: number; toFrame: number },
  signal: AbortSignal,
): Promise<LoudnessMeter> {
  const range = { inPoint: fromFrame, outPoint: toFrame, compositions }
  const composition = convertTimelineToComposition({ ...timeline, ...range })
  const meter = new LoudnessMeter(MIX_RATE, 2, { truePeak: false })
  for await (const { samples } of canvasAudio.processAudioWindows(composition, signal)) meter.push(samples)
  return meter
}

/** A range of a timeline as the export would sound; null when it is silent. */
export async function renderSequenceMix(
  timeline: MixedTimeline,
  range: { fromFrame: number; toFrame: number; loudness: LoudnessTarget | null; signal: AbortSignal },
): Promise<SequenceMix | null> {
  const composition = convertTimelineToComposition({
    ...timeline,
    inPoint: range.fromFrame,
    outPoint: range.toFrame,
    compositions: allCompositions(),
  })
  const mix = await canvasAudio.processAudio(
    range.loudness ? { ...composition, loudness: range.loudness } : composition,
    range.signal,
  )
  const isSilent = !mix?.samples.some((channel) => channel.some((sample) => sample !== 0))
  if (!mix || isSilent) return null
  const { samples, sampleRate, master } = mix
  return {
    samples,
    sampleRate,
    master: master ? { inputLufs: master.inputLufs, gainDb: master.gainDb } : null,
  }
}
