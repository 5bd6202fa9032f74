/*
 * Works out from the opacity keys when a layer can be seen, as spans whose end is the frame behind
 * the last visible one. Spans of neighbouring key pairs are not merged.
 */
import { endsOf } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { FrameSpan } from '../../perception/layer-motion'

const LEAST_SEEN_OPACITY = 0.05

/** The whole frames of the timeline in which a layer's own opacity is above a limit. */
export function visibleSpans(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  [from, to]: FrameSpan = [item.from, itemEnd(item)],
  limit = LEAST_SEEN_OPACITY,
): FrameSpan[] {
  const lane = keyframes?.properties.find(({ property }) => property === 'opacity')
  const keys = (lane?.keyframes ?? []).map((key) => [item.from + key.frame, Number(key.value)] as const)
  if (keys.length === 0) return (item.transform?.opacity ?? 1) > limit ? [[from, to]] : []
  const [first, last] = endsOf(keys)
  // Before the first key and behind the last, their values hold.
  const held = [
    [Math.min(from, first[0]), first[1]] as const,
    ...keys,
    [Math.max(to, last[0]), last[1]] as const,
  ]
  return held.slice(1).flatMap(([end, after], index): FrameSpan[] => {
    const [start, before] = held[index]!
    if (before <= limit && after <= limit) return []
    // Taken as a straight line, whatever the easing. From 0 to 1 over frames 0 to 10, the limit
    // 0.05 is crossed at 0.5, so frame 1 is the first one seen. With equal values the division is
    // meaningless, but then both lie above the limit and the result goes unused.
    const crossing = start + ((end - start) * (limit - before)) / (after - before)
    const shownFrom = Math.max(from, before > limit ? start : Math.floor(crossing) + 1)
    const shownTo = Math.min(to, after > limit ? end : Math.ceil(crossing))
    return shownFrom < shownTo ? [[shownFrom, shownTo]] : []
  })
}
