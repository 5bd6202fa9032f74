import { writeSrt, writeWebVtt } from '@/text/captions/subtitle-files'
import { type CueSource, collectCompositionCues } from './composition-cues'
import { snapshotOpenTimeline } from './render-queue'

export interface SubtitleRequest {
  format: 'srt' | 'vtt'
  source: CueSource
  /** One of several; all without. */
  language?: string
  /** Frames of the open timeline; null from its start, or to its end. */
  inPoint: number | null
  outPoint: number | null
}

/** The subtitle file of the open timeline, its times counted from the in point. */
export function writeTimelineSubtitles({ format, source, language, inPoint, outPoint }: SubtitleRequest): {
  text: string
  captionCount: number
} {
  const composition = snapshotOpenTimeline({ loudness: 'off' }, inPoint, outPoint)
  const cues = collectCompositionCues(composition, source, language)
  return { text: format === 'srt' ? writeSrt(cues) : writeWebVtt(cues), captionCount: cues.length }
}
