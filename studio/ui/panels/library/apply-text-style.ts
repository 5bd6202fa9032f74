/*
 * Puts a text style preset onto text items within one history group. Ids without an item and items
 * of other types are dropped first; the remaining texts are restyled with their own
 * `textStyleScale` against one shared canvas and go to `updateItems` in a single call.
 */
import { HistoryStore } from '@/document/core/history'
import { updateItems } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { applyTextStylePreset } from '@/document/values/text-style-presets'
import { templateCanvas } from '@/ui/shell/editor/add-layer'

/** The texts keep their words. */
export function applyTextStyle(itemIds: readonly string[], presetId: string): void {
  const { itemById } = ItemsStore.getState()
  const canvas = templateCanvas({ itemType: 'text' })
  HistoryStore.getState().group({ type: 'APPLY_TEXT_STYLE', payload: { presetId } }, () => {
    const texts = itemIds.flatMap((id) => itemById.get(id) ?? []).filter((item) => item.type === 'text')
    updateItems(
      texts.map((item) => [item.id, applyTextStylePreset(item, presetId, canvas, item.textStyleScale)]),
    )
  })
}
