/*
 * Runs scene scripts through the registered agent tools against an editor with an empty timeline,
 * then reads the resulting items, keyframes and compositions from the stores. Most expectations
 * are frame numbers or pixels that follow from the seconds and sizes in the script. The later
 * tests build recipes and run them again with other values, to see that a rebuild keeps what a
 * person changed by hand. The stores are shared state, so the setup before each test has to come
 * first.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { boxMatrixOf, placePoint } from '@/animation/values/box-matrix'
import { worldTransformOf } from '@/animation/values/parents'
import { CompositionsStore } from '@/document/core/compositions-store'
import { stepEditorHistory } from '@/document/core/history'
import { removeItems, updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { openTransformResolver } from '@/editing/structure/parents'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import type { RebuildReceiptData, ScriptReceiptData } from '@/executor/records'
import { creationToolHandlers } from '../agent-tools'
import { regenerateRecipeWithValues } from './recipe-rebuild'

/**
 * At 30 frames a second, a time of 1.5 s in a script is frame 45 in an expectation.
 */
const CANVAS = { width: 1920, height: 1080, fps: 30 }

beforeAll(() => registerToolHandlers(creationToolHandlers))

// The tests reuse ids such as `target` and `kept`, so each needs a fresh editor; an id that is
// still on the timeline would be changed for the new layer.
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  openEditor()
  fillTimeline({ items: [] })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * The keys of one property as pairs of frame and value. It is undefined if the item has no such
 * lane, which some tests use to show that nothing was keyed.
 */
const laneOf = (id: string, property: string) =>
  KeyframesStore.getState()
    .getKeyframesForItem(id)
    ?.properties.find((lane) => lane.property === property)
    ?.keyframes.map(({ frame, value }) => [frame, value])

/**
 * Besides the receipt it returns the details of the first request that the run put forward;
 * without a request they are undefined.
 */
async function run(source: string, args: object = {}) {
  const { call, asked } = startRun()
  const receipt = await call('run_script', { summary: 'Build a scene', source, ...args })
  return { ...receipt, data: receipt.data as ScriptReceiptData, details: asked[0]?.details }
}

it('adds one still text as one undo step', async () => {
  const receipt = await run("text('Hello', { id: 'title', width: 600 })")
  expect(receipt).toMatchObject({ status: 'success', data: { itemIds: { title: 'title' } } })
  expect(receipt.details).toEqual([
    'Adds 1 layer on new tracks above the timeline',
    'The script ran in a sandbox with no network or file access. One Undo step.',
  ])
  // The script gives no times, so the text gets the default length, 150 frames or 5 s.
  expect(item('title')).toMatchObject({
    text: 'Hello',
    durationInFrames: 150,
    transform: { x: 0, width: 600 },
  })
  // The first text still has the id `title`, so the second layer is given another one. Two runs
  // made two undo steps, and two steps back leave the timeline empty.
  const again = await run("text('Hello', { id: 'title' })")
  expect(again.data.itemIds.title).not.toBe('title')
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toEqual([])
})

