/**
 * The browser would open a file that is dropped beside the places for files, and leave the page. What takes files cancels
 * the events before they arrive here. The answer ends it.
 */
export function blockFileDrops(): () => void {
  const stop = new AbortController()
  const cancel = (event: DragEvent) => {
    if (event.defaultPrevented || !bringsFiles(event)) return
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'none'
  }
  window.addEventListener('dragover', cancel, { signal: stop.signal })
  window.addEventListener('drop', cancel, { signal: stop.signal })
  return () => stop.abort()
}

/** False for a file chooser of the page, which takes them by itself. */
export function bringsFiles({ dataTransfer, target }: DragEvent): boolean {
  const isChooser = target instanceof Element && target.matches('input[type="file"]')
  return !isChooser && Boolean(dataTransfer?.types.includes('Files'))
}
