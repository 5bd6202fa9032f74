const heldEdits = new Set<() => void>()

/**
 * A drag or a slider that shows its values in previews and writes them once, when it is released. The answer
 * releases it; whoever needs the whole document before that releases it too.
 */
export function holdLiveEdit(write: () => void): () => void {
  const release = () => {
    if (heldEdits.delete(release)) write()
  }
  heldEdits.add(release)
  return release
}

export function releaseLiveEdits(): void {
  for (const release of [...heldEdits]) release()
}
