/*
 * Joins a number field to patches of the clips' fields, with a preview while it changes and one
 * undo step at the end. Clips that differ show as mixed until a number is set for all of them.
 */
import type { ReactNode } from 'react'
import type { StepName } from '@/document/core/history-labels'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { NumberField } from '@/ui/kit/number-field'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { cancelPreview, commitPatch, previewPatch } from './property-edits'
import { PropertyRow } from './property-rows'

interface PlainNumberRowProps<Item extends TimelineItem> {
  items: readonly Item[]
  label: string
  tooltip?: string
  unit?: string
  min?: number
  max?: number
  step?: number
  /** What the history calls the change. */
  command?: StepName
  headerAction?: ReactNode
  /**
   * Undefined is read as 0: a clip without the number and one with 0 agree, while one with 5
   * beside them makes the row mixed.
   */
  read(item: Item): number | undefined
  patchOf(item: Item, value: number): ItemPatch
}

/** A number of the clip that has no keys. */
export function PlainNumberRow<Item extends TimelineItem>(props: PlainNumberRowProps<Item>) {
  // What is left in `format` is the unit, the limits and the step, handed to the field as they
  // are.
  const { items, label, tooltip, command, headerAction, read, patchOf, ...format } = props
  const itemIds = idsOf(items)
  return (
    <PropertyRow label={label} tooltip={tooltip} headerAction={headerAction}>
      <NumberField
        label={label}
        value={mixedPropertyValue(items, read, 0)}
        {...format}
        onLiveChange={(value) => previewPatch(items, (item) => patchOf(item, value))}
        onCommit={(value) => commitPatch(itemIds, (item) => patchOf(item as Item, value), command)}
        onCancel={() => cancelPreview(itemIds)}
      />
    </PropertyRow>
  )
}
