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
    if (event.defaultPrevented || !bringsFiles(event)) return
    event.preventDefault()
    if (event.type === 'drop') take(event.dataTransfer!)
    else event.dataTransfer!.dropEffect = dropEffect
  }
  place.addEventListener('dragover', accept, { signal: stop.signal })
  place.addEventListener('drop', accept, { signal: stop.signal })
  return () => stop.abort()
}

/** False for a file chooser of the page, which takes them by itself. */
function bringsFiles({ dataTransfer, target }: DragEvent): boolean {
  const isChooser = target instanceof Element && target.matches('input[type="file"]')
  return !isChooser && Boolean(dataTransfer?.types.includes('Files'))
}