// Each row pairs a script with a part of the message that refuses it. In the first, the text
// covers frames 30 to 59, and the last of these is at 1.97 s, so a pop at 2.5 s falls outside. In
// the fourth, 0.1 s is frame 3, which lies inside the slide of the preset.
it.each([
  [
    "anim.pop(text('a', { at: 1, duration: 1 }), { at: 2.5 })",
    'pop at 2.5 s is outside “a” (1 s to 1.97 s).',
  ],
  [
    "const a = text('a'); anim.keyframes(a, 'opacity', [{ at: 0, value: 0, easing: 'quad.inn' }])",
    'Unknown easing “quad.inn”',
  ],
  [
    "const a = text('a'); anim.keyframes(a, 'fontSize', [{ at: 0, value: 20 }, { at: 1, value: 40 }])",
    'which re-lays its words every frame; key scale instead',
  ],
  [
    "const a = rect(); anim.preset(a, 'motion:slide-in-left', { at: 0 }); anim.keyframes(a, 'x', [{ at: 0.1, value: 0 }])",
    'anim.keyframes keys “Rectangle”’s x over frames 3–3, where anim.preset motion:slide-in-left moves it',
  ],
  ["text('a', { effects: [{ type: 'shader:glow' }] })", 'shader:glow names no shader() of this script.'],
  ["image('lost')", 'There is no asset lost in the library'],
  [
    "precomp([text('a', { duration: 4 })], { name: 'Card', duration: 3 })",
    'runs to 4.00 s inside precomp “Card”',
  ],
  [
    "beats([{ id: 'a', duration: 1, build() { text('a') } }, { id: 'b', duration: 1, build() {} }], { transition: 'soft-disolve' })",
    'did you mean soft-dissolve?',
  ],
])('refuses %s and changes nothing', async (source, message) => {
  const { status, summary } = await run(source)
  expect({ status, summary }).toEqual({ status: 'invalid', summary: expect.stringContaining(message) })
  // The refusal has to come before anything is written, so no part of the script may be left on
  // the timeline.
  expect(ItemsStore.getState().items).toEqual([])
})

it('keys layers in their own frames', async () => {
  // The card starts at 1 s, so a key at 1.5 s lands on its own frame 15, whereas `frame: 30` is
  // already counted from the layer's start.
  await run(`
    const card = rect({ id: 'card', at: 1, width: 100, height: 50 })
    anim.keyframes(card, 'scale', [{ at: 1.5, value: [1, 1] }, { frame: 30, value: [2, 1] }])
    const title = text('Hi', { id: 'title' })
    anim.slideIn(title, { at: 0, duration: 0.5, distance: 40 })
    const dot = ellipse({ id: 'dot' })
    anim.along(dot, { at: 0, duration: 1, path: [[0, 0], [50, 0], [100, 0]] })`)
  // Scale is keyed as size: a factor of 2 on a width of 100 gives 200.
  expect(laneOf('card', 'width')).toEqual([
    [15, 100],
    [30, 200],
  ])
  expect(laneOf('title', 'y')).toEqual([
    [0, 40],
    [15, 0],
  ])
  // The fade is over by frame 8, about half way through the slide of 15 frames.
  expect(laneOf('title', 'opacity')).toEqual([
    [0, 0],
    [8, 1],
  ])
  // The two stretches of the path are equally long, so the middle point is reached after half the
  // time, at frame 15.
  const [path] = KeyframesStore.getState().getKeyframesForItem('dot')!.vectorProperties!
  expect(path!.keyframes.map(({ frame }) => Math.round(frame))).toEqual([0, 15, 30])
})

it('moves cameras, turns layers and clicks', async () => {
  await run(`
    const cam = camera({ id: 'cam', zoom: 1000, position: [0, 0, -2000], pointOfInterest: [0, 0, 0] })
    anim.dollyZoom(cam, { at: 0, duration: 1, zoom: 500 })
    anim.rackFocus(cam, { at: 2, duration: 1, to: 300 })
    const box = rect({ id: 'box', rotationY: 10, width: 200, height: 100 })
    turntable(box, { at: 0, duration: 1, turns: 2 })
    const hand = cursor({ id: 'hand', x: -300 })
    anim.click(hand, box, { at: 1, duration: 0.5 })`)
  // The zoom goes from 1000 to 500, so the distance has to halve as well, from 2000 to 1000, for
  // the subject to keep its size.
  expect(laneOf('cam', 'z')).toEqual([
    [0, -2000],
    [30, -1000],
  ])
  expect(item('cam').camera).toMatchObject({ depthOfField: true, lockFocusToZoom: false })
  // Focus starts at 500, the zoom that the dolly ended on, and goes to the 300 that the script
  // asks for.
  expect(laneOf('cam', 'focusDistance')).toEqual([
    [60, 500],
    [90, 300],
  ])
  // Two turns are 720 degrees, added to the 10 that the box had already.
  expect(laneOf('box', 'rotationY')!.at(-1)).toEqual([30, 730])
  // The time of a click is the moment of the press: the cursor travels during the 0.5 s before it,
  // from frame 15 to 30, and is pressed from frame 30 to 40.
  expect(laneOf('hand', 'x')!.map(([frame]) => frame)).toEqual([15, 30])
  expect(laneOf('hand', 'width')!.map(([frame]) => frame)).toEqual([30, 35, 40])
  expect(item('hand-ripple-30')).toMatchObject({ from: 30, durationInFrames: 15, transform: { x: 0, y: 0 } })
})

