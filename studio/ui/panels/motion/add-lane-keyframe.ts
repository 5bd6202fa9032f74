/*
 * Adds a keyframe to one property of a layer at a frame of the timeline, with the value worked out
 * from the keys already there. Properties that are keyed as a pair of axes get one vector key;
 * others go to a discrete or an ordinary lane.
 */
import { fittedTransform } from '@/animation/values/fitted-transform'
import { baseValueOf, interpolateLane, valueAtFrame } from '@/animation/values/interpolation'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { addKeyframe, addVectorKeyframe, setDiscreteKeyframes } from '@/editing/keys/keyframe-commands'
import { findKeyframeLane } from '@/editing/keys/lanes'
import type { PropertyValue } from '@/editing/records'
import { vectorPairsOf } from './layer-lanes'

/** With the value that the lane has there by its keys alone. */
export function addLaneKeyframe(itemId: string, property: string, timelineFrame: number): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  // Keys count from the layer's start: with a layer from 100, timeline frame 130.4 becomes 30. If
  // it lasts 60 frames, 0 to 59 are accepted and the rest is ignored.
  const frame = Math.round(timelineFrame) - (item?.from ?? 0)
  if (!item || frame < 0 || frame >= item.durationInFrames) return
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  const canvas = openTimelineCanvas()
  // A pair is found by its primary property alone.
  const pair = vectorPairsOf(item, container).find(({ primary }) => primary === property)
  if (pair) {
    const base = fittedTransform(item, canvas)
    // Scale rests at 100 on both axes; other pairs rest at the layer's fitted transform.
    const rest =
      pair.property === 'scale'
        ? { x: 100, y: 100 }
        : { x: Number(base[pair.primary as 'x']), y: Number(base[pair.secondary as 'y']) }
    const value = interpolateLane(pair.property, pair.keyframes, frame, rest, canvas.fps)
    addVectorKeyframe(itemId, pair.property, { frame, value, easing: 'linear' })
    return
  }
  const lane = findKeyframeLane(container, property)
  const base = baseValueOf(item, property, canvas) as PropertyValue | undefined
  const interpolation = container?.properties.find((entry) => entry.property === property)?.colorInterpolation
  const value = valueAtFrame(property, lane?.keyframes ?? [], frame, base ?? 0, canvas.fps, interpolation)
  // A property without a lane so far also takes the ordinary command.
  if (lane?.kind === 'discrete') setDiscreteKeyframes([{ itemId, property, frame, value }])
  else addKeyframe(itemId, property, frame, value as number | string)
}
