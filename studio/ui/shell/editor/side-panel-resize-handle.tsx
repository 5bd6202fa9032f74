/*
 * Draws the focusable edge of a side column and turns drags, keys and double clicks into widths in
 * EditorLayoutStore. The width comes in as a prop and goes out through setSidePanelWidth; drags
 * and arrow steps pass through hold first, which rounds them and keeps them within the limits. A
 * null width stands for a reset, not for a size.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { EditorLayoutStore } from './layout-store'
import { clampWidth } from './panel-widths'

interface SidePanelResizeHandleProps {
  panel: 'panel' | 'assistant'
  width: number
  minWidth: number
  maxWidth: number
  label: string
}

const KEY_STEP_PX = 16

/** The inner edge of a side column: dragged, stepped with the arrow keys, reset by a double click or Enter. */
export function SidePanelResizeHandle({
  panel,
  width,
  minWidth,
  maxWidth,
  label,
}: SidePanelResizeHandleProps) {
  const [isDragging, setIsDragging] = useState(false)
  /** To the right the side panel gets wider, the assistant narrower. */
  const direction = panel === 'panel' ? 1 : -1
  const { setSidePanelWidth } = EditorLayoutStore.getState()
  const hold = (next: number) => Math.round(clampWidth(next, { min: minWidth, max: maxWidth }))

  const startDrag = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    // width is the one at the press, so each move counts from the same start and rounding does not
    // add up. For the assistant at 300, a pointer 20 px to the right gives 300 + 20 * -1 = 280.
    let latest = width
    const finish = () => {
      setIsDragging(false)
      setSidePanelWidth(panel, latest)
    }
    setIsDragging(true)
    startPointerDrag(press, {
      holder: press.currentTarget,
      move({ clientX }) {
        latest = hold(width + (clientX - press.clientX) * direction)
        // Widths on the way are marked as not to be kept; finish sets the last one without this
        // option, also when the drag is cancelled.
        setSidePanelWidth(panel, latest, { persist: false })
      },
      end: finish,
      cancel: finish,
    })
  }
  const step = (event: KeyboardEvent) => {
    const next = {
      ArrowLeft: hold(width - KEY_STEP_PX * direction),
      ArrowRight: hold(width + KEY_STEP_PX * direction),
      Home: minWidth,
      End: maxWidth,
      Enter: null,
    }[event.key]
    // Enter yields null and must get through; undefined means a key that is not in the table,
    // which is left to others.
    if (next === undefined) return
    event.preventDefault()
    event.stopPropagation()
    setSidePanelWidth(panel, next)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that moves takes the focus, which hr cannot.
    <div
      className="quobrix-panel-resize-handle"
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={minWidth}
      aria-valuemax={maxWidth}
      aria-valuenow={width}
      data-side={panel === 'panel' ? 'end' : 'start'}
      data-dragging={isDragging || undefined}
      onPointerDown={startDrag}
      onDoubleClick={() => setSidePanelWidth(panel, null)}
      onKeyDown={step}
    />
  )
}
