import type { CaptionItem, TextItem } from '@/document/records'
import { frameOfCueTime } from '@/document/values/cue-times'
import { textLines } from './text-units'

/** The clip frame of a text at which each of its words is spoken in the caption. */
export function captionUnitFrames(item: TextItem, caption: CaptionItem, fps: number): number[] {
  const spoken = caption.cues.flatMap((cue) =>
    (cue.words ?? []).map((word) => ({
      text: plainWord(word.text),
      frame: caption.from + frameOfCueTime(word.startSeconds, fps) - item.from,
    })),
  )
  const words = textLines(item.text).flatMap((line) => line.split(/\s+/).filter((word) => plainWord(word)))
  // The words may be said more than once: the run that matches them best is meant, then the earliest in the text.
  let start = spoken.findIndex(({ frame }) => frame >= 0)
  let most = 0
  for (const at of spoken.keys()) {
    const matching = words.filter((word, index) => spoken[at + index]?.text === plainWord(word)).length
    if (matching <= most) continue
    most = matching
    start = at
  }
  if (start < 0) return []
  return spoken.slice(start, start + words.length).map(({ frame }) => Math.max(0, frame))
}

function plainWord(word: string): string {
  return word.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}
