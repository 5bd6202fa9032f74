import { captureCompositionSnapshot } from '../core/composition-snapshots'
import { CompositionsStore } from '../core/compositions-store'
import { ItemsStore } from '../core/items-store'
import { KeyframesStore } from '../core/keyframes-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { TransitionsStore } from '../core/transitions-store'
import type { CompositionSnapshot } from '../records'
import type { TimelineContent } from './composition-rules'

/**
 * Changes every timeline of the project wherever it is: open in the stores, held on the trail or stored. False when
 * the change leaves each as it is. Call it inside a command.
 */
export function changeEveryTimeline(
  change: <Content extends TimelineContent>(content: Content) => Content,
): boolean {
  const { activeCompositionId, stashStack, mainHolder } = CompositionNavigationStore.getState()
  const { compositions } = CompositionsStore.getState()
  const open = captureCompositionSnapshot(activeCompositionId)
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

function writeOpenTimeline({ items, transitions, keyframes }: CompositionSnapshot): void {
  ItemsStore.getState().setItems(items)
  if (transitions !== TransitionsStore.getState().transitions) {
    TransitionsStore.getState().setTransitions(transitions)
  }
  if (keyframes !== KeyframesStore.getState().keyframes) KeyframesStore.getState().setKeyframes(keyframes)
}

function isSameList<T>(a: readonly T[], b: readonly T[]): boolean {
  return a.every((entry, at) => entry === b[at])
}
