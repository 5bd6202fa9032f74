/*
 * Drags the canvas gizmos with pointer events and checks what ends up in the items, keyframes,
 * preview and undo history. A test opens a project, usually selects layers, shows the gizmos,
 * drags, and then reads the stores. The player shows the canvas at half its size, so 1 px of the
 * pointer is 2 px of the canvas in all the numbers below. The steps given to `drag` are distances
 * from where it began, and the last one decides the result.
 */
import { act } from 'react'
import { afterEach, expect, it } from 'vitest'
import { HistoryStore, nextHistoryEntry } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import { makeKeys, makeSolid } from '@/render/frame/frame-fixture'
import { layerQuad } from '@/render/frame/layer-bounds'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasEditingStore } from './canvas-editing-store'
import {
  drag,
  find,
  middleOf,
  nextFrame,
  PLAYER,
  PROJECT,
  pressKey,
  removeGizmos,
  showGizmos,
} from './gizmo-fixture'
import { gizmoTransformsAt } from './gizmo-transforms'
import { worldPointToLocalValue } from './transform-commit'

afterEach(removeGizmos)

/**
 * Corners in px of the canvas at frame 0, with turn and motion applied. The first is the top left
 * and the third the bottom right.
 */
function cornersOf(id: string) {
  const item = itemOf(id)
  return layerQuad(item, gizmoTransformsAt([item], 0).get(id)!, PROJECT)
}

it('takes a corner exactly where the pointer goes, at any zoom and turn, as one undo step', async () => {
  const transform = { x: 30, y: -10, width: 100, height: 60, rotation: 30 }
  openTestProject(PROJECT, { items: [makeSolid('shape', '#ff0000', { transform })] })
  SelectionStore.getState().selectItems(['shape'])
  await showGizmos()
  const [topLeft, , bottomRight] = cornersOf('shape')
  const handle = middleOf(find('[data-handle="se"]'))
  // Shows the half scale: the handle lies at half the corner's canvas distance from the player's
  // left edge.
  expect(handle.x).toBeCloseTo(PLAYER.left + bottomRight.x / 2, 0)
  await drag(find('[data-handle="se"]'), [
    [4, 3],
    [20, 15],
  ])
  const after = cornersOf('shape')
  // 20 and 15 px of the pointer are 40 and 30 px of the canvas, although the box is turned by 30
  // degrees. The corner across from it has to stay.
  expect(after[2].x).toBeCloseTo(bottomRight.x + 40, 1)
  expect(after[2].y).toBeCloseTo(bottomRight.y + 30, 1)
  expect(after[0].x).toBeCloseTo(topLeft.x, 1)
  expect(after[0].y).toBeCloseTo(topLeft.y, 1)
  // Two moves of the pointer make one entry, and nothing of the preview is left once the drag is
  // stored.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  expect(PreviewOverrideStore.getState()).toMatchObject({ preview: {}, activeGizmo: null })
})

it('keeps the frame of several layers around them while they are scaled', async () => {
  const transform = { x: -100, y: 0, width: 40, height: 40 }
  const items = [
    makeSolid('left', '#ff0000', { transform }),
    makeSolid('right', '#00ff00', { trackId: 'V2', transform: { ...transform, x: 100 } }),
  ]
  const driven = makeSolid('driven', '#0000ff', { trackId: 'V3', transform })
  // Holds `x` by an expression, so this layer can't follow the group. It is selected with the
  // others to show that scaling passes it by.
  const still = { type: 'expression', targetProperty: 'x', source: '-100', enabled: true } as const
  openTestProject(PROJECT, {
    items: [...items, driven],
    keyframes: [{ itemId: 'driven', properties: [], expressions: [still] }],
  })
  SelectionStore.getState().selectItems(['left', 'right', 'driven'])
  await showGizmos()
  const widths: number[] = []
  // Measures the frame at every change of the preview, to catch one that lags behind the layers.
  const unsubscribe = PreviewOverrideStore.subscribe(() => {
    widths.push(find('[data-gizmo="group-frame"]').getBoundingClientRect().width)
  })
  await drag(find('[data-gizmo="group-frame"] [data-handle="se"]'), [
    [-30, -5],
    [-60, -10],
  ])
  unsubscribe()
  // The layers reach from −120 to 120 on the canvas, 240 px, which are 120 px on the screen.
  // Dragging the corner 60 px inwards must take the frame below 90.
  expect(widths[0]).toBeCloseTo(120, 0)
  expect(Math.min(...widths)).toBeLessThan(90)
  const widthOf = (id: string) => itemOf(id).transform?.width
  expect(widthOf('left')).toBeLessThan(40)
  expect(widthOf('driven')).toBe(40)
})

