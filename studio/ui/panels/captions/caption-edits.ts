import { HistoryStore } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionItem, CaptionPresentation, CaptionWord } from '@/document/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { editCaptionCue, updateCaptionCueText, updateCaptionPresentation } from '@/text/captions/commands'
import { applyCueEdit, type CaptionCueEdit } from '@/text/captions/cue-edits'
import { mergeCaptionPresentation } from '@/text/captions/presentation'
import { DEFAULT_CAPTION_RECIPE_ID } from '@/text/captions/recipes'
import { splitSpokenText } from '@/text/captions/spoken-text'
import { retimeEditedWords } from '@/text/captions/word-edits'
import { cancelPreview } from '../inspector/property-edits'

export type LookPatch = Partial<CaptionPresentation>

/** Of captions that have none yet. */
export const DEFAULT_LOOK: CaptionPresentation = { recipeId: DEFAULT_CAPTION_RECIPE_ID, recipeVersion: 1 }

/** What belongs to the captions rather than to their look. */
const KEPT_BY_CAPTIONS = [
  ...(['position', 'canvasScale', 'canvasRotation', 'writingMode', 'timingOffsetSeconds'] as const),
  ...(['fillGaps', 'keywordHighlights', 'emoji', 'grouping'] as const),
]

/** Shows a look on the canvas while it is tried out. */
export function previewLook(captionIds: readonly string[], patch: LookPatch): void {
  showOnCanvas(captionIds, ({ captionPresentation }) => ({
    captionPresentation: mergeCaptionPresentation(captionPresentation ?? DEFAULT_LOOK, patch) ?? undefined,
  }))
}

export function changeLook(captionIds: readonly string[], patch: LookPatch): void {
  const plain = captionsOf(captionIds).filter((caption) => !caption.captionPresentation)
  const styled = captionIds.filter((id) => !plain.some((caption) => caption.id === id))
  HistoryStore.getState().group({ type: 'STYLE_CAPTIONS', payload: { count: captionIds.length } }, () => {
    updateCaptionPresentation(styled, patch)
    const plainIds = plain.map(({ id }) => id)
    updateCaptionPresentation(plainIds, { ...DEFAULT_LOOK, ...patch })
  })
  settlePreview(captionIds)
}

/** The whole look of a tile, without what was changed of the one before. */
export function replaceLook(captionIds: readonly string[], look: CaptionPresentation): void {
  HistoryStore.getState().group({ type: 'STYLE_CAPTIONS', payload: { count: captionIds.length } }, () => {
    for (const { id, captionPresentation } of captionsOf(captionIds)) {
      updateItem(id, { captionPresentation: lookOver(captionPresentation, look) })
    }
  })
}

export function previewCueEdit(captionId: string, cueId: string, edit: CaptionCueEdit): void {
  showOnCanvas([captionId], ({ cues }) => ({ cues: applyCueEdit(cues, cueId, edit) ?? cues }))
}

export function commitCueEdit(captionId: string, cueId: string, edit: CaptionCueEdit): boolean {
  const isChanged = editCaptionCue(captionId, cueId, edit)
  settlePreview([captionId])
  return isChanged
}

export function previewLineText(captionId: string, cueId: string, text: string): void {
  const reword = (cue: CaptionCue): CaptionCue =>
    cue.id !== cueId
      ? cue
      : { ...cue, text, ...(cue.words && { words: retimeEditedWords(cue, splitSpokenText(text), 0) }) }
  showOnCanvas([captionId], ({ cues }) => ({ cues: cues.map(reword) }))
}

export function commitLineText(captionId: string, cueId: string, text: string): void {
  updateCaptionCueText(captionId, cueId, text)
  settlePreview([captionId])
}

export function previewWord(
  captionId: string,
  cueId: string,
  wordId: string,
  patch: Partial<CaptionWord>,
): void {
  const restyle = (word: CaptionWord) => (word.id === wordId ? { ...word, ...patch } : word)
  showOnCanvas([captionId], ({ cues }) => ({
    cues: cues.map((cue) => (cue.id === cueId ? { ...cue, words: cue.words?.map(restyle) } : cue)),
  }))
}

/** The committed values must be there before the ones that were tried out go. */
export function settlePreview(captionIds: readonly string[]): void {
  queueMicrotask(() => cancelPreview(captionIds))
}

function lookOver(current: CaptionPresentation | undefined, look: CaptionPresentation): CaptionPresentation {
  const kept = KEPT_BY_CAPTIONS.flatMap((field) =>
    current?.[field] === undefined ? [] : [[field, current[field]] as const],
  )
  return { ...look, ...Object.fromEntries(kept) }
}

function showOnCanvas(captionIds: readonly string[], patchOf: (caption: CaptionItem) => ItemPatch): void {
  const patches = captionsOf(captionIds).map((caption) => [caption.id, patchOf(caption)] as const)
  PreviewOverrideStore.getState().setPropertiesPreviewNew(Object.fromEntries(patches))
}

function captionsOf(captionIds: readonly string[]): CaptionItem[] {
  const { itemById } = ItemsStore.getState()
  return captionIds.flatMap((id) => {
    const item = itemById.get(id)
    return item?.type === 'subtitle' ? [item] : []
  })
}
