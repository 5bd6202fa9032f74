/*
 * Swaps the scripted part of a layer's animation between two runs: one function strips what
 * ownership does not give to the person, the other merges in what the new run brings. Both work on
 * the keyframes store by item id and ask propertyOwner about each property. Clearing has to come
 * first, because adding appends behaviours and drops new keys on frames that are still taken.
 */
import { addLaneKeys, changeLaneKeys, lanesOf } from '@/animation/presets/layer-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { propertyOwner } from '@/document/core/ownership'
import type { ItemKeyframes, TimelineItem } from '@/document/records'

/** Takes away what the last run of the script animated; the person's keys and drivers stay. */
export function clearScriptAnimation({ id, ownership }: TimelineItem): void {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  const container = getKeyframesForItem(id)
  if (!container) return
  const kept = changeLaneKeys(container, (keys, { property }) => {
    // Besides 'person' and 'agent', the owner can be a list of the key ids to keep: with k1
    // listed, a lane of k1 and k2 is left with k1.
    const owner = propertyOwner(ownership, property)
    if (owner === 'person') return keys
    return owner === 'agent' ? [] : keys.filter((key) => owner.includes(key.id))
  })
  const behaviours = kept.behaviours?.filter(
    ({ targetProperty }) => propertyOwner(ownership, targetProperty) === 'person',
  )
  // Taken out of the rest, so that an empty result does not bring the old behaviours back through
  // the spread.
  const { behaviours: _behaviours, ...rest } = kept
  setItemKeyframes(behaviours?.length ? { ...rest, behaviours } : rest)
}

/** The new run's animation of a layer, wherever the person has none. */
export function addScriptAnimation({ id, ownership }: TimelineItem, container: ItemKeyframes): void {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  const current = getKeyframesForItem(id) ?? { itemId: id, properties: [] }
  const standing = lanesOf(current)
  const lanes = lanesOf(container).flatMap((lane) => {
    const owner = propertyOwner(ownership, lane.property)
    if (owner === 'person') return []
    if (owner === 'agent') return [lane]
    // On a shared property the standing keys win by frame: with keys at 0 and 30, new ones at 0,
    // 15 and 30 add only 15. Without a standing lane the set is empty and the whole lane passes.
    const taken = standing.find(({ kind, property }) => kind === lane.kind && property === lane.property)
    const frames = new Set(taken?.keyframes.map(({ frame }) => frame))
    const keyframes = lane.keyframes.filter(({ frame }) => !frames.has(frame))
    return keyframes.length > 0 ? [{ ...lane, keyframes } as typeof lane] : []
  })
  const behaviours = [
    ...(current.behaviours ?? []),
    ...(container.behaviours ?? []).filter(
      ({ targetProperty }) => propertyOwner(ownership, targetProperty) !== 'person',
    ),
  ]
  const keyed = lanes.length > 0 ? addLaneKeys(current, lanes) : current
  setItemKeyframes(behaviours.length > 0 ? { ...keyed, behaviours } : keyed)
}
