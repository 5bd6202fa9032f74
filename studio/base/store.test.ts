/*
 * Checks the store from outside and through an action of its own state: `createCounter` makes a
 * fresh one for each test, and a mocked listener records who was told what.
 */
import { expect, test, vi } from 'vitest'
import { createStore } from './store'

interface CounterState {
  count: number
  names: readonly string[]
  increase(): void
}

function createCounter() {
  return createStore<CounterState>((set, get) => ({
    count: 0,
    names: [],
    increase: () => set({ count: get().count + 1 }),
  }))
}

test('listeners get the new state and the one before, until they leave', () => {
  const store = createCounter()
  const before = store.getState()
  const listener = vi.fn()
  const leave = store.subscribe(listener)
  store.getState().increase()
  expect(listener).toHaveBeenCalledExactlyOnceWith(store.getState(), before)
  // The change made a new object, so the state taken earlier still counts 0.
  expect(before.count).toBe(0)
  leave()
  store.setState((state) => ({ count: state.count + 1 }))
  expect(store.getState().count).toBe(2)
  expect(listener).toHaveBeenCalledOnce()
})

test('a patch that changes nothing keeps the state and tells nobody', () => {
  const store = createCounter()
  const state = store.getState()
  const listener = vi.fn()
  store.subscribe(listener)
  // It must be the same list: a new empty one would differ by identity and count as a change.
  store.setState({ count: 0, names: state.names })
  expect(store.getState()).toBe(state)
  expect(listener).not.toHaveBeenCalled()
})