/** The middle of the target and the tip of the cursor as the preview places them. */
function placesAt(frame: number) {
  // Both places are worked out with all parents applied. Points are given in fractions of the box
  // from its middle, so -0.5 and -0.5 is the top left corner, where the cursor has its tip.
  const resolver = openTransformResolver(frame, CANVAS)
  const placed = (id: string) => boxMatrixOf(worldTransformOf(item(id), resolver))
  return {
    tip: placePoint(placed('hand'), { x: -0.5, y: -0.5 }),
    middle: placePoint(placed('target'), { x: 0, y: 0 }),
  }
}

// Each row puts the target, and in the last one the cursor too, into something that moves, turns
// or scales. In the precomp row the card has reached x -100 by the time of the click, and its
// scale of 0.5 turns the inner 100 and 50 into 50 and 25. A second rectangle marks that point on
// the open timeline, because the inner one lives in a composition.
it.each([
  ['a zoomed group', "anim.zoom(group([target], { id: 'page' }), { at: 0, scale: 2 })"],
  [
    'a group in a group, both moved and one turned',
    `const inner = group([target], { id: 'inner', x: 100 })
     anim.keyframes(inner, 'rotation', [{ at: 0, value: 0 }, { at: 1, value: 30 }])
     anim.slideOut(group([inner], { id: 'outer' }), { at: 0.5, duration: 2, to: 'left', distance: 700 })`,
  ],
  [
    'a scaled precomp with the target in it',
    `target = null
     const card = precomp([rect({ id: 'inside', x: 100, y: 50, width: 80, height: 40 })],
       { id: 'card', x: -300, width: 800, height: 400, scale: 0.5 })
     anim.keyframes(card, 'x', [{ at: 0, value: -300 }, { at: 1, value: -100 }])
     rect({ id: 'target', x: -100 + 100 / 2, y: 50 / 2 })`,
    'inside',
  ],
  ['a group that holds the cursor as well', 'anim.zoom(stack([target, hand]), { at: 0, scale: 3 })'],
])('clicks into the middle of a target in %s', async (_where, script, target = 'target') => {
  // The click is written before the script that wraps the target, and names it by id. The path of
  // the cursor must therefore follow from the finished plan and not from the order of the calls.
  const receipt = await run(`
    const hand = cursor({ id: 'hand', x: -300, scale: 1.5 })
    let target = ${target === 'target' ? "rect({ id: 'target', x: 200, y: 100, width: 120, height: 60 })" : 'null'}
    anim.click(hand, '${target}', { at: 1.5, duration: 0.5 })
    ${script}`)
  expect(receipt).toMatchObject({ status: 'success' })
  // Frame 45 is 1.5 s, the moment of the press.
  const { tip, middle } = placesAt(45)
  expect(tip.x).toBeCloseTo(middle.x, 3)
  expect(tip.y).toBeCloseTo(middle.y, 3)
})

