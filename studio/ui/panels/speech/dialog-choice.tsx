import type { ReactNode } from 'react'
import { CompactSelectItem, CompactSelectTrigger, Select, SelectContent } from '@/ui/kit/select'
import './dialog-choice.css'

interface ChoiceProps {
  id: string
  label: string
  value: string
  options: readonly (readonly [value: string, label: string])[]
  disabled?: boolean
  onChange(value: string): void
  /** Below. */
  children?: ReactNode
}

/** A row of a dialog: the label, and what is chosen. */
export function Choice({ id, label, value, options, disabled, onChange, children }: ChoiceProps) {
  return (
    <div className="quobrix-dialog-choice">
      <label htmlFor={id}>{label}</label>
      <Select value={value} disabled={disabled} onValueChange={onChange}>
        <CompactSelectTrigger id={id} />
        <SelectContent>
          {options.map(([option, name]) => (
            <CompactSelectItem key={option} value={option}>
              {name}
            </CompactSelectItem>
          ))}
        </SelectContent>
      </Select>
      {children}
    </div>
  )
}
