/*
 * Checks the rules for flat layers on the canvas: cropping, scaling a group, spacing, keeping
 * inside, turning, and mapping the pointer. Each case feeds plain numbers to one function and
 * compares the result. A box's x and y are the offset of its middle from the middle of the canvas,
 * which many of the expected numbers rest on.
 */
import { describe, expect, it } from 'vitest'
import type { ItemTransform } from '@/document/records'
import { makeSolid } from '@/render/frame/frame-fixture'
import { turnBox } from './box-drags'
import { clampBoxInsideCanvas } from './clamp-inside-canvas'
import { computeCropEdgeDrag } from './crop-drag'
import { distributeEvenly } from './distribute-evenly'
import { groupScaleStateOf, scaleItemGroup } from './group-scale'
import { clientToCanvasPoint, rotatedResizeCursor } from './overlay-mapping'

const CANVAS = { width: 640, height: 360 }
const box: ItemTransform = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }

describe('crop', () => {
  // 200 px on screen show 50 px of the source, so 4 px of pointer travel crop one source px.
  const drag = (way: { x: number; y: number }, fields = {}) =>
    computeCropEdgeDrag({
      edge: 'left',
      startCrop: { right: 0.5 },
      startPoint: { x: 0, y: 0 },
      currentPoint: way,
      rotation: 0,
      mediaRect: { width: 200, height: 100 },
      sourceDimension: 50,
      ...fields,
    })

  it('follows the pointer in whole pixels of the source and leaves one of them', () => {
    // 41 / 4 is 10.25, cut to 10 whole pixels.
    expect(drag({ x: 41, y: 0 }).left).toBe(10 / 50)
    // The right crop takes 25 of the 50 pixels, so the left may take 24 at most.
    expect(drag({ x: 500, y: 0 }).left).toBe(24 / 50)
    expect(drag({ x: -9, y: 0 })).toMatchObject({ left: 0, right: 0.5 })
    // With the layer turned by 90 degrees, its own x runs down the screen.
    expect(drag({ x: 0, y: 41 }, { rotation: 90 }).left).toBe(10 / 50)
  })

  it.each([
    ['no size on screen', { mediaRect: { width: 0, height: 0 } }],
    ['an unknown source', { sourceDimension: Number.NaN }],
  ])('changes nothing with %s', (_, fields) => {
    expect(drag({ x: 40, y: 0 }, fields)).toMatchObject({ left: 0, right: 0.5 })
  })
})

it('scales a group about its middle, by the larger factor', () => {
  const starts = new Map([
    ['a', { ...box, x: -100, anchorX: 0 }],
    ['b', { ...box, x: 100 }],
  ])
  const state = groupScaleStateOf(starts, { x: 320, y: 180 }, CANVAS)
  // Of 0.5 and 2 the larger goes for both directions, so offsets, sizes and anchors all double.
  const scaled = scaleItemGroup(state, 0.5, 2, CANVAS.width, CANVAS.height)
  expect(scaled.get('a')).toMatchObject({ x: -200, width: 200, height: 100, anchorX: 0 })
  expect(scaled.get('b')).toMatchObject({ x: 200, y: 0 })
  // Even a factor of 0 must leave a box with some height.
  expect(scaleItemGroup(state, 0, 0, 640, 360).get('a')!.height).toBeGreaterThan(0)
})

it('leaves equal gaps between boxes of any size, and the outer two where they are', () => {
  const boxes = [
    { id: 'wide', x: 300, y: 0, width: 200, height: 10 },
    { id: 'last', x: 900, y: 20, width: 200, height: 10 },
    { id: 'first', x: 50, y: 40, width: 100, height: 10 },
    { id: 'narrow', x: 310, y: 0, width: 50, height: 10 },
  ]
  // Here x is the middle of a box: the outer two span 0 to 1000. The wide one starts at 100 + 150
  // = 250, so its middle is 350; the narrow one starts at 600, middle 625. Only the boxes in
  // between are returned.
  const across = distributeEvenly(boxes, 'x')
  // 1000 px hold 550 px of boxes and three gaps of 150 px.
  expect([...across]).toEqual([
    ['wide', 350],
    ['narrow', 625],
  ])
  const placed = boxes.map((box) => ({ ...box, x: across.get(box.id) ?? box.x }))
  // Boxes already spaced evenly yield no changes, and neither do just two.
  expect(distributeEvenly(placed, 'x').size).toBe(0)
  expect(distributeEvenly(boxes.slice(0, 2), 'x').size).toBe(0)
})

// A box of 100 by 50 in the corner has its middle at (50, 25), which is (-270, -155) from the
// canvas middle. One too large to fit is laid with its top left on the canvas corner: 320 + 180 -
// 500 = 0.
it.each([
  ['in the corner', { x: 0, y: 0 }, {}, { x: -270, y: -155 }],
  ['larger than the canvas', { x: 600, y: 300 }, { width: 1000, height: 1000 }, { x: 180, y: 320 }],
])('keeps a placed layer inside the canvas: %s', (_, point, size, place) => {
  const item = makeSolid('a', '', { transform: { width: 100, height: 50, ...size } })
  expect(clampBoxInsideCanvas(item, point, CANVAS).transform).toMatchObject(place)
})

it('turns about the anchor, in steps when asked', () => {
  const anchored = { ...box, anchorX: 0, anchorY: 0 }
  // Where the anchor stands: 320 - 50 and 180 - 25.
  const corner = { x: 270, y: 155 }
  const turn = (x: number, y: number, isStepped = false) =>
    turnBox(
      anchored,
      { x: corner.x + 10, y: corner.y },
      { x: corner.x + x, y: corner.y + y },
      CANVAS,
      isStepped,
    )
  expect(turn(0, 10).rotation).toBeCloseTo(90)
  // Just past the half turn the angle comes out negative instead of going on beyond 180.
  expect(turn(-10, -0.1).rotation).toBeCloseTo(-179.4, 1)
  expect(turn(10, 3, true).rotation).toBe(15)
})

it('maps the window to the canvas, and cursors to turned sides', () => {
  const view = { playerSize: { width: 320, height: 180 }, projectSize: CANVAS, origin: { x: 10, y: 20 } }
  expect(clientToCanvasPoint(110, 70, view)).toEqual({ x: 200, y: 100 })
  const cursors = ['n', 'ne', 'e', 'nw'].map((side) => rotatedResizeCursor(side, 0))
  expect(cursors).toEqual(['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'])
  expect(rotatedResizeCursor('n', 90)).toBe('ew-resize')
  // -50 is nearest to an eighth turn back, which takes n to nw.
  expect(rotatedResizeCursor('n', -50)).toBe('nwse-resize')
})
