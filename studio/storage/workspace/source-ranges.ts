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
