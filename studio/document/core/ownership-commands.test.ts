/*
 * Follows the marks that hand edits leave on an agent-made clip through the real stores and the
 * history. Clip a carries madeByAgent and clip b does not, which shows who gets marked. The type
 * of the history group tells the two authors apart: AGENT_EDIT leaves no marks, while SET_PROPERTY
 * and the item command do. The last test then resets some of the marked groups and undoes that
 * reset.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from './history'
import { updateItem } from './item-commands'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { resetToAgentVersion } from './ownership-commands'
import { fillTimeline, makeClip } from './timeline-fixture'

const item = () => ItemsStore.getState().items[0]!
/**
 * Looks only at the first lane of the first container, which is enough as long as a test animates
 * a single property.
 */
const opacityKeys = () => KeyframesStore.getState().keyframes[0]?.properties[0]?.keyframes
const byHand = (run: () => void) => HistoryStore.getState().group({ type: 'SET_PROPERTY' }, run)
const byAgent = (run: () => void) => HistoryStore.getState().group({ type: 'AGENT_EDIT' }, run)

beforeEach(() => {
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 50, { volume: -6, ownership: { madeByAgent: { callId: 'call' } } }),
      makeClip('b', 'V1', 50, 90, { volume: -6 }),
    ],
  })
})

it('marks what a person changes of the agent’s work until it is put back', () => {
  updateItem('a', { volume: -3 })
  updateItem('a', { volume: -1 })
  updateItem('b', { volume: -1 })
  // The mark holds the -6 that the agent set, not the -3 between the two edits.
  expect(item().ownership?.manual).toEqual({ volume: { agentValue: -6 } })
  expect(ItemsStore.getState().itemById.get('b')).not.toHaveProperty('ownership')
  updateItem('a', { volume: -6 })
  // With the agent's value back, the whole manual record goes, not just its entry.
  expect(item().ownership).toEqual({ madeByAgent: { callId: 'call' } })
})

it('leaves the agent’s own edits unmarked, and the undo of one gives back the very same item', () => {
  const before = item()
  byAgent(() => ItemsStore.getState()._updateItem('a', { volume: -9 }))
  const after = item()
  expect(after.ownership?.manual).toBeUndefined()
  stepEditorHistory('undo')
  // Checked with toBe: undo and redo must return the same object, not an equal copy.
  expect(item()).toBe(before)
  stepEditorHistory('redo')
  expect(item()).toBe(after)
})

it('drops the marks of a hand edit with its undo', () => {
  updateItem('a', { volume: -3 })
  stepEditorHistory('undo')
  expect(item().ownership).toEqual({ madeByAgent: { callId: 'call' } })
})

it('resets values and keys to the agent’s version in one step', () => {
  const { _addKeyframe, _updateKeyframe } = KeyframesStore.getState()
  // Added outside byHand, so this key with its value of 0.5 belongs to the state that the reset
  // must bring back.
  const key = _addKeyframe('a', 'opacity', 0, 0.5)
  byHand(() => {
    _updateKeyframe('a', 'opacity', key, { value: 1 })
    _addKeyframe('a', 'opacity', 20, 0)
    // Setting undefined takes the volume off the item. That is a change by hand too, and it is
    // marked with the others.
    ItemsStore.getState()._updateItem('a', { volume: undefined, label: 'mine' })
  })
  expect(Object.keys(item().ownership?.manual ?? {}).sort()).toEqual(['label', 'opacity', 'volume'])

  resetToAgentVersion('a', ['opacity', 'volume'])
  expect(opacityKeys()).toMatchObject([{ id: key, value: 0.5 }])
  expect(item()).toMatchObject({ volume: -6, label: 'mine' })
  // The label was not among the groups to reset, so it keeps both the person's value and its mark.
  expect(Object.keys(item().ownership?.manual ?? {})).toEqual(['label'])
  stepEditorHistory('undo')
  // One undo brings back both keys and the missing volume, though the reset wrote to two stores.
  expect(opacityKeys()).toHaveLength(2)
  expect(item()).not.toHaveProperty('volume')
})
