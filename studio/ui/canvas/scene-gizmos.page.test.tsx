/*
 * Tests the handles over 3D layers, cameras and models by dragging real elements and reading the
 * document stores afterwards. Each test opens its own project through show, while the view,
 * selection and editing stores live on between tests and are set or put back by hand. Points are
 * given in canvas px from the middle and turned into screen px at half the size, so a drag of 10
 * px is 20 px of the canvas.
 */
import { act } from 'react'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ShapeItem, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { makeKeys, makeSolid } from '@/render/frame/frame-fixture'
import { View3DStore } from '@/render/frame/view-3d-store'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { noteDrawnModel } from '@/scene3d/pass/drawn-models'
import { CanvasEditingStore } from './canvas-editing-store'
import {
  drag,
  dragFrom,
  find,
  findAll,
  middleOf,
  PLAYER,
  PROJECT,
  pressKey,
  removeGizmos,
  showGizmos,
} from './gizmo-fixture'

// One of the tests edits a window effect, which has to be in the catalogue before its project
// opens.
beforeAll(registerBuiltInEffects)
afterEach(async () => {
  await act(() => {
    View3DStore.getState().resetViews()
    // Mode, turn and axis space are shared state: a test left in scale mode would hand the next
    // one other handles.
    View3DStore.setState({ gizmoMode: 'move', turnInto: 'rotation', axisSpace: 'local' })
  })
  await removeGizmos()
})

/**
 * The fields are spread last, so they can replace what the card sets, such as its track.
 */
const card = (id: string, transform: object, fields = {}) =>
  makeSolid(id, '#ff0000', { threeD: true, transform: { width: 100, height: 100, ...transform }, ...fields })
/**
 * Stands 800 px before z 0 with a zoom of 800, so what lies at z 0 shows at its own size.
 */
const camera = makeSolid('camera', '', {
  type: 'camera',
  trackId: 'V9',
  camera: { kind: 'one-node', zoom: 800 },
  transform: { x: 0, y: 0, z: -800, width: 100, height: 100 },
})
/**
 * Canvas px from the middle to px of the screen: x 100 lies 50 px right of the player's middle.
 */
const at = (x: number, y: number) => ({
  x: PLAYER.left + (x + PROJECT.width / 2) / 2,
  y: PLAYER.top + (y + PROJECT.height / 2) / 2,
})

/**
 * Unless a test passes keyframes, the only entry belongs to an id that none of the items has.
 */
async function show(items: TimelineItem[], keyframes = [makeKeys('none', {})]) {
  openTestProject(PROJECT, { items, keyframes })
  await showGizmos()
}

