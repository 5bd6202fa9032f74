/*
 * Runs edit_shader through the editor fixture and checks both the receipt and the stores behind
 * it. The setup before each test puts one effect shader in the project, in use on clip a, so a
 * test can update, remove or rebind it at once. The successful cases look at shaders, effects,
 * transitions and undo; the refused ones look at the error code, its pointer and an untouched
 * document.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { CustomShaderDefinition } from '@/document/records'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * The controls cover three ways of storing a value: a number bounded by 0 and 1, a point that
 * splits in two, and an angle that wraps. The input is optional, so the effect on clip a is valid
 * without a binding.
 */
const MIST: CustomShaderDefinition = {
  id: 'mist',
  name: 'Mist',
  description: 'Fog',
  kind: 'effect',
  form: 'function',
  source: 'fn shade() -> vec4f { return source(fx.uv) * params.amount; }',
  space: 'display',
  alpha: 'premultiplied',
  controls: [
    { name: 'amount', type: 'number', min: 0, max: 1, default: 0.5 },
    { name: 'center', type: 'point', default: [0.5, 0.5] },
    { name: 'turn', type: 'angle', default: 0, range: 'wrap' },
  ],
  inputs: [{ name: 'map', required: false, consume: true, filter: 'linear', wrap: 'clamp' }],
}

/**
 * The client id lets a later operation in the same call name this shader as client:wipe, before it
 * has an id in the project.
 */
const WIPE = {
  type: 'create',
  clientId: 'wipe',
  name: 'Wipe',
  description: 'Wipes',
  kind: 'transition',
  source: 'fn transition() -> vec4f { return mix(getFromColor(fx.uv), getToColor(fx.uv), fx.progress); }',
}

beforeEach(() => {
  openEditor()
  // Clips a and b meet at frame 100, while b ends at 200 and late starts at 250. That gives one
  // cut that can take a transition and one pair that can't.
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, {
        effects: [
          { id: 'fx', effect: { type: 'gpu-effect', gpuEffectType: 'shader-mist', params: { amount: 1 } } },
        ],
      }),
      makeClip('b', 'V1', 100, 200),
      makeClip('late', 'V1', 250, 300),
    ],
  })
  ShadersStore.getState().setShaders([MIST])
})

const edit = (...operations: object[]) => startRun().call('edit_shader', { summary: 'Shade', operations })
const effectsOf = (id: string) => ItemsStore.getState().itemById.get(id)?.effects

it('makes a transition shader and draws a cut with it in one call and one undo step', async () => {
  const cut = { type: 'set_transition', leftItemId: 'a', rightItemId: 'b', shaderId: 'client:wipe' }
  const { call, asked } = startRun()
  const receipt = await call('edit_shader', {
    summary: 'Wipe',
    operations: [WIPE, { ...cut, durationFrames: 20 }],
  })
  expect(receipt).toMatchObject({ status: 'success', data: { transitions: [{}] } })
  // The real id is read from the store, after MIST, to prove that the transition refers to it and
  // not to the client:wipe reference.
  const [, { id }] = ShadersStore.getState().shaders as [CustomShaderDefinition, CustomShaderDefinition]
  expect(TransitionsStore.getState().transitions).toMatchObject([{ shaderId: id, durationInFrames: 20 }])
  expect(asked[0]?.details.slice(0, 2)).toEqual([
    'Create the transition shader “Wipe”.',
    'Draw a new transition at a cut with “Wipe”.',
  ])
  // One undo entry covers both operations, so a single undo has to take away the transition and
  // the shader together.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  stepEditorHistory('undo')
  expect(ShadersStore.getState().shaders).toEqual([MIST])
  expect(TransitionsStore.getState().transitions).toEqual([])
})

it('makes one copy of a library shader for all operations that name it', async () => {
  const { loadShaderLibrary } = await import('@/gpu/shaders/shader-library')
  // Takes whichever effect the library lists first, so the test doesn't depend on a particular
  // entry.
  const entry = (await loadShaderLibrary()).find(({ kind }) => kind === 'effect')!
  const apply = { type: 'apply', shaderId: `library:${entry.id}` }
  const receipt = await edit({ ...apply, itemIds: ['b'] }, { ...apply, itemIds: ['late'] })
  expect(receipt).toMatchObject({
    status: 'success',
    data: { effects: [{ itemId: 'b' }, { itemId: 'late' }] },
  })
  // Array matching also compares length: a second copy for the clip late would make three shaders
  // and fail.
  expect(ShadersStore.getState().shaders).toMatchObject([MIST, { origin: { library: entry.id } }])
})

