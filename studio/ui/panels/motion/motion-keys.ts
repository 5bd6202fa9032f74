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
    set({ selected: new Map(refs.map((ref) => [referenceKey(ref.itemId, ref.keyframeId), ref])) })
  },
}))

/** Undefined when the key is gone, or roves: its frame comes from its path. */
export function findMotionKeyframe(
  itemKeyframes: ItemKeyframes | undefined,
  { property, keyframeId }: Omit<MotionKeyframeRef, 'itemId'>,
): { storage: KeyframeStorage; frame: number; laneKeys: readonly LaneKey[] } | undefined {
  const lane = findKeyframeLane(itemKeyframes, property)
  if (!lane) return undefined
  const isSecondAxis = lane.kind === 'vector' && axisProxyOf(property)?.axis === 'y'
  const storedId = isSecondAxis ? keyframeId.replace(/:y$/, '') : keyframeId
  const laneKeys: readonly LaneKey[] = lane.keyframes
  const key = laneKeys.find(({ id }) => id === storedId)
  if (!key || key.roving) return undefined
  const storage = { kind: lane.kind, property: lane.property, keyframeId: storedId }
  return { storage, frame: key.frame, laneKeys }
}

/** The selected keys that are still there, by their layers. */
export function selectedKeysByItem(): Map<string, MotionKeyframeRef[]> {
  const { getKeyframesForItem } = KeyframesStore.getState()
  const byItem = new Map<string, MotionKeyframeRef[]>()
  for (const ref of MotionKeysStore.getState().selected.values()) {
    if (!findMotionKeyframe(getKeyframesForItem(ref.itemId), ref)) continue
    const refs = byItem.get(ref.itemId)
    if (refs) refs.push(ref)
    else byItem.set(ref.itemId, [ref])
  }
  return byItem
}
