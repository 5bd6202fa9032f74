import type { ReactNode } from 'react'
import './option-group.css'

interface OptionGroupProps<Id extends string> {
  label: string
  value: Id
  options: readonly { id: Id; name: string; hint?: string; picture?: ReactNode }[]
  onChange(id: Id): void
  disabled?: boolean
}

/** A few choices that are all in sight. */
export function OptionGroup<Id extends string>(props: OptionGroupProps<Id>) {
  const { label, value, options, onChange, disabled } = props
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as a grid in every browser.
    <div className="quobrix-options" role="group" aria-label={label}>
      {options.map(({ id, name, hint, picture }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === value}
          disabled={disabled}
          onClick={() => onChange(id)}
        >
          {picture && <span className="quobrix-option-picture">{picture}</span>}
          <strong>{name}</strong>
          {hint && <small>{hint}</small>}
        </button>
      ))}
    </div>
  )
}
