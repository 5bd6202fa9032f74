/*
 * Checks the commands that edit custom shaders against the real document stores, and the lookups
 * that tell where a shader is used. Before each test the stores are filled with clips, a locked
 * track, a transition, keyframes and a nested composition that use one shader. The tests then look
 * at what a command changed in each store and how many undo steps it left.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type {
  Composition,
  CustomShaderDefinition,
  EffectValues,
  ItemKeyframes,
  TimelineItem,
} from '@/document/records'
import {
  addShaderLayer,
  applyShader,
  duplicateShader,
  pasteTransitionLook,
  removeShader,
  setShaderValues,
  setTransitionShader,
  updateShader,
} from './shader-commands'
import { inputReach, shaderEffectUses, shaderTransitionUses } from './shader-uses'

const amount = { name: 'amount', type: 'number', min: 0, max: 1, default: 0.5 } as const
const center = { name: 'center', type: 'point', default: [0.5, 0.5] } as const
/**
 * The point control `center` is stored as two values, `centerX` and `centerY`, while the input
 * `map` holds the id of a layer.
 */
const mist: CustomShaderDefinition = {
  id: 'mist',
  name: 'Mist',
  description: '',
  kind: 'effect',
  form: 'function',
  source: '',
  space: 'display',
  alpha: 'premultiplied',
  controls: [amount, { ...center, default: [0.5, 0.5] }],
  inputs: [{ name: 'map', required: false, consume: true, filter: 'linear', wrap: 'clamp' }],
  origin: { library: 'mist', version: 2, author: 'Quobrix' },
}

function drawnByMist(params: EffectValues): Pick<TimelineItem, 'effects'> {
  // An effect names its shader by type, `shader-` and the id. The keyframe properties below repeat
  // that type together with the effect's id.
  return { effects: [{ id: 'fx', effect: { type: 'gpu-effect', gpuEffectType: 'shader-mist', params } }] }
}

function keysOf(itemId: string, ...properties: string[]): ItemKeyframes {
  return {
    itemId,
    properties: properties.map((property) => ({
      property,
      keyframes: [{ id: property, frame: 0, value: 1, easing: 'linear' }],
    })),
  }
}

const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const paramsOf = (id: string) => itemOf(id).effects?.map(({ effect }) => effect.params)
const lanesOf = (id: string) =>
  KeyframesStore.getState()
    .getKeyframesForItem(id)
    ?.properties.map(({ property }) => property)
const undoCount = () => HistoryStore.getState().undoStack.length

beforeEach(() => {
  const values = { amount: 0.8, centerX: 0.1, centerY: 0.2, map: 'b' }
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 50, drawnByMist(values)),
      makeClip('b', 'V1', 50, 100),
      makeClip('c', 'V1', 100, 150),
      makeClip('held', 'V2', 0, 50),
    ],
    tracks: { V2: { locked: true } },
    transitions: [
      { ...makeCrossfade('a', 'b'), presentation: 'shader', shaderId: 'mist', shaderValues: values },
    ],
    keyframes: [keysOf('a', 'effect:shader-mist:fx:amount', 'effect:shader-mist:fx:centerX', 'opacity')],
  })
  // Lies outside the open timeline, so that a test can tell whether a command reaches nested
  // compositions too.
  const nested = makeClip('inner', 'V1', 0, 10, drawnByMist({ amount: 0.1 }))
  CompositionsStore.getState().setCompositions([
    { id: 'nested', items: [nested], tracks: [], transitions: [], keyframes: [] } as unknown as Composition,
  ])
  ShadersStore.getState().setShaders([mist])
  // Comes last, so that filling the stores leaves nothing to undo and each test counts its steps
  // from zero.
  HistoryStore.getState().clearHistory()
})

