/*
 * Runs the item commands against the shared stores and checks what they leave there: items,
 * tracks, keyframes, transitions and the names of the undo steps. Each test fills the timeline
 * from the fixture first, then calls commands and reads the stores again. `item` and `steps` ask
 * the stores anew on each call, so they show the state after the latest command. Several tests
 * take one step back to show that a command with effects in more than one place is a single step.
 */
import { expect, it } from 'vitest'
import type { Composition } from '../records'
import { CompositionsStore } from './compositions-store'
import { HistoryStore, stepEditorHistory } from './history'
import {
  addEffect,
  addItemOnNewTrack,
  addItems,
  addTopTrack,
  removeEffect,
  removeItems,
  setAudioEffects,
  updateItem,
} from './item-commands'
import type { ItemPatch } from './item-patch'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { addLinkedAudioLanes } from './linked-clips'
import { CompositionNavigationStore } from './navigation-store'
import { fillTimeline, makeClip, makeCrossfade } from './timeline-fixture'
import { TransitionsStore } from './transitions-store'

const item = (id: string) => ItemsStore.getState().itemById.get(id)
const steps = () => HistoryStore.getState().undoStack.map((entry) => entry.type)

it('leaves locked and missing tracks alone and edits the rest', () => {
  // V2 has no lock of its own. The lock sits on its parent group, so `held` counts as locked only
  // through the group.
  fillTimeline({
    items: [makeClip('open', 'V1', 0, 50), makeClip('held', 'V2', 0, 50)],
    tracks: { group: { isGroup: true, locked: true }, V2: { parentTrackId: 'group' } },
  })
  updateItem('held', { label: 'changed' })
  // `open` itself can be edited; the move is refused because the target track is locked.
  updateItem('open', { trackId: 'V2' })
  removeItems(['held'])
  setAudioEffects('held', [])
  expect(addEffect('held', { type: 'gpu-effect', gpuEffectType: 'gpu-blur', params: {} })).toBe('')
  expect(steps()).toEqual([])

  // A mixed list is filtered, not refused as a whole: of three new clips only the one on V1 goes
  // in, and below only `open` is removed.
  addItems(['V1', 'V2', 'nowhere'].map((trackId) => makeClip(`new-${trackId}`, trackId, 60, 70)))
  removeItems(['held', 'open'])
  expect([...ItemsStore.getState().itemById.keys()].sort()).toEqual(['held', 'new-V1'])
  expect(steps()).toEqual(['ADD_ITEMS', 'REMOVE_ITEMS'])
})

it('adds no clip that would play inside itself', () => {
  const scene = { id: 'scene', name: 'Scene', fps: 30, items: [], tracks: [] } as unknown as Composition
  CompositionsStore.getState().setCompositions([scene])
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50)] })
  // With `scene` open for editing, a clip that plays `scene` would contain itself. `loop` is
  // dropped, while `b` from the same call goes in.
  CompositionNavigationStore.setState({ activeCompositionId: 'scene' })
  const clip = { type: 'composition', compositionId: 'scene' } as ItemPatch
  addItems([makeClip('loop', 'V1', 60, 70, clip), makeClip('b', 'V1', 70, 80)])
  expect([item('loop'), item('b')?.id]).toEqual([undefined, 'b'])
})

it('leaves a video silent whose sound clip goes, also after a load', () => {
  const linked = { linkedGroupId: 'shot' }
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 50, linked), makeClip('sound', 'A1', 0, 50, linked)] })
  removeItems(['sound'])
  expect(item('shot')?.embeddedAudioMuted).toBe(true)
  const { items, tracks } = ItemsStore.getState()
  const videoHasAudioByMediaId = new Map([['media', true]])
  // The map says that the medium has sound, yet the pass must report no change, or the removed
  // sound would come back as a new lane.
  expect(addLinkedAudioLanes({ items, tracks, keyframes: [], videoHasAudioByMediaId }).changed).toBe(false)
  stepEditorHistory('undo')
  // One undo brings the sound back and clears the mute mark, so both belong to the same step.
  expect([item('sound')?.id, item('shot')?.embeddedAudioMuted]).toEqual(['sound', undefined])
})

it('removes keys and transitions with their clip in one step', () => {
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 50, 100)],
    transitions: [makeCrossfade('a', 'b')],
    keyframes: [{ itemId: 'b', properties: [] }],
  })
  removeItems(['b'])
  expect(TransitionsStore.getState().transitions).toEqual([])
  expect(KeyframesStore.getState().keyframes).toEqual([])
  stepEditorHistory('undo')
  expect(TransitionsStore.getState().transitions).toHaveLength(1)
  expect(KeyframesStore.getState().getKeyframesForItem('b')).toBeDefined()
})

it('takes the lanes and drivers of an effect away with it', () => {
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50)] })
  const effect = { type: 'gpu-effect' as const, gpuEffectType: 'gpu-blur', params: { radius: 4 } }
  // The same effect twice, so only the entry id in the property key tells their lanes apart.
  const [gone, kept] = [addEffect('a', effect), addEffect('a', effect)]
  for (const id of [gone, kept]) {
    KeyframesStore.getState()._addKeyframe('a', `effect:gpu-blur:${id}:radius`, 0, 1)
  }
  removeEffect('a', gone)
  expect(item('a')?.effects?.map((entry) => entry.id)).toEqual([kept])
  expect(KeyframesStore.getState().keyframes[0]?.properties.map((lane) => lane.property)).toEqual([
    `effect:gpu-blur:${kept}:radius`,
  ])
  // Removing the last effect takes the field away and leaves no empty list.
  removeEffect('a', kept)
  expect(item('a')).not.toHaveProperty('effects')
})

it('adds a track above all others and an item on a new one', () => {
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50)] })
  const top = addTopTrack()
  const { tracks } = ItemsStore.getState()
  expect(tracks.map((track) => track.order)).toEqual([top.order, 0])
  expect(top.order).toBeLessThan(0)
  // The track `new` exists only in the list given here, so the command has to store the tracks
  // before it adds the item.
  addItemOnNewTrack(makeClip('b', 'new', 0, 10), [{ ...top, id: 'new', order: -2 }, ...tracks])
  expect(item('b')?.trackId).toBe('new')
  stepEditorHistory('undo')
  // `toBe` asks for the very same array as before the command, not for an equal one.
  expect(ItemsStore.getState().tracks).toBe(tracks)
})
