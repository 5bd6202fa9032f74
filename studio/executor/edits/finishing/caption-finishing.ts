/*
 * Checks, describes and applies two caption edits: a correction to one cue, and a style change for
 * chosen words of a cue. Both find their target through captionLine, which refuses when the clip
 * has no captions or the captions no such cue. The checks change nothing, and each apply looks its
 * target up again instead of taking it over from the check. Styling goes out by time span and not
 * by word ID, so its check also has to rule out words that overlap in time.
 */
import type { CaptionEdit } from '@quobrix/agent-core/operations/captions'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionItem, CaptionWord } from '@/document/records'
import { editCaptionCue, updateCaptionWords } from '@/text/captions/commands'
import { applyCueEdit } from '@/text/captions/cue-edits'
import { isCatalogueFamily } from '@/text/fonts/catalogue'
import { findClip, findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { captionsSharingCue, cuesOf } from '../caption-operations'
import { findCaption } from '../caption-styles'
import { clipName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

type StyleWords = Extract<FinishingOperation, { type: 'style_caption_words' }>

const UNKNOWN_CUE = 'Read list_captions for the current cue and word IDs.'

/** What an edit that the line can't take asks for. */
const IMPOSSIBLE: Partial<Record<CaptionEdit['type'], string>> = {
  'word-timing': 'Keep the word in its caption line and clear of its neighbours.',
  'word-boundary': 'Keep the boundary between this word and the next one of its line.',
  'split-at-word': 'Split before a word that is not the first of its line.',
  'merge-cue': 'There is no caption line on that side to merge with.',
  'merge-word': 'There is no word on that side of the line to merge with.',
  'move-word-line': 'This word already stands on that side of the line break.',
}

export const CAPTION_FINISHING: FamiliesOf<FinishingOperation> = {
  caption_edit: {
    check({ itemId, cueId, edit }) {
      const { caption, cue } = captionLine(itemId, cueId)
      // The captions that share this cue are looked up as editable too, not just the named one.
      // The returned clips are dropped, as the call is made for its refusal.
      findEditableClips(captionsSharingCue(caption.id, cueId).map(({ id }) => id))
      // Not every edit type carries a wordId. A cue without words fails here for whatever ID is
      // given.
      if ('wordId' in edit && !cue.words?.some(({ id }) => id === edit.wordId)) refuseInvalid(UNKNOWN_CUE)
      if (edit.type === 'shift-cue') checkShift(caption, cue, edit.deltaSeconds)
      const impossible = IMPOSSIBLE[edit.type]
      // A trial run on the current cues: a falsy result means that the line can't take the edit.
      // Types without an entry in IMPOSSIBLE skip it, such as shift-cue, which has its own check
      // above.
      if (impossible && !applyCueEdit(cuesOf(caption), cueId, edit)) refuseInvalid(impossible)
    },
    describe: ({ itemId, edit }) => `Correct a caption line of ${clipName(itemId)}: ${edit.type}`,
    apply: ({ itemId, cueId, edit }) =>
      void editCaptionCue(captionLine(itemId, cueId).caption.id, cueId, edit),
  },
  style_caption_words: {
    check: (operation) => void wordsToStyle(operation),
    describe: ({ itemId, wordIds: { length } }) =>
      `Style ${counted(length, 'caption word')} of ${clipName(itemId)}`,
    apply(operation) {
      const { caption, words } = wordsToStyle(operation)
      updateCaptionWords(
        words.map(({ startSeconds, endSeconds }) => ({ itemId: caption.id, startSeconds, endSeconds })),
        operation.patch,
      )
    },
  },
}

function captionLine(itemId: string, cueId: string): { caption: CaptionItem; cue: CaptionCue } {
  const caption = findCaption(findClip(itemId).id)
  if (!caption) refuseInvalid(`${itemId} has no captions yet. Use add_captions first.`)
  const cue = cuesOf(caption).find(({ id }) => id === cueId)
  return cue ? { caption, cue } : refuseInvalid(UNKNOWN_CUE)
}

function checkShift(caption: CaptionItem, cue: CaptionCue, deltaSeconds: number): void {
  const { sourceDuration, sourceFps } = ItemsStore.getState().itemById.get(caption.source.clipId ?? '') ?? {}
  // Frames over frame rate, so 300 frames at 30 fps give 10 seconds. When either is unknown, the
  // cue's own end is the limit: it can then move earlier but not later.
  const sourceSeconds = sourceDuration && sourceFps ? sourceDuration / sourceFps : cue.endSeconds
  const start = cue.startSeconds + deltaSeconds
  const end = cue.endSeconds + deltaSeconds
  if (start < 0 || end > sourceSeconds) refuseInvalid('Shift the cue within its source duration.')
  // Both comparisons are strict, so lines may touch: a cue shifted to 4–6 s is fine beside one
  // that ends at 4 or starts at 6.
  const overlaps = cuesOf(caption).some(
    (other) => other.id !== cue.id && other.startSeconds < end && other.endSeconds > start,
  )
  if (overlaps) refuseInvalid('A shifted cue would overlap another caption line.')
}

function wordsToStyle({ itemId, cueId, wordIds, patch }: StyleWords): {
  caption: CaptionItem
  words: CaptionWord[]
} {
  const { caption, cue } = captionLine(itemId, cueId)
  findEditableClips([caption.id])
  // This holds for an empty patch as well as for one whose keys are all undefined.
  if (Object.values(patch).every((value) => value === undefined)) {
    refuseInvalid('Specify a caption word style change.')
  }
  const family = patch.style?.fontFamily
  if (family !== undefined && !isCatalogueFamily(family)) {
    refuseInvalid(
      'Choose a supported font family from the finishing catalog. list_finishing_options lists them.',
    )
  }
  const words = (cue.words ?? []).filter(({ id }) => wordIds.includes(id))
  // The count catches foreign and repeated IDs alike: ['a', 'a'] finds one word for two IDs and is
  // refused.
  if (words.length !== wordIds.length) {
    refuseInvalid('Choose distinct word IDs from this exact caption cue.')
  }
  // The words of all cues are compared, since a time span could also hit a word of another line. A
  // word skips itself by object identity, so cuesOf must yield the same word objects here as in
  // captionLine.
  const all = cuesOf(caption).flatMap((line) => line.words ?? [])
  const isShared = (word: CaptionWord) =>
    all.some(
      (other) =>
        other !== word && other.startSeconds < word.endSeconds && other.endSeconds > word.startSeconds,
    )
  if (words.some(isShared)) refuseInvalid('Overlapping caption words need manual styling review.')
  return { caption, words }
}
