import { createStore } from '@/base/store'
import type { ItemPatch } from '@/document/core/item-patch'
import type { Crop, ItemKeyframes, ItemTransform } from '@/document/records'

/** What an item shows in place of its stored values. */
export interface PreviewRecord {
  /** The layer by itself, without its parents. */
  transform?: Partial<ItemTransform>
  properties?: ItemPatch
  crop?: Crop
  /** All of its keys, as they would be. */
  keyframes?: ItemKeyframes
}

interface CanvasDrag {
  itemId: string
  /** `translate` moves the layer. */
  mode: string
  /** Another for each drag. */
  interactionId: number
}

interface PreviewOverrideState {
  /** By item id. */
  preview: Readonly<Record<string, PreviewRecord>>
  activeGizmo: CanvasDrag | null
  /** Where the dragged layer stands on the canvas. */
  previewTransform: ItemTransform | null
  /** A drag that has ended, until its committed value is on the screen. */
  presentationHandoff: CanvasDrag | null
  /** These two add to what is shown already. */
  setPropertiesPreviewNew(byItem: Readonly<Record<string, ItemPatch>>): void
  setTransformPreview(byItem: Readonly<Record<string, Partial<ItemTransform>>>): void
  /** Replaces all that the item shows; null shows its stored values again. */
  setItemPreview(itemId: string, record: PreviewRecord | null): void
  clearPreviewForItems(itemIds: readonly string[]): void
  clearPreview(): void
}

const NOTHING: PreviewOverrideState['preview'] = {}

/** Values that are being dragged or tried out; the document learns of them when they are committed. */
export const PreviewOverrideStore = createStore<PreviewOverrideState>((set, get) => {
  const merge = <Field extends 'properties' | 'transform'>(
    field: Field,
    byItem: Readonly<Record<string, PreviewRecord[Field]>>,
  ) => {
    const itemIds = Object.keys(byItem)
    if (itemIds.length === 0) return
    const preview: Record<string, PreviewRecord> = { ...get().preview }
    for (const itemId of itemIds) {
      const shown = preview[itemId]
      preview[itemId] = { ...shown, [field]: { ...shown?.[field], ...byItem[itemId] } }
    }
    set({ preview })
  }
  return {
    preview: NOTHING,
    activeGizmo: null,
    previewTransform: null,
    presentationHandoff: null,
    setPropertiesPreviewNew: (byItem) => merge('properties', byItem),
    setTransformPreview: (byItem) => merge('transform', byItem),
    setItemPreview(itemId, record) {
      if (record) set({ preview: { ...get().preview, [itemId]: record } })
      else get().clearPreviewForItems([itemId])
    },
    clearPreviewForItems(itemIds) {
      if (get().preview === NOTHING) return
      const cleared = new Set(itemIds)
      const left = Object.entries(get().preview).filter(([itemId]) => !cleared.has(itemId))
      if (left.length < Object.keys(get().preview).length) {
        set({ preview: left.length > 0 ? Object.fromEntries(left) : NOTHING })
      }
    },
    clearPreview: () => set({ preview: NOTHING }),
  }
})
