import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'

/** The lanes of a clip that have keys. */
export function keyedPropertiesOf(itemId: string): string[] {
  const keyframes = KeyframesStore.getState().keyframesByItemId.get(itemId)
  if (!keyframes) return []
  const { properties, vectorProperties = [], discreteProperties = [] } = keyframes
  return [...properties, ...vectorProperties, ...discreteProperties]
    .filter((lane) => lane.keyframes.length > 0)
    .map((lane) => lane.property)
}

/** One step for all of them, or for those of one property. */
export function clearKeyframes(itemIds: readonly string[], only?: string): void {
  HistoryStore.getState().group({ type: 'CLEAR_KEYFRAMES' }, () => {
    for (const id of itemIds) {
      for (const property of only ? [only] : keyedPropertiesOf(id)) removeKeyframesForProperty(id, property)
    }
  })
}
