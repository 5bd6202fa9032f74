/*
 * Applies one edit to the selected motion keys of all layers and then selects the keys again under
 * the names they have afterwards. The exported commands differ only in the step name and the edit
 * they pass to `editSelectedMotionKeys`, which groups the keys by item and runs everything inside
 * a single `editKeys` call.
 */
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import {
  editKeys,
  type KeyEdit,
  removeKeyframesByRef,
  setKeyframeTiming,
} from '@/ui/timeline/keyframes/key-edits'
import { type EaseSide, easingTiming, easyEaseTiming } from '@/ui/timeline/keyframes/key-timing'
import { vectorPairsOf } from './layer-lanes'
import { type MotionKeyframeRef, MotionKeysStore, motionKeyFinder, selectedKeysByItem } from './motion-keys'

export function removeSelectedMotionKeys(): void {
  editSelectedMotionKeys('REMOVE_KEYFRAMES', removeKeyframesByRef)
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
  edit: (itemId: string, refs: readonly MotionKeyframeRef[]) => KeyEdit<readonly MotionKeyframeRef[]>,
): void {
  const byItem = selectedKeysByItem()
  // With nothing selected no step is started at all.
  if (byItem.size === 0) return
  const count = [...byItem.values()].reduce((sum, refs) => sum + refs.length, 0)
  editKeys(type, { count }, function* () {
    const edited: (readonly MotionKeyframeRef[])[] = []
    // `yield*` runs the edit of each item inside this one generator and hands back the refs it
    // returns.
    for (const [itemId, refs] of byItem) edited.push(yield* edit(itemId, refs))
    yield
    // Comes after the edits because `namesInOwnLanes` reads the keyframes when it is called. It is
    // called once, so all refs are resolved against the same snapshot.
    MotionKeysStore.getState().select(edited.flat().map(namesInOwnLanes()))
  })
}

/** Two axes may have been joined by an edit: their keys then stand in the lane of the first. */
function namesInOwnLanes(): (ref: MotionKeyframeRef) => MotionKeyframeRef {
  const { keyframesByItemId } = KeyframesStore.getState()
  const find = motionKeyFinder(keyframesByItemId)
  const pairsOf = new Map<string, ReturnType<typeof vectorPairsOf>>()
  return (ref) => {
    const { itemId } = ref
    const storage = find(ref)?.storage
    const item = ItemsStore.getState().itemById.get(itemId)
    // A ref whose item is gone, or whose key is not stored as a vector, keeps its name.
    if (!item || storage?.kind !== 'vector') return ref
    // The pairs of an item are worked out for its first vector key and reused for its others.
    const pairs = pairsOf.get(itemId) ?? vectorPairsOf(item, keyframesByItemId.get(itemId))
    pairsOf.set(itemId, pairs)
    const pair = pairs.find(({ property }) => property === storage.property)
    return pair ? { ...ref, property: pair.primary, keyframeId: storage.keyframeId } : ref
  }
}
