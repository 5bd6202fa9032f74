/*
 * Tries out and commits caption edits. A preview puts a patch into PreviewOverrideStore and leaves
 * the document and its undo history alone; a commit goes through the document commands. The
 * commits for cues, lines and look patches then let the preview go through settlePreview, in that
 * order, so the canvas does not flash back to the old state. Caption ids are resolved by
 * captionsOf wherever this code reads the items itself.
 */
import { HistoryStore } from '@/document/core/history'
import { updateItems } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionItem, CaptionPresentation, CaptionWord } from '@/document/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { editCaptionCue, updateCaptionCueText, updateCaptionPresentation } from '@/text/captions/commands'
import { applyCueEdit, type CaptionCueEdit } from '@/text/captions/cue-edits'
import { mergeCaptionPresentation } from '@/text/captions/presentation'
import { captionLookOf } from '@/text/captions/recipes'
import { rewordCue } from '@/text/captions/word-edits'
import { cancelPreview } from '../inspector/property-edits'
import type { CaptionPhrase } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'

export type LookPatch = Partial<CaptionPresentation>

/** What belongs to the captions rather than to their look. */
const KEPT_BY_CAPTIONS = [
  ...(['position', 'canvasScale', 'canvasRotation', 'writingMode', 'timingOffsetSeconds'] as const),
  ...(['fillGaps', 'keywordHighlights', 'emoji', 'grouping'] as const),
]

/** Shows a look on the canvas while it is tried out. */
export function previewLook(captionIds: readonly string[], patch: LookPatch): void {
  // The patch is merged over the look that each caption has, so several captions can share one
  // change and still differ in the rest.
  showOnCanvas(captionIds, (caption) => ({
    captionPresentation: mergeCaptionPresentation(captionLookOf(caption), patch) ?? undefined,
  }))
}

export function changeLook(captionIds: readonly string[], patch: LookPatch): void {
  updateCaptionPresentation(captionIds, patch)
  settlePreview(captionIds)
}

/** The whole look of a tile, without what was changed of the one before. */
export function replaceLook(captionIds: readonly string[], look: CaptionPresentation): void {
  // Grouped so that restyling any number of captions is one undo step.
  HistoryStore.getState().group({ type: 'STYLE_CAPTIONS', payload: { count: captionIds.length } }, () => {
    updateItems(
      captionsOf(captionIds).map(({ id, captionPresentation }) => [
        id,
        { captionPresentation: lookOver(captionPresentation, look) },
      ]),
    )
  })
}

export function previewCueEdit(captionId: string, cueId: string, edit: CaptionCueEdit): void {
  // An edit that yields no cues leaves the current ones on show.
  showOnCanvas([captionId], ({ cues }) => ({ cues: applyCueEdit(cues, cueId, edit) ?? cues }))
}

export function commitCueEdit(captionId: string, cueId: string, edit: CaptionCueEdit): boolean {
  // The preview is let go even if nothing changed; otherwise a refused edit would stay on the
  // canvas.
  const isChanged = editCaptionCue(captionId, cueId, edit)
  settlePreview([captionId])
  return isChanged
}

/** An edit of the line as its clip plays it, which stays selected. */
export function commitPhraseEdit({ caption, cue, words }: CaptionPhrase, edit: CaptionCueEdit): boolean {
  // The words name the piece of the line that the clip plays, so the edit can be limited to it
  // when the line was cut.
  const wordIds = words.map(({ id }) => id)
  const isChanged = editCaptionCue(caption.id, cue.id, edit, wordIds)
  const { selected } = CaptionSelectionStore.getState()
  // The edit may leave these words in a cue with another id, as a split can. The cue is therefore
  // looked up afterwards by the first word; a phrase without words leaves the selection as it is.
  const cueId = wordIds[0] && cueOfWord(caption.id, wordIds[0])?.id
  // Moves the selection only if it was on the edited line, so that a selection elsewhere is not
  // taken away.
  if (cueId && selected?.captionId === caption.id && selected.cueId === cue.id) {
    CaptionSelectionStore.setState({ selected: { ...selected, cueId } })
  }
  settlePreview([caption.id])
  return isChanged
}

export function cueOfWord(captionId: string, wordId: string): CaptionCue | undefined {
  const [caption] = captionsOf([captionId])
  // Cues without words cannot match. The result is undefined as well when the id belongs to no
  // caption.
  return caption?.cues.find(({ words }) => words?.some(({ id }) => id === wordId))
}

export function previewLineText({ caption, cue }: CaptionPhrase, text: string): void {
  showOnCanvas([caption.id], ({ cues }) => ({
    cues: cues.map((shown) => (shown.id === cue.id ? rewordCue(shown, text, 0) : shown)),
  }))
}

export function commitLineText({ caption, cue, text, words }: CaptionPhrase, draft: string): void {
  const wordIds = words.map(({ id }) => id)
  // A draft that differs only by blanks at its ends is not written, so leaving the field untouched
  // makes no undo step.
  if (draft.trim() !== text) updateCaptionCueText(caption.id, cue.id, draft, wordIds)
  settlePreview([caption.id])
}

export function previewWord(
  captionId: string,
  cueId: string,
  wordId: string,
  patch: Partial<CaptionWord>,
): void {
  // Only the matching word is copied with the patch; a cue that has no words stays without them.
  const restyle = (word: CaptionWord) => (word.id === wordId ? { ...word, ...patch } : word)
  showOnCanvas([captionId], ({ cues }) => ({
    cues: cues.map((cue) => (cue.id === cueId ? { ...cue, words: cue.words?.map(restyle) } : cue)),
  }))
}

/** The committed values must be there before the ones that were tried out go. */
export function settlePreview(captionIds: readonly string[]): void {
  // A microtask runs once the current synchronous code is done, so anything the caller still
  // writes in the same go lands first.
  queueMicrotask(() => cancelPreview(captionIds))
}

function lookOver(current: CaptionPresentation | undefined, look: CaptionPresentation): CaptionPresentation {
  // Tests for undefined and not for falsy values, so a fillGaps of false is carried over too. What
  // the captions never set is left to the new look.
  const kept = KEPT_BY_CAPTIONS.flatMap((field) =>
    current?.[field] === undefined ? [] : [[field, current[field]] as const],
  )
  // The kept fields come last and win. A caption with its own position and upper casing keeps the
  // position, while the casing is whatever the new look says.
  return { ...look, ...Object.fromEntries(kept) }
}

function showOnCanvas(captionIds: readonly string[], patchOf: (caption: CaptionItem) => ItemPatch): void {
  // Each patch is worked out from the committed item, not from the preview before it, so
  // successive drafts do not pile up.
  const patches = captionsOf(captionIds).map((caption) => [caption.id, patchOf(caption)] as const)
  PreviewOverrideStore.getState().setPropertiesPreviewNew(Object.fromEntries(patches))
}

function captionsOf(captionIds: readonly string[]): CaptionItem[] {
  const { itemById } = ItemsStore.getState()
  // Keeps the order of the ids and silently skips those that are gone or belong to another type of
  // item.
  return captionIds.flatMap((id) => {
    const item = itemById.get(id)
    return item?.type === 'subtitle' ? [item] : []
  })
}