it('an effect has its window on the plane of a 3D layer', async () => {
  const params = { shape: 'ellipse', centerX: 0.5, centerY: 0.5, sizeX: 0.5, sizeY: 0.5, rotation: 0 }
  const effects = [{ id: 'fx', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-power-window', params } }]
  await show([card('card', { x: 100, y: 0 }, { effects })])
  await act(() => SelectionStore.getState().selectItems(['card']))
  const east = find('[data-knob="window-east"]')
  // The layer is centred on 100 and the window takes half its width of 100, so its east edge is at
  // 100 + 25.
  expect(middleOf(east).x).toBeCloseTo(at(125, 0).x, 0)
  await drag(east, [[5, 0]])
  // 5 px are 10 of the canvas, a tenth of the width. The centre stays, so both edges move by that
  // tenth and the size grows by 0.2.
  expect(itemOf('card').effects![0]!.effect.params.sizeX).toBeCloseTo(0.7, 1)
})

it('moves a layer along its axes, keyed where it has keys, as one undo step', async () => {
  await show(
    [card('card', { x: 0, y: 0 })],
    [
      makeKeys('card', {
        z: [
          [0, 0],
          [20, 100],
        ],
      }),
    ],
  )
  await act(() => SelectionStore.getState().selectItems(['card']))
  const arm = find('[data-handle="axis-x"] polygon')
  await drag(arm, [
    [5, 0],
    [20, 3],
  ])
  // 20 px along the arm are 40 of the canvas; the 3 px across it are dropped, so y stays at 0.
  expect(itemOf('card').transform!.x).toBeCloseTo(40, 0)
  expect(itemOf('card').transform!.y).toBe(0)
  expect(PreviewOverrideStore.getState().preview).toEqual({})

  // From the front the z axis points into the picture; from above, it can be pulled.
  await act(() => View3DStore.getState().setView('main', 'top'))
  await drag(find('[data-handle="axis-z"] polygon'), [[0, -25]])
  const [lane] = KeyframesStore.getState().getKeyframesForItem('card')!.properties
  // The key at frame 0 goes from 0 to 100 and no third key appears, since the drag writes to the
  // key at the playhead.
  expect(lane!.keyframes.map(({ value }) => Math.round(Number(value)))).toEqual([100, 100])
  // One step for each drag; the previews in between leave none.
  expect(HistoryStore.getState().undoStack).toHaveLength(2)
})

it('turns a layer by its rings into the angles that were chosen', async () => {
  await show([card('card', { x: 0, y: 0, rotationY: 0 })])
  await act(() => {
    SelectionStore.getState().selectItems(['card'])
    View3DStore.getState().setGizmoMode('rotate')
  })
  const middle = at(0, 0)
  // A point on the ring, about 78 px from its middle, at an angle in degrees.
  const ring = (angle: number) => ({
    x: Math.cos((angle * Math.PI) / 180) * 0.85 * 92,
    y: Math.sin((angle * Math.PI) / 180) * 0.85 * 92,
  })
  const from = ring(20)
  const to = ring(65)
  // A straight line from 20 to 65 degrees: what counts is the angle between its ends, 45, not the
  // way taken.
  const way: [number, number] = [to.x - from.x, to.y - from.y]
  const start = { x: middle.x + from.x, y: middle.y + from.y }
  await dragFrom(find('[data-handle="ring-z"] polyline'), start, [way])
  expect(itemOf('card').transform!.rotation).toBeCloseTo(45, 0)
  await act(() => View3DStore.getState().setTurnInto('orientation'))
  await dragFrom(find('[data-handle="ring-z"] polyline'), start, [way])
  // A turn about z leaves the other orientation angles as they were, and unchanged fields aren't
  // stored.
  expect(itemOf('card').transform).not.toHaveProperty('orientationX')
  expect(itemOf('card').transform!.orientationZ).toBeCloseTo(45, 0)
})

it('picks what lies on top, through the flat layers below it, and scales it', async () => {
  const behind = makeSolid('flat', '#00ff00', { trackId: 'V5', transform: { width: 640, height: 360 } })
  await show([
    card('near', { x: -100, z: -50 }, { trackId: 'V1' }),
    card('far', { x: -60, z: 50 }, { trackId: 'V2' }),
    behind,
  ])
  const flat = find('[data-item-id="flat"]')
  // Presses go to the element of the flat layer wherever they land, so the choice has to come from
  // the place in the scene and not from the element that was hit.
  const click = (x: number, y: number) => dragFrom(flat, at(x, y), [[0, 0]])
  // Perspective aside, the near card spans x -150 to -50 and the far one -110 to -10: both cover
  // -80, and only the far one covers -30.
  await click(-80, 0)
  expect(SelectionStore.getState().selectedItemIds).toEqual(['near'])
  await click(-30, 0)
  expect(SelectionStore.getState().selectedItemIds).toEqual(['far'])
  await click(200, 100)
  expect(SelectionStore.getState().selectedItemIds).toEqual(['flat'])
  await act(() => {
    SelectionStore.getState().selectItems(['near'])
    View3DStore.getState().setGizmoMode('scale')
  })
  await drag(find('[data-handle="axis-x"] polygon'), [[10, 0]])
  // 20 px of the canvas on a side of 100 would give 1.4 times the width. The card lies nearer than
  // z 0, which makes the way in the scene a little shorter, hence the loose bound.
  expect(itemOf('near').transform!.width).toBeGreaterThan(130)
  expect(itemOf('near').transform!.height).toBe(100)
})

it('moves the camera by its tools, and editor views without touching the film', async () => {
  await show([card('card', {}), camera])
  await act(() => View3DStore.getState().setCameraTool('pan'))
  const overlay = find('[data-gizmo="scene"]').parentElement!
  await dragFrom(overlay, at(-200, 0), [[20, 10]])
  // The camera goes against the pointer, so that the picture follows it: 20 and 10 px become -40
  // and -20.
  expect(itemOf('camera').transform).toMatchObject({ x: -40, y: -20, z: -800 })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  await act(() => View3DStore.getState().setView('main', 'custom'))
  // Seen from an editor view, the camera is itself a thing in the scene and shows its frustum.
  expect(findAll('[data-kind="frustum"]').length).toBeGreaterThan(0)
  await act(() => View3DStore.getState().setCameraTool('orbit'))
  await dragFrom(overlay, at(-200, 0), [[20, 0]])
  // By px of the screen, of which a px of the canvas is half.
  expect(View3DStore.getState().viewports.main!.custom!.yaw).toBeCloseTo(38)
  // An orbit of the custom view changes View3DStore alone, so the undo stack still holds just the
  // pan.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('bends the way and the outline of a layer where the camera shows them', async () => {
  const corner = (x: number, y: number) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] })
  // Positions are fractions of the layer, which makes the second corner its top right one.
  const pathVertices = [corner(0, 0), corner(1, 0), corner(1, 1)]
  const shape = card('card', { x: -100, z: 400 }, { shapeType: 'path', pathVertices })
  const lanes = makeKeys('card', {
    x: [
      [0, -100],
      [30, 100],
    ],
    z: [
      [0, 400],
      [30, 400],
    ],
  })
  await show([shape, camera], [lanes])
  await act(() => SelectionStore.getState().selectItems(['card']))
  // At 1200 px from a lens of 800 px, a px of the canvas is one and a half.
  await drag(find('[data-knob="key-30"]'), [[10, 0]])
  const valuesOf = (property: string) =>
    KeyframesStore.getState()
      .getKeyframesForItem('card')!
      .properties.find((lane) => lane.property === property)!
      .keyframes.map(({ value }) => value)
  // 10 px of the screen are 20 of the canvas and 30 at that depth, so x goes from 100 to 130 while
  // z keeps its value.
  expect([valuesOf('x'), valuesOf('z')]).toEqual([
    [-100, 130],
    [400, 400],
  ])

  const overlay = find('[data-gizmo="scene"]').parentElement!
  // A double click on the overlay opens the outline of the selected shape for editing.
  await act(() => overlay.dispatchEvent(new MouseEvent('dblclick', { bubbles: true })))
  // With x at -100, the top right corner lies at -50, -50 in the scene, and the camera shows it at
  // 800 / 1200, or two thirds, of that.
  await dragFrom(find('[data-gizmo="path"]'), at((-50 * 2) / 3, (-50 * 2) / 3), [[10, 0]])
  // The same 30 px are 0.3 of a width of 100, which takes the corner from 1 past the edge to 1.3.
  expect((itemOf('card') as ShapeItem).pathVertices![1]!.position[0]).toBeCloseTo(1.3)
  // The cleanup after each test doesn't end the editing, so it has to be done here.
  await act(() => CanvasEditingStore.getState().stopEditing())
})

