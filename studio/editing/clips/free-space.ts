import { firstOverlap, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { idsOf } from './item-ids'

interface ShiftOptions {
  /** The track that a clip goes to, when it is another one. */
  trackOf?(item: TimelineItem): string
  /** Clips that the same edit changes, as they then lie. */
  changed?: readonly TimelineItem[]
}

/**
 * How far these clips can move together: the largest part of the shift after which they overlap nothing and start at
 * 0 or later. Null when there is no such place on the way.
 */
export function freeShift(
  moving: readonly TimelineItem[],
  shift: number,
  { trackOf = (item) => item.trackId, changed = [] }: ShiftOptions = {},
): number | null {
  const ids = new Set(idsOf([...moving, ...changed]))
  const obstaclesOn = new Map<string, TimelineItem[]>()
  for (const trackId of new Set(moving.map(trackOf))) {
    const items = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
    const obstacles = [
      ...items.filter((item) => !ids.has(item.id)),
      ...changed.filter((item) => item.trackId === trackId),
    ]
    obstaclesOn.set(
      trackId,
      obstacles.sort((a, b) => a.from - b.from),
    )
  }

  const earliest = moving.reduce((from, item) => Math.min(from, item.from), Number.POSITIVE_INFINITY)
  let free = Math.max(shift, -earliest)
  let isBlocked = true
  while (isBlocked) {
    isBlocked = false
    for (const item of moving) {
      const obstacle = firstOverlap(
        obstaclesOn.get(trackOf(item)) ?? [],
        item.from + free,
        itemEnd(item) + free,
      )
      if (!obstacle) continue
      isBlocked = true
      free = shift > 0 ? obstacle.from - itemEnd(item) : itemEnd(obstacle) - item.from
      if (shift > 0 ? free < 0 : free > 0) return null
    }
  }
  return free || 0
}
