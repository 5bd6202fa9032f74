import type { ItemPatch } from '@/document/core/item-patch'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'

/** Shows values on the clip, in the player and in the inspector while they are dragged. */
export function tryValues(itemId: string, patch: ItemPatch): void {
  PreviewOverrideStore.getState().setPropertiesPreviewNew({ [itemId]: patch })
}

export function endTrial(itemId: string): void {
  PreviewOverrideStore.getState().clearPreviewForItems([itemId])
}