it('shows nothing over flat layers or while playing', async () => {
  await show([makeSolid('flat', '#00ff00')])
  expect(findAll('[data-gizmo="scene"], .quobrix-scene-toolbar')).toEqual([])
  // Opens another project under the canvas that is already mounted, which has to pick up the 3D
  // layer by itself.
  await act(() => openTestProject(PROJECT, { items: [card('card', {})] }))
  expect(findAll('.quobrix-scene-toolbar')).toHaveLength(1)
  await act(() => SelectionStore.getState().selectItems(['card']))
  const gizmo = find('[data-gizmo="gizmo-3d"]')
  await pressKey(gizmo, 'ArrowRight', { shiftKey: true })
  // With shift, an arrow key moves the layer by 10 px of the canvas.
  expect(itemOf('card').transform!.x).toBeCloseTo(10)
  expect(middleOf(gizmo).x).toBeGreaterThan(0)
  await act(() => PlaybackStore.setState({ isPlaying: true }))
  expect(findAll('*')).toEqual([])
  // Playback is shared state too: left on, it would hide the handles from later tests.
  await act(() => PlaybackStore.setState({ isPlaying: false }))
})

it('moves a key of the path and its curve in depth, as seen from above', async () => {
  // Two keys at x 0 and 160, with tangents of 40 px that give each a handle to drag.
  const keyframes = [0, 20].map((frame) => ({
    id: `at${frame}`,
    frame,
    value: { x: 8 * frame, y: 0, z: 0 },
    easing: 'linear' as const,
    spatial: { outTangent: { x: 40, y: 0 }, inTangent: { x: -40, y: 0 } },
  }))
  const path = {
    itemId: 'card',
    properties: [],
    vectorProperties: [{ property: 'position' as const, keyframes }],
  }
  await show([card('card', { x: 0, y: 0 })], [path])
  await act(() => {
    SelectionStore.getState().selectItems(['card'])
    View3DStore.getState().setView('main', 'top')
  })
  const handle = middleOf(find('[data-knob="out-0"]'))
  // Seen from above, up on the screen leads into the depth, so this drag changes z and not y.
  await drag(find('[data-knob="out-0"]'), [[0, -20]])
  expect(middleOf(find('[data-knob="out-0"]')).y).toBeCloseTo(handle.y - 20, 0)
  const before = middleOf(find('[data-knob="key-20"]'))
  await drag(find('[data-knob="key-20"]'), [[0, 15]])
  expect(middleOf(find('[data-knob="key-20"]')).y).toBeCloseTo(before.y + 15, 0)
  const keys = KeyframesStore.getState().getKeyframesForItem('card')!.vectorProperties![0]!.keyframes
  // The handle went up and the key down, so their z values have opposite signs. Only the sign is
  // tested, which doesn't depend on the scale of the view.
  expect([keys[0]!.spatial!.outTangent!.z, keys[1]!.value.z].map((z) => Math.sign(z ?? 0))).toEqual([1, -1])
  expect(keys[0]!.spatial!.outTangent!.y).toBeCloseTo(0)
})

