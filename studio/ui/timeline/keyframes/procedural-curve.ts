/*
 * Samples the transform of a clip over a range of frames, so that a curve can show a property with
 * its motion applied. It first checks that an active modifier or an enabled layer moves the
 * property at all, then resolves the whole transform at each sampled frame.
 */
import { resolveLocalItemTransform } from '@/animation/values/item-transform'
import type { Canvas, ItemKeyframes, TimelineItem } from '@/document/records'
import { movedProperties } from './procedural-bands'

/** What the property comes to with the motion on top of its keys; empty where there is none. */
export function sampleProceduralCurve({
  item,
  property,
  keyframes,
  canvas,
  fromFrame,
  toFrame,
  step,
}: {
  item: TimelineItem
  property: string
  keyframes: ItemKeyframes | undefined
  canvas: Canvas
  fromFrame: number
  toFrame: number
  step: number
}): { frame: number; value: number }[] {
  const isMoved =
    item.motionModifiers?.some((modifier) => movedProperties(modifier).includes(property)) ||
    item.motionLayers?.some(
      (layer) => layer.enabled && layer.tracks.some((track) => track.property === property),
    )
  if (!isMoved || toFrame <= fromFrame) return []
  // Whole frames, and at least one, so a fractional or zero step cannot stall the sampling.
  const stride = Math.max(1, Math.floor(step))
  const count = Math.ceil((toFrame - fromFrame) / stride)
  // The extra sample lets the curve end exactly on toFrame. From 0 to 10 with a step of 4 the
  // count is 3, and the frames are 0, 4, 8 and, cut from 12, 10.
  return Array.from({ length: count + 1 }, (_, at) => {
    const frame = Math.min(toFrame, fromFrame + at * stride)
    const transform = resolveLocalItemTransform(item, { canvas, relativeFrame: frame, keyframes })
    return { frame, value: transform[property as 'x'] ?? 0 }
  })
}
