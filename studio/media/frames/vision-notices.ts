const listeners = new Set<() => void>()

/** Pictures drawn so far may lack the matte, fill or depth map that is there now. */
export function tellVisionResult(): void {
  for (const listener of listeners) listener()
}

export function subscribeVisionResults(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
