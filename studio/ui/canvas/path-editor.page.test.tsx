/*
 * Drives the path editor and the pen through real DOM events and checks the stores afterwards.
 * Each test opens a small project, shows the gizmos, and then presses, drags or types on the path
 * canvas. Places are given in px of the composition from its middle, while drags are given in px
 * of the window, where one px stands for two of the composition. The undo stack is counted to show
 * that one gesture makes one step.
 */
import { act } from 'react'
import { afterEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { FractionPair, ItemKeyframes, Mask, ShapeItem } from '@/document/records'
import { setMasks } from '@/editing/structure/layer-fields'
import { makeKeys, makeSolid } from '@/render/frame/frame-fixture'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { stepHistory } from '@/ui/shell/editor/history-step'
import { CanvasEditingStore } from './canvas-editing-store'
import { dragFrom, find, findAll, PLAYER, PROJECT, pressKey, removeGizmos, showGizmos } from './gizmo-fixture'

afterEach(async () => {
  // The store outlives a test, so an editor left open would still be open in the next one.
  await act(() => CanvasEditingStore.getState().stopEditing())
  await removeGizmos()
})

const corner = (x: number, y: number) => ({
  position: [x, y] as FractionPair,
  inHandle: [0, 0],
  outHandle: [0, 0],
  tangentMode: 'corner',
})
/**
 * Reads the store anew on each call, because edits replace the item.
 */
const shapeOf = (id: string) => itemOf(id) as ShapeItem
const canvas = () => find('[data-gizmo="path"]')
/** A point of the composition, counted from its middle, in the window. */
const at = (x: number, y: number) => ({
  x: PLAYER.left + (x + PROJECT.width / 2) / 2,
  y: PLAYER.top + (y + PROJECT.height / 2) / 2,
})
const doubleClick = (x: number, y: number) =>
  act(() => {
    const { x: clientX, y: clientY } = at(x, y)
    canvas().dispatchEvent(new MouseEvent('dblclick', { bubbles: true, clientX, clientY }))
  })

/**
 * A square of 100 px about the middle, with corners 0 to 3 clockwise from the top left. The double
 * click on its gizmo opens the path, as a user would. Opening the project leaves no undo step.
 */
async function editSquare(keyframes: ItemKeyframes[] = []) {
  const pathVertices = [corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)]
  const transform = { x: 0, y: 0, width: 100, height: 100 }
  const shape = makeSolid('shape', '#ff0000', { shapeType: 'path', pathVertices, transform })
  openTestProject(PROJECT, { items: [shape], keyframes })
  await showGizmos()
  await act(() => find('[data-item-id="shape"]').dispatchEvent(new MouseEvent('dblclick', { bubbles: true })))
}

it('moves, adds, smooths and removes the points of a shape', async () => {
  await editSquare()
  // While the path is open, no layer can be selected on the canvas.
  expect(findAll('[data-gizmo="selectable-item"]')).toEqual([])
  // Offsets count from the press, so only the last one matters: 25 px of the window are 50 of the
  // composition. The corner goes from 50 to 100, the box now spans -50 to 100, and so it is 150
  // wide with its middle at 25. The untouched top right corner goes from 1 to 100 / 150.
  await dragFrom(canvas(), at(50, 50), [
    [5, 5],
    [25, 0],
  ])
  expect(shapeOf('shape').transform).toMatchObject({ x: 25, width: 150, height: 100 })
  expect(shapeOf('shape').pathVertices!.map(({ position }) => position)).toEqual([
    [0, 0],
    [0.666667, 0],
    [1, 1],
    [0, 1],
  ])
  // On the top edge between two corners, which adds a point there; the second double click hits
  // that new point and smooths it.
  await doubleClick(0, -50)
  expect(shapeOf('shape').pathVertices).toHaveLength(5)
  await doubleClick(0, -50)
  expect(shapeOf('shape').pathVertices![1]!.tangentMode).toBe('continuous')

  // Starts 20 px left of the shape, which is 10 px on the screen and just out of reach of its
  // edge, so a marquee opens. It covers -70 to -30 across and 20 to 100 down, where only the
  // bottom left point lies.
  await dragFrom(canvas(), at(-70, 20), [[20, 40]])
  expect([...CanvasEditingStore.getState().selectedVertexIndices]).toEqual([4])
  await pressKey(canvas(), 'Delete')
  expect(shapeOf('shape').pathVertices).toHaveLength(4)
  // Move, add, smooth and remove; selecting makes no step.
  expect(HistoryStore.getState().undoStack).toHaveLength(4)
  await pressKey(canvas(), 'Enter')
  expect(find('[data-gizmo="selectable-item"]').dataset.itemId).toBe('shape')
})

it('forgets selected points that an undo took away', async () => {
  await editSquare()
  await doubleClick(0, -50)
  await act(() => {
    // Index 4 is the last of five points, and the undo leaves four.
    CanvasEditingStore.getState().selectVertices([4])
    stepEditorHistory('undo')
  })
  // With nothing left to move, the arrow key must neither shift the shape nor add an undo step.
  await pressKey(canvas(), 'ArrowRight')
  expect(shapeOf('shape').transform).toMatchObject({ x: 0, width: 100 })
  expect(HistoryStore.getState().undoStack).toEqual([])
})

