import { useState } from 'react'
import { CompactInput } from '@/ui/kit/input'

interface LineFieldProps {
  /** The accessible name. */
  name: string
  value: string
  maxLength?: number
  onCommit(text: string): void
}

/**
 * Committed by Enter, which does not leave it: what is typed on would run as shortcuts. Escape brings back what was there
 * and leaves.
 */
export function LineField({ name, value, maxLength, onCommit }: LineFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const commit = (text: string) => {
    setDraft(null)
    if (text !== value) onCommit(text)
  }
  return (
    <CompactInput
      aria-label={name}
      dir="auto"
      maxLength={maxLength}
      value={draft ?? value}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={({ target }) => commit(target.value)}
      onKeyDown={(event) => {
        event.stopPropagation()
        const { key, currentTarget: field, nativeEvent } = event
        if (key === 'Enter' && !nativeEvent.isComposing) commit(field.value)
        if (key !== 'Escape') return
        // Leaving the field reads what stands there.
        field.value = value
        field.blur()
      }}
    />
  )
}
