/*
 * Compares two versions of a timeline by item id and picks the one item to show after an edit.
 * Unchanged items must be the same objects in both lists, since a new object under a known id
 * counts as a change.
 */
import type { TimelineItem } from '@/document/records'

/** Where an edit can be looked at: an added item before a moved, a changed and a removed one, each time the earliest. */
export function firstChangedItem(
  before: readonly TimelineItem[],
  after: readonly TimelineItem[],
): TimelineItem | undefined {
  const earlierById = new Map(before.map((item) => [item.id, item]))
  // Lists that share no id count as different timelines, unless the earlier one was empty: going
  // from [a] to [b, c] gives undefined.
  const isSameTimeline = before.length === 0 || after.some(({ id }) => earlierById.has(id))
  if (after.length === 0 || !isSameTimeline) return undefined

  const afterIds = new Set(after.map(({ id }) => id))
  const isMoved = (item: TimelineItem) => {
    const earlier = earlierById.get(item.id)
    return earlier && PLACE_FIELDS.some((field) => earlier[field] !== item[field])
  }
  return (
    earliest(after.filter(({ id }) => !earlierById.has(id))) ??
    earliest(after.filter(isMoved)) ??
    earliest(after.filter((item) => earlierById.get(item.id) !== item)) ??
    earliest(before.filter(({ id }) => !afterIds.has(id)))
  )
}

const PLACE_FIELDS = ['from', 'durationInFrames', 'trackId'] as const

/**
 * With equal `from` the item nearer the start of the list wins.
 */
function earliest(items: readonly TimelineItem[]): TimelineItem | undefined {
  return items.reduce<TimelineItem | undefined>(
    (first, item) => (first && first.from <= item.from ? first : item),
    undefined,
  )
}
