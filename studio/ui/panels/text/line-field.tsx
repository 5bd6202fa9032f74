import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useState } from 'react'
import { CompactInput } from '@/ui/kit/input'
import { Textarea } from '@/ui/kit/textarea'

type Field = HTMLInputElement | HTMLTextAreaElement

interface LineFieldProps {
  /** The accessible name. */
  name: string
  value: string
  maxLength?: number
  /** Enter begins the next line. */
  isMultiline?: boolean
  onCommit(text: string): void
}

/**
 * Committed by Enter, which does not leave it: what is typed on would run as shortcuts. Escape brings back what was there
 * and leaves.
 */
export function LineField({ name, value, maxLength, isMultiline, onCommit }: LineFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const commit = (typed: string) => {
    const text = withoutLastLines(typed)
    setDraft(null)
    if (text !== value) onCommit(text)
  }
  const handlers = {
    onChange: ({ target }: ChangeEvent<Field>) => setDraft(target.value),
    onBlur: ({ target }: FocusEvent<Field>) => commit(target.value),
    onKeyDown(event: KeyboardEvent<Field>) {
      event.stopPropagation()
      const { key, currentTarget: field, nativeEvent } = event
      if (key === 'Enter' && !isMultiline && !nativeEvent.isComposing) commit(field.value)
      if (key !== 'Escape') return
      // Leaving the field reads what stands there.
      field.value = value
      field.blur()
    },
  }
  const field = { 'aria-label': name, dir: 'auto', maxLength, value: draft ?? value, ...handlers }
  return isMultiline ? (
    <Textarea className="quobrix-compact-field" rows={1} {...field} />
  ) : (
    <CompactInput {...field} />
  )
}

/** Many end their words with Enter, and mean no empty line. */
export function withoutLastLines(typed: string): string {
  return typed.replace(/\n+$/, '')
}
