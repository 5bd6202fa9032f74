/*
 * Keeps one state object and swaps it for a merged copy when a patch changes something.
 * `hideChange` gets the cell, the previous state and the patch, and the listeners are told only
 * when its answer is falsy.
 */
import { hideChange, type StoreCell } from './hidden-changes'

/** State that listeners follow. Records and lists in it are replaced, never changed in place. */
export interface Store<State> {
  getState(): State
  setState(patch: Partial<State> | ((state: State) => Partial<State>)): void
  /** The listener runs right after each change; the answer ends it. */
  subscribe(listener: (state: State, previous: State) => void): () => void
}

export function createStore<State extends object>(
  create: (set: Store<State>['setState'], get: () => State) => State,
): Store<State> {
  const listeners = new Set<(state: State, previous: State) => void>()
  let state: State

  const setState: Store<State>['setState'] = (patch) => {
    const changes = typeof patch === 'function' ? patch(state) : patch
    if (!changesState(state, changes)) return
    const previous = state
    state = { ...state, ...changes }
    if (!hideChange(cell, previous, changes)) cell.tell(previous)
  }
  const getState = () => state
  const cell: StoreCell = {
    get: getState,
    put: (next) => {
      state = next as State
    },
    tell: (previous) => {
      for (const listener of listeners) listener(state, previous as State)
    },
  }

  // Until `create` returns there is no state: `get` gives undefined, and `set` with any key in its
  // patch throws. Both are meant for actions that run later.
  state = create(setState, getState)
  return {
    getState,
    setState,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}

function changesState<State extends object>(state: State, changes: Partial<State>): boolean {
  // The second test catches a new key whose value is undefined, which `Object.is` alone would take
  // for unchanged.
  return (Object.keys(changes) as (keyof State)[]).some(
    (key) => !Object.is(state[key], changes[key]) || !(key in state),
  )
}
