import type { TimelineItem } from '@/document/records'
import { parseSubtitleMarkup } from '@/text/captions/markup'
import type { ExportComposition } from '../records'

interface SubtitleCue {
  /** Of the composition. */
  startSeconds: number
  endSeconds: number
  text: string
}

/** What a subtitle file of the film says: captions alone that were made from a transcript, or all words. */
export function collectCompositionCues(
  { tracks, fps, durationInFrames }: ExportComposition,
  source: 'all' | 'transcript',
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

function cuesOf(item: TimelineItem, fps: number, source: 'all' | 'transcript'): SubtitleCue[] {
  const start = item.from / fps
  const end = (item.from + item.durationInFrames) / fps
  if (item.type === 'text') {
    return source === 'all' ? [{ startSeconds: start, endSeconds: end, text: item.text }] : []
  }
  if (item.type !== 'subtitle' || (source === 'transcript' && item.source.type !== 'transcript')) return []
  if (item.cues.length === 0 && item.text) {
    return [{ startSeconds: start, endSeconds: end, text: parseSubtitleMarkup(item.text).plainText }]
  }
  return item.cues
    .filter((cue) => !cue.hidden)
    .map((cue) => ({
      startSeconds: Math.max(start, start + cue.startSeconds),
      endSeconds: Math.min(end, start + cue.endSeconds),
      text: cue.words ? cue.text : parseSubtitleMarkup(cue.text).plainText,
    }))
}
