/*
 * Shows one setting of a look or a shader for several transitions at once and picks the control by
 * the setting's type. The stored values, filled up with the default, are reduced to one shared
 * value or 'mixed'. Changes go to the live edit as functions of a transition, so each transition
 * keeps its other settings; sliding values are shown first and then committed.
 */
import type { Transition } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { ColorField } from '@/ui/kit/color-field'
import { NumberField } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { sharedValue } from '../inspector/mixed-value'
import { PropertyRow, ResetIcon } from '../inspector/property-rows'
import type { TransitionLiveEdit } from './live-edit'

type Value = number | string | boolean

interface ParameterRowProps {
  transitions: readonly Transition[]
  edit: TransitionLiveEdit
  /** Where the transitions keep the value; without one they follow the default. */
  field: 'properties' | 'shaderValues'
  parameter: {
    key: string
    type: string
    label: string
    description?: string
    standard: Value
    min?: number
    max?: number
    step?: number
    unit?: string
    options?: readonly { value: string; label: string }[]
  }
}

/** One setting that the transitions share, with the way back to its default. */
export function ParameterRow({ transitions, edit, field, parameter }: ParameterRowProps) {
  const translate = useTranslate()
  // The fallbacks give a number without limits of its own the range from 0 to 1 in steps of 0.01.
  const {
    key,
    type,
    label,
    description,
    standard,
    min = 0,
    max = 1,
    step = 0.01,
    unit,
    options = [],
  } = parameter
  // A missing value counts as the default, so a transition that stores the default and one that
  // stores nothing agree.
  const stored = transitions.map((transition) => (transition[field]?.[key] as Value | undefined) ?? standard)
  const value = sharedValue(stored, step / 10)
  // Copies the record of the transition at hand and replaces one key: { a: 1, b: 2 } with b set to
  // 5 becomes { a: 1, b: 5 }, whatever the others hold.
  const changeTo = (next: Value) => (transition: Transition) => ({
    [field]: { ...transition[field], [key]: next },
  })
  const commit = (next: Value) => edit.commit(changeTo(next))
  // Takes the key out instead of writing the default, so the transition follows the default again.
  const reset = () =>
    edit.commit((transition) => {
      // The rest pattern makes a new object, so the stored record stays as it was; a transition
      // without a record gets an empty one.
      const { [key]: _gone, ...rest } = transition[field] ?? {}
      return { [field]: rest }
    })
  // The reset stays enabled for a mixed value, since 'mixed' differs from the default, and then
  // resets all the transitions together.
  const row = {
    label,
    tooltip: description,
    headerAction: (
      <IconButton
        label={translate('editor.transitionPanel.resetParam', { label })}
        icon={ResetIcon}
        disabled={value === standard}
        onClick={reset}
      />
    ),
  }
  switch (type) {
    case 'color':
      // The field takes a single colour, so with different colours it shows that of the first
      // transition.
      return (
        <PropertyRow {...row}>
          <ColorField
            label={translate('editor.transitionPanel.paramColorAria', { label })}
            color={String(stored[0])}
            onLiveChange={(color) => edit.show(changeTo(color))}
            onCommit={commit}
          />
        </PropertyRow>
      )
    case 'boolean':
      return <SwitchRow {...row} checked={value as boolean | 'mixed'} onChange={commit} />
    case 'select':
      return (
        <ChoiceRow
          {...row}
          value={String(value)}
          options={options.map((option) => [option.value, option.label])}
          onChange={commit}
        />
      )
    default: {
      // Number.isNaN does not convert its argument, so 'mixed' passes through to the field, while
      // a stored value that is not a number is shown as the default.
      const number = value === 'mixed' ? value : Number(value)
      return (
        <PropertyRow {...row}>
          <NumberField
            label={label}
            value={Number.isNaN(number) ? Number(standard) : number}
            min={min}
            max={max}
            step={step}
            unit={unit === 'px' ? unit : undefined}
            onLiveChange={(next) => edit.show(changeTo(next))}
            onCommit={commit}
            onCancel={edit.cancel}
          />
        </PropertyRow>
      )
    }
  }
}
