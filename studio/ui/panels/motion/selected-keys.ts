import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { HistoryStore } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { removeKeyframesByRef, setKeyframeTiming } from '@/ui/timeline/keyframes/key-edits'
import { type EaseSide, easingTiming, easyEaseTiming } from '@/ui/timeline/keyframes/key-timing'
import { vectorPairsOf } from './layer-lanes'
import {
  type KeyframeStorage,
  type MotionKeyframeRef,
  MotionKeysStore,
  motionKeyFinder,
  selectedKeysByItem,
} from './motion-keys'

export function removeSelectedMotionKeys(): void {
  editSelectedMotionKeys('REMOVE_KEYFRAMES', (itemId, refs) => {
    removeKeyframesByRef(itemId, refs)
    return []
  })
}

export function easeSelectedMotionKeys(side: EaseSide): void {
  editSelectedMotionKeys('UPDATE_KEYFRAMES', (itemId, refs) =>
    setKeyframeTiming(itemId, refs, easyEaseTiming(side)),
  )
}

export function setSelectedMotionEasing(easing: EasingId): void {
  editSelectedMotionKeys('UPDATE_KEYFRAMES', (itemId, refs) =>
    setKeyframeTiming(itemId, refs, easingTiming(easing)),
  )
}

/** One step over all layers; `edit` answers the names that the keys have from then on. */
export function editSelectedMotionKeys(
  type: StepName,
  edit: (itemId: string, refs: readonly MotionKeyframeRef[]) => readonly MotionKeyframeRef[],
): void {
  const byItem = selectedKeysByItem()
  if (byItem.size === 0) return
  const edited = HistoryStore.getState().group({ type }, () =>
    Array.from(byItem, ([itemId, refs]) => edit(itemId, refs)).flat(),
  )
  const find = motionKeyFinder(KeyframesStore.getState().keyframesByItemId)
  MotionKeysStore.getState().select(edited.map((ref) => inOwnLane(ref, find(ref)?.storage)))
}

/** Two axes may have been joined by the edit: their keys then stand in the lane of the first. */
function inOwnLane(ref: MotionKeyframeRef, storage: KeyframeStorage | undefined): MotionKeyframeRef {
  const container = KeyframesStore.getState().getKeyframesForItem(ref.itemId)
  const item = ItemsStore.getState().itemById.get(ref.itemId)
  if (!item || storage?.kind !== 'vector') return ref
  const pair = vectorPairsOf(item, container).find(({ property }) => property === storage.property)
  return pair ? { ...ref, property: pair.primary, keyframeId: storage.keyframeId } : ref
}
