/*
 * Moves keyframes of any number of layers to new frames within one history command. The entries
 * are gathered by lane first, so that a lane with several moved keys is rewritten once, from its
 * current state in the store.
 */
import { runHistoryCommand } from '@/document/core/history'
import { tidyLane } from '@/document/core/keyframe-edits'
import { KeyframesStore, type LaneKeyframes } from '@/document/core/keyframes-store'
import { editableItem } from '@/editing/keys/editable-item'
import type { MotionDragEntry } from './key-bounds'
import { type KeyframeStorage, laneKey, storageKey } from './motion-keys'

/** One step for keys of any layers; `frames` by storage key. False when nothing moves. */
export function moveMotionKeyframes(
  entries: readonly Pick<MotionDragEntry, 'ref' | 'storage' | 'initialFrame'>[],
  frames: ReadonlyMap<string, number>,
): boolean {
  const lanes = new Map<string, { itemId: string; storage: KeyframeStorage; frames: Map<string, number> }>()
  let count = 0
  for (const { ref, storage, initialFrame } of entries) {
    const frame = frames.get(storageKey(ref.itemId, storage))
    // An entry is skipped without stopping the others: when no frame is given for it, when it
    // would stay where it is, or when its layer cannot be edited.
    if (frame === undefined || frame === initialFrame || !editableItem(ref.itemId)) continue
    const lane = laneKey(ref.itemId, storage)
    const known = lanes.get(lane) ?? { itemId: ref.itemId, storage, frames: new Map<string, number>() }
    known.frames.set(storage.keyframeId, frame)
    lanes.set(lane, known)
    count++
  }
  // Leaves before the history command, so a drag that ends where it began adds no step.
  if (count === 0) return false
  runHistoryCommand(
    'MOVE_KEYFRAMES',
    () => {
      for (const { itemId, storage, frames: framesById } of lanes.values()) {
        moveLaneKeys(itemId, storage, framesById)
      }
    },
    { count },
  )
  return true
}

function moveLaneKeys(
  itemId: string,
  { kind, property }: KeyframeStorage,
  frames: ReadonlyMap<string, number>,
): void {
  const { getKeyframesForItem, _replaceLaneKeyframes } = KeyframesStore.getState()
  const {
    properties = [],
    vectorProperties = [],
    discreteProperties = [],
  } = getKeyframesForItem(itemId) ?? {}
  const lanes = { scalar: properties, vector: vectorProperties, discrete: discreteProperties }[kind]
  const lane = lanes.find((entry) => entry.property === property)
  // The lane may be missing from the store; nothing is written then.
  if (!lane) return
  // Keys that are not in the map keep their frame. With b sent to 30, keys a at 10 and b at 20
  // become 10 and 30.
  const moved = lane.keyframes.map((key) => ({ ...key, frame: frames.get(key.id) ?? key.frame }))
  // The ids tell tidyLane which keys were moved and which were already there.
  const keyframes = tidyLane(moved, new Set(frames.keys()))
  _replaceLaneKeyframes(itemId, { ...lane, kind, keyframes } as LaneKeyframes)
}
