/*
 * Runs one change over all the places that hold a timeline, and over history snapshots when the
 * change must last. Identity carries the result: a change returns the very object it was given
 * when it has nothing to do, and only what comes back different is written to the stores. A change
 * that copies its input regardless would cause writes and be reported as a change.
 */
import { captureCompositionSnapshot } from '../core/composition-snapshots'
import { CompositionsStore } from '../core/compositions-store'
import { runLastingChange } from '../core/history'
import type { StepName } from '../core/history-labels'
import { ItemsStore } from '../core/items-store'
import { KeyframesStore } from '../core/keyframes-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { TransitionsStore } from '../core/transitions-store'
import type { CompositionSnapshot, EditorSnapshot } from '../records'
import type { TimelineContent } from './composition-rules'

/**
 * Generic, because the same function receives snapshots, held timelines and compositions, and must
 * hand back each with its other fields.
 */
type TimelineChange = <Content extends TimelineContent>(content: Content) => Content

/**
 * Changes every timeline of the project wherever it is: open in the stores, held on the trail or stored. False when
 * the change leaves each as it is. Call it inside a command.
 */
export function changeEveryTimeline(change: TimelineChange): boolean {
  const { activeCompositionId, stashStack, mainHolder } = CompositionNavigationStore.getState()
  const { compositions } = CompositionsStore.getState()
  const open = captureCompositionSnapshot(activeCompositionId)
  // All results are worked out before the first write, so a change that throws here leaves the
  // stores untouched.
  const nextOpen = change(open)
  const nextStash = stashStack.map((timeline) => change(timeline))
  const nextMain = mainHolder && change(mainHolder)
  const nextCompositions = compositions.map((composition) => change(composition))

  const isHeldSame = nextMain === mainHolder && isSameList(nextStash, stashStack)
  const areRecordsSame = isSameList(nextCompositions, compositions)
  if (nextOpen !== open) writeOpenTimeline(nextOpen)
  if (!isHeldSame) CompositionNavigationStore.setState({ stashStack: nextStash, mainHolder: nextMain })
  if (!areRecordsSame) CompositionsStore.getState().setCompositions(nextCompositions)
  return nextOpen !== open || !isHeldSame || !areRecordsSame
}

/** The same as a change that cannot be undone: no step brings back what it takes away. */
export function changeEveryTimelineForGood(name: StepName, change: TimelineChange): void {
  // The first callback changes the live stores, the second rewrites a snapshot by the same rule.
  runLastingChange(
    name,
    () => changeEveryTimeline(change),
    (snapshot) => changeSnapshotTimelines(snapshot, change),
  )
}

export function changeSnapshotTimelines(snapshot: EditorSnapshot, change: TimelineChange): EditorSnapshot {
  const changeList = <Content extends TimelineContent>(contents: Content[]) => {
    const next = contents.map((content) => change(content))
    return isSameList(next, contents) ? contents : next
  }
  // The snapshot is itself a timeline; its two lists hold further ones. With both lists the same,
  // `next` is the snapshot itself if the change left that alone too.
  const next = change(snapshot)
  const compositions = changeList(snapshot.compositions)
  const heldTimelines = changeList(snapshot.heldTimelines)
  const isSame = compositions === snapshot.compositions && heldTimelines === snapshot.heldTimelines
  return isSame ? next : { ...next, compositions, heldTimelines }
}

function writeOpenTimeline({ items, transitions, keyframes }: CompositionSnapshot): void {
  ItemsStore.getState().setItems(items)
  // A change that touches only items leaves these stores without a write.
  if (transitions !== TransitionsStore.getState().transitions) {
    TransitionsStore.getState().setTransitions(transitions)
  }
  if (keyframes !== KeyframesStore.getState().keyframes) KeyframesStore.getState().setKeyframes(keyframes)
}

/**
 * Lengths are not compared: each caller passes a list mapped from the other, so they agree.
 */
function isSameList<T>(a: readonly T[], b: readonly T[]): boolean {
  return a.every((entry, at) => entry === b[at])
}
