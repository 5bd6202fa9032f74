/*
 * Lets callers hear or measure a range of a timeline without exporting it. Both functions turn the
 * range into in and out points, convert the timeline to an export composition and hand it to the
 * heard mix. meterSequence returns loudness values, renderSequenceMix the samples with what the
 * mastering did.
 */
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
import { hearLoudness, hearMix } from './heard-mix'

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
  /**
   * Null when the mix reports no mastering.
   */
  master: { inputLufs: number | null; gainDb: number } | null
}

/** The loudness of every 400 ms in a range of a timeline, one each 100 ms; without mastering. */
export async function meterSequence(
  timeline: MixedTimeline,
  compositions: readonly Composition[],
  { fromFrame, toFrame }: { fromFrame: number; toFrame: number },
  signal: AbortSignal,
): Promise<(number | null)[]> {
  const range = { inPoint: fromFrame, outPoint: toFrame, compositions }
  const composition = convertTimelineToComposition({ ...timeline, ...range })
  // A silent range gives an empty list instead of null.
  return (await hearLoudness(composition, {}, signal))?.momentary ?? []
}

/** A range of a timeline as the export would sound; null when it is silent. */
export async function renderSequenceMix(
  timeline: MixedTimeline,
  range: { fromFrame: number; toFrame: number; loudness: LoudnessTarget | null; signal: AbortSignal },
): Promise<SequenceMix | null> {
  // Nested compositions come from the document here, whereas meterSequence gets them from its
  // caller.
  const composition = convertTimelineToComposition({
    ...timeline,
    inPoint: range.fromFrame,
    outPoint: range.toFrame,
    compositions: allCompositions(),
  })
  // The target goes into a copy of the composition; without one the composition is passed on as
  // converted.
  const mix = await hearMix(
    range.loudness ? { ...composition, loudness: range.loudness } : composition,
    range.signal,
  )
  if (!mix) return null
  const { samples, sampleRate, master } = mix
  return {
    samples,
    sampleRate,
    master: master ? { inputLufs: master.inputLufs, gainDb: master.gainDb } : null,
  }
}
