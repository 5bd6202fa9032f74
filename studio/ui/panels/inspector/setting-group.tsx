/*
 * Draws a titled group with a switch in its header and shows the rows inside while that switch is
 * on. The state belongs to the caller, which passes checked and hears of changes through onToggle.
 */
import type { ReactNode } from 'react'
import { Switch } from '@/ui/kit/switch'
import './effects-section.css'
import './setting-group.css'

interface SettingGroupProps {
  name: string
  tooltip?: string
  checked: boolean
  /** The key diamond of the switch. */
  keyToggle?: ReactNode
  onToggle(checked: boolean): void
  children?: ReactNode
}

/** Rows that count only while their switch is on. */
export function SettingGroup(props: SettingGroupProps) {
  // Children are unmounted when the switch goes off, so local state inside them is lost. The
  // data-enabled attribute is left out when off, because React would write false as text and a
  // bare attribute selector would still match.
  const { name, tooltip, checked, keyToggle, onToggle, children } = props
  return (
    <fieldset
      className="quobrix-effect quobrix-setting-group"
      aria-label={name}
      data-enabled={checked || undefined}
    >
      <header>
        <span data-tooltip={tooltip ?? ''}>{name}</span>
        <Switch aria-label={name} checked={checked} onCheckedChange={onToggle} />
        <div className="quobrix-property-action">{keyToggle}</div>
      </header>
      {checked && children}
    </fieldset>
  )
}
