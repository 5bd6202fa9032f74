/*
 * Restyles the captions of the clips named in one request. The ids are first resolved to caption
 * items, then the options are checked, and only after that does styleCaptions run, so a refused
 * request throws before any styling starts.
 */
import type { CaptionItem } from '@/document/records'
import { findCaption, styleCaptions } from '@/executor/edits/caption-styles'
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
  // An id without captions throws here, so a list with one such id styles none of the others
  // either.
  const captions = ids.map(requireCaptions)
  if (change.yPercent !== undefined && centerYPercent !== undefined) {
    throw new Error(
      'setCaptionStyle: give yPercent or centerYPercent, not both: centerYPercent places the middle of the lines in % of the frame height.',
    )
  }
  const { recipeId } = change
  // A change without a recipeId is fine; only a recipe that is named has to exist.
  if (recipeId !== undefined && !findCaptionRecipe(recipeId)) {
    throw new Error(`setCaptionStyle: no caption style “${recipeId}”; quobrix schema --captions lists them.`)
  }
  const yPercent = styleCaptions(captions, { ...change, centerYPercent })
  // The heights go back only for a centerYPercent request, since a caller who gave yPercent
  // already knows the value.
  return centerYPercent === undefined ? { ids } : { ids, centerYPercent, yPercent }
}

function requireCaptions(clipId: string): CaptionItem {
  requireLayer(clipId, 'ids')
  const caption = findCaption(clipId)
  if (caption) return caption
  throw new Error(
    `setCaptionStyle: “${clipId}” has no captions yet; caption it first (quobrix captions --ids ${clipId}).`,
  )
}
