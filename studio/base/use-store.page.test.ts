/*
 * Mounts two components that read the same store through `useStore` and counts how often each
 * draws. A state change must reach a component only through the value its selector answers.
 */
import { act, createElement, Fragment } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { createStore } from './store'
import { useStore } from './use-store'

const store = createStore(() => ({ names: ['cut'], frame: 0 }))
const countDraws = { NameList: 0, NameCount: 0 }

function NameList() {
  countDraws.NameList++
  return useStore(store, (state) => state.names.map((name) => name.toUpperCase())).join()
}

function NameCount() {
  countDraws.NameCount++
  return String(useStore(store, (state) => state.names.length))
}

test('a view follows what it reads and nothing else, also when its selector builds a new list', () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const element = document.createElement('div')
  const root = createRoot(element)
  act(() => root.render(createElement(Fragment, null, createElement(NameList), createElement(NameCount))))
  act(() => store.setState({ frame: 1 }))
  // The new frame makes a new state, so the mapping selector builds a new array and NameList draws
  // a second time. The length is still the number 1, so NameCount does not.
  expect(countDraws).toEqual({ NameList: 2, NameCount: 1 })
  act(() => store.setState({ names: ['cut', 'trim'] }))
  expect(element.textContent).toBe('CUT,TRIM2')
  act(() => root.unmount())
})
