import { useMemo, useSyncExternalStore } from 'react'
import { tellView } from './late-views'
import type { Store } from './store'

type Subscribe = (draw: () => void) => () => void

/** One function a store: a timeline has thousands of views that follow the same few. */
const subscribes = new WeakMap<object, Subscribe>()

/** What a view reads of a store; the view draws again when that is another value. */
export function useStore<State, Value>(store: Store<State>, select: (state: State) => Value): Value {
  let subscribe = subscribes.get(store)
  if (!subscribe) {
    subscribe = (draw) => store.subscribe(() => tellView(draw))
    subscribes.set(store, subscribe)
  }
  // A selector that builds a new list must answer the same one while the state stays, or React never settles.
  const readSelection = useMemo(() => {
    let selection: { state: State; value: Value } | null = null
    return () => {
      const state = store.getState()
      if (selection?.state !== state) selection = { state, value: select(state) }
      return selection.value
    }
  }, [store, select])
  return useSyncExternalStore(subscribe, readSelection, readSelection)
}
