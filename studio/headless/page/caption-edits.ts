import { clipsWithTranscriptText } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { EditOf } from './edit-of'
import { requireLayer } from './layer-edits'

/** Captions can't be made or drawn yet, so that there is no look to give them; what is asked wrongly is told first. */
export function applyCaptionStyleOp(edit: EditOf<'setCaptionStyle'>): never {
  const { ids, recipeId, yPercent, centerYPercent } = edit
  const captioned = clipsWithTranscriptText(ItemsStore.getState().items)
  for (const id of ids) {
    requireLayer(id, 'ids')
    if (captioned.has(id)) continue
    throw new Error(
      `setCaptionStyle: “${id}” has no captions yet; caption it first (quobrix captions --ids ${id}).`,
    )
  }
  if (yPercent !== undefined && centerYPercent !== undefined) {
    throw new Error(
      'setCaptionStyle: give yPercent or centerYPercent, not both: centerYPercent places the middle of the lines in % of the frame height.',
    )
  }
  if (recipeId !== undefined) {
    throw new Error(`setCaptionStyle: no caption style “${recipeId}”; quobrix schema --captions lists them.`)
  }
  throw new Error("setCaptionStyle: this version of the engine can't restyle captions.")
}
