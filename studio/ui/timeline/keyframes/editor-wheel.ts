import type { FrameScale } from './frame-scale'

const ZOOM_FACTOR = 1.2

/**
 * With Control or Command zooms about the pointer and sideways scrolls in time. Up and down is for `pan`, else for the
 * rows.
 */
export function attachEditorWheel(
  area: HTMLElement,
  scale: FrameScale,
  pan?: (deltaY: number) => void,
): () => void {
  const turn = (event: WheelEvent) => {
    const { deltaX, deltaY, shiftKey, ctrlKey, metaKey, clientX } = event
    const sideways = deltaX || (shiftKey ? deltaY : 0)
    if (ctrlKey || metaKey) {
      const { right } = area.getBoundingClientRect()
      const left = right - scale.store.getState().width
      scale.zoomFrames(deltaY > 0 ? ZOOM_FACTOR : 1 / ZOOM_FACTOR, scale.xToFrame(clientX - left))
    } else if (sideways) scale.scrollFrames(sideways / scale.pixelsPerFrame())
    else if (pan) pan(deltaY)
    else return
    event.preventDefault()
  }
  area.addEventListener('wheel', turn, { passive: false })
  return () => area.removeEventListener('wheel', turn)
}
