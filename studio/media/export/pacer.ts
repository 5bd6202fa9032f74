/** Keeps the makers of the streams of a film together: none runs further ahead of another than its seconds here. */
export function createExportPacer<Key extends string>(
  maxLeads: Readonly<Partial<Record<Key, number>>>,
  signal: AbortSignal,
) {
  const positions = new Map(Object.keys(maxLeads).map((key) => [key as Key, 0]))
  const waiting = new Set<() => void>()
  const wake = () => {
    for (const test of [...waiting]) test()
  }
  signal.addEventListener('abort', wake, { once: true })

  return {
    /** Resolves when nobody lies too far behind, or on an abort. */
    reach(key: Key, seconds: number): Promise<void> {
      const position = positions.get(key)
      if (position !== undefined) positions.set(key, Math.max(position, seconds))
      wake()
      return new Promise((resolve) => {
        const test = () => {
          const holds = [...positions].some(
            ([other, reached]) => other !== key && seconds - reached > maxLeads[key]!,
          )
          if (holds && !signal.aborted) return
          waiting.delete(test)
          resolve()
        }
        waiting.add(test)
        test()
      })
    },
    /** It holds nobody back any more. */
    close(key: Key): void {
      positions.delete(key)
      wake()
    },
  }
}
