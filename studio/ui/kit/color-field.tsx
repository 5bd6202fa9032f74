/*
 * Edits a colour as hex digits, with a swatch that opens a picker for the same colour. Typing goes
 * into a draft and is previewed as soon as it is whole; Enter or leaving the field commits it, and
 * Escape gives the first colour back. The picker bypasses the draft and reports straight to the
 * owner.
 */
import { type CSSProperties, type KeyboardEvent, useRef, useState } from 'react'
import { parseHexColor } from '@/base/color'
import { classNames } from './class-names'
import './color-field.css'
import { ColorPicker } from './color-picker'
import './field.css'
import { Popover, PopoverContent, PopoverTrigger } from './popover'
import { useTranslate } from './use-translate'

interface ColorFieldProps {
  /** `#rrggbb`, or `#rrggbbaa` where an alpha is allowed. */
  color: string
  /** The accessible name. */
  label?: string
  id?: string
  allowAlpha?: boolean
  disabled?: boolean
  className?: string
  /** With each valid colour on the way to a commit; leaving without one gives the first colour again. */
  onLiveChange?(color: string): void
  onCommit(color: string): void
}

export function ColorField(props: ColorFieldProps) {
  const { color, id, allowAlpha = false, disabled, className, onLiveChange = () => {}, onCommit } = props
  const translate = useTranslate()
  const label = props.label ?? translate('common.color')
  const digits = allowAlpha ? 8 : 6
  const input = useRef<HTMLInputElement>(null)
  /** What is typed while the field has the focus, and the colour that it started from. */
  const [draft, setDraft] = useState<{ text: string; before: string } | null>(null)
  // Set by a key that has already committed or taken back. It is a ref because `blur()` runs
  // `leave` at once, before a new state could be seen.
  const isSettled = useRef(false)

  const type = (typed: string) => {
    // Drops what isn't a hex digit, so a pasted `#ff 88 00` becomes `ff8800`.
    const text = typed.replace(/[^0-9a-f]/gi, '').slice(0, digits)
    // `before` is kept from the first change on, since `color` may by then follow the live
    // changes.
    setDraft({ text, before: draft?.before ?? color })
    if (isWhole(text, digits)) onLiveChange(`#${text.toLowerCase()}`)
  }

  // Leaving with a half-typed colour sends the first one again, to undo previews that went out
  // earlier.
  const leave = () => {
    if (draft && !isSettled.current) {
      if (isWhole(draft.text, digits)) onCommit(`#${draft.text.toLowerCase()}`)
      else onLiveChange(draft.before)
    }
    isSettled.current = false
    setDraft(null)
  }

  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // Without a draft, Enter commits the colour that is shown.
    const text = draft?.text ?? hexDigits(color, digits)
    if (event.key === 'Enter' && isWhole(text, digits)) onCommit(`#${text.toLowerCase()}`)
    else if (draft) onLiveChange(draft.before)
    // Keeps Escape from handlers further up, such as those of React parents.
    if (event.key === 'Escape') event.stopPropagation()
    // Has to come before the blur, or `leave` would commit or take back a second time.
    isSettled.current = true
    input.current?.blur()
  }

  return (
    <div
      data-slot="color-field"
      data-disabled={disabled || undefined}
      className={classNames('quobrix-field quobrix-compact-field', className)}
    >
      <Popover>
        <PopoverTrigger
          data-slot="color-swatch"
          style={{ '--swatch': color } as CSSProperties}
          aria-label={translate('colorPicker.open', { label })}
          disabled={disabled}
        />
        <PopoverContent aria-label={label} align="start" alignOffset={-4} sideOffset={8}>
          <ColorPicker
            color={color}
            allowAlpha={allowAlpha}
            onLiveChange={onLiveChange}
            onCommit={onCommit}
          />
        </PopoverContent>
      </Popover>
      <span aria-hidden="true">#</span>
      <input
        ref={input}
        id={id}
        aria-label={label}
        autoCapitalize="characters"
        autoComplete="off"
        spellCheck={false}
        disabled={disabled}
        value={draft?.text ?? hexDigits(color, digits)}
        onFocus={(event) => event.currentTarget.select()}
        onChange={(event) => type(event.currentTarget.value)}
        onKeyDown={handleKey}
        onBlur={leave}
      />
    </div>
  )
}

/** An opaque colour shows six digits also where eight are allowed. */
function hexDigits(color: string, digits: number): string {
  return color.slice(1, 1 + digits)
}

function isWhole(text: string, digits: number): boolean {
  // With alpha, six digits are whole, seven are not and eight are again.
  return (text.length === 6 || text.length === digits) && parseHexColor(`#${text}`) !== null
}