describe('a changed shader', () => {
  it('keeps its values and keys where controls are renamed, in every timeline and one step', () => {
    // Only `amount` is renamed; `center` stays as it was, so its values and its lane must come
    // through untouched.
    const changed = { ...mist, controls: [{ ...amount, name: 'mix' }, mist.controls[1]!] }
    const report = updateShader(changed, { controls: { amount: 'mix' } })
    expect(report).toEqual({ droppedKeys: [], renamedKeys: [['amount', 'mix']] })
    expect(paramsOf('a')).toEqual([{ mix: 0.8, centerX: 0.1, centerY: 0.2, map: 'b' }])
    expect(lanesOf('a')).toEqual(['effect:shader-mist:fx:mix', 'effect:shader-mist:fx:centerX', 'opacity'])
    expect(TransitionsStore.getState().transitions[0]?.shaderValues).toMatchObject({ mix: 0.8 })
    // 0.8 comes from clip `a` in the open timeline and 0.1 from `inner` in the nested composition.
    expect(shaderEffectUses('mist').map(({ params }) => params.mix)).toEqual([0.8, 0.1])
    expect(undoCount()).toBe(1)
    // One step back has to restore the values of the clip as they were, under the old name.
    stepEditorHistory('undo')
    expect(paramsOf('a')).toEqual([{ amount: 0.8, centerX: 0.1, centerY: 0.2, map: 'b' }])
  })

  it('drops what has no successor of its type', () => {
    // The number `amount` takes over the name of the point. The two halves of the old `center`
    // then have no successor, and `map` goes with the inputs.
    const changed = { ...mist, controls: [{ ...amount, name: 'center' }], inputs: [] }
    expect(updateShader(changed, { controls: { amount: 'center' } })).toEqual({
      droppedKeys: ['centerX', 'centerY', 'map'],
      renamedKeys: [['amount', 'center']],
    })
    expect(paramsOf('a')).toEqual([{ center: 0.8 }])
    // The lane of `amount` moves to the new name, the one of `centerX` is dropped, and the clip's
    // own opacity is not touched.
    expect(lanesOf('a')).toEqual(['effect:shader-mist:fx:center', 'opacity'])
  })
})

it('removes a shader alone, or with all that it draws', () => {
  // Without the flag just the definition goes: no use is removed, and both effects still name the
  // shader.
  expect(removeShader('mist')).toBe(0)
  expect(shaderEffectUses('mist')).toHaveLength(2)
  // Brings the definition back, so that the second removal starts from the same document.
  stepEditorHistory('undo')
  expect(removeShader('mist', true)).toBe(2)
  expect([...shaderEffectUses('mist'), ...shaderTransitionUses('mist')]).toEqual([])
  // Keyframes of the removed effect go with it, while those of the clip itself stay.
  expect(lanesOf('a')).toEqual(['opacity'])
  // A clip whose last effect was removed has no list at all, not an empty one.
  expect(itemOf('a').effects).toBeUndefined()
})

it('moves the uses of one layer to a copy', () => {
  // Names one clip and one transition to move to the copy; the nested clip is not named and stays
  // with the original.
  duplicateShader('mist', 'fog', 'Fog', 'a', 'a-b')
  expect(ShadersStore.getState().shaders[1]).toMatchObject({
    id: 'fog',
    name: 'Fog',
    origin: { author: 'Quobrix' },
  })
  // The copy keeps the author but not the link to the library entry.
  expect(ShadersStore.getState().shaders[1]?.origin?.library).toBeUndefined()
  expect(shaderEffectUses('fog').map(({ itemId }) => itemId)).toEqual(['a'])
  expect(shaderEffectUses('mist').map(({ itemId }) => itemId)).toEqual(['inner'])
  expect(shaderTransitionUses('fog')).toEqual([{ transitionId: 'a-b', open: true }])
  // The lane has to follow the effect to its new type, or its keys would no longer belong to
  // anything.
  expect(lanesOf('a')?.[0]).toBe('effect:shader-fog:fx:amount')
})

