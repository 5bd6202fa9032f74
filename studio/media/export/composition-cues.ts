import type { TimelineItem } from '@/document/records'
import { subtitleFileText } from '@/text/captions/markup'
import type { ExportComposition } from '../records'

interface SubtitleCue {
  /** Of the composition. */
  startSeconds: number
  endSeconds: number
  text: string
}

/** Captions alone that were made from a transcript, all captions, or the words of titles too. */
export type CueSource = 'transcript' | 'captions' | 'all'

/** What a subtitle file of the film says. */
export function collectCompositionCues(
  { tracks, fps, durationInFrames }: ExportComposition,
  source: CueSource,
): SubtitleCue[] {
  const end = durationInFrames > 0 ? durationInFrames / fps : Number.POSITIVE_INFINITY
  const items = tracks.filter((track) => track.visible !== false).flatMap((track) => track.items)
  return items
    .flatMap((item) => cuesOf(item, fps, source))
    .map((cue) => ({
      ...cue,
      startSeconds: Math.max(0, cue.startSeconds),
      endSeconds: Math.min(end, cue.endSeconds),
    }))
    .filter((cue) => cue.endSeconds > cue.startSeconds && cue.text.trim() !== '')
    .sort((a, b) => a.startSeconds - b.startSeconds || a.endSeconds - b.endSeconds)
}

function cuesOf(item: TimelineItem, fps: number, source: CueSource): SubtitleCue[] {
  const start = item.from / fps
  const end = (item.from + item.durationInFrames) / fps
  if (item.type === 'text') {
    return source === 'all' ? [{ startSeconds: start, endSeconds: end, text: item.text }] : []
  }
  if (item.type !== 'subtitle' || (source === 'transcript' && item.source.type !== 'transcript')) return []
  if (item.cues.length === 0 && item.text) {
    return [{ startSeconds: start, endSeconds: end, text: subtitleFileText(item.text) }]
  }
  return item.cues
    .filter((cue) => !cue.hidden)
    .map((cue) => ({
      startSeconds: Math.max(start, start + cue.startSeconds),
      endSeconds: Math.min(end, start + cue.endSeconds),
      text: cue.words ? cue.text : subtitleFileText(cue.text),
    }))
}
