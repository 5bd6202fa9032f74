import { useState } from 'react'
import { CompactInput } from '@/ui/kit/input'

interface LineFieldProps {
  /** The accessible name. */
  name: string
  value: string
  maxLength?: number
  onCommit(text: string): void
}

/** Committed when it is left; Escape brings back what was there. Give it another key when the value changes. */
export function LineField({ name, value, maxLength, onCommit }: LineFieldProps) {
  const [draft, setDraft] = useState(value)
  return (
    <CompactInput
      aria-label={name}
      dir="auto"
      maxLength={maxLength}
      value={draft}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={({ target }) => {
        setDraft(target.value)
        if (target.value !== value) onCommit(target.value)
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        // Leaving the field reads what stands there.
        if (event.key === 'Escape') event.currentTarget.value = value
        event.currentTarget.blur()
      }}
    />
  )
}
