/*
 * Lays out one dialog row without state of its own: the caller passes the value, takes each change
 * and may add content beneath.
 */
import type { ReactNode } from 'react'
import { CompactChoice } from '@/ui/kit/select'
import './dialog-choice.css'

interface ChoiceProps {
  /**
   * Ties the label to the select, so it must be unique on the page.
   */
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
export function DialogChoice({ id, label, value, options, disabled, onChange, children }: ChoiceProps) {
  return (
    <div className="quobrix-dialog-choice">
      <label htmlFor={id}>{label}</label>
      <CompactChoice id={id} value={value} disabled={disabled} options={options} onChange={onChange} />
      {children}
    </div>
  )
}
