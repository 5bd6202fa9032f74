/*
 * Draws a choice or a switch for a property that jumps at its keys. The live values of the
 * selected clips are folded into one shared value, and a button in the row toggles keys. A change
 * goes to commitStepped, unless the caller brings its own way of storing and none of the clips is
 * keyed.
 */
import type { ReactNode } from 'react'
import { builtForEach } from '@/base/built-from'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { DiscreteKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { useLiveValues } from './live-values'
import { sharedValue } from './mixed-value'
import { commitStepped } from './property-edits'

interface SteppedRowProps {
  itemIds: readonly string[]
  property: string
  label: string
  tooltip?: string
}

interface SteppedChoiceRowProps extends SteppedRowProps {
  fallback: string
  options: readonly (readonly [value: string, name: ReactNode])[]
  /** Sets clips that have no keys, where more than the choice itself is to be set. */
  onStore?(value: string): void
}

/** A choice that holds until its next key. */
export function SteppedChoiceRow({ fallback, onStore, ...row }: SteppedChoiceRowProps) {
  const { itemIds, property } = row
  const values = useLiveValues(itemIds, property)
  const isKeyed = useIsStepKeyed(itemIds, property)
  // A missing value becomes the fallback before the clips are compared, and all values are made
  // strings to match the options: a stored 700 is compared as '700'.
  return (
    <ChoiceRow
      {...row}
      value={sharedValue(values.map((value) => String(value ?? fallback)))}
      headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />}
      onChange={(value) => {
        // One keyed clip among the selected is enough to bypass onStore for all of them.
        if (onStore && !isKeyed) onStore(value)
        else commitStepped(itemIds, property, value)
      }}
    />
  )
}

interface SteppedSwitchRowProps extends SteppedRowProps {
  /** As for a choice. */
  onStore?(isOn: boolean): void
}

/** The same for a switch. */
export function SteppedSwitchRow({ onStore, ...row }: SteppedSwitchRowProps) {
  const { itemIds, property } = row
  const values = useLiveValues(itemIds, property)
  const isKeyed = useIsStepKeyed(itemIds, property)
  // Just a real true counts as on; a missing value is off, so no fallback is needed.
  return (
    <SwitchRow
      {...row}
      checked={sharedValue(values.map((value) => value === true))}
      headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />}
      onChange={(isOn) => {
        if (onStore && !isKeyed) onStore(isOn)
        else commitStepped(itemIds, property, isOn)
      }}
    />
  )
}

/** Any of the clips switches the property at keys. */
export function useIsStepKeyed(itemIds: readonly string[], property: string): boolean {
  // Clips without keyframes are dropped first, so the search by property runs over the rest. With
  // no clips the answer is false.
  return useStore(KeyframesStore, ({ getDiscreteKeyframesForProperty }) =>
    keyedOf(itemIds).some((id) => getDiscreteKeyframesForProperty(id, property).length > 0),
  )
}

/** Found once for all properties. */
const keyedOf = builtForEach(
  () => [KeyframesStore.getState().keyframes],
  (itemIds: readonly string[]) => itemIds.filter((id) => KeyframesStore.getState().getKeyframesForItem(id)),
)
