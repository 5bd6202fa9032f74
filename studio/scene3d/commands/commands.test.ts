/*
 * Runs the scene commands on a small timeline and checks stored layers, undo steps and refusals.
 * Camera tests project layer corners through the live scene, so they judge the picture and not the
 * stored numbers alone. Each test starts from two 3D cards and one flat layer, and some refill the
 * timeline with layers of their own.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import type { Vector3 } from '@/base/matrix4'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { CameraItem, TimelineItem } from '@/document/records'
import { editingPorts } from '@/editing/ports'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { projectPoint } from '../math/projection'
import { addCamera, addOrbitNull, focusDepthOfLayer, frameCamera, setCamera } from './cameras'
import { parentReference3DAt, rebaseLayerKeys } from './layer-keys'
import { addLight, setLight } from './lights'
import { sceneNow } from './scene-now'
import { addPrimitive, setGeometry, setMaterial, setPrimitive } from './solids'

const canvas = { width: 1920, height: 1080, fps: 30 }

/**
 * Reads the store anew at each call, since an item returned by an earlier command doesn't show
 * later changes.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const steps = () => HistoryStore.getState().undoStack.length
/**
 * To a tenth of a px, which hides floating-point noise; adding 0 turns -0 into 0, as `toEqual`
 * tells them apart.
 */
const rounded = (vectors: readonly Vector3[]) =>
  vectors.map((vector) => vector.map((value) => Math.round(value * 10) / 10 + 0))

/**
 * `threeD` comes first, so a test can still override it through `fields`.
 */
const card = (id: string, transform = {}, fields = {}) =>
  makeLayer(id, { width: 400, height: 200, ...transform }, { threeD: true, ...fields })

beforeEach(() => {
  // `b` lies to the right of `a` and 800 px further back, so framing both has to deal with
  // perspective. `flat` is not 3D and serves for the refusals.
  fillTimeline({ items: [card('a'), card('b', { x: 500, z: 800 }), makeLayer('flat')] })
})

