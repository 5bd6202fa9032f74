import { getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { CaptionItem, CaptionPresentation } from '@/document/records'
import { defaultCaptionBox } from '@/document/values/caption-box'
import { captionItemOf } from '@/text/captions/caption-items'
import { updateCaptionPresentation } from '@/text/captions/commands'
import { centerToStoredY } from '@/text/captions/placement'
import { captionStyleChange } from '@/text/captions/presentation'

type CaptionStyleWish = Parameters<typeof captionStyleChange>[0] & {
  /** The middle of the lines in percent of the frame's height, in place of `yPercent`. */
  centerYPercent?: number
  writingMode?: CaptionPresentation['writingMode']
}

/** By the captions' own id, or that of the clip which they belong to or of one linked with it. */
export function findCaption(itemId: string): CaptionItem | null {
  const { items, itemById } = ItemsStore.getState()
  const item = itemById.get(itemId)
  if (item?.type === 'subtitle') return item
  const own = captionItemOf(items, itemId)
  return (
    own ?? linkedGroupMembers(items, itemId).flatMap(({ id }) => captionItemOf(items, id) ?? [])[0] ?? null
  )
}

function captionPresentationPatch({
  centerYPercent: _,
  writingMode,
  ...wish
}: CaptionStyleWish): Partial<CaptionPresentation> {
  return {
    ...captionStyleChange(wish),
    ...(wish.recipeId && { recipeVersion: 1 }),
    ...(writingMode && { writingMode }),
  }
}

/** Answers the heights that it stored for a middle of the lines, as those hang on each caption's own box. */
export function styleCaptions(captions: readonly CaptionItem[], wish: CaptionStyleWish): number[] {
  const { centerYPercent } = wish
  if (centerYPercent === undefined) {
    updateCaptionPresentation(
      captions.map(({ id }) => id),
      captionPresentationPatch(wish),
    )
    return []
  }
  const canvas = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const idsByHeight = new Map<number, string[]>()
  for (const { id, transform } of captions) {
    const box = { ...defaultCaptionBox(canvas.width, canvas.height), ...transform }
    const yPercent = centerToStoredY(centerYPercent, box, canvas)
    idsByHeight.set(yPercent, [...(idsByHeight.get(yPercent) ?? []), id])
  }
  for (const [yPercent, ids] of idsByHeight) {
    updateCaptionPresentation(ids, captionPresentationPatch({ ...wish, yPercent }))
  }
  return [...idsByHeight.keys()]
}