it('turns and sizes a group with all that is in it, also when its recipe is built again', async () => {
  const { data } = await run(
    `const size = param('size', 0.5, { max: 4 })
     const inner = group([rect({ id: 'dot', x: 100, width: 40, height: 20 })], { id: 'inner', scale: size })
     group([inner, rect({ width: 400, height: 300 })], { id: 'outer', rotation: 90, absolute: true })`,
    { recipe: { name: 'Dot' } },
  )
  const shown = () => worldTransformOf(item('dot'), openTransformResolver(0, CANVAS))
  expect(shown()).toMatchObject({ rotation: 90 })
  // The dot is 40 wide: a scale of 0.5 shows it at 20, and after the rebuild a scale of 2 shows it
  // at 80. The rotation comes from the outer group and has to survive the rebuild.
  expect(shown().width).toBeCloseTo(20)
  await regenerateRecipeWithValues(data.recipeId!, { size: 2 }, CANVAS)
  expect(shown()).toMatchObject({ rotation: 90 })
  expect(shown().width).toBeCloseTo(80)
})

it('staggers presets and accents, and takes any name for a layer', async () => {
  // Names such as `constructor` and `valueOf` exist on every plain object, so a lookup that
  // doesn't keep to own keys would find a function in place of a layer.
  const { status, data } = await run(`
    const nodes = ['constructor', 'toString'].map((id) => text(id, { id }))
    precomp([text('Inside')], { id: 'valueOf' })
    anim.stagger(nodes, 'preset', { preset: 'text:slam', each: 0.5 })
    anim.stagger(nodes, anim.accent, { accent: 'pulse', at: 2, each: 0.5 })`)
  expect(status).toBe('success')
  expect(data.itemIds).toMatchObject({ constructor: 'constructor', toString: 'toString' })
  // The second accent starts at 2 plus 0.5 s, which is frame 75.
  expect(laneOf('toString', 'layerScale')![0]![0]).toBe(75)
  expect(CompositionsStore.getState().compositions[0]!.id).toEqual(expect.any(String))
})

it('leaves no undo step behind when it makes nothing', async () => {
  const tracks = ItemsStore.getState().tracks
  expect(await run('canvas.width')).toMatchObject({
    summary: expect.stringContaining('The timeline already matches this request.'),
  })
  // Compares the very same array, so even a rewrite of the tracks with equal contents would fail.
  expect(ItemsStore.getState().tracks).toBe(tracks)
})

it('fades a group with all that shows with it', async () => {
  await run(`
    const late = text('Late', { id: 'late', at: 2 })
    const soft = text('Soft', { id: 'soft', opacity: 0.5 })
    anim.slideIn(column([soft, late], { id: 'list', fill: '#ffffff' }), { at: 0, duration: 1, from: 'left' })`)
  // A child fades up to its own opacity, here 0.5, and not to 1.
  expect(laneOf('soft', 'opacity')).toEqual([
    [0, 0],
    [15, 0.5],
  ])
  // This text starts at 2 s, after the slide has ended, so it needs no fade. Neither child is
  // keyed in x: the group moves, and they follow it as their parent.
  expect(laneOf('late', 'opacity')).toBeUndefined()
  expect(laneOf('soft', 'x')).toBeUndefined()
  expect(laneOf('list', 'x')).toHaveLength(2)
  expect(item('soft').transformParent).toMatchObject({ parentItemId: 'list' })
})

/**
 * Has one part for each thing a rebuild must handle: a setting that changes looks, one that
 * changes the number of beats, a text to be edited by hand, and one to be deleted.
 */
const RECIPE = `
  const color = param('color', '#ff0000')
  const count = param('count', 2)
  rect({ id: 'plate', fill: color })
  text('Kept', { id: 'kept', color })
  text('Gone', { id: 'gone' })
  anim.fadeIn('kept', { at: 0, duration: 1 })
  beats(Array.from({ length: count }, (_, at) => ({
    id: 'beat' + at, duration: 1, build() { text('Beat ' + at, { id: 'words' + at, color }) },
  })))`

