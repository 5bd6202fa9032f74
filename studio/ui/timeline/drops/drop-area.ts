interface DropReactions {
  over(event: DragEvent): void
  drop(event: DragEvent): void
  /** Takes back what the drag has shown so far. */
  reset(): void
}

/** Until the answer is called. */
export function reactToDrops(area: HTMLElement, { over, drop, reset }: DropReactions): () => void {
  const leave = ({ relatedTarget }: DragEvent) => {
    if (!(relatedTarget instanceof Node && area.contains(relatedTarget))) reset()
  }
  const stop = new AbortController()
  const { signal } = stop
  // What is let go right after it entered an element is dropped only where entering was accepted.
  area.addEventListener('dragenter', over, { signal })
  area.addEventListener('dragover', over, { signal })
  area.addEventListener('drop', drop, { signal })
  area.addEventListener('dragleave', leave, { signal })
  window.addEventListener('dragend', reset, { signal })
  return () => {
    reset()
    stop.abort()
  }
}
