/*
 * Joins a colour field to patches of the clips' fields: tried colours go to the preview of all the
 * clips, and the final one is committed as a single undo step.
 */
import type { StepName } from '@/document/core/history-labels'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { idsOf } from './clip-ids'
import { cancelPreview, commitPatch, previewPatch } from './property-edits'
import { ColorControlRow } from './property-fields'

interface PlainColorRowProps<Item extends TimelineItem> {
  items: readonly Item[]
  label: string
  color: string
  /**
   * Left out, the step is called `SET_PROPERTY`.
   */
  command?: StepName
  onReset?(): void
  /**
   * Asked for each clip by itself, so the patch can keep what else that clip has in the field.
   */
  patchOf(item: Item, color: string): ItemPatch
}

/** A colour of the clip that has no keys. */
export function PlainColorRow<Item extends TimelineItem>(props: PlainColorRowProps<Item>) {
  const { items, label, color, command, onReset, patchOf } = props
  const itemIds = idsOf(items)
  return (
    <ColorControlRow
      label={label}
      color={color}
      onReset={onReset}
      onPreview={(next) => previewPatch(items, (item) => patchOf(item, next))}
      onCancel={() => cancelPreview(itemIds)}
      onCommit={(next) => commitPatch(itemIds, (item) => patchOf(item as Item, next), command)}
    />
  )
}