it('applies a shader to the layers that take edits, at a place in their stacks', () => {
  // Of four ids two get the effect: `missing` does not exist and `held` is on a locked track.
  // Place 0 puts it before the effect `a` already has.
  const added = applyShader(['a', 'missing', 'held', 'b'], 'mist', { amount: 1 }, 0)
  expect(added).toHaveLength(2)
  expect(itemOf('a').effects?.map(({ id }) => id)).toEqual([added[0]!.id, 'fx'])
  expect(itemOf('held').effects).toBeUndefined()
  // Merges into the values that are there, so `amount` is still 1 afterwards.
  setShaderValues('b', added[1]!.id, { centerX: 0 })
  expect(paramsOf('b')).toEqual([{ amount: 1, centerX: 0 }])
})

it('adds a layer over the canvas to the end of the content, and one frame beyond it', () => {
  const canvas = { width: 640, height: 360, fps: 30 }
  // The content ends at frame 150, so a layer at 30 without a length of its own gets 150 − 30 =
  // 120 frames.
  const { item, effect } = addShaderLayer({
    shaderId: 'mist',
    canvas,
    params: {},
    at: 30,
    durationInFrames: 0,
  })
  expect(itemOf(item.id)).toMatchObject({
    from: 30,
    durationInFrames: 120,
    label: 'Mist',
    shapeType: 'rectangle',
    effects: [effect],
    transform: { x: 0, y: 0, width: 640, height: 360 },
  })
  // Frame 500 lies past the end, where the same sum would be negative; the layer still gets one
  // frame.
  const late = addShaderLayer({ shaderId: 'mist', canvas, params: {}, at: 500 })
  expect(late.item.durationInFrames).toBe(1)
  expect(undoCount()).toBe(2)
})

it('draws a transition with a shader, adding it at a cut that has none', () => {
  // The transition is there already, so it keeps its id and its 10 frames and just changes its
  // shader.
  expect(setTransitionShader({ transitionId: 'a-b' }, 'fog', { amount: 1 })).toBe('a-b')
  expect(setTransitionShader({ transitionId: 'missing' }, 'fog', {})).toBeUndefined()
  // Clips `b` and `c` meet at frame 100 without a transition, so one is added there.
  const id = setTransitionShader({ leftClipId: 'b', rightClipId: 'c', durationInFrames: 8 }, 'fog', {})
  expect(TransitionsStore.getState().transitions).toMatchObject([
    { id: 'a-b', shaderId: 'fog', shaderValues: { amount: 1 }, durationInFrames: 10 },
    { id, presentation: 'shader', shaderId: 'fog', durationInFrames: 8 },
  ])
  // Clip `b` lies between these two, so they share no cut and nothing is added.
  expect(setTransitionShader({ leftClipId: 'a', rightClipId: 'c' }, 'fog', {})).toBeUndefined()
  // The two calls that worked left a step each; the two that found no place left none.
  expect(undoCount()).toBe(2)
})

it('pastes a look with its shader under a new id, and nothing where it does not fit', () => {
  const look = { presentation: 'shader', timing: 'linear', shaderId: 'mist', shaderValues: {} } as const
  // A failed paste must not leave its shader behind, which is why the store is counted next.
  expect(pasteTransitionLook('missing', look, [mist])).toBe(false)
  expect(ShadersStore.getState().shaders).toHaveLength(1)
  expect(pasteTransitionLook('a-b', look, [mist])).toBe(true)
  const copy = ShadersStore.getState().shaders[1]!
  // The id `mist` is already taken in this document, so the pasted shader gets another, and the
  // transition has to point to that one.
  expect(copy.id).not.toBe('mist')
  expect(TransitionsStore.getState().transitions[0]?.shaderId).toBe(copy.id)
})

it('follows layer inputs as far as they reach', () => {
  // Together with the setup this closes a ring: `a` takes `b` as its map, `b` takes `c` and `c`
  // takes `a`. The search has to end all the same.
  applyShader(['b'], 'mist', { map: 'c' })
  applyShader(['c'], 'mist', { map: 'a' })
  expect([...inputReach('a')].sort()).toEqual(['a', 'b', 'c'])
  // A layer without shader effects reaches nothing, not even itself.
  expect(inputReach('held').size).toBe(0)
})