it('moves a mask and its points inside a layer that stays; it keeps three points and leaves with an undo', async () => {
  await editSquare()
  const path = [corner(0, 0), corner(0.5, 0), corner(0.5, 1), corner(0, 1)]
  await act(() => {
    setMasks('shape', [{ id: 'mask', mode: 'add', path } as Mask])
    // The mask is opened through the store, as no gizmo for it is pressed here.
    CanvasEditingStore.getState().startEditing({ kind: 'mask', itemId: 'shape', maskId: 'mask' })
  })
  const positions = () => shapeOf('shape').masks![0]!.path.map(({ position }) => position)
  // The mask's third point lies at (0, 50). Ten px of the window are 20 of the composition, a
  // fifth of the box, so 0.5 becomes 0.7.
  await dragFrom(canvas(), at(0, 50), [[10, 0]])
  expect(positions()[2]![0]).toBeCloseTo(0.7)
  // A press inside the mask but on no point takes all of it along, by a tenth of the box. The
  // layer around it keeps its place.
  await dragFrom(canvas(), at(-30, 0), [[5, 0]])
  expect(positions().map(([x]) => x.toFixed(2))).toEqual(['0.10', '0.60', '0.80', '0.10'])
  expect(shapeOf('shape').transform).toMatchObject({ x: 0, width: 100 })
  // Removing two of four would leave two, so the key does nothing.
  await act(() => CanvasEditingStore.getState().selectVertices([0, 1]))
  await pressKey(canvas(), 'Delete')
  expect(positions()).toHaveLength(4)
  await act(() => {
    // Two moves and the adding of the mask are undone; with its mask gone, the editor closes by
    // itself.
    for (let step = 0; step < 3; step++) stepEditorHistory('undo')
  })
  expect(CanvasEditingStore.getState().editing).toBeNull()
})

it('keys the points of an animated path, which keeps their number', async () => {
  await editSquare([
    makeKeys('shape', {
      'pathVertex:2:positionX': [
        [0, 1],
        [20, 2],
      ],
    }),
  ])
  // Half the box to the right: the key of value 1 becomes 1.5, the later one stays 2, and the
  // shape's own vertex is not written.
  await dragFrom(canvas(), at(50, 50), [[25, 0]])
  const [lane] = KeyframesStore.getState().getKeyframesForItem('shape')!.properties
  expect(lane!.keyframes.map(({ value }) => value)).toEqual([1.5, 2])
  expect(shapeOf('shape').pathVertices![2]!.position).toEqual([1, 1])
  // The dragged point is still selected, yet an animated path refuses to lose it, so the drag
  // remains the only step.
  await pressKey(canvas(), 'Delete')
  expect(shapeOf('shape').pathVertices).toHaveLength(4)
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('takes back and brings back the points of a path while it is drawn, and no edit of the film', async () => {
  const star = makeSolid('star', '#ff0000')
  openTestProject(PROJECT, { items: [star] })
  await showGizmos()
  await act(() => {
    updateItem('star', { label: 'Star' })
    CanvasEditingStore.getState().startEditing({ kind: 'pen' })
  })
  for (const x of [-100, 0, 100]) await dragFrom(canvas(), at(x, x / 2), [[0, 0]])
  const step = (direction: 'undo' | 'redo') => act(() => stepHistory(direction))
  // One press more than there are points. The extra one must not reach the film's history and take
  // back the label.
  for (let press = 0; press < 4; press++) await step('undo')
  expect(CanvasEditingStore.getState().drawnPath).toEqual([])
  await step('redo')
  await step('redo')
  // Enter ends the drawing with the two points brought back, as an open line.
  await pressKey(canvas(), 'Enter')
  const [, line] = ItemsStore.getState().items as ShapeItem[]
  expect(line!.pathVertices).toHaveLength(2)
  // The finished line is a single step, so one undo removes it whole and leaves the label.
  await step('undo')
  expect(ItemsStore.getState().items.map(({ label }) => label)).toEqual(['Star'])
})

it('draws a shape with the pen: corners by clicks, curves by drags, closed at its first point', async () => {
  openTestProject(PROJECT, { items: [] })
  await showGizmos()
  await act(() => CanvasEditingStore.getState().startEditing({ kind: 'pen' }))
  await dragFrom(canvas(), at(-100, 50), [[0, 0]])
  // A drag while placing a point pulls its handles out; a press without movement makes a corner.
  await dragFrom(canvas(), at(0, -50), [[20, 0]])
  await dragFrom(canvas(), at(100, 50), [[0, 0]])
  // No item exists until the path is closed.
  expect(ItemsStore.getState().items).toEqual([])
  await dragFrom(canvas(), at(-100, 50), [[0, 0]])
  const [shape] = ItemsStore.getState().items as ShapeItem[]
  expect(shape).toMatchObject({ shapeType: 'path', transform: { x: 0, width: 200 } })
  expect(shape!.pathVertices!.map(({ tangentMode }) => tangentMode)).toEqual(['corner', 'smooth', 'corner'])
  // The handle was pulled 20 px of the window, 40 of the composition, and the box is 200 wide:
  // 0.2.
  expect(shape!.pathVertices![1]!.outHandle).toEqual([0.2, 0])
  expect(CanvasEditingStore.getState().editing).toBeNull()
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})
