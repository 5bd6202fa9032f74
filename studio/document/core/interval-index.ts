import { firstPlace } from '@/base/binary-search'
import type { TimelineItem } from '../records'
import { itemEnd } from './item-rules'

interface IntervalIndex {
  /** By start, then in list order. */
  byStart: readonly { item: TimelineItem; listPlace: number }[]
  /** The greatest end of all entries up to and with each one. */
  furthestEnd: readonly number[]
}

const NO_ITEMS: readonly TimelineItem[] = []

// Made once for a list: lists are replaced, never changed.
const intervalIndexes = new WeakMap<readonly TimelineItem[], IntervalIndex>()

/** The items that show in the range, in list order; the very same list when all do. */
export function queryIntervalIndex(
  items: readonly TimelineItem[] | undefined,
  { start, end }: { start: number; end: number },
): readonly TimelineItem[] {
  if (!items?.length) return NO_ITEMS
  const { byStart, furthestEnd } = buildIntervalIndex(items)
  const last = firstPlace(byStart.length, (at) => byStart[at]!.item.from >= end)
  const first = firstPlace(last, (at) => furthestEnd[at]! > start)
  const found = byStart.slice(first, last).filter(({ item }) => itemEnd(item) > start)
  if (found.length === items.length) return items
  return found.sort((a, b) => a.listPlace - b.listPlace).map(({ item }) => item)
}

function buildIntervalIndex(items: readonly TimelineItem[]): IntervalIndex {
  const known = intervalIndexes.get(items)
  if (known) return known
  const byStart = items
    .map((item, listPlace) => ({ item, listPlace }))
    .sort((a, b) => a.item.from - b.item.from || a.listPlace - b.listPlace)
  let furthest = Number.NEGATIVE_INFINITY
  const furthestEnd = byStart.map(({ item }) => {
    furthest = Math.max(furthest, itemEnd(item))
    return furthest
  })
  const index = { byStart, furthestEnd }
  intervalIndexes.set(items, index)
  return index
}
