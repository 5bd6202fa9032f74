const ZOOM_KEYS = new Set(['+', '=', '-', '_', '0'])

/** The browser's own zoom would blur the canvases and break the layout. The answer ends it. */
export function blockBrowserZoom(): () => void {
  const stop = new AbortController()
  const options = { capture: true, signal: stop.signal }
  const cancelWheel = (event: WheelEvent) => {
    if (event.ctrlKey || event.metaKey) event.preventDefault()
  }
  const cancelKey = (event: KeyboardEvent) => {
    if ((event.ctrlKey || event.metaKey) && ZOOM_KEYS.has(event.key)) event.preventDefault()
  }
  document.addEventListener('wheel', cancelWheel, { ...options, passive: false })
  document.addEventListener('keydown', cancelKey, options)
  return () => stop.abort()
}
