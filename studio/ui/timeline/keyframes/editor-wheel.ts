import { KeyframeViewStore, pixelsPerFrame, scrollFrames, xToFrame, zoomFrames } from './editor-view'
import { GraphValueStore } from './graph-view'

const ZOOM_FACTOR = 1.2

/** With Control or Command zooms about the pointer, sideways scrolls in time, else in values or rows. */
export function attachWheel(lanes: HTMLElement, isGraph: boolean): () => void {
  const turn = (event: WheelEvent) => {
    const { deltaX, deltaY, shiftKey, ctrlKey, metaKey, clientX } = event
    const sideways = deltaX || (shiftKey ? deltaY : 0)
    if (ctrlKey || metaKey) {
      const { right } = lanes.getBoundingClientRect()
      const left = right - KeyframeViewStore.getState().width
      zoomFrames(deltaY > 0 ? ZOOM_FACTOR : 1 / ZOOM_FACTOR, xToFrame(clientX - left))
    } else if (sideways) scrollFrames(sideways / pixelsPerFrame())
    else if (isGraph) GraphValueStore.getState().panValues(deltaY)
    else return
    event.preventDefault()
  }
  lanes.addEventListener('wheel', turn, { passive: false })
  return () => lanes.removeEventListener('wheel', turn)
}