describe('cameras', () => {
  it('show the canvas at full size when new, whatever their lens', () => {
    const wide = addCamera({ options: { preset: 24 }, canvas }) as CameraItem
    // 1920 · 24 / 36 = 1280 px of zoom, and the camera stands just as far in front of the canvas.
    expect(wide).toMatchObject({ label: 'Camera', from: 0, durationInFrames: 100, transform: { z: -1280 } })
    expect(wide.camera).toMatchObject({ kind: 'two-node', zoom: 1280, filmSize: 36 })
    expect(steps()).toBe(1)
    const changed = setCamera(wide.id, { fStop: 4, depthOfField: true }, canvas)
    expect(changed).toEqual({ keyed: [] })
    // The aperture is the zoom divided by the f-stop: 1280 / 4 = 320.
    expect(itemOf(wide.id)).toMatchObject({ camera: { aperture: 320, depthOfField: true } })
  })

  it('fit layers into their picture from any side', () => {
    const camera = addCamera({ options: {}, canvas })
    // The same camera is framed four times over, so each side starts from where the last one left
    // it.
    for (const from of ['front', 'above', 'side', [1, -1, -1]] as const) {
      const request = { cameraItemId: camera.id, itemIds: ['a', 'b'], frame: 0, margin: 0.1, from, canvas }
      // Nothing to reset: framing aims the camera through its point of interest and leaves its
      // rotations at 0.
      expect(frameCamera(request)).toEqual({ rotationsReset: [] })
      const scene = sceneNow(0, canvas)
      const corners = ['a', 'b'].flatMap((id) => scene.corners(itemOf(id)))
      const shown = corners.map((corner) => projectPoint(scene.camera, corner)!)
      const [left, right] = [Math.min(...shown.map(([x]) => x)), Math.max(...shown.map(([x]) => x))]
      const [top, bottom] = [Math.min(...shown.map(([, y]) => y)), Math.max(...shown.map(([, y]) => y))]
      // A margin of 0.1 on both edges leaves 0.8 of the width and of the height. The tighter of
      // the two has to be filled exactly, the other may stay short.
      const fills = Math.max((right - left) / (1920 * 0.8), (bottom - top) / (1080 * 0.8))
      expect(fills).toBeCloseTo(1, 3)
      // The smallest gap to any edge, as a share of the picture; 0.099 instead of 0.1 allows for
      // rounding.
      expect(Math.min(left / 1920, top / 1080, 1 - right / 1920, 1 - bottom / 1080)).toBeGreaterThan(0.099)
    }
    // 900 px deep but only 200 high. From above the depth runs along the picture's height, so a
    // fit to the middle plane alone would cut off its front and back.
    const deep = card('deep', { depth: 900 }, { type: 'model', source: { kind: 'primitive', shape: 'box' } })
    fillTimeline({ items: [camera, deep] })
    frameCamera({ cameraItemId: camera.id, itemIds: ['deep'], frame: 0, from: 'above', canvas })
    const scene = sceneNow(0, canvas)
    for (const corner of scene.corners(deep, [-450, 450])) {
      const [, y] = projectPoint(scene.camera, corner)!
      // Within 540 px of the middle, which is inside the picture's 1080.
      expect(Math.abs(y - 540)).toBeLessThan(540)
    }
    fillTimeline({ items: [camera, makeLayer('flat')] })
    expect(frameCamera({ cameraItemId: camera.id, itemIds: ['flat'], frame: 0, canvas })).toEqual({
      refusal: 'not_3d_capable',
      itemId: 'flat',
    })
  })

  it('measure the depth of a layer', () => {
    const camera = addCamera({ options: { zoom: 1000 }, canvas })
    // The camera stands at z = -1000 and `b` at 800, so 1800 px lie between them.
    expect(focusDepthOfLayer(camera.id, 'b', 0, canvas)).toBeCloseTo(1800, 0)
    expect(focusDepthOfLayer(camera.id, 'flat', 0, canvas)).toBe('not_3d_capable')
  })

  it('stay where they are on a null that then carries them round', () => {
    const { id } = addCamera({ options: { pointOfInterest: [0, 0, 500] }, canvas })
    const before = sceneNow(0, canvas).camera
    const orbit = addOrbitNull({ cameraItemId: id, frame: 0, canvas }) as TimelineItem
    // The null takes over the camera's point of interest, 500 px behind the canvas.
    expect(orbit).toMatchObject({ label: 'Camera orbit', transform: { z: 500 } })
    const after = sceneNow(0, canvas).camera
    // Binding alone must move neither the eye nor what it looks at.
    expect(rounded([after.eye])).toEqual(rounded([before.eye]))
    expect(rounded([after.pointOfInterest!])).toEqual(rounded([before.pointOfInterest!]))
    const transform = { ...orbit.transform!, rotationY: 90 }
    ItemsStore.getState()._updateItem(orbit.id, { transform })
    const [x, , z] = sceneNow(0, canvas).camera.eye
    // A quarter turn about y swings the eye from in front of the null to its right. It keeps its
    // distance, 500 minus the old z, and ends level with the null at z = 500; 960 is the canvas
    // centre.
    expect([Math.round(x - 960), Math.round(z)]).toEqual([Math.round(-before.eye[2] + 500), 500])
    expect(addOrbitNull({ cameraItemId: id, frame: 0, canvas })).toBe('camera_has_parent')
  })
})

