/*
 * Checks that the selection follows the stores when stepping through the history takes a selected
 * record away. The edits are ones the history can undo, and the selection is read again after each
 * step.
 */
import { beforeEach, expect, it } from 'vitest'
import { runHistoryCommand, stepEditorHistory } from './history'
import { ItemsStore } from './items-store'
import { addMarker } from './marker-commands'
import { SelectionStore } from './selection-store'
import { fillTimeline, makeClip, makeCrossfade } from './timeline-fixture'
import { TransitionsStore } from './transitions-store'

beforeEach(() => fillTimeline({ items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 50, 100)] }))

it('leaves a transition and a marker that are undone', () => {
  const crossfade = makeCrossfade('a', 'b')
  runHistoryCommand('ADD_TRANSITION', () => TransitionsStore.getState()._addTransition(crossfade))
  SelectionStore.getState().selectTransition(crossfade.id)
  stepEditorHistory('undo')
  expect(SelectionStore.getState().selectedTransitionIds).toEqual([])

  SelectionStore.getState().selectMarker(addMarker(10))
  stepEditorHistory('undo')
  expect(SelectionStore.getState().selectedMarkerId).toBeNull()
})

it('keeps a clip selected whose first piece was cut away, whichever way one steps', () => {
  const selected = () => SelectionStore.getState().selectedItemIds
  // This leaves 'rest', a piece of 'a', as the sole item. Undo brings back both 'a' and 'b', yet
  // only 'a' shares the origin of the lost selection; redo finds 'rest' in the same way.
  runHistoryCommand('REMOVE_WORDS', () =>
    ItemsStore.getState().setItems([makeClip('rest', 'V1', 0, 30, { originId: 'a' })]),
  )
  SelectionStore.getState().selectItems(['rest'])
  stepEditorHistory('undo')
  expect(selected()).toEqual(['a'])
  stepEditorHistory('redo')
  expect(selected()).toEqual(['rest'])
})
