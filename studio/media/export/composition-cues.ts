import type { CaptionCue, TimelineItem } from '@/document/records'
import { subtitleFileText } from '@/text/captions/markup'
import { drawnWords } from '@/text/captions/pages'
import { joinSpokenWords } from '@/text/captions/spoken-text'
import type { ExportComposition } from '../records'

interface SubtitleCue {
  /** Of the composition. */
  startSeconds: number
  endSeconds: number
  text: string
}

/** Captions alone that were made from a transcript, all captions, or the words of titles too. */
export type CueSource = 'transcript' | 'captions' | 'all'

/** By which subtitles of a film in several languages are told apart: the name of their track, empty for spoken words. */
export function captionLanguageOf({ sourceLabel = '' }: TimelineItem): string {
  return sourceLabel
}

/** What a subtitle file of the film says, in one of its languages or in all. */
export function collectCompositionCues(
  { tracks, fps, durationInFrames }: ExportComposition,
  source: CueSource,
  language?: string,
): SubtitleCue[] {
  const end = durationInFrames > 0 ? durationInFrames / fps : Number.POSITIVE_INFINITY
  const items = tracks
    .filter((track) => track.visible !== false)
    .flatMap((track) => track.items)
    .filter((item) => language === undefined || captionLanguageOf(item) === language)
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
    .flatMap((cue) => {
      if (cue.beside) return dividedLine(cue, start)
      return {
        startSeconds: Math.max(start, start + cue.startSeconds),
        endSeconds: Math.min(end, start + cue.endSeconds),
        text: cue.words ? cue.text : subtitleFileText(cue.text),
      }
    })
}

/** The first piece that the film holds of a line tells all of it. */
function dividedLine(cue: CaptionCue, start: number): SubtitleCue[] {
  const words = drawnWords(cue).filter(({ endSeconds }) => start + endSeconds > 0)
  const [first, last] = [words[0], words.at(-1)]
  if (!first || !last || first !== cue.words?.[0]) return []
  return [
    {
      startSeconds: start + cue.startSeconds,
      endSeconds: start + Math.max(cue.endSeconds, last.endSeconds),
      text: joinSpokenWords(words.map(({ text }) => text)),
    },
  ]
}
