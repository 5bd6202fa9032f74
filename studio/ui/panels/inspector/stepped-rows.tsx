import type { ReactNode } from 'react'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { DiscreteKeyframeToggleButton } from './key-toggles'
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
  options: readonly { value: string; label: ReactNode }[]
}

/** A choice that holds until its next key. */
export function SteppedChoiceRow({ fallback, ...row }: SteppedChoiceRowProps) {
  const { itemIds, property } = row
  const values = useLiveValues(itemIds, property)
  return (
    <ChoiceRow
      {...row}
      value={sharedValue(values.map((value) => String(value ?? fallback)))}
      headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />}
      onChange={(value) => commitStepped(itemIds, property, value)}
    />
  )
}

/** The same for a switch. */
export function SteppedSwitchRow(row: SteppedRowProps) {
  const { itemIds, property } = row
  const values = useLiveValues(itemIds, property)
  return (
    <SwitchRow
      {...row}
      checked={sharedValue(values.map((value) => value === true))}
      headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />}
      onChange={(isOn) => commitStepped(itemIds, property, isOn)}
    />
  )
}
