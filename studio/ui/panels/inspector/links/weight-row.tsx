/*
 * Shows the weight of a rig as a percentage with its key toggle and a button that removes it. A
 * change under way puts a whole rig with the tried weight into the preview. The commit then goes
 * to the keys or to the caller's `onStore`, depending on who holds the weight.
 */
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Rig } from '@/document/records'
import { isAutoKeyed } from '@/editing/keys/auto-keyframes'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { IconButton } from '@/ui/kit/button'
import { NumberField } from '@/ui/kit/number-field'
import { KeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { useLiveValues } from '../live-values'
import { cancelPreview, commitProperties } from '../property-edits'
import { PropertyRow, RemoveIcon } from '../property-rows'

interface WeightRowProps {
  /** Who has the rig. */
  itemId: string
  /**
   * The key under which the weight is read and keyed.
   */
  property: string
  label: string
  removeLabel: string
  rigWith(weight: number): Rig
  /** Where no keys hold the weight. */
  onStore(weight: number): void
  onRemove(): void
}

export function WeightRow(props: WeightRowProps) {
  const { itemId, property, label, removeLabel, rigWith, onStore, onRemove } = props
  const itemIds = [itemId]
  // A weight that has no value counts as full.
  const weight = Number(useLiveValues(itemIds, property)[0] ?? 1)
  // Percent outside, parts of one inside: 37.5 becomes 0.375, and 130 ends at 1.
  const weightOf = (percent: number) => Math.max(0, Math.min(1, percent / 100))
  const commit = (next: number) => {
    const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
    // Auto keying counts like an existing key, so the first key can come from here.
    const isKeyed = findKeyframeLane(keyframes, property) !== null || isAutoKeyed(itemId, property)
    if (isKeyed) return commitProperties(itemIds, () => ({ [property]: next }))
    onStore(next)
    // Waits until the stored weight is there, or the old one would show for a moment. The keyed
    // way needs no such line, as `commitEdit` does the same.
    queueMicrotask(() => cancelPreview(itemIds))
  }
  return (
    <PropertyRow
      label={label}
      property={property}
      headerAction={
        <KeyframeToggleButton itemIds={itemIds} property={property} getCurrentValue={() => weight} />
      }
    >
      <NumberField
        label={label}
        value={Math.round(weight * 1000) / 10}
        min={0}
        max={100}
        step={1}
        unit="%"
        onLiveChange={(percent) =>
          PreviewOverrideStore.getState().setPropertiesPreviewNew({
            [itemId]: { rig: rigWith(weightOf(percent)) },
          })
        }
        onCommit={(percent) => commit(weightOf(percent))}
        onCancel={() => cancelPreview(itemIds)}
      />
      <IconButton label={removeLabel} icon={RemoveIcon} onClick={onRemove} />
    </PropertyRow>
  )
}