it('shows a drag once an animation frame and forgets it on Escape', async () => {
  openTestProject(PROJECT, {
    items: [makeSolid('shape', '#ff0000', { transform: { width: 50, height: 50 } })],
  })
  await showGizmos()
  const box = find('[data-gizmo="selectable-item"]')
  const shown: (number | undefined)[] = []
  // Notes changes of the preview alone, so a move that is merged into a later one leaves no trace
  // in `shown`.
  const unsubscribe = PreviewOverrideStore.subscribe(({ previewTransform }, previous) => {
    if (previewTransform !== previous.previewTransform) shown.push(previewTransform?.x)
  })
  const { x: clientX, y: clientY } = middleOf(box)
  // Control is held to keep the lines of the canvas from changing the distances.
  const move = (x: number) =>
    window.dispatchEvent(
      new PointerEvent('pointermove', { pointerId: 1, clientX: clientX + x, clientY, ctrlKey: true }),
    )
  await act(async () => {
    box.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerId: 1, clientX, clientY }))
    // Four moves within one animation frame: just the last may show, 13 px of the pointer as 26 px
    // of the canvas. The next two give 60 in the same way.
    for (const x of [10, 11, 12, 13]) move(x)
    await nextFrame()
    for (const x of [20, 30]) move(x)
    await nextFrame()
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  })
  unsubscribe()
  // The last entry is undefined because Escape takes the preview away; stored place and history
  // stay untouched.
  expect(shown).toEqual([26, 60, undefined])
  expect(itemOf('shape').transform).toMatchObject({ x: 0 })
  expect(HistoryStore.getState().undoStack).toHaveLength(0)
  // Nothing was selected before, so pressing the pointer on the layer has selected it, and Escape
  // leaves that as it is.
  expect(SelectionStore.getState().selectedItemIds).toEqual(['shape'])
  expect(box.style.translate).toBe('')
})

it('holds a moved layer on the lines of the others, unless control is pressed', async () => {
  const items = [
    makeSolid('moved', '#ff0000', { transform: { x: -100, y: 0, width: 40, height: 40 } }),
    makeSolid('still', '#00ff00', { trackId: 'V2', transform: { x: 101, y: 90, width: 60, height: 20 } }),
  ]
  openTestProject(PROJECT, { items })
  await showGizmos()
  const box = find('[data-item-id="moved"]')
  // 198 px of the canvas to the right: 3 px short of the other's middle.
  await drag(box, [
    [50, 30],
    [99, 30],
  ])
  // Without the lines `x` would be −100 + 198 = 98; the middle of the other layer, at 101, draws
  // it on. At `y` 60 the lower edge, 80, meets the other's top.
  expect(itemOf('moved').transform).toMatchObject({ x: 101, y: 60 })
  await drag(
    box,
    [
      [10, 10],
      [1, 10],
    ],
    { ctrlKey: true },
  )
  // With control the layer ends at 101 + 2 = 103, although the line at 101 is just as near as
  // before.
  expect(itemOf('moved').transform).toMatchObject({ x: 103, y: 80 })
  // Shift makes the arrow key's step 10 px of the canvas.
  await pressKey(box, 'ArrowUp', { shiftKey: true })
  expect(itemOf('moved').transform).toMatchObject({ x: 103, y: 70 })
})

