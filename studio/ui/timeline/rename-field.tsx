/*
 * Edits a name in an uncontrolled input that takes the focus as it appears. Enter, Escape and
 * losing the focus all lead to `end`, which reports at most one new name and then one end. Focus
 * lost to an element the caller names in `keepsFocusFrom` is taken back instead.
 */
import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { classNames } from '@/ui/kit/class-names'
import { keepTypedKeys } from '@/ui/kit/typed-keys'
import './rename-field.css'

const LONGEST_NAME = 80
const NARROWEST_CHARACTERS = 6

interface RenameFieldProps {
  name: string
  /** The accessible name. */
  label: string
  className?: string
  onRename(name: string): void
  /** Once, whether or not there is another name. */
  onEnd(): void
  /** Elements to which the field does not lose the focus. */
  keepsFocusFrom?(element: Element): boolean
}

/** A name that is edited in its place: Enter and leaving take it, Escape drops it. */
export function RenameField({ name, label, className, onRename, onEnd, keepsFocusFrom }: RenameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  // Ending by key may remove or blur the field, and that blur would end it a second time.
  const hasEnded = useRef(false)

  useLayoutEffect(() => {
    field.current?.focus({ preventScroll: true })
    field.current?.select()
  }, [])

  const end = (typed?: string) => {
    if (hasEnded.current) return
    hasEnded.current = true
    // Without `typed` the edit is dropped. A name that is blank or unchanged after trimming is not
    // reported, but the edit still ends.
    const next = typed?.trim()
    if (next && next !== name) onRename(next)
    onEnd()
  }
  const takeKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    end(event.key === 'Enter' ? event.currentTarget.value : undefined)
  }
  const leave = ({ relatedTarget, currentTarget }: FocusEvent<HTMLInputElement>) => {
    if (!relatedTarget || !keepsFocusFrom?.(relatedTarget)) {
      end(currentTarget.value)
      return
    }
    // Focus is still moving during the blur event, so it is fetched back afterwards, unless the
    // field has ended or left the page by then.
    setTimeout(() => {
      if (currentTarget.isConnected && !hasEnded.current) currentTarget.focus({ preventScroll: true })
    })
  }
  const fitWidth = (input: HTMLInputElement) => {
    // `size` counts characters, and one more leaves room for the caret: "Opening" gets 8, "Cut"
    // the least, 6.
    input.size = Math.max(NARROWEST_CHARACTERS, input.value.length + 1)
  }
  return (
    <input
      ref={field}
      className={classNames('quobrix-rename-field', className)}
      dir="auto"
      aria-label={label}
      maxLength={LONGEST_NAME}
      size={Math.max(NARROWEST_CHARACTERS, name.length + 1)}
      defaultValue={name}
      onInput={(event) => fitWidth(event.currentTarget)}
      onKeyDown={keepTypedKeys(takeKey)}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onBlur={leave}
    />
  )
}
