/*
 * Turns the beats found in a medium into places an edit can use. The marker function maps source
 * seconds through the clip's source window to whole timeline frames and keeps those that the clip
 * covers. The async function reads the analysis of the clip's medium and gives tempo and beats
 * back in source seconds, so its results need that same mapping before they can be placed on the
 * timeline.
 */
import { newReason, TextError } from '@/base/text-error'
import { coversFrame } from '@/document/core/item-rules'
import { timelineFrameOfSource } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { TrackAnalysisSummary } from '../records'
import { readAudioAnalysis } from './track-analysis'

/** The beats or bars that a clip plays, in timeline frames. */
export function beatMarkerFrames(
  item: TimelineItem,
  { beats, downbeats }: Pick<TrackAnalysisSummary, 'beats' | 'downbeats'>,
  every: 'beat' | 'bar',
  fps: number,
): number[] {
  const times = every === 'bar' ? downbeats : beats
  const frames = times.map((seconds) => Math.round(timelineFrameOfSource(item, seconds, fps)))
  // Beats less than a frame apart can round to the same frame; the set leaves one marker for them.
  return [...new Set(frames)].filter((frame) => coversFrame(item, frame)).sort((a, b) => a - b)
}

/** The steady beat of a clip's sound, in seconds of its source. */
export async function soundBeats(
  item: TimelineItem,
  signal?: AbortSignal,
): Promise<{ bpm: number; beats: number[]; downbeats: number[] }> {
  const name = item.label || item.id
  if (!item.mediaId) throw new TextError(newReason('errors.beatsSilent', { name }))
  let analysis: TrackAnalysisSummary
  try {
    analysis = await readAudioAnalysis(item.mediaId, signal)
  } catch (error) {
    // A cancelled read passes its own error on, so the caller doesn't get it as a failed analysis.
    if (signal?.aborted) throw error
    throw new TextError(newReason('errors.beatsLost', { name }), { cause: error })
  }
  const { tempo, beats, downbeats } = analysis
  if (tempo.bpm === null) throw new TextError(newReason('errors.beatsUneven', { name }))
  return { bpm: tempo.bpm, beats, downbeats }
}
