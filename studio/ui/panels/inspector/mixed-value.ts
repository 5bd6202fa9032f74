import type { TimelineItem } from '@/document/records'

/** What the items have in common; the fallback stands for a value that an item lacks. */
export function mixedPropertyValue<T, Item extends TimelineItem = TimelineItem>(
  items: readonly Item[],
  read: (item: Item) => T | undefined,
  fallback: T,
): T | 'mixed' {
  return items.length === 0
    ? fallback
    : (sharedValue(items.map((item) => read(item) ?? fallback)) as T | 'mixed')
}

/** The first value, when none differs from it; numbers may by less than the tolerance. */
export function sharedValue<T>(values: readonly T[], tolerance = 0.01): T | 'mixed' {
  const [first] = values as readonly [T]
  const isSame = (value: T) =>
    typeof value === 'number' && typeof first === 'number'
      ? Math.abs(value - first) < tolerance
      : value === first
  return values.every(isSame) ? first : 'mixed'
}
