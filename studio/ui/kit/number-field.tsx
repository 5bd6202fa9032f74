/*
 * Draws a number field that can be dragged, typed in and stepped, and tells live changes from the
 * final commit. Every way of changing it leads through changeLive, which remembers the value from
 * before and shows the new one, and through finish, which ends the run with a commit or a cancel.
 * While the field has the focus, a draft holds its text. Enter and Escape only blur the input;
 * leave then decides what becomes of the draft.
 */
import {
  type KeyboardEvent as ReactKeyboardEvent,
  type PointerEvent as ReactPointerEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { clamp } from '@/base/clamp'
import { classNames } from './class-names'
import './field.css'
import './number-field.css'
import { startPointerDrag } from '@/base/pointer-drag'
import { formatNumber, parseNumber, roundForStep, withUnit } from './number-text'
import { useTranslate } from './use-translate'
import { useTriedValue } from './use-tried-value'

export interface NumberFieldProps {
  /** The accessible name. */
  label: string
  value: number | 'mixed'
  min?: number
  max?: number
  step?: number
  unit?: string
  /** A short sign before the number, such as "X". */
  mark?: string
  disabled?: boolean
  /** Every keystroke that leaves a number is a live change, too. */
  liveTyping?: boolean
  className?: string
  /** While the number is dragged or stepped; a commit or a cancel follows. */
  onLiveChange?(value: number): void
  onCommit(value: number): void
  onCancel?(): void
}

const DRAG_THRESHOLD_PX = 3

/** A number that can be dragged sideways, typed, and stepped with the arrow keys: Shift by ten, Alt by a tenth. */
export function NumberField({
  label,
  value,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  step = 1,
  unit,
  mark,
  disabled,
  liveTyping,
  className,
  onLiveChange,
  onCommit,
  onCancel,
}: NumberFieldProps) {
  const translate = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  // Set by Escape just before it blurs the input, so that leave can tell giving up from being
  // done.
  const isEscaping = useRef(false)
  /** The value from before the live changes under way: many owners give these back as `value`. */
  const before = useRef<number | 'mixed' | null>(null)
  const { tried: live, setTried: setLive, commitTried } = useTriedValue<number>()
  /** What stands in the field while it has the focus; changes from outside don't disturb it. */
  const [draft, setDraft] = useState<{ text: string; isTyped: boolean } | null>(null)
  const isEditing = draft !== null
  const shown = live ?? value
  const shownText = shown === 'mixed' ? '' : formatNumber(shown, step)

  useLayoutEffect(() => {
    // Runs when editing starts, not at each new draft; otherwise every key would replace the text
    // typed before it.
    if (isEditing) input.current?.select()
  }, [isEditing])

  const keepInRange = (next: number) => clamp(next, min, max)
  const changeLive = (next: number) => {
    // Only the first change of a run is noted: going from 5 to 6 to 7 leaves 5 here.
    before.current ??= shown
    setLive(next)
    onLiveChange?.(next)
  }
  const finish = (next: number | null) => {
    const start = before.current
    before.current = null
    // Compared with the start of the run, since `shown` has moved along with the live changes. A
    // run from 5 to 8 and back to 5 ends as a cancel, and without a run an unchanged number does
    // nothing.
    if (next !== null && next !== (start ?? shown)) commitTried(next, onCommit)
    else if (start !== null) {
      setLive(null)
      onCancel?.()
    }
  }

  const press = (event: ReactPointerEvent<HTMLElement>) => {
    // In a field that is being edited, a press is left to the browser, which places the caret.
    if (event.button !== 0 || disabled || isEditing) return
    event.preventDefault()
    const edit = () => input.current?.focus()
    // Mixed values give a drag no number to start from, so the press leads straight to typing.
    if (shown === 'mixed') return edit()
    let lastX = event.clientX
    // Gathers the movement unrounded, so that many small moves add up instead of being rounded
    // away.
    let exact = shown
    let dragged = shown
    startPointerDrag(event, {
      threshold: DRAG_THRESHOLD_PX,
      holder: event.currentTarget,
      everyMove(moved) {
        const factor = stepFactor(moved)
        // With a step of 1, Alt refines the grain to 0.1, while Shift moves ten times as fast but
        // still lands on whole steps.
        const grain = step * Math.min(1, factor)
        // Each move adds its own distance at the factor of that moment, so pressing Shift halfway
        // doesn't rescale the way so far. Keeping the sum in range lets a turn at the limit take
        // effect at once.
        exact = keepInRange(exact + (moved.clientX - lastX) * step * factor)
        lastX = moved.clientX
        // Grains are counted from the number at the press, not from zero: a start of 5.3 and an
        // exact 7.1 make 7.3 before roundForStep.
        const next = keepInRange(roundForStep(shown + Math.round((exact - shown) / grain) * grain, step))
        if (next === dragged) return
        dragged = next
        changeLive(next)
      },
      end: () => finish(dragged),
      cancel: () => finish(null),
      click: edit,
    })
  }

  const type = (text: string) => {
    setDraft({ text, isTyped: true })
    const typed = parseNumber(text, unit)
    // Text that gives no number leaves the last live value standing.
    if (liveTyping && typed !== null) changeLive(keepInRange(typed))
  }

  const stepBy = (steps: number) => {
    // Typed text is the base for the step if it holds a number. A draft nobody typed in is passed
    // over for the number itself, which may be finer than its text.
    const from = (draft?.isTyped ? parseNumber(draft.text, unit) : null) ?? shown
    if (from === 'mixed') return
    const next = keepInRange(roundForStep(from + steps * step, step))
    // Marked as not typed, so that leave takes the live number instead of reading this text back.
    setDraft({ text: formatNumber(next, step), isTyped: false })
    changeLive(next)
  }

  const handleKey = (event: ReactKeyboardEvent) => {
    if (event.key === 'Enter') input.current?.blur()
    else if (event.key === 'Escape') {
      // Escape gives up this edit only; handlers around the field don't get to see it.
      event.stopPropagation()
      isEscaping.current = true
      input.current?.blur()
    } else if (isArrow(event.key)) {
      // The arrow keys would otherwise move the caret in the text.
      event.preventDefault()
      // While the key is held, steps are live changes; letting go of it finishes the run.
      stepBy(event.key === 'ArrowUp' ? stepFactor(event) : -stepFactor(event))
    }
  }

  const leave = () => {
    // Once a released arrow key has committed its steps, `before` is empty and nothing is left to
    // finish here.
    const stepped = before.current === null ? null : live
    const typed = draft?.isTyped ? parseNumber(draft.text, unit) : stepped
    // Text without a number ends like Escape. A number outside the range is brought into it: with
    // a max of 100, typing 150 commits 100.
    finish(isEscaping.current || typed === null ? null : keepInRange(typed))
    isEscaping.current = false
    setDraft(null)
  }

  return (
    <div
      data-slot="number-field"
      data-mixed={shown === 'mixed' || undefined}
      data-disabled={disabled || undefined}
      className={classNames('quobrix-field quobrix-compact-field', className)}
      onPointerDown={press}
    >
      {mark && <span aria-hidden="true">{mark}</span>}
      <input
        ref={input}
        role="spinbutton"
        inputMode="decimal"
        autoComplete="off"
        aria-label={label}
        aria-valuenow={shown === 'mixed' ? undefined : shown}
        aria-valuemin={Number.isFinite(min) ? min : undefined}
        aria-valuemax={Number.isFinite(max) ? max : undefined}
        aria-valuetext={shownText && withUnit(shownText, unit)}
        placeholder={shown === 'mixed' ? translate('common.mixed') : undefined}
        disabled={disabled}
        value={draft?.text ?? (shownText && withUnit(shownText, unit))}
        onFocus={() => setDraft({ text: shownText, isTyped: false })}
        onChange={(event) => type(event.currentTarget.value)}
        onKeyDown={handleKey}
        onKeyUp={(event) => isArrow(event.key) && live !== null && finish(live)}
        onBlur={leave}
      />
    </div>
  )
}

function isArrow(key: string): boolean {
  return key === 'ArrowUp' || key === 'ArrowDown'
}

/**
 * Takes key events and pointer moves alike, as both carry these modifiers; Shift wins when both
 * are held.
 */
function stepFactor({ shiftKey, altKey }: { shiftKey: boolean; altKey: boolean }): number {
  if (shiftKey) return 10
  return altKey ? 0.1 : 1
}
