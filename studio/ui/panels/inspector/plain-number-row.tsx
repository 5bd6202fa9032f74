import type { ItemPatch } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { NumberField } from '@/ui/kit/number-field'
import { mixedPropertyValue } from './mixed-value'
import { cancelPreview, commitPatch } from './property-edits'
import { PropertyRow } from './property-rows'

interface PlainNumberRowProps {
  items: readonly TimelineItem[]
  label: string
  unit?: string
  min?: number
  max?: number
  step?: number
  read(item: TimelineItem): number | undefined
  patchOf(item: TimelineItem, value: number): ItemPatch
}

/** A number of the clip that has no keys. */
export function PlainNumberRow({ items, label, read, patchOf, ...format }: PlainNumberRowProps) {
  const itemIds = items.map(({ id }) => id)
  const preview = (value: number) => {
    const patches = items.map((item) => [item.id, patchOf(item, value)] as const)
    PreviewOverrideStore.getState().setPropertiesPreviewNew(Object.fromEntries(patches))
  }
  return (
    <PropertyRow label={label}>
      <NumberField
        label={label}
        value={mixedPropertyValue(items, read, 0)}
        {...format}
        onLiveChange={preview}
        onCommit={(value) => commitPatch(itemIds, (item) => patchOf(item, value))}
        onCancel={() => cancelPreview(itemIds)}
      />
    </PropertyRow>
  )
}
