/*
 * Holds the transitions of the open timeline and finds them by id or by the two clips they join.
 * Changes hand a new array to `set`; updates and removals that alter nothing leave the present
 * array in place. The finders read the state at the moment of the call and give undefined without
 * a match.
 */
import { createStore } from '@/base/store'
import type { Transition } from '../records'
import { patchRecord } from './patch-record'

interface TransitionsState {
  /** Of the open timeline. */
  transitions: Transition[]
  setTransitions(transitions: Transition[]): void
  _addTransition(transition: Transition): void
  _updateTransition(id: string, patch: Partial<Transition>): void
  _removeTransitionsForItems(itemIds: readonly string[]): void
}

export const TransitionsStore = createStore<TransitionsState>((set, get) => ({
  transitions: [],
  setTransitions: (transitions) => set({ transitions }),
  _addTransition: (transition) => set({ transitions: [...get().transitions, transition] }),
  _updateTransition(id, patch) {
    const { transitions } = get()
    const next = transitions.map((entry) => (entry.id === id ? patchRecord(entry, patch) : entry))
    // Compared by identity: an unknown id leaves the entries the same objects, so no new state is
    // set.
    if (next.some((entry, at) => entry !== transitions[at])) set({ transitions: next })
  },
  _removeTransitionsForItems(itemIds) {
    const gone = new Set(itemIds)
    const { transitions } = get()
    // Losing either clip is enough: removing b drops both a-b and b-c.
    const kept = transitions.filter((entry) => !gone.has(entry.leftClipId) && !gone.has(entry.rightClipId))
    if (kept.length < transitions.length) set({ transitions: kept })
  },
}))

export function findTransition(id: string): Transition | undefined {
  return TransitionsStore.getState().transitions.find((transition) => transition.id === id)
}

export function transitionBetween(leftClipId: string, rightClipId: string): Transition | undefined {
  // The order counts: a transition from a to b is not found by asking for b and a.
  return TransitionsStore.getState().transitions.find(
    (transition) => transition.leftClipId === leftClipId && transition.rightClipId === rightClipId,
  )
}