it('rebuilds a recipe around what the person did to it', async () => {
  const { data } = await run(RECIPE, { recipe: { name: 'Cards' } })
  const recipeId = data.recipeId!
  expect(Object.keys(data.itemIds)).not.toContain('_recipe')
  expect(item(recipeId)).toMatchObject({ from: 0, durationInFrames: 150, recipe: { values: {} } })
  const before = ItemsStore.getState().items
  // Three changes by hand: a layer deleted, another recoloured and rewritten, and the whole recipe
  // moved.
  removeItems(['gone'])
  updateItem('kept', { color: '#00ff00', text: 'Mine' } as Partial<TimelineItem>)
  updateItem(recipeId, { transform: { ...item(recipeId).transform!, x: 200 } })

  const receipt = await startRun().call('regenerate_recipe', {
    summary: 'Blue',
    recipeId,
    values: { color: '#0000ff', count: 3 },
  })
  expect(receipt).toMatchObject({ status: 'success' })
  const rebuilt = receipt.data as RebuildReceiptData
  // The deleted text is reported as skipped and isn't made again. Going from 2 beats to 3 adds
  // just the third beat and its words.
  expect(rebuilt).toMatchObject({ removed: [], skipped: [{ node: 'gone', reason: 'deleted' }] })
  expect(rebuilt.created).toEqual(['beat2', 'words2'])
  expect(item('plate')).toMatchObject({
    fillColor: '#0000ff',
    trackId: before.find(({ id }) => id === 'plate')!.trackId,
  })
  // The new colour reaches the plate, but not this text, whose colour and words were set by hand.
  expect(item('kept')).toMatchObject({ color: '#00ff00', text: 'Mine' })
  expect(laneOf('kept', 'opacity')).toHaveLength(2)
  expect(item('beat2').trackId).toBe(item('beat0').trackId)
  expect(item(recipeId).recipe).toMatchObject({ values: { color: '#0000ff', count: 3 } })
  // The words of the beats lie inside compositions, so the list of timeline items doesn't show
  // them.
  const nested = CompositionsStore.getState().compositions.flatMap(({ items }) => items)
  expect(nested.map((entry) => [entry.id, entry.color])).toEqual([
    ['words0', '#0000ff'],
    ['words1', '#0000ff'],
    ['words2', '#0000ff'],
  ])

  // Null means that the rebuild succeeded; a refusal returns an object with a message, as the last
  // call shows. With a count of 1 the other beats go, and their compositions with them.
  expect(await regenerateRecipeWithValues(recipeId, { count: 1, color: '#123456' }, CANVAS)).toBeNull()
  expect(item('beat1')).toBeUndefined()
  expect(CompositionsStore.getState().compositions).toHaveLength(1)
  expect(await regenerateRecipeWithValues(recipeId, { color: '#654321' }, CANVAS)).toBeNull()
  expect(item('plate')).toMatchObject({ fillColor: '#654321' })
  expect(await regenerateRecipeWithValues('kept', {}, CANVAS)).toMatchObject({
    message: 'This layer is no longer a recipe.',
  })
})

// The stored 8 is above the new maximum of 5. The result is the script's own 3 and not 8 cut down
// to 5.
it('takes the own value of a setting that a revised script allows less than what is stored', async () => {
  const source = (most: number) => `text(String(param('n', 3, { max: ${most} })), { id: 'number' })`
  const { data } = await run(source(10), { recipe: { name: 'Number', values: { n: 8 } } })
  const recipeId = data.recipeId!
  const revised = { summary: 'Fewer', recipeId, source: source(5) }
  expect(await startRun().call('regenerate_recipe', revised)).toMatchObject({ status: 'success' })
  expect(item('number').text).toBe('3')
  expect(item(recipeId).recipe).toMatchObject({ values: { n: 3 } })
})

// 12 lies above the maximum, and `m` names no setting. The range in the message starts at 0, the
// minimum that `param` works out for an initial value of 3.
it.each([{ n: 12 }, { m: 1 }])('refuses %o, which no setting of the recipe takes', async (values) => {
  const source = "text(String(param('n', 3, { max: 10 })))"
  const { status, summary } = await run(source, { recipe: { name: 'Number', values } })
  expect({ status, summary }).toEqual({
    status: 'invalid',
    summary: expect.stringContaining('The settings are: n (0 to 10).'),
  })
  expect(ItemsStore.getState().items).toEqual([])
})
