import { getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { CaptionItem } from '@/document/records'
import { defaultCaptionBox } from '@/document/values/caption-box'
import { captionItemOf } from '@/text/captions/caption-items'
import { applyCaptionStyle } from '@/text/captions/commands'
import { centerToStoredY } from '@/text/captions/placement'
import { captionStyleChange } from '@/text/captions/presentation'
import { findCaptionRecipe } from '@/text/captions/recipes'
import type { EditOf } from './edit-of'
import { requireLayer } from './layer-edits'

/** Answers the stored heights too when the middle of the lines was placed, as those hang on each caption's own box. */
export function applyCaptionStyleOp({
  op: _op,
  ids,
  centerYPercent,
  ...change
}: EditOf<'setCaptionStyle'>): object {
  const captions = ids.map((id) => [id, requireCaptions(id)] as const)
  if (change.yPercent !== undefined && centerYPercent !== undefined) {
    throw new Error(
      'setCaptionStyle: give yPercent or centerYPercent, not both: centerYPercent places the middle of the lines in % of the frame height.',
    )
  }
  const { recipeId } = change
  if (recipeId !== undefined && !findCaptionRecipe(recipeId)) {
    throw new Error(`setCaptionStyle: no caption style “${recipeId}”; quobrix schema --captions lists them.`)
  }
  if (centerYPercent === undefined) {
    applyCaptionStyle(ids, captionStyleChange(change))
    return { ids }
  }
  const canvas = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const idsByHeight = new Map<number, string[]>()
  for (const [id, caption] of captions) {
    const box = { ...defaultCaptionBox(canvas.width, canvas.height), ...caption.transform }
    const yPercent = centerToStoredY(centerYPercent, box, canvas)
    idsByHeight.set(yPercent, [...(idsByHeight.get(yPercent) ?? []), id])
  }
  for (const [yPercent, clipIds] of idsByHeight) {
    applyCaptionStyle(clipIds, captionStyleChange({ ...change, yPercent }))
  }
  return { ids, centerYPercent, yPercent: [...idsByHeight.keys()] }
}

function requireCaptions(clipId: string): CaptionItem {
  requireLayer(clipId, 'ids')
  const caption = captionItemOf(ItemsStore.getState().items, clipId)
  if (caption) return caption
  throw new Error(
    `setCaptionStyle: “${clipId}” has no captions yet; caption it first (quobrix captions --ids ${clipId}).`,
  )
}
