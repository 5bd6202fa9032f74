import type { Edge } from '@/editing/records'
import { frameToPixels } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import './floating-label.css'

interface LabelPlace {
  /** Of the timeline; the label stands over it, or with its near side just inside an edge. */
  frame: number
  side?: Edge
  /** Top of what is edited, on the screen. */
  top: number
}

const GAP_PX = 6
const INSIDE_EDGE_PX = 2
const LEAST_TOP_PX = 4
/** As in the style sheet. */
const LINE_PX = 14
const PADDING_PX = 3

let label: HTMLElement | null = null

/** Tells over everything else how far a drag has come; the first line leads. */
export function showFloatingLabel(lines: readonly string[], { frame, side, top }: LabelPlace): void {
  if (lines.length === 0) {
    hideFloatingLabel()
    return
  }
  const x = frameToPixels(frame) - contentX(0)
  label ??= document.body.appendChild(document.createElement('output'))
  label.className = 'quobrix-floating-label'
  label.replaceChildren(
    ...lines.map((line) => {
      const row = document.createElement('div')
      row.textContent = line
      return row
    }),
  )
  // Its height is known, so that nothing has to be measured in the middle of a drag.
  const height = lines.length * LINE_PX + 2 * PADDING_PX
  const [share, inset] =
    side === 'start' ? [0, INSIDE_EDGE_PX] : side === 'end' ? [100, -INSIDE_EDGE_PX] : [50, 0]
  const y = Math.max(LEAST_TOP_PX, top - height - GAP_PX)
  label.style.translate = `calc(${Math.round(x + inset)}px - ${share}%) ${y}px`
}

export function hideFloatingLabel(): void {
  label?.remove()
  label = null
}
