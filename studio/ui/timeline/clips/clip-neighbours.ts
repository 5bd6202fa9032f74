/*
 * Finds the clips beside a given one on its track, whether they join on without a jump, and how
 * much room lies before it. The index of a track is built once per track list and reused as long
 * as the store hands out that same list.
 */
import { areContiguousPieces } from '@/document/core/clip-pieces'
import { buildNeighbourIndex, type NeighbourIndex } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'

interface ClipNeighbours {
  leftNeighbor: TimelineItem | null
  rightNeighbor: TimelineItem | null
  /** The two pieces run on without a jump. */
  hasJoinableLeft: boolean
  hasJoinableRight: boolean
  /**
   * True just when no left neighbour exists and the clip starts after frame 0.
   */
  hasGapBefore: boolean
  /**
   * Frames, and 0 whenever hasGapBefore is false.
   */
  gapBeforeFrames: number
}

/** By the list of a track, which stays the same until one of its clips changes. */
const indexes = new WeakMap<readonly TimelineItem[], NeighbourIndex>()

export function clipNeighbours(item: TimelineItem): ClipNeighbours {
  // An unknown track gets a fresh empty list, so all answers fall back to their defaults.
  const trackItems = ItemsStore.getState().itemsByTrackId.get(item.trackId) ?? []
  const index = indexes.get(trackItems) ?? buildNeighbourIndex(trackItems)
  indexes.set(trackItems, index)
  const { fps } = useTimelineStore.getState()
  const { leftNeighbor = null, rightNeighbor = null, gapBeforeFrames = 0 } = index.get(item.id) ?? {}
  const hasGapBefore = item.from > 0 && leftNeighbor === null
  return {
    leftNeighbor,
    rightNeighbor,
    hasJoinableLeft: leftNeighbor !== null && areContiguousPieces(leftNeighbor, item, fps),
    hasJoinableRight: rightNeighbor !== null && areContiguousPieces(item, rightNeighbor, fps),
    hasGapBefore,
    gapBeforeFrames: hasGapBefore ? gapBeforeFrames : 0,
  }
}
