/*
 * Two inspector rows for values that several clips may share: a choice from a list and a switch.
 * Both take the value from outside together with a handler, hold no state, and accept the word
 * mixed where the clips disagree.
 */
import type { ReactNode } from 'react'
import { CompactChoice } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from './property-rows'

interface ChoiceRowProps<Value extends string> {
  label: string
  tooltip?: string
  /**
   * The word mixed is reserved for clips that differ, so it must not be the value of an option.
   */
  value: Value | 'mixed'
  options: readonly (readonly [value: Value, name: ReactNode])[]
  /** Stands where the clips differ. */
  placeholder?: string
  disabled?: boolean
  headerAction?: ReactNode
  onChange(value: Value): void
}

export function ChoiceRow<Value extends string>(props: ChoiceRowProps<Value>) {
  // A mixed value is passed on as an empty string, which should match no option, so that the
  // placeholder shows; without one given, the common word for mixed is used.
  const { label, tooltip, value, options, placeholder, disabled, headerAction, onChange } = props
  const translate = useTranslate()
  return (
    <PropertyRow label={label} tooltip={tooltip} headerAction={headerAction}>
      <CompactChoice
        aria-label={label}
        placeholder={placeholder ?? translate('common.mixed')}
        value={value === 'mixed' ? '' : value}
        disabled={disabled}
        options={options}
        onChange={onChange}
      />
    </PropertyRow>
  )
}

interface SwitchRowProps {
  label: string
  tooltip?: string
  /**
   * Mixed is drawn as off, so the first click reports true and not false.
   */
  checked: boolean | 'mixed'
  disabled?: boolean
  headerAction?: ReactNode
  onChange(checked: boolean): void
}

/** Where the clips differ it is off, and switching it on makes them the same. */
export function SwitchRow(props: SwitchRowProps) {
  const { label, tooltip, checked, disabled, headerAction, onChange } = props
  return (
    <PropertyRow label={label} tooltip={tooltip} headerAction={headerAction}>
      <Switch aria-label={label} checked={checked === true} disabled={disabled} onCheckedChange={onChange} />
    </PropertyRow>
  )
}
