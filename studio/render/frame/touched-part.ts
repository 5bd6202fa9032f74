/*
 * Finds the rectangle of a frame that a list of layer steps can change. The bounds of the steps,
 * widened by their effects, are joined into one box, which is then fitted to the frame. One step
 * without known bounds makes the whole answer null, and so does a box that takes up too much of
 * the frame.
 */
import type { Rect, Size } from '@/base/geometry'
import { buildItemDrawRequest } from '../layers/draw-request'
import { partWithEffects } from '../layers/effect-reach'
import { partAround } from '../layers/frame-part'
import { itemScreenBounds } from '../layers/item-bounds'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import type { LayerStack } from '../records'
import type { FrameStep } from './frame-steps'
import { cutsBelow } from './occlusion'

/** Beyond this share of the frame, telling it apart spares nothing. */
const MAX_SHARE = 0.5

/** The part of a frame that is all these layers can change; null where that may be most of it. */
export function touchedPart(steps: readonly FrameStep[], stack: LayerStack): Rect | null {
  const frame = stack.rctx.canvasSettings
  // The box starts inside out, so the first bounds replace its edges.
  let [left, top, right, bottom] = [frame.width, frame.height, 0, 0]
  for (const step of steps) {
    const bounds = boundsOf(step, stack)
    if (!bounds) return null
    left = Math.min(left, bounds.x)
    top = Math.min(top, bounds.y)
    right = Math.max(right, bounds.x + bounds.width)
    bottom = Math.max(bottom, bounds.y + bounds.height)
  }
  const part = partAround({ x: left, y: top, width: right - left, height: bottom - top }, frame)
  // Exactly half still counts as a part: 960 by 1080 of 1920 by 1080 is returned.
  return areaOf(part) > MAX_SHARE * areaOf(frame) ? null : part
}

function boundsOf(step: FrameStep, stack: LayerStack): Rect | null {
  // What such steps change can't be told from the bounds of their own item.
  if (step.type !== 'item' || step.readsBelow || step.collapsedLayers || cutsBelow(step.item)) return null
  const request = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  const { item, transform, renderFrame, effects } = request
  const drawn = buildItemDrawRequest(item, transform, renderFrame, stack.rctx)
  return partWithEffects(itemScreenBounds(drawn), effects, stack.rctx)
}

function areaOf({ width, height }: Size): number {
  return width * height
}
