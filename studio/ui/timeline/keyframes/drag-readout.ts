/*
 * Keeps a single label on the page for the running drag, made when first shown and then refilled
 * and moved.
 */
import '../clips/floating-label.css'

const OFFSET_PX = 14

let readout: HTMLElement | null = null

/** What a drag has come to, beside the pointer. */
export function showDragReadout(text: string, pointer: { clientX: number; clientY: number }): void {
  readout ??= document.body.appendChild(document.createElement('output'))
  readout.className = 'quobrix-floating-label'
  readout.textContent = text
  readout.style.translate = `${pointer.clientX + OFFSET_PX}px ${pointer.clientY + OFFSET_PX}px`
}

export function hideDragReadout(): void {
  readout?.remove()
  // Forgotten as well as removed, so that the next drag makes a new element.
  readout = null
}
