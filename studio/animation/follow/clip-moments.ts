import { itemEnd } from '@/document/core/item-rules'
import { isLimitedBySource, timelinePositionsOfSource } from '@/document/core/source-window'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { propertyKeysOf } from '../values/interpolation'

/** Where on the timeline the moments of a clip lie after an edit that may have trimmed it, or changed its speed or direction. */
export function momentsAfterEdit(
  before: TimelineItem,
  after: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  fps: number,
): (frame: number) => number {
  const isOfSource = isLimitedBySource(before) && !hasTimeKeys(before, keyframes)
  const isRetimed = hasOtherPace(before, after)
  /** Two moments that both clips know. */
  const known = (clip: TimelineItem): [number, number] => {
    if (isOfSource) {
      const at = timelinePositionsOfSource(clip, fps)
      return [at(0), at(1)]
    }
    const begin = clip.from - (clip.ageAtStart ?? 0)
    if (!isRetimed) return [begin, begin + 1]
    return clip.isReversed ? [itemEnd(clip), clip.from] : [clip.from, itemEnd(clip)]
  }
  const [first, second] = known(before)
  const [firstNow, secondNow] = known(after)
  const pace = (secondNow - firstNow) / (second - first)
  return (frame) => firstNow + (frame - first) * pace
}

export function hasOtherPace(before: TimelineItem, after: TimelineItem): boolean {
  return (before.speed ?? 1) !== (after.speed ?? 1) || !before.isReversed !== !after.isReversed
}

/** Its source runs at changing speeds. */
export function hasTimeKeys(clip: TimelineItem, keyframes: ItemKeyframes | undefined): boolean {
  return clip.timeRemapExtrapolation !== undefined || propertyKeysOf(keyframes, 'speedRamp').length > 0
}
