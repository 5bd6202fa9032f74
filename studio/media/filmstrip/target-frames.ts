/** Frames of a filmstrip are numbered by the second of the source that they show. */
export interface StripRange {
  startIndex: number
  /** Exclusive. */
  endIndex: number
}

export interface FrameWish {
  priority?: StripRange | null
  /** How many frames all in all. */
  targetFrameCount?: number
  /** Exactly these instead. */
  targetFrameIndices?: readonly number[]
}

/** A short medium has all of its frames. */
const SHORT_STRIP_FRAMES = 40
const MAX_PRIORITY_FRAMES = 180
const BACKGROUND_FRAMES = 240

export function countFrames(durationSeconds: number): number {
  return durationSeconds > 0 ? Math.ceil(durationSeconds) : 0
}

/** What is on screen; of a long stretch some of it. */
export function buildPriorityIndices(total: number, range: StripRange | null | undefined): number[] {
  if (!range || total <= 0) return []
  const start = Math.min(Math.max(0, Math.floor(range.startIndex)), total - 1)
  const end = Math.max(start + 1, Math.min(total, Math.ceil(range.endIndex)))
  const step = Math.ceil((end - start) / MAX_PRIORITY_FRAMES)
  const indices = new Set<number>()
  for (let index = start; index < end; index += step) indices.add(index)
  return [...indices.add(end - 1)]
}

/** Seconds between the frames that are spread over the whole medium. */
export function backgroundStride(total: number): number {
  return Math.max(1, Math.ceil(total / BACKGROUND_FRAMES))
}

/** The frames to have: those on screen and others spread over the whole, or exactly the wanted ones. */
export function buildTargetIndices(total: number, wish: FrameWish): number[] {
  if (total <= 0) return []
  const wanted = (wish.targetFrameIndices ?? []).filter((index) => index >= 0 && index < total)
  if (wanted.length > 0) return sortedIndices(wanted.map(Math.floor))
  const stride = backgroundStride(total)
  const budget = Math.min(total, wish.targetFrameCount ?? Math.ceil(total / stride))
  if (total <= SHORT_STRIP_FRAMES || budget >= total)
    return Array.from({ length: total }, (_, index) => index)
  const chosen = new Set([0, total - 1, ...buildPriorityIndices(total, wish.priority)])
  const spread: number[] = []
  for (let index = 0; index < total; index += stride) if (!chosen.has(index)) spread.push(index)
  const missing = Math.min(spread.length, Math.max(0, budget - chosen.size))
  for (let at = 0; at < missing; at++) chosen.add(spread[Math.floor((at * spread.length) / missing)]!)
  return sortedIndices(chosen)
}

export function sortedIndices(indices: Iterable<number>): number[] {
  return [...new Set(indices)].sort((a, b) => a - b)
}
