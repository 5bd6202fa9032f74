/*
 * Builds the preview, commit and cancel actions for one part; previewing and committing read the
 * stored parts when called, not when rendered.
 */
import { changePart, type PartChange } from '@/creation/graphics/part-changes'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'

/** Writes to one part of a graphic as it is now. */
export function partChanges(itemId: string, partId: string) {
  const { clearPreviewForItems, setPropertiesPreviewNew } = PreviewOverrideStore.getState()
  const storedParts = () => {
    const item = ItemsStore.getState().itemById.get(itemId)
    return item?.type === 'graphic' ? item.parts : undefined
  }
  const cancel = () => clearPreviewForItems([itemId])
  return {
    preview: (change: PartChange) =>
      setPropertiesPreviewNew({ [itemId]: { parts: changePart(storedParts(), partId, change) } }),
    commit(change: PartChange) {
      const before = storedParts()
      const parts = changePart(before, partId, change)
      if (JSON.stringify(parts) !== JSON.stringify(before)) updateItem(itemId, { parts })
      // Runs after the current call has finished, so the new parts are stored before the preview
      // goes. It also runs when nothing changed, or the preview would remain.
      queueMicrotask(cancel)
    },
    cancel,
  }
}
