/*
 * Draws a divider that hands each press to its owner and, while asked to, a button for the reset.
 * It keeps no state: the owner does the dragging and decides when the button shows.
 */
import { RotateCcw } from 'lucide'
import type { PointerEvent } from 'react'
import { Button } from './button'
import { createIcon } from './icon'
import './resettable-divider.css'

const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

interface ResettableDividerProps {
  /** Begins a drag. */
  onPress(event: PointerEvent<HTMLElement>): void
  onReset(): void
  showReset: boolean
  resetLabel: string
}

/** Between two columns; it offers their usual widths while they have others. */
export function ResettableDivider({ onPress, onReset, showReset, resetLabel }: ResettableDividerProps) {
  // The button lies inside the element that begins the drag, so it stops its own press from
  // bubbling; otherwise a reset would begin a drag, too.
  return (
    <div className="quobrix-resettable-divider" onPointerDown={onPress}>
      {showReset && (
        <Button
          variant="secondary"
          size="icon-xs"
          aria-label={resetLabel}
          data-tooltip={resetLabel}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={onReset}
        >
          <ResetIcon />
        </Button>
      )}
    </div>
  )
}
