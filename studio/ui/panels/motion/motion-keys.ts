import { groupBy } from '@/base/group-by'
import { createStore } from '@/base/store'
import { KeyframesStore, type LaneKeyframes } from '@/document/core/keyframes-store'
import type { ItemKeyframes } from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { axisProxyOf } from '@/ui/timeline/keyframes/key-rows'

/** A key as its lane shows it. */
export interface MotionKeyframeRef {
  itemId: string
  property: string
  keyframeId: string
}

export type KeyframesByItemId = Pick<ReadonlyMap<string, ItemKeyframes>, 'get'>

interface LaneKey {
  id: string
  frame: number
  roving?: boolean
}

/** Where the key lives in the container of its layer. */
export interface KeyframeStorage {
  kind: LaneKeyframes['kind']
  property: string
  keyframeId: string
}

export const referenceKey = (itemId: string, keyframeId: string): string => `${itemId}\n${keyframeId}`

export const referenceKeyOf = ({ itemId, keyframeId }: MotionKeyframeRef): string =>
  referenceKey(itemId, keyframeId)

export const storageKey = (itemId: string, { kind, property, keyframeId }: KeyframeStorage): string =>
  `${itemId}\n${kind}\n${property}\n${keyframeId}`

export const laneKey = (itemId: string, { kind, property }: Omit<KeyframeStorage, 'keyframeId'>): string =>
  `${itemId}\n${kind}\n${property}`

/** The selected keys, of any layers. */
export const MotionKeysStore = createStore<{
  /** By reference key. */
  selected: ReadonlyMap<string, MotionKeyframeRef>
  select(refs: readonly MotionKeyframeRef[]): void
}>((set, get) => ({
  selected: new Map(),
  select(refs) {
    if (refs.length === 0 && get().selected.size === 0) return
    set({ selected: new Map(refs.map((ref) => [referenceKeyOf(ref), ref])) })
  },
}))

interface FoundKey {
  storage: KeyframeStorage
  frame: number
  laneKeys: readonly LaneKey[]
}

/**
 * Finds the keys of a selection, which may be thousands of one lane. Undefined when the key is gone, or roves: its
 * frame comes from its path.
 */
export function motionKeyFinder(
  keyframesByItemId: KeyframesByItemId,
): (ref: MotionKeyframeRef) => FoundKey | undefined {
  const openRow = (itemId: string, property: string) => {
    const lane = findKeyframeLane(keyframesByItemId.get(itemId), property)
    const laneKeys: readonly LaneKey[] = lane?.keyframes ?? []
    return { lane, laneKeys, keyById: new Map(laneKeys.map((key) => [key.id, key])) }
  }
  const rows = new Map<string, ReturnType<typeof openRow>>()
  return ({ itemId, property, keyframeId }) => {
    const name = `${itemId}\n${property}`
    const row = rows.get(name) ?? openRow(itemId, property)
    rows.set(name, row)
    const { lane, laneKeys, keyById } = row
    const isSecondAxis = lane?.kind === 'vector' && axisProxyOf(property)?.axis === 'y'
    const storedId = isSecondAxis ? keyframeId.replace(/:y$/, '') : keyframeId
    const key = keyById.get(storedId)
    if (!lane || !key || key.roving) return undefined
    const storage = { kind: lane.kind, property: lane.property, keyframeId: storedId }
    return { storage, frame: key.frame, laneKeys }
  }
}

/** The selected keys that are still there, by their layers. */
export function selectedKeysByItem(): Map<string, MotionKeyframeRef[]> {
  const find = motionKeyFinder(KeyframesStore.getState().keyframesByItemId)
  const found = [...MotionKeysStore.getState().selected.values()].filter(find)
  return groupBy(found, ({ itemId }) => itemId)
}