describe('layers with a new parent', () => {
  // `setTransformParentForItems` isn't handed these two functions as arguments; they are put in
  // its ports before each test here.
  beforeEach(() => Object.assign(editingPorts, { rebaseLayerKeys, parentReference3DAt }))

  it('stand where they stood, with all their keys', () => {
    // Two keys for x and a single one for the rotation, so lanes with different key frames have to
    // be carried over together.
    const keys = makeKeyframes('b', {
      x: [
        [0, 0],
        [50, 500],
      ],
      rotationY: [[0, 10]],
    })
    fillTimeline({
      items: [
        card('a', { rotationY: 40, rotationX: 20, x: 100 }),
        card('b', { z: 300 }),
        card('c', { rotationY: -70, z: 50 }),
        card('d', { rotationX: 30, y: 200 }),
      ],
      keyframes: [keys],
    })
    // World corners, not layer values: the values must change with a new parent while the corners
    // stay.
    const cornersAt = (frame: number) =>
      ['b', 'd'].map((id) => rounded(sceneNow(frame, canvas).corners(itemOf(id))))
    // Binding happens at frame 0, so frame 50 shows whether the later keys were carried over too.
    const before = [cornersAt(0), cornersAt(50)]
    const bindTo = (parentItemId?: string) =>
      setTransformParentForItems({ childItemIds: ['b', 'd'], parentItemId, frame: 0, canvas })
    // From no parent to `a`, straight on to `c`, and free again. Each step is held against the
    // very first corners, so small errors can't add up unseen.
    for (const parent of ['a', 'c', undefined]) {
      expect(bindTo(parent)).toBe(true)
      expect([cornersAt(0), cornersAt(50)]).toEqual(before)
    }
  })
})

describe('lights', () => {
  it('stop at the limits of a scene', () => {
    // Eight lights with shadows are accepted; the ninth is refused.
    for (let count = 0; count < 8; count++) addLight({ change: { castsShadows: true }, canvas })
    expect(addLight({ change: { castsShadows: true }, canvas })).toBe('too_many_shadow_lights')
    // The limit counts shadows, not lights, so a plain light still fits.
    const plain = addLight({ change: { lightType: 'point' }, canvas }) as TimelineItem
    expect(plain.label).toBe('Point Light')
    // Switching shadows on later meets the same limit as adding a light with them.
    expect(setLight(plain.id, { castsShadows: true })).toBe('too_many_shadow_lights')
    expect(setLight(plain.id, { intensity: 50 })).toEqual({ keyed: [] })
    expect(setLight('a', {})).toBe('not_a_light')
  })
})

describe('solids', () => {
  it('are added in their proportions and changed in one step each', () => {
    const ring = addPrimitive({ shape: 'torus', surface: { color: '#ff0000' }, canvas })
    expect(ring).toMatchObject({ label: 'Torus', transform: { width: 360, height: 360 } })
    // Shape and surface change in one call, which counts as one undo step.
    expect(setPrimitive(ring.id, { primitive: { shape: 'box' }, surface: { metalness: 1 } })).toEqual({
      keyed: [],
    })
    // The new surface is merged into the old one: the colour stays although only `metalness` was
    // given.
    expect(itemOf(ring.id)).toMatchObject({
      source: { shape: 'box' },
      model: { surface: { color: '#ff0000', metalness: 1 } },
      transform: { depth: 360 },
    })
    // One step for adding and one for changing.
    expect(steps()).toBe(2)
  })

  it('refuse all layers when one of them cannot follow', () => {
    const before = steps()
    // `a` could be changed or not, but `flat` is no text, and one refusal stops the whole call.
    expect(setGeometry(['flat', 'a'], { perCharacter3D: true })).toEqual({
      refusal: 'per_character_needs_text',
      itemId: 'flat',
    })
    // `a` comes first and is valid, yet it must not be changed before `gone` is found missing.
    expect(setMaterial(['a', 'gone'], { metal: 0 })).toEqual({ refusal: 'not_found', itemId: 'gone' })
    // Neither refusal leaves an undo step behind.
    expect(steps()).toBe(before)
    // Extruding makes a flat layer 3D. `a` was so already and isn't listed.
    expect(setGeometry(['flat', 'a'], { extrusion: { depth: 20 } })).toEqual({
      keyed: {},
      madeThreeD: ['flat'],
    })
  })
})
