import { firstPlace } from './binary-search'

const timesBySource = new Map<string, readonly number[]>()

/** The times of a source's key frames, in seconds, ascending. */
export function registerKeyframeTimes(src: string, seconds: number[]): void {
  timesBySource.set(src, seconds)
}

/** Where decoding must begin for a moment of a source, a margin early; null when that isn't known. */
export function nearestKeyframeTimeBefore(src: string, seconds: number, margin = 0.05): number | null {
  const times = timesBySource.get(src) ?? []
  const nearest = times[firstPlace(times.length, (at) => times[at]! > seconds) - 1]
  return nearest === undefined ? null : Math.max(0, nearest - margin)
}
