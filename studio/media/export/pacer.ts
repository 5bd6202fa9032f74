/** Keeps the makers of the streams of a film within `maxLead` seconds of each other. */
export function createExportPacer<Key extends string>(
  keys: readonly Key[],
  maxLead: number,
  signal: AbortSignal,
) {
  const positions = new Map<Key, number>(keys.map((key) => [key, 0]))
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
            ([other, reached]) => other !== key && seconds - reached > maxLead,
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