it('takes what shows through the gaps of a model', async () => {
  const model = makeSolid('model', '', {
    type: 'model',
    trackId: 'V1',
    source: { kind: 'gltf', mediaId: 'm' },
    transform: { x: 0, y: 0, width: 100, height: 100, depth: 100 },
  })
  // The card lies behind the model and is larger, so it can be hit wherever the model lets a press
  // through.
  await show([model, card('card', { z: 200, width: 400, height: 300 }, { trackId: 'V2' })])
  const chosenAt = async (x: number, y: number) => {
    await dragFrom(find('.quobrix-canvas-gizmos'), at(x, y), [[0, 0]])
    return SelectionStore.getState().selectedItemIds
  }
  expect(await chosenAt(-20, 20)).toEqual(['model'])
  // Its upper right half is missing.
  const triangles = Float32Array.of(-1, 1, 0, -1, -1, 0, 1, -1, 0)
  // With triangles noted, a press is tested against them. The second corner of the canvas grows
  // downwards while y of the triangle grows upwards, so 20, -20 is the missing half and -20, 20
  // the filled one.
  const forget = noteDrawnModel('model', () => ({ bounds: { min: [-1, -1, -1], max: [1, 1, 1] }, triangles }))
  expect(await chosenAt(20, -20)).toEqual(['card'])
  expect(await chosenAt(-20, 20)).toEqual(['model'])
  // Takes the noted model back out, as it would otherwise stay for later tests.
  forget()
})
