/*
 * Finds and replaces text across captions, cue by cue. Cues without a match keep their identity,
 * which is how changes are counted and how a transcript without any is left alone.
 */
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue } from '@/document/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { editCaptionTranscript } from '@/text/captions/commands'
import { splitSpokenText } from '@/text/captions/spoken-text'
import { retimeEditedWords } from '@/text/captions/word-edits'

/** In any case of the letters. One undo step; answers how many lines changed. */
export function replaceInCaptions(captionIds: readonly string[], find: string, replacement: string): number {
  const wanted = find.trim()
  if (wanted === '' || replacement === find) return 0
  // Signs with a meaning in patterns are escaped, so "a.b" does not find "axb".
  const pattern = new RegExp(wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'giu')
  const now = Date.now()
  let changed = 0
  const replaceIn = (cues: readonly CaptionCue[]) => {
    const next = cues.map((cue) => replaceInCue(cue, pattern, replacement.trim(), now))
    const count = next.filter((cue, at) => cue !== cues[at]).length
    changed += count
    return count > 0 ? { cues: next, updatedAt: now } : null
  }
  runHistoryCommand('EDIT_CAPTIONS', () => {
    for (const id of oneOfEachMedium(captionIds)) editCaptionTranscript(id, replaceIn)
  })
  return changed
}

/** Lines that would be left without words stay as they are. */
function replaceInCue(cue: CaptionCue, pattern: RegExp, replacement: string, now: number): CaptionCue {
  // The replacement comes from a function, as a plain string would have "$&" and the like
  // expanded.
  const text = cue.text.replace(pattern, () => replacement).trim()
  if (text === cue.text || text === '') return cue
  // Words keep their times if replacing inside each one gives the new line: "good day" to "fine
  // day" does. Turning "good day" into "hello" matches no single word, so the words are split and
  // timed anew.
  const words = cue.words?.map((word) => ({ ...word, text: word.text.replace(pattern, () => replacement) }))
  const isWordByWord =
    words?.every((word) => word.text !== '') && words.map((word) => word.text).join(' ') === text
  return {
    ...cue,
    text,
    textEditedAt: now,
    ...(cue.words && {
      words: isWordByWord ? words : retimeEditedWords(cue, splitSpokenText(text), now),
    }),
  }
}

/** An edit reaches all captions of a medium at once. */
function oneOfEachMedium(captionIds: readonly string[]): string[] {
  const { itemById } = ItemsStore.getState()
  const seen = new Set<string>()
  return captionIds.filter((id) => {
    const caption = itemById.get(id)
    // Without a medium the caption's own id is the key, so it is always kept.
    const medium = isTranscriptCaption(caption) ? (caption.source.mediaId ?? id) : id
    if (seen.has(medium)) return false
    seen.add(medium)
    return true
  })
}
