/*
 * Shows the value of one lane as editable fields: a single field for a plain property, an x and y
 * pair for a vector. The value comes from the lane's first selected key, or from the item at the
 * playhead when none is selected. Commits of both kinds meet in `commitLaneValues`, which writes
 * to the lane's selected keys or, without any, to the item's properties.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { fieldFormatOf, toShown } from '@/ui/panels/inspector/field-format'
import { isRatioKept, setSwitch } from '@/ui/panels/inspector/layout-section'
import { useLiveProperties } from '@/ui/panels/inspector/live-values'
import { cancelPreview, commitProperties, previewProperties } from '@/ui/panels/inspector/property-edits'
import { CompoundPropertyInputs } from '@/ui/timeline/keyframes/compound-property-inputs'
import { setKeyframeValues } from '@/ui/timeline/keyframes/key-edits'
import type { RowKey } from '@/ui/timeline/keyframes/key-rows'
import { PropertyValueField } from '@/ui/timeline/keyframes/keyframe-value-field'
import type { LanePair, MotionLane } from './lane-row'
import { type MotionKeyframeRef, MotionKeysStore, referenceKey } from './motion-keys'
import { editSelectedMotionKeys } from './selected-keys'

interface LaneFieldsProps {
  item: TimelineItem
  lane: MotionLane
  label: string
}

/** What the lane is worth: at its selected key, else at the playhead. */
export function LaneFields({ item, lane, label }: LaneFieldsProps) {
  const { property, keys, pair } = lane
  const selectedKey = useSelectedKey(item.id, keys)
  if (pair) return <PairFields item={item} lane={lane} pair={pair} label={label} keyId={selectedKey?.id} />
  // A stepped key keeps its value in `discreteValue`, so no `keyValue` is passed for it.
  return (
    <PropertyValueField
      item={item}
      property={property}
      label={label}
      disabled={false}
      keyValue={selectedKey?.discreteValue === undefined ? selectedKey?.value : undefined}
      onCommit={(value) => commitLaneValues(item.id, lane, { [property]: value })}
    />
  )
}

function PairFields({
  item,
  lane,
  pair,
  label,
  keyId,
}: LaneFieldsProps & { pair: LanePair; keyId?: string }) {
  const { property, primary, secondary, secondaryKeys } = pair
  // Keeps the same array between renders for as long as the two names do not change.
  const properties = useMemo(() => [primary, secondary], [primary, secondary])
  const live = useLiveProperties(item.id, properties)
  // The second number's key may carry the first one's id with `:y` added, so `k1:y` is matched to
  // the selected `k1`.
  const keyed = [lane.keys, secondaryKeys].map(
    (keys) => keys.find(({ id }) => keyId !== undefined && id.replace(/:y$/, '') === keyId)?.value,
  )
  // For each axis the selected key wins, then the live value, then 0.
  const values = [0, 1].map((at) => Number(keyed[at] ?? live[at] ?? 0))
  const isLocked = isRatioKept(item)
  const isScale = property === 'scale'
  // A link aimed at the pair or at either half marks the whole field as linked.
  const isLinked = useStore(KeyframesStore, ({ keyframesByItemId }) =>
    (keyframesByItemId.get(item.id)?.propertyLinks ?? []).some(({ targetProperty }) =>
      [property, primary, secondary].includes(targetProperty),
    ),
  )

  /** Of a scale that keeps its proportion both numbers change. */
  const changesOf = (at: number, next: number): Record<string, number> => {
    const other = 1 - at
    // With x at 100 and y at 50, setting x to 150 gives y 50 * 150 / 100 = 75. An edited axis that
    // stands at 0 has no ratio to keep, so it changes alone.
    const follows = isScale && isLocked && values[at] !== 0
    return {
      [properties[at]!]: next,
      ...(follows && { [properties[other]!]: (values[other]! * next) / values[at]! }),
    }
  }
  // The fields work in shown units; dividing by `format.scale` brings an entered number back to
  // the stored unit before it is previewed or committed.
  const axisAt = (at: number) => {
    const format = fieldFormatOf(properties[at]!)
    return {
      value: toShown(values[at]!, format),
      step: format.step,
      min: format.min,
      max: format.max,
      onLiveChange: (shown: number) =>
        previewProperties([item.id], () => changesOf(at, shown / format.scale)),
      onCommit: (shown: number) => commitLaneValues(item.id, lane, changesOf(at, shown / format.scale)),
      onCancel: () => cancelPreview([item.id]),
    }
  }
  return (
    <CompoundPropertyInputs
      label={label}
      axes={{ x: axisAt(0), y: axisAt(1) }}
      linked={isLinked}
      axisLink={
        isScale
          ? {
              linked: isLocked,
              onChange: (isOn) => setSwitch([item], 'aspectRatioLocked', isOn),
            }
          : undefined
      }
    />
  )
}

/** Into the selected keys of the lane; without any it goes to the playhead. */
function commitLaneValues(
  itemId: string,
  { property, pair }: MotionLane,
  changes: Readonly<Record<string, number | string>>,
): void {
  // The refs of a pair carry its primary property, so this finds the keys for both numbers.
  const isOfLane = (ref: MotionKeyframeRef) => ref.itemId === itemId && ref.property === property
  if (![...MotionKeysStore.getState().selected.values()].some(isOfLane)) {
    commitProperties([itemId], () => changes)
    return
  }
  editSelectedMotionKeys('UPDATE_KEYFRAMES', function* (_itemId, refs) {
    let own = refs.filter(isOfLane)
    // Refs without a key in this lane go back unchanged.
    if (own.length === 0) return refs
    for (const [changed, value] of Object.entries(changes)) {
      if (changed === pair?.secondary) {
        // The second number is stored under a key id of its own: the ref `k1` is written as
        // `k1:y`.
        const seconds = own.map((ref) => ({ ...ref, property: changed, keyframeId: `${ref.keyframeId}:y` }))
        yield* setKeyframeValues(itemId, seconds, value)
      } else own = yield* setKeyframeValues(itemId, own, value)
    }
    // `own` holds the refs that `setKeyframeValues` gave back for the lane; those of other lanes
    // pass through untouched.
    return [...refs.filter((ref) => !isOfLane(ref)), ...own]
  })
  // Waits until the running code has finished before the preview is dropped.
  queueMicrotask(() => cancelPreview([itemId]))
}

function useSelectedKey(itemId: string, keys: readonly RowKey[]): RowKey | undefined {
  const selected = useStore(MotionKeysStore, (state) => state.selected)
  return keys.find(({ id }) => selected.has(referenceKey(itemId, id)))
}
