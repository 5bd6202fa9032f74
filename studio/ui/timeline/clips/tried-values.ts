import { useStore } from '@/base/use-store'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'

/** Shows values on the clip, in the player and in the inspector while they are dragged. */
export function tryValues(itemId: string, patch: ItemPatch): void {
  PreviewOverrideStore.getState().setPropertiesPreviewNew({ [itemId]: patch })
}

export function endTrial(itemId: string): void {
  PreviewOverrideStore.getState().clearPreviewForItems([itemId])
}

/** The clip with the values that are being dragged, here or in the inspector. */
export function useTriedValues(item: TimelineItem): TimelineItem {
  const properties = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties)
  return properties ? patchItem(item, properties) : item
}
