const timesBySource = new Map<string, readonly number[]>()

/** The times of a source's key frames, in seconds, ascending. */
export function registerKeyframeTimes(src: string, seconds: number[]): void {
  timesBySource.set(src, seconds)
}

/** Where decoding must begin for a moment of a source, a margin early; null when that isn't known. */
export function nearestKeyframeTimeBefore(src: string, seconds: number, margin = 0.05): number | null {
  const times = timesBySource.get(src) ?? []
  let low = 0
  let high = times.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (times[middle]! <= seconds) low = middle + 1
    else high = middle
  }
  const nearest = times[low - 1]
  return nearest === undefined ? null : Math.max(0, nearest - margin)
}
