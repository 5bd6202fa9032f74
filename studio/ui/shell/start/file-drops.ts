/** The browser would open a file that is dropped beside the places for files, and leave the page. The answer ends it. */
export function blockFileDrops(): () => void {
  return catchFileDrops(window, 'none', () => {})
}

/** Takes what nothing inside `place` has taken, which cancels the events before they arrive there. The answer ends it. */
export function catchFileDrops(
  place: GlobalEventHandlers,
  dropEffect: 'copy' | 'none',
  take: (files: DataTransfer) => void,
): () => void {
  const stop = new AbortController()
  const accept = (event: DragEvent) => {
    const { dataTransfer, target } = event
    if (event.defaultPrevented || !dataTransfer?.types.includes('Files') || isFileChooser(target)) return
    event.preventDefault()
    if (event.type === 'drop') take(dataTransfer)
    else dataTransfer.dropEffect = dropEffect
  }
  place.addEventListener('dragenter', accept, { signal: stop.signal })
  place.addEventListener('dragover', accept, { signal: stop.signal })
  place.addEventListener('drop', accept, { signal: stop.signal })
  return () => stop.abort()
}

/** A file field takes dropped files by itself. */
function isFileChooser(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches('input[type="file"]')
}
