/*
 * Judges from a layer's record alone whether it may draw smooth ramps, so that callers can choose
 * deeper canvases.
 */
import type { TimelineItem } from '@/document/records'
import { gradientFillOf } from '@/document/values/paint'

/** Whether it fades, so that 8 bits wouldn't do. */
export function drawsSoftly(item: TimelineItem): boolean {
  if (hasFeather(item)) return true
  if (item.type === 'image' || item.type === 'video') return false
  if (item.type === 'shape') return gradientFillOf(item) !== null || Boolean(item.extraFills?.length)
  // Text is soft only with a shadow or animators; types not named here count as soft.
  return item.type !== 'text' || Boolean(item.textShadow || item.textAnimators?.length)
}

function hasFeather({ masks = [] }: TimelineItem): boolean {
  return masks.some(({ feather = 0, path }) => feather > 0 || path.some((vertex) => vertex.feather))
}
