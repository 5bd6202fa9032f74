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
  const { offsetWidth, offsetHeight } = label
  const left =
    side === 'start'
      ? x + INSIDE_EDGE_PX
      : side === 'end'
        ? x - offsetWidth - INSIDE_EDGE_PX
        : x - offsetWidth / 2
  label.style.translate = `${Math.round(left)}px ${Math.max(LEAST_TOP_PX, top - offsetHeight - GAP_PX)}px`
}

export function hideFloatingLabel(): void {
  label?.remove()
  label = null
}
