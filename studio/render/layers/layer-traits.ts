import { type PictureTrait, pictureTraits } from '@/document/core/picture-traits'
import type { EffectEntry, TimelineItem } from '@/document/records'
import type { RenderContext } from '../records'
import { clippingGroupsOf } from './group-box'

/** The same with what is being tried out, and with what lies around the layer. */
export function layerTraits(
  item: TimelineItem,
  rctx: RenderContext,
  effects: readonly EffectEntry[] = effectsOf(item, rctx),
): ReadonlySet<PictureTrait> {
  const traits = pictureTraits(item, effects)
  const around: PictureTrait[] = []
  if (clippingGroupsOf(item, rctx.canvasSettings).length > 0) around.push('reads', 'cuts')
  if (rctx.subjectMatteItemIds?.has(item.id)) around.push('recolours', 'cuts')
  return around.length === 0 ? traits : new Set([...traits, ...around])
}

/** What is being tried out in the inspector shows instead of what is stored. */
export function effectsOf(item: TimelineItem, rctx: RenderContext): EffectEntry[] {
  return rctx.getPreviewEffectsOverride?.(item.id) ?? item.effects ?? []
}
