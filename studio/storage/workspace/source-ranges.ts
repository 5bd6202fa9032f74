import type { SourceRange } from '../records'

/** In order, without overlaps or empty ranges; ranges that touch become one. */
export function mergeSourceRanges(ranges: readonly SourceRange[]): SourceRange[] {
  const merged: SourceRange[] = []
  const sorted = ranges
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start)
    .sort((one, other) => one.start - other.start)
  for (const { start, end } of sorted) {
    const last = merged.at(-1)
    if (last && start <= last.end) last.end = Math.max(last.end, end)
    else merged.push({ start, end })
  }
  return merged
}

/** What of the ranges lies outside the covered ones. */
export function subtractSourceRanges(
  ranges: readonly SourceRange[],
  covered: readonly SourceRange[],
): SourceRange[] {
  return covered.reduce(
    (left, hole) =>
      left
        .flatMap(({ start, end }) => [
          { start, end: Math.min(end, hole.start) },
          { start: Math.max(start, hole.end), end },
        ])
        .filter(({ start, end }) => end > start),
    mergeSourceRanges(ranges),
  )
}
