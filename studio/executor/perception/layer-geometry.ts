/*
 * Copies a layer's evaluated transform at one frame into a plain box, with audio left out.
 */
import type { TimelineItem } from '@/document/records'
import type { LayerBox, ReviewTimeline } from '../records'
import { evaluateFrame } from './frame-evaluation'

/** Where a layer stands at a frame; sound stands nowhere. */
export function snapshotBounds(
  item: TimelineItem,
  frame: number,
  view: ReviewTimeline,
): LayerBox | undefined {
  if (item.type === 'audio') return undefined
  const transform = evaluateFrame(view, frame).transformOf(item)
  // A transform without skew is told as 0, so the box holds numbers there.
  const { x, y, width, height, rotation, skew = 0, skewAxis = 0, opacity } = transform
  return { x, y, width, height, rotation, skew, skewAxis, opacity }
}
