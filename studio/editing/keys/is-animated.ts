/*
 * Tells whether anything moves a layer, by looking at its stored keys and drivers and at the
 * motion held on the layer itself.
 */
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'

/** By keys, drivers, or motion of its own. */
export function isAnimated({ id, motionLayers, motionModifiers }: TimelineItem): boolean {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(id)
  // Lanes and lists can be there but empty, as after their keys are cleared, so each must hold an
  // entry to count.
  const lanes = [
    ...(keyframes?.properties ?? []),
    ...(keyframes?.vectorProperties ?? []),
    ...(keyframes?.discreteProperties ?? []),
  ]
  const drivers = [keyframes?.expressions, keyframes?.propertyLinks, keyframes?.behaviours]
  return (
    lanes.some((lane) => lane.keyframes.length > 0) ||
    [...drivers, motionLayers, motionModifiers].some((list) => list !== undefined && list.length > 0)
  )
}
