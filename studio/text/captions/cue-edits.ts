/*
 * Applies one edit to a list of caption lines and answers a new list, leaving the given one as it
 * was. Edits of whole lines are done here, and the rest are handed to applyCaptionWordEdit, which
 * can put several lines in place of one. Throughout, a line that comes back as the same object
 * means that nothing changed, and this becomes the null that callers take as no edit. For a line
 * divided by a cut, separatePiece is called first and its id is used for the edit.
 */
import type { CaptionEdit } from '@quobrix/agent-core/operations/captions'
import { patchRecord } from '@/document/core/patch-record'
import type { CaptionCue, CaptionWord, CuePresentation } from '@/document/records'
import { moveCueTimes, shiftCueTimes } from '@/document/values/cue-times'
import { normalizeCuePresentation } from './presentation'
import { joinSpokenWords } from './spoken-text'
import { applyCaptionWordEdit, type CaptionWordEdit, joinCueWords, MIN_WORD_SECONDS } from './word-edits'

type CaptionCueListEdit =
  | { type: 'delete-cue' }
  | { type: 'cue-timing'; startSeconds: number; endSeconds: number }
  | { type: 'merge-cue'; direction: 'previous' | 'next' }
  | { type: 'presentation'; patch: Partial<CuePresentation>; applyToAll?: boolean }
  | { type: 'reset-presentation'; applyToAll?: boolean }

export type CaptionCueEdit = CaptionEdit | CaptionWordEdit | CaptionCueListEdit

/** The list after an edit of one cue; null when the edit is refused or changes nothing. */
export function applyCueEdit(
  cues: readonly CaptionCue[],
  cueId: string,
  edit: CaptionCueEdit,
): CaptionCue[] | null {
  const at = cues.findIndex((cue) => cue.id === cueId)
  const cue = cues[at]
  // Edits meant for all lines also need an id that is in the list.
  if (!cue) return null
  // Relies on the helpers returning the very same line when they have nothing to change.
  const replaceBy = (next: CaptionCue) => (next === cue ? null : cues.with(at, next))
  switch (edit.type) {
    case 'delete-cue':
      return cues.toSpliced(at, 1)
    case 'merge-cue':
      // The index names the upper line of the pair, so merging with the previous line starts one
      // higher up.
      return mergeCues(cues, edit.direction === 'previous' ? at - 1 : at)
    case 'presentation': {
      const patch = normalizeCuePresentation(edit.patch)
      const restyle = (entry: CaptionCue) =>
        withPresentation(entry, patchRecord<CuePresentation>(entry.presentation ?? {}, patch))
      return edit.applyToAll ? changeAll(cues, restyle) : replaceBy(restyle(cue))
    }
    case 'reset-presentation': {
      const reset = (entry: CaptionCue) => withPresentation(entry, {})
      return edit.applyToAll ? changeAll(cues, reset) : replaceBy(reset(cue))
    }
    case 'cue-timing':
      return replaceBy(retimeCue(cue, edit))
    case 'shift-cue':
      return replaceBy(shiftCue(cue, edit.deltaSeconds))
    case 'hidden':
      // Shown lines carry no hidden field at all, so asking to show one that already shows changes
      // nothing.
      return replaceBy(patchRecord(cue, { hidden: edit.hidden || undefined }))
    case 'emoji':
      return replaceBy(patchRecord(cue, { emoji: edit.emoji || undefined }))
    default: {
      const replacing = applyCaptionWordEdit(cue, edit)
      return replacing && cues.toSpliced(at, 1, ...replacing)
    }
  }
}

