import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { clearLanes } from '@/editing/keys/keyframe-commands'

/** The lanes of a clip that have keys. */
export function keyedPropertiesOf(itemId: string): string[] {
  return keyedLanesOf(itemId).map((lane) => lane.property)
}

/** As after a trim: they still shape the way to the last frame. */
export function hasKeysBehindEnd({ id, durationInFrames }: TimelineItem): boolean {
  return keyedLanesOf(id).some((lane) => lane.keyframes.some(({ frame }) => frame >= durationInFrames))
}

function keyedLanesOf(itemId: string) {
  const keyframes = KeyframesStore.getState().keyframesByItemId.get(itemId)
  if (!keyframes) return []
  const { properties, vectorProperties = [], discreteProperties = [] } = keyframes
  return [...properties, ...vectorProperties, ...discreteProperties].filter(
    (lane) => lane.keyframes.length > 0,
  )
}

/** One step for all of them, or for those of one property. */
export function clearKeyframes(itemIds: readonly string[], only?: string): void {
  const lanes = itemIds.flatMap((itemId) =>
    (only ? [only] : keyedPropertiesOf(itemId)).map((property) => ({ itemId, property })),
  )
  runHistoryCommand('CLEAR_KEYFRAMES', () => clearLanes(lanes))
}
