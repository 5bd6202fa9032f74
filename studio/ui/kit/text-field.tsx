import { type ChangeEvent, type ComponentProps, type FocusEvent, type KeyboardEvent, useState } from 'react'
import { CompactInput } from './input'
import { CompactTextarea } from './textarea'

type Field = HTMLInputElement | HTMLTextAreaElement
type Passed = 'className' | 'placeholder' | 'maxLength' | 'disabled' | 'spellCheck'

interface TextFieldProps extends Pick<ComponentProps<'input'>, Passed | 'aria-invalid' | 'aria-describedby'> {
  /** The accessible name. */
  label: string
  value: string
  /** Makes it a field of several lines, where Enter begins the next one. */
  rows?: number
  /** With each letter on the way to a commit or a cancel. */
  onLiveChange?(text: string): void
  /** With another text only. What can't be taken is answered by `refused`, and stays in the field. */
  onCommit(text: string): unknown
  onCancel?(): void
}

/**
 * Words that are kept when the field is left, and by Enter, which does not leave it: what is typed on would run as
 * shortcuts. Escape brings back what was there and leaves.
 */
export function TextField(props: TextFieldProps) {
  const { label, value, rows, onLiveChange, onCommit, onCancel, ...rest } = props
  /** What is typed; changes from outside don't disturb it. */
  const [draft, setDraft] = useState<string | null>(null)
  const settle = (text: string) => {
    if (text !== value && onCommit(text) === 'refused') return
    setDraft(null)
    if (text === value && draft !== null) onCancel?.()
  }
  const field = {
    ...rest,
    'aria-label': label,
    value: draft ?? value,
    onChange({ target }: ChangeEvent<Field>) {
      setDraft(target.value)
      onLiveChange?.(target.value)
    },
    onBlur: ({ target }: FocusEvent<Field>) => settle(target.value),
    onKeyDown(event: KeyboardEvent<Field>) {
      const { key, currentTarget } = event
      if (key !== 'Enter' && key !== 'Escape') return
      event.stopPropagation()
      if (key === 'Escape') {
        // Leaving the field reads what stands there.
        currentTarget.value = value
        currentTarget.blur()
      } else if (!rows || event.ctrlKey || event.metaKey) settle(currentTarget.value)
    },
  }
  return rows ? <CompactTextarea rows={rows} {...field} /> : <CompactInput {...field} />
}
