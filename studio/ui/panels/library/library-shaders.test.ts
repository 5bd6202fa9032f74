/*
 * Checks the commands that bring a library shader into the project, run against the real editor
 * stores. Each test starts from the same small timeline with no project shaders, carries out a
 * command, then undoes it to see that the shader and its use on the timeline leave together. The
 * shaders themselves come from the loaded library, the first of each kind.
 */
import { beforeEach, expect, test } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { planTransitionAtCut } from '@/editing/clips/transition-placement'
import type { LibraryShader } from '@/gpu/records'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { addLibraryShaderLayer, applyLibraryShader, setLibraryTransition } from './library-shaders'

let entries: readonly LibraryShader[]

const item = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * A clip without effects reads as an empty list, so it can be compared with [] directly.
 */
const effectsOf = (id: string) => item(id).effects?.map(({ effect }) => effect.gpuEffectType) ?? []
const shaderCount = () => ShadersStore.getState().shaders.length
const first = (kind: LibraryShader['kind']) => entries.find((entry) => entry.kind === kind)!

beforeEach(async () => {
  entries = await loadShaderLibrary()
  ShadersStore.getState().setShaders([])
  // Clip a ends at frame 100, where b starts on the same track, which gives the transition test
  // its cut.
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200), makeClip('sound', 'A1', 0, 100)],
  })
})

test('a shader goes onto pictures alone, and the project keeps one copy of it', () => {
  expect(applyLibraryShader(first('effect'), ['sound'])).toBe(false)
  expect(shaderCount()).toBe(0)
  expect(applyLibraryShader(first('effect'), ['a', 'sound'])).toBe(true)
  expect(applyLibraryShader(first('effect'), ['b'])).toBe(true)
  expect([shaderCount(), effectsOf('sound')]).toEqual([1, []])
  expect(effectsOf('a')).toEqual(effectsOf('b'))
  // Two undos, one for each call that answered true. The refused call at the top left no step
  // behind.
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect([shaderCount(), effectsOf('a')]).toEqual([0, []])
})

test('a shader that draws by itself gets a selected layer, in one step', () => {
  addLibraryShaderLayer(first('generator'))
  const [added] = SelectionStore.getState().selectedItemIds
  expect(item(added!)).toMatchObject({ type: 'shape', from: 0, durationInFrames: 150 })
  stepEditorHistory('undo')
  // The three items are those of the setup, so a single undo took back both the layer and the
  // shader.
  expect([shaderCount(), ItemsStore.getState().items.length]).toEqual([0, 3])
})

test('a transition shader comes and goes with its transition', () => {
  const place = planTransitionAtCut(item('a'), item('b'), [], 30)!
  const [id] = setLibraryTransition(first('transition'), [place])
  expect(TransitionsStore.getState().transitions[0]).toMatchObject({ id, presentation: 'shader' })
  expect(shaderCount()).toBe(1)
  stepEditorHistory('undo')
  expect([shaderCount(), TransitionsStore.getState().transitions.length]).toEqual([0, 0])
  // The left clip does not exist, so the cut is refused, no id comes back and the shader is not
  // kept.
  expect(setLibraryTransition(first('transition'), [{ ...place, leftClipId: 'gone' }])).toEqual([])
  expect(shaderCount()).toBe(0)
})
