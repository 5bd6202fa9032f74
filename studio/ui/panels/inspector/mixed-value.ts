import type { TimelineItem } from '@/document/records'

/** What the items have in common; the fallback stands for a value that an item lacks. */
export function mixedPropertyValue<T, Item extends TimelineItem = TimelineItem>(
  items: readonly Item[],
  read: (item: Item) => T | undefined,
  fallback: T,
): T | 'mixed' {
  const [first] = items
  if (!first) return fallback
  const shared = read(first) ?? fallback
  return items.every((item) => isAlike(read(item) ?? fallback, shared)) ? shared : 'mixed'
}

/** The first value, when none differs from it; numbers may by less than the tolerance. */
export function sharedValue<T>(values: readonly T[], tolerance?: number): T | 'mixed' {
  const [first] = values as readonly [T]
  return values.every((value) => isAlike(value, first, tolerance)) ? first : 'mixed'
}

function isAlike(value: unknown, other: unknown, tolerance = 0.01): boolean {
  return typeof value === 'number' && typeof other === 'number'
    ? Math.abs(value - other) < tolerance
    : value === other
}