it('stores a point as two values, takes any angle that wraps, and keeps values under a new name', async () => {
  // 800 is more than two full turns, yet must come back unchanged because the control wraps. The
  // effect's amount isn't named here and must stay 1.
  const values = { center: [0.25, 0.75], turn: 800 }
  await edit({ type: 'set_values', itemId: 'a', effectId: 'fx', values })
  expect(effectsOf('a')).toMatchObject([
    { effect: { params: { amount: 1, centerX: 0.25, centerY: 0.75, turn: 800 } } },
  ])
  const [amount, ...controls] = MIST.controls
  // Renames the first control and edits the source in the same operation, so code and controls
  // agree afterwards. The old value 1 must turn up under density; the default 0.5 would show that
  // it was lost.
  await edit({
    type: 'update',
    shaderId: 'mist',
    controls: [{ ...amount, name: 'density' }, ...controls],
    edits: [{ find: 'params.amount', replace: 'params.density' }],
  })
  expect(effectsOf('a')).toMatchObject([{ effect: { params: { density: 1, turn: 800 } } }])
  expect(ShadersStore.getState().shaders[0]?.source).toContain('params.density')
})

it('keeps what a call applies and removes in one from losing its shader', async () => {
  const remove = { type: 'remove', shaderId: 'mist' }
  const apply = { type: 'apply', shaderId: 'mist', itemIds: ['b'] }
  const codeOf = async (...operations: object[]) => (await edit(...operations)).data
  // Operations are planned in order: the removal comes first, so the apply at index 1 no longer
  // finds the shader.
  expect(await codeOf({ ...remove, detach: true }, apply)).toMatchObject({
    errors: [{ code: 'shader_not_found', pointer: '/operations/1/shaderId' }],
  })
  // Clears the use on clip a, so the only one left is the one that the same call plans for b. The
  // removal must count that planned use.
  ItemsStore.getState()._updateItem('a', { effects: [] })
  expect(await codeOf(apply, remove)).toMatchObject({
    errors: [{ code: 'shader_in_use', pointer: '/operations/1/shaderId' }],
  })
  // Neither call got as far as its commit, so b never received an effect.
  expect(effectsOf('b')).toBeUndefined()
})

// Rows give a title, the operation, part of the error code and the end of the pointer. In the
// overlap row, “aa” occurs in “aaa” at 0 and again at 1, so the edit is ambiguous. The row for
// clips that do not meet names an effect shader too, which shows that the gap is reported before
// the wrong kind.
it.each<[string, object, string, string]>([
  ['an unknown shader', { type: 'apply', shaderId: 'mits', itemIds: ['b'] }, 'shader_not_found', '/shaderId'],
  [
    'a value beyond its range',
    { type: 'set_values', itemId: 'a', effectId: 'fx', values: { amount: 2 } },
    'value_out_of_range',
    '/values/amount',
  ],
  [
    'an effect that would read itself',
    { type: 'set_values', itemId: 'a', effectId: 'fx', inputs: { map: 'a' } },
    'input_cycle',
    '/inputs/map',
  ],
  [
    'an input that its uses would lack',
    { type: 'update', shaderId: 'mist', inputs: [{ name: 'map', required: true }] },
    'input_not_bound',
    '/inputs/map',
  ],
  [
    'an edit of a text that overlaps itself',
    { type: 'update', shaderId: 'mist', source: 'aaa', edits: [{ find: 'aa', replace: 'b' }] },
    'edit_not_unique',
    '/edits/0/find',
  ],
  [
    'an effect between clips',
    { type: 'set_transition', leftItemId: 'a', rightItemId: 'b', shaderId: 'mist' },
    'kind_mismatch',
    '/shaderId',
  ],
  [
    'clips that do not meet',
    { type: 'set_transition', leftItemId: 'b', rightItemId: 'late', shaderId: 'mist' },
    'not_adjacent',
    '/rightItemId',
  ],
  ['the removal of a shader in use', { type: 'remove', shaderId: 'mist' }, 'shader_in_use', '/shaderId'],
  [
    'code without its entry',
    { ...WIPE, source: 'fn shade() -> vec4f { return vec4f(1); }' },
    'shader_',
    '/source',
  ],
])('refuses %s', async (_, operation, code, field) => {
  const receipt = await edit(operation)
  expect(receipt.status).toBe('invalid')
  // The code is matched as a part, so the last row can ask for “shader_” and accept a code that
  // goes on from there.
  expect(receipt.data).toMatchObject({
    errors: [{ code: expect.stringContaining(code), pointer: `/operations/0${field}` }],
  })
  expect(HistoryStore.getState().undoStack).toEqual([])
})
