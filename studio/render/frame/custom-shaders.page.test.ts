/*
 * Runs custom shaders through the real renderer and reads pixels back. One film is opened per
 * case, with the shaders synced before the renderer so that it finds them. The shaders write their
 * inputs as colours, which lets the tests check times, lengths and layer inputs by exact values.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import type { EffectValues, TimelineItem, Transition } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { passTimeSlowly } from '@/gpu/shaders/kind-clock-fixture'
import { makeComposition, makeSolid, makeTransition } from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

passTimeSlowly()

beforeAll(registerBuiltInEffects)

const open: TestRenderer[] = []

// Taking the films out of the list while disposing of them keeps the next test from disposing of
// them again. The synced shaders are shared, so they are emptied as well.
afterEach(() => {
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
  syncCustomShaders([])
})

/**
 * The pair "eats" and "sees" differs just in whether the input layer is consumed. The last one
 * returns a whole number where a vec4f is due, so it can't compile.
 */
const SHADERS = [
  {
    id: 'clock',
    kind: 'effect',
    source: 'fn shade() -> vec4f { return vec4f(fx.time, fx.layerTime, fx.progress, 1.0); }',
  },
  {
    id: 'bars',
    kind: 'generator',
    source: 'fn shade() -> vec4f { return vec4f(vec3f(f32(i32(fx.coord.x / params.size) % 2 == 0)), 1.0); }',
    controls: [{ name: 'size', type: 'number', min: 40, max: 100, default: 80, unit: 'px' }],
  },
  {
    id: 'push',
    kind: 'transition',
    source: `fn transition() -> vec4f {
  let x = fx.uv.x + fx.progress;
  if (x < 1.0) { return getFromColor(vec2f(x, fx.uv.y)); }
  return getToColor(vec2f(x - 1.0, fx.uv.y));
}`,
  },
  ...[true, false].map((consume) => ({
    id: consume ? 'eats' : 'sees',
    kind: 'effect',
    source: 'fn shade() -> vec4f { return vec4f(input_other(fx.uv).r, 0.0, 1.0, 1.0); }',
    inputs: [{ name: 'other', consume }],
  })),
  { id: 'broken', name: 'broken', kind: 'effect', source: 'fn shade() -> vec4f { return 1; }' },
]

/**
 * A white solid, so that a pixel which stays white shows that the shader did not run.
 */
function shaded(id: string, shaderId: string, params: EffectValues = {}, fields = {}): TimelineItem {
  const effect = { type: 'gpu-effect', gpuEffectType: `shader-${shaderId}`, params }
  return makeSolid(id, '#ffffff', { effects: [{ id: `${id}-shader`, enabled: true, effect }], ...fields })
}

async function openFilm(
  items: TimelineItem[],
  transitions: Transition[] = [],
  mode: 'preview' | 'export' = 'export',
): Promise<TestRenderer> {
  // An entry that can't be normalized is dropped by the empty list in its place.
  syncCustomShaders(SHADERS.flatMap((shader) => normalizeCustomShader(shader) ?? []))
  const renderer = await openTestRenderer(makeComposition(items, { transitions }), { mode })
  // Reached just when the renderer has opened, so a refused film adds nothing to the list that is
  // disposed of.
  open.push(renderer)
  return renderer
}

// At 30 frames a second, frame 15 is 0.5 s into the film, and 6 frames after the layer's start at
// 9 make 0.2 s. Progress is 6 of 30 frames, again 0.2. As codes these are 128, 51 and 51, and the
// cut pieces must give the same as the whole clip.
it('gives a shader the time of the film and of its layer, cut or not', async () => {
  const late = shaded('late', 'clock', {}, { from: 9, durationInFrames: 30 })
  const { left, right } = splitClip(late, 13, 30)!
  for (const layers of [[late], [left, right]]) {
    const film = await openFilm(layers)
    expect(await film.pixelsAt(15, [5, 5])).toEqual([[128, 51, 51, 255]])
  }
})

it('joins two clips by a shader', async () => {
  const clips = [
    makeSolid('first', '#ff0000', { durationInFrames: 30 }),
    makeSolid('second', '#0000ff', { from: 30, durationInFrames: 30 }),
  ]
  const push = makeTransition('first', 'second', { presentation: 'shader', shaderId: 'push' })
  const film = await openFilm(clips, [push])
  // The first clip shows where x plus progress is below 1, so the border moves in from the right:
  // at frame 25 it lies between 200 and 280.
  expect(await film.pixelsAt(25, [200, 5], [280, 5])).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ])
})

it('draws lengths in pixels of the project', async () => {
  // No size is given, so the default of 80 applies: 20 falls in bar 0, 100 in bar 1 and 180 in bar
  // 2, and the even ones are white.
  const film = await openFilm([shaded('layer', 'bars')])
  const reds = await film.pixelsAt(0, [20, 5], [100, 5], [180, 5])
  expect(reds.map(([red]) => red)).toEqual([255, 0, 255])
})

it('hides a layer that only feeds a shader', async () => {
  // Lies on the track over the reader and would cover it, so the reader's colour can be seen just
  // when this layer is hidden.
  const above = makeSolid('above', '#ff0000', { trackId: 'V2' })
  const colorWith = async (shaderId: string) => {
    const film = await openFilm([shaded('reader', shaderId, { other: 'above' }), above])
    return (await film.pixelsAt(0, [5, 5]))[0]
  }
  // Red comes from the input layer and blue from the shader itself, so magenta proves that the
  // hidden layer was still read.
  expect(await colorWith('eats')).toEqual([255, 0, 255, 255])
  expect(await colorWith('sees')).toEqual([255, 0, 0, 255])
})

it('refuses an export whose shader does not compile, and a preview says what it lacks', async () => {
  const layer = shaded('layer', 'broken')
  await expect(openFilm([layer])).rejects.toMatchObject({
    name: 'CustomShaderError',
    code: 'shader_compile_error',
    shaderId: 'broken',
    message: expect.stringMatching(/^broken: /),
  })
  // A hidden layer isn't drawn, so its broken shader doesn't stop the export.
  await openFilm([makeSolid('seen', '#ffffff'), { ...layer, hidden: true }])
  const look = { ...layer, hidden: true }
  // The layer is hidden again, but a visible one now uses it as its map, so its shader is needed
  // and the export is refused.
  const map = { type: 'gpu-effect', gpuEffectType: 'gpu-displacement-map', params: { mapLayer: 'layer' } }
  const user = makeSolid('seen', '#ffffff', { effects: [{ id: 'map', enabled: true, effect: map }] })
  await expect(openFilm([user, look])).rejects.toThrow('broken: ')
  // The preview opens all the same: the layer keeps its plain white, and the list of what was left
  // out names it.
  const { pixelsAt, orchestrator } = await openFilm([layer], [], 'preview')
  expect(await pixelsAt(0, [5, 5])).toEqual([[255, 255, 255, 255]])
  expect(orchestrator.getLeftOut()).toMatchObject([{ itemId: 'layer' }])
})