it('keys what has keys, and leaves the motion that lies over the stored place', async () => {
  // Adds 30 to `y` on top of the stored value, so the place shown and the place stored differ
  // throughout this test.
  const motion = { id: 'drift', frame: 0, value: 30, easing: 'linear' }
  const motionLayers = [
    { id: 'm', enabled: true, tracks: [{ property: 'y', blend: 'add', keyframes: [motion] }] },
  ]
  const items = [makeSolid('keyed', '#ff0000', { motionLayers, transform: { width: 40, height: 40 } })]
  openTestProject(PROJECT, {
    items,
    keyframes: [
      makeKeys('keyed', {
        x: [
          [0, 10],
          [20, 50],
        ],
      }),
    ],
  })
  await showGizmos()
  await drag(
    find('[data-item-id="keyed"]'),
    [
      [5, 5],
      [15, 20],
    ],
    { ctrlKey: true },
  )
  // `x` has keys, so the drag goes there and the stored `x` stays 0. `y` has none and takes 20 × 2
  // = 40, without the 30 of the motion.
  expect(itemOf('keyed').transform).toMatchObject({ x: 0, y: 40 })
  expect(gizmoTransformsAt([itemOf('keyed')], 0).get('keyed')).toMatchObject({ x: 40, y: 70 })
  const place = {
    item: itemOf('keyed'),
    frame: 0,
    worldPoint: { x: 0, y: 0 },
    currentValue: { x: 40, y: 40 },
  }
  // The way back from the canvas: to be seen at `y` 0 the layer has to be stored at −30, as the
  // motion adds 30.
  expect(worldPointToLocalValue(place)).toEqual({ x: 0, y: -30 })
  const [lane] = KeyframesStore.getState().getKeyframesForItem('keyed')!.properties
  // Only the key at the current frame changes, from 10 to 10 + 30 = 40; the one at frame 20 is
  // left.
  expect(lane!.keyframes.map(({ frame, value }) => [frame, value])).toEqual([
    [0, 40],
    [20, 50],
  ])
  // The key and the stored `y` are undone together.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('names how many layers were moved, also where all of them have keys', async () => {
  const transform = { x: 0, y: 0, width: 40, height: 40 }
  const ids = ['back', 'front']
  openTestProject(PROJECT, {
    items: ids.map((id) => makeSolid(id, '#ff0000', { trackId: id, transform })),
    keyframes: ids.map((id) => makeKeys(id, { x: [[0, 0]], y: [[0, 0]] })),
  })
  SelectionStore.getState().selectItems(ids)
  await showGizmos()
  await drag(find('[data-item-id="front"]'), [[15, 20]], { ctrlKey: true })
  // `front` is dragged and `back` comes along. Both write to their keys, so the stored transform
  // can't tell that anything moved.
  expect(gizmoTransformsAt([itemOf('back')], 0).get('back')).toMatchObject({ x: 30, y: 40 })
  expect(itemOf('back').transform).toMatchObject({ x: 0, y: 0 })
  // The label has to count the layers even though no stored transform was changed.
  expect(nextHistoryEntry('undo')?.label).toBe('Move 2 items')
})

it('leaves a box where it stands at other times when an edge is dragged of a size that has keys', async () => {
  // The height has one key, at frame 20, while the drag happens at frame 0.
  openTestProject(PROJECT, {
    items: [makeSolid('bar', '#ff0000', { transform: { x: 0, y: 0, width: 160, height: 120 } })],
    keyframes: [makeKeys('bar', { height: [[20, 120]] })],
  })
  SelectionStore.getState().selectItems(['bar'])
  await showGizmos()
  await drag(find('[data-handle="n"]'), [[0, 15]], { ctrlKey: true })
  const placeAt = (frame: number) => gizmoTransformsAt([itemOf('bar')], frame).get('bar')
  // The top edge goes down by 30 px of the canvas: the height falls to 90 and the middle moves by
  // 15, which keeps the lower edge at 60.
  expect(placeAt(0)).toMatchObject({ y: 15, height: 90 })
  // The shift of 15 belongs to the smaller height. Were it stored for all times, the box would
  // stand 15 px too low here, where its height is 120 again.
  expect(placeAt(20)).toMatchObject({ y: 0, height: 120 })
})

