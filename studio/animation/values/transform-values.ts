/*
 * Works out a layer's transform at one frame: keyframes first, then whatever drives the
 * properties, then a correction of the anchor. The steps write to one shallow copy, so each sees
 * what the former left, and the base stays unchanged as the measure for scale. Position, anchor
 * and scale go through `readVector` and `writeVector`, which turn them into the plain fields of
 * the transform and back.
 */
import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import type { Point } from '@/base/geometry'
import type { ItemKeyframes, ItemTransform, VectorProperty } from '@/document/records'
import { VECTOR_COMPONENTS } from '../properties/vector-components'
import type { SessionContext } from '../records'
import { evaluateLane, interpolateLane } from './interpolation'
import { laneIndexOf } from './lane-index'
import { driveValue } from './property-values'

type TransformNumbers = Record<string, number | undefined>

const VECTORS = Object.keys(VECTOR_COMPONENTS) as VectorProperty[]

/** The transform with its keys at a frame of the clip and, with a context, what drives its properties. */
export function animateTransform<Transform extends ItemTransform>(
  base: Transform,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
  context?: SessionContext,
): Transform {
  // With nothing to animate the base itself comes back, not a copy, so a caller must not write to
  // the result.
  if (!keyframes) return base
  const index = laneIndexOf(keyframes)
  const driven = context ? index.driven : NOTHING_DRIVEN
  if (index.vectors.size + index.transformLanes.length + driven.size === 0) return base

  const next = { ...base }
  // The same object under a looser type: writing to `numbers` changes `next`.
  const numbers = next as unknown as TransformNumbers
  for (const [property, lane] of index.vectors) {
    writeVector(next, base, property, interpolateLane(property, lane.keyframes, frame, { x: 0, y: 0 }, fps))
  }
  // These run after the vectors, so a lane for a single field wins over a vector that has set the
  // same field.
  for (const { property, keyframes: keys } of index.transformLanes) {
    numbers[property] = evaluateLane(keys, frame, 0, fps)
  }
  if (!context || driven.size === 0) return keepAnchorCentred(next, base)
  for (const property of VECTORS) {
    if (!driven.has(property)) continue
    // Reads from `next`, so a driver starts from the keyed value and not from the base.
    const value = driveValue(keyframes.itemId, property, readVector(next, base, property), context)
    writeVector(next, base, property, value)
  }
  for (const property of driven) {
    if (!isTransformProperty(property)) continue
    numbers[property] = driveValue(keyframes.itemId, property, numbers[property] ?? 0, context)
  }
  return keepAnchorCentred(next, base)
}

/** An anchor at the centre of its box stays there when the size moves. Changes `next`. */
export function keepAnchorCentred<Transform extends ItemTransform>(
  next: Transform,
  base: ItemTransform,
): Transform {
  // With a base width of 200 and its anchor at 100, a new width of 300 moves the anchor to 150. An
  // anchor that keys or drivers have changed, or that wasn't at the centre, is left alone.
  if (next.width !== base.width && next.anchorX === base.anchorX && base.anchorX === base.width / 2) {
    next.anchorX = next.width / 2
  }
  if (next.height !== base.height && next.anchorY === base.anchorY && base.anchorY === base.height / 2) {
    next.anchorY = next.height / 2
  }
  return next
}

const NOTHING_DRIVEN: ReadonlySet<string> = new Set()

/** `scale` is in percent of the base's size. */
function readVector(transform: ItemTransform, base: ItemTransform, property: VectorProperty): Point {
  if (property === 'position') return { x: transform.x, y: transform.y }
  if (property === 'anchor') {
    // A missing anchor stands for the centre of the current size.
    return { x: transform.anchorX ?? transform.width / 2, y: transform.anchorY ?? transform.height / 2 }
  }
  // A width of 300 on a base of 200 reads as 150. A base of zero size has no ratio and reads as
  // 100.
  return {
    x: base.width === 0 ? 100 : (transform.width / base.width) * 100,
    y: base.height === 0 ? 100 : (transform.height / base.height) * 100,
  }
}

function writeVector(
  transform: ItemTransform,
  base: ItemTransform,
  property: VectorProperty,
  value: Point & { z?: number },
): void {
  if (property === 'position') {
    transform.x = value.x
    transform.y = value.y
    if (value.z !== undefined) transform.z = value.z
  } else if (property === 'anchor') {
    transform.anchorX = value.x
    transform.anchorY = value.y
  } else {
    // Scale starts from the base, so 150 on a base width of 200 gives 300, whatever width
    // `transform` held before.
    transform.width = (base.width * value.x) / 100
    transform.height = (base.height * value.y) / 100
  }
}
