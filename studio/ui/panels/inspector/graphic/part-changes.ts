import type { GraphicPartOverride, GraphicPartOverrides } from '@quobrix/agent-core/graphics/parts'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'

/** A null takes away what was changed by hand. */
export type PartChange = { [Field in keyof GraphicPartOverride]: GraphicPartOverride[Field] | null }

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
      setPropertiesPreviewNew({ [itemId]: { parts: withChange(storedParts(), partId, change) } }),
    commit(change: PartChange) {
      const before = storedParts()
      const parts = withChange(before, partId, change)
      if (JSON.stringify(parts) !== JSON.stringify(before)) updateItem(itemId, { parts })
      queueMicrotask(cancel)
    },
    cancel,
  }
}

function withChange(
  parts: GraphicPartOverrides | undefined,
  partId: string,
  change: PartChange,
): GraphicPartOverrides | undefined {
  const { [partId]: before, ...others } = parts ?? {}
  const merged = Object.entries({ ...before, ...change }).filter(([, value]) => value !== null)
  const next = merged.length > 0 ? { ...others, [partId]: Object.fromEntries(merged) } : others
  return Object.keys(next).length > 0 ? next : undefined
}