it.each([
  ['', false, { left: 0.1 }],
  [' flipped', true, { right: 0.1 }],
])(
  'crops a%s picture by its edge along its own axes, in whole pixels of the source',
  async (_, flipHorizontal, crop) => {
    // Source and box have the same size, so 1 px of the canvas is 1 px of the source.
    const picture = { type: 'image', sourceWidth: 200, sourceHeight: 100, src: 'data:,' }
    const transform = { x: 0, y: 0, width: 200, height: 100, rotation: 90, flipHorizontal }
    openTestProject(PROJECT, { items: [makeSolid('picture', '', { ...picture, transform })] })
    SelectionStore.getState().selectItems(['picture'])
    await showGizmos()
    // The left edge of a picture turned by a quarter lies on top.
    await drag(find('[data-crop-edge="left"]'), [
      [3, 10],
      [30, 10.2],
    ])
    // Down the screen is along the picture's own width here. 10.2 px of the pointer are 20.4 px of
    // the source, rounded to 20 of 200, hence 0.1; the 30 px sideways count for nothing. When
    // flipped, the edge seen on the left is the right one of the source.
    expect(itemOf('picture').crop).toEqual(crop)
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  },
)

it('moves a parent with its child once, and lets a text grow with its box', async () => {
  const box = { x: 0, y: 0, width: 40, height: 40, rotation: 0, opacity: 1 }
  // Binds the text to the parent with both at the places where they start, so the bond by itself
  // shifts nothing.
  const bond = {
    parentItemId: 'parent',
    childLocalReference: { ...box, x: -150, width: 100 },
    childWorldReference: { ...box, x: -150, width: 100 },
    parentReference: box,
  }
  const text = { type: 'text', text: 'Dusk', fontSize: 20, trackId: 'V2', transformParent: bond }
  openTestProject(PROJECT, {
    items: [
      makeSolid('parent', '#ff0000', { transform: box }),
      makeSolid('text', '', { ...text, transform: { ...box, x: -150, width: 100 } }),
    ],
  })
  // Parent and child are both selected, so the text could be moved twice: by the drag and by its
  // parent.
  SelectionStore.getState().selectItems(['text', 'parent'])
  await showGizmos()
  const [start] = cornersOf('text')
  await drag(
    find('[data-gizmo="selectable-item"][data-item-id="parent"]'),
    [
      [5, 5],
      [20, 0],
    ],
    { ctrlKey: true },
  )
  // 20 px of the pointer move the text by 40 px, not 80. Its stored `x` stays −150, since the move
  // reaches it through the parent.
  expect(cornersOf('text')[0].x).toBeCloseTo(start.x + 40, 3)
  expect(itemOf('text').transform).toMatchObject({ x: -150 })

  await act(() => SelectionStore.getState().selectItems(['text']))
  const [corner] = cornersOf('text')
  // 50 and 20 px of the pointer are 100 and 40 px of the canvas, the size of the box itself, so
  // the factor comes near 2.
  await drag(find('[data-handle="se"]'), [
    [10, 4],
    [50, 20],
  ])
  const factor = itemOf('text').transform!.width / 100
  expect(factor).toBeGreaterThan(1.5)
  // The font size grows by the same factor as the width, and the corner across from the handle
  // stays in place.
  expect(itemOf('text').fontSize).toBeCloseTo(20 * factor, 1)
  expect(cornersOf('text')[0].x).toBeCloseTo(corner.x, 1)
})

it('ends what is edited on a layer once another is selected, whose handles all lie in reach', async () => {
  // Covers the whole canvas, so a rotate handle placed above the box would lie outside the player.
  const film = makeSolid('film', '#ff0000', { trackId: 'V2', transform: { x: 0, y: 0, ...PROJECT } })
  openTestProject(PROJECT, { items: [film, makeSolid('shape', '#00ff00', {})] })
  SelectionStore.getState().selectItems(['shape'])
  CanvasEditingStore.getState().startEditing({ kind: 'puppet', itemId: 'shape' })
  await showGizmos()
  find('[data-gizmo="puppet"]')
  await act(() => SelectionStore.getState().selectItems(['film']))
  // The puppet belonged to `shape`. Selecting `film` has to end it, or its handles would stay over
  // a layer that is no longer selected.
  expect(CanvasEditingStore.getState().editing).toBeNull()
  expect(middleOf(find('[data-handle="rotate"]')).y).toBeGreaterThan(PLAYER.top)
})