/** The list in which the piece that a cut left of a line is a line of its own, with the id of that. */
export function separatePiece(
  cues: readonly CaptionCue[],
  cueId: string,
  pieceWordIds: readonly string[],
): { cues: readonly CaptionCue[]; cueId: string } {
  const piece = new Set(pieceWordIds)
  const at = cues.findIndex(({ id }) => id === cueId)
  const words = cues[at]?.words ?? []
  const first = words.findIndex(({ id }) => piece.has(id))
  // Undefined when the piece reaches the end of the line; no cut behind it is needed then.
  const behind = words[words.findLastIndex(({ id }) => piece.has(id)) + 1]
  if (first < 0) return { cues, cueId }
  const splitAt = (list: readonly CaptionCue[], { id: wordId }: CaptionWord) =>
    applyCueEdit(list, cueId, { type: 'split-at-word', wordId }) ?? list
  // The end is cut first, while cueId still names the line with the piece in it. For words a b c d
  // and the piece b c, the cut at d gives "a b c" and "d", then the cut at b gives "a", "b c" and
  // "d". The piece is then the line after the one that kept the id.
  const ended = behind ? splitAt(cues, behind) : cues
  if (first === 0) return { cues: ended, cueId }
  const parted = splitAt(ended, words[first]!)
  return { cues: parted, cueId: parted[at + 1]!.id }
}

/** The lines follow the place of their captions again. */
export function clearCuePlacement(cue: CaptionCue): CaptionCue {
  // The same object tells changeCues that this line needs no change.
  if (!cue.presentation) return cue
  return withPresentation(
    cue,
    patchRecord(cue.presentation, {
      positionXPercent: undefined,
      positionYPercent: undefined,
      canvasScale: undefined,
      canvasRotation: undefined,
    }),
  )
}

function withPresentation(cue: CaptionCue, presentation: CuePresentation): CaptionCue {
  // An empty look is removed rather than stored, so a line that was reset equals one that never
  // had a look.
  const isEmpty = Object.keys(presentation).length === 0
  return patchRecord(cue, { presentation: isEmpty ? undefined : presentation })
}

function changeAll(
  cues: readonly CaptionCue[],
  change: (cue: CaptionCue) => CaptionCue,
): CaptionCue[] | null {
  const next = cues.map(change)
  return next.some((cue, at) => cue !== cues[at]) ? next : null
}

/**
 * An index outside the list, as for the line before the first, gives null. The merged line keeps
 * the id, emoji and look of the first. Word times survive only if both lines have them, since
 * otherwise they would cover just part of the text.
 */
function mergeCues(cues: readonly CaptionCue[], at: number): CaptionCue[] | null {
  const first = cues[at]
  const second = cues[at + 1]
  if (!first || !second) return null
  const merged = patchRecord(first, {
    startSeconds: Math.min(first.startSeconds, second.startSeconds),
    endSeconds: Math.max(first.endSeconds, second.endSeconds),
    text: joinSpokenWords([first.text, second.text]),
    words: first.words?.length && second.words?.length ? joinCueWords(first.words, second.words) : undefined,
    textEditedAt: second.textEditedAt ?? first.textEditedAt,
  })
  return cues.toSpliced(at, 2, merged)
}

/** The words keep their places within the line. */
function retimeCue(cue: CaptionCue, wanted: { startSeconds: number; endSeconds: number }): CaptionCue {
  const { startSeconds } = wanted
  // An end at or before the start still leaves a line of the shortest length.
  const length = Math.max(MIN_WORD_SECONDS, wanted.endSeconds - startSeconds)
  const before = cue.endSeconds - cue.startSeconds
  if (startSeconds === cue.startSeconds && length === before) return cue
  // Times are scaled in proportion: when a line from 1 to 4 s is set to 2 to 8 s, a word at 2 s
  // moves to 2 + 1/3 × 6 = 4 s.
  return moveCueTimes(cue, (time) => startSeconds + ((time - cue.startSeconds) / before) * length)
}

/** As far as the start of the medium allows. */
function shiftCue(cue: CaptionCue, seconds: number): CaptionCue {
  // A line at 1 s that is shifted by -3 moves by -1 only. One already at 0 cannot go earlier and
  // comes back unchanged.
  const delta = Math.max(seconds, -cue.startSeconds)
  return delta === 0 ? cue : shiftCueTimes(cue, delta)
}
