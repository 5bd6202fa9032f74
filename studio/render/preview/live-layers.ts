import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { fieldOf } from '@/document/values/field-paths'
import type { RenderOptions } from '../frame/orchestrator'
import { drawnItem } from './drawn-timeline'
import { PreviewOverrideStore, type PreviewRecord } from './preview-override-store'

/**
 * How a renderer of the open timeline reads its layers as they are now, with what is being dragged or tried out. That stays
 * the same for a whole frame: while one is drawn the hand moves on, and layers that go together would come apart.
 */
export function openLiveLayers(): Partial<RenderOptions> {
  let { preview } = PreviewOverrideStore.getState()
  const overrideOf = (itemId: string): PreviewRecord | undefined => preview[itemId]
  return {
    beginFrame() {
      preview = PreviewOverrideStore.getState().preview
    },
    getLiveItemSnapshot(itemId) {
      const item = drawnItem(itemId)
      return item && withPreview(item, overrideOf(itemId))
    },
    getLiveKeyframes(itemId) {
      // The layers of other compositions bring their own.
      if (!ItemsStore.getState().itemById.has(itemId)) return undefined
      const override = overrideOf(itemId)
      const stored = KeyframesStore.getState().getKeyframesForItem(itemId)
      const keyframes = override?.keyframes ?? stored ?? { itemId, properties: [] }
      return withoutTriedFields(keyframes, override?.properties)
    },
    getPreviewTransformOverride: (itemId) => overrideOf(itemId)?.transform,
    getPreview3DOverride: (itemId) => overrideOf(itemId)?.transform,
    getPreviewEffectsOverride: (itemId) => overrideOf(itemId)?.properties?.effects,
    getPreviewCornerPinOverride(itemId) {
      const properties = overrideOf(itemId)?.properties
      return properties && 'cornerPin' in properties ? (properties.cornerPin ?? null) : undefined
    },
    getPreviewPathVerticesOverride: (itemId) => overrideOf(itemId)?.properties?.pathVertices,
  }
}

/** Whoever tries out a field gives the whole of it as it shows; keys would put their own values over it. */
function withoutTriedFields(keyframes: ItemKeyframes, tried: ItemPatch | undefined): ItemKeyframes {
  if (!tried) return keyframes
  const stays = ({ property }: { property: string }) => !(fieldOf(property) in tried)
  return {
    ...keyframes,
    properties: keyframes.properties.filter(stays),
    discreteProperties: keyframes.discreteProperties?.filter(stays),
  }
}

/** Caches of the renderer go by identity, so one state of a layer stays one object. */
const shownItems = new WeakMap<PreviewRecord, { item: TimelineItem; shown: TimelineItem }>()

function withPreview(item: TimelineItem, override: PreviewRecord | undefined): TimelineItem {
  if (!override?.properties && !override?.crop) return item
  const known = shownItems.get(override)
  if (known?.item === item) return known.shown
  const patch: ItemPatch = { ...override.properties, ...(override.crop && { crop: override.crop }) }
  const shown = patchItem(item, patch)
  shownItems.set(override, { item, shown })
  return shown
}
