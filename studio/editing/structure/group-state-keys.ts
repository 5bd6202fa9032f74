import { newId } from '@/base/ids'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, Keyframe, KeySource } from '@/document/records'
import { findKeyframeLane } from '../keys/lanes'
import type { KeyEntry } from '../records'

/** Written by the states of a group, not by hand or by a preset. */
export function isStateKey({ source }: { source?: KeySource }): boolean {
  return source !== undefined && 'kind' in source
}

/** Where a state may put no key: by hand there is one already, or the property moves as part of a vector. */
export function isFrameReserved(
  keyframes: ItemKeyframes | undefined,
  property: string,
  frame: number,
): boolean {
  const lane = findKeyframeLane(keyframes, property)
  if (!lane || lane.kind === 'discrete') return false
  return lane.kind === 'vector' || lane.keyframes.some((key) => key.frame === frame && !isStateKey(key))
}

/** Puts these in place of all state keys of the layer. Nothing changes when they are there already. */
export function writeStateKeys(itemId: string, entries: readonly KeyEntry[]): void {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  const container = getKeyframesForItem(itemId) ?? { itemId, properties: [] }
  const properties = [...container.properties]
  let isChanged = false
  const names = new Set([
    ...properties.filter((lane) => lane.keyframes.some(isStateKey)).map((lane) => lane.property),
    ...entries.map((entry) => entry.property),
  ])
  for (const property of names) {
    const at = properties.findIndex((lane) => lane.property === property)
    const lane = properties[at] ?? { property, keyframes: [] }
    const present = lane.keyframes.filter(isStateKey)
    const wanted = entries.filter((entry) => entry.property === property)
    if (wanted.length === present.length && wanted.every((entry, place) => isAlike(entry, present[place]!))) {
      continue
    }
    const keys = wanted.map((entry): Keyframe => {
      const { frame, value, easing = 'linear', source } = entry
      const id = present.find((key) => key.frame === frame)?.id ?? newId()
      return { id, frame, value, easing, ...(source && { source }) }
    })
    const byHand = lane.keyframes.filter((key) => !isStateKey(key))
    const next = { ...lane, keyframes: [...byHand, ...keys].sort((a, b) => a.frame - b.frame) }
    if (at < 0) properties.push(next)
    else properties[at] = next
    isChanged = true
  }
  if (isChanged) setItemKeyframes({ ...container, properties })
}

function isAlike(entry: KeyEntry, key: Keyframe): boolean {
  return entry.frame === key.frame && entry.value === key.value && (entry.easing ?? 'linear') === key.easing
}
