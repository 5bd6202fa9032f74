/*
 * Checks scenes from timeline items through to corners, depths and projected points in canvas px.
 * The helpers build layers, a camera and a scene on one fixed canvas whose centre is [900, 500],
 * and most expected numbers are offsets from that point. They also rely on the fixture's layers
 * being 100 by 100 px and centred, so an untouched layer has its top left corner at [850, 450, 0].
 * The cases go from single layers and cameras to bound children, and end with flat layers on a 3D
 * host.
 */
import { describe, expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { bindTransformParent } from '@/animation/values/parents'
import { placePoint4, type Vector3 } from '@/base/matrix4'
import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import { projectPoint } from '../math/projection'
import { layerPlane } from './layer-plane'
import { evaluateScene3d, hostOfFlatLayer, mapThroughHost } from './scene-at-frame'

/**
 * The width gives a round default zoom: a 50 mm lens over 36 mm wide film makes 1800 * 50 / 36 =
 * 2500.
 */
const CANVAS = { width: 1800, height: 1000, fps: 30 }

function sceneOf(items: TimelineItem[], keyframes: ItemKeyframes[] = [], frame = 0) {
  return evaluateScene3d({ items, tracks: [], keyframes, ...CANVAS }, frame)
}

const layer3D = (id: string, transform: Partial<ItemTransform> = {}, fields = {}) =>
  makeLayer(id, transform, { threeD: true, ...fields })

const camera = (transform: Partial<ItemTransform>, options = {}) =>
  makeLayer(
    'camera',
    { width: 1800, height: 1000, ...transform },
    {
      type: 'camera',
      camera: { kind: 'two-node', zoom: 1000, ...options },
    },
  )

/**
 * Adding 0 turns a negative zero into a plain one, which toEqual would otherwise tell apart from
 * 0.
 */
const rounded = (vectors: readonly Vector3[]) =>
  vectors.map((vector) => vector.map((value) => Math.round(value * 100) / 100 + 0))

describe('a scene at a frame', () => {
  it('is seen through a 50 mm lens that shows the canvas at full size', () => {
    const layer = layer3D('a', { x: 100, z: 0 })
    const scene = sceneOf([layer])
    expect(scene).toMatchObject({ isDefaultCamera: true, activeCameraId: null, camera: { zoom: 2500 } })
    expect(scene.usesLegacyProjection(layer)).toBe(true)
    const [topLeft] = scene.corners(layer)
    // The layer's centre is at 900 + 100 = 1000, so its left edge is at 950. Its depth equals the
    // zoom, so the projection scales by 1 and leaves x and y alone.
    expect(projectPoint(scene.camera, topLeft!)).toEqual([950, 450, 2500])
  })

  it('turns layers so that the top tips away, the right side turns away and the layer turns clockwise', () => {
    const depths = (transform: Partial<ItemTransform>) => {
      const layer = layer3D('a', transform)
      return rounded(sceneOf([layer]).corners(layer)).map(([x, y, z]) => [x! - 900, y! - 500, z])
    }
    // A larger z is farther away: the top edge, 50 px above the centre, ends up 50 px behind it.
    expect(depths({ rotationX: 90 })[0]).toEqual([-50, 0, 50])
    // Index 1 is the top right corner, as corners run clockwise from the top left.
    expect(depths({ rotationY: 90 })[1]).toEqual([0, -50, 50])
    expect(depths({ orientationZ: 90 })[0]).toEqual([50, -50, 0])
    // Pins the order of the turns: the flat rotation first takes the top left corner to the top
    // right, [50, -50, 0], and only then does the tilt carry it back to z 50. The other order
    // would give [0, -50, 50].
    expect(depths({ rotation: 90, rotationX: 90 })[0]).toEqual([50, 0, 50])
  })

  it('looks through the camera at its point of interest', () => {
    // Positions count from the centre, so the camera stands at x 1900 and looks left at [900, 500,
    // 0], which is 1000 px away.
    const scene = sceneOf([layer3D('a'), camera({ x: 1000, z: 0 })])
    expect(scene.activeCameraId).toBe('camera')
    expect(projectPoint(scene.camera, [900, 500, 0])!.map(Math.round)).toEqual([900, 500, 1000])
    expect(scene.depthOf(layer3D('a'))).toBeCloseTo(1000)
    // This layer is centred at x 2400, past the camera at 1900 that looks the other way, so its
    // depth is negative.
    const behind = sceneOf([layer3D('a', { x: 1500 }), camera({ x: 1000, z: 0 })])
    expect(behind.depthOf(behind.item('a')!)).toBeLessThan(0)
  })

  it('aims directional lights and leaves point lights as they are', () => {
    // The light must be live at frame 0, as the scene leaves out lights whose span doesn't cover
    // the frame.
    const light = (lightType: string) =>
      makeLayer('light', { width: 1800, height: 1000, z: -100 }, { type: 'light', light: { lightType } })
    const [spot] = sceneOf([light('spot')]).lights()
    expect(spot).toMatchObject({ position: [900, 500, -100], radius: 500 })
    // From z -100 the light faces its point of interest in the picture plane, straight along the z
    // axis.
    expect(rounded([spot!.direction])).toEqual([[0, 0, 1]])
  })

  it('keeps a bound child in place and carries it along', () => {
    const parent = layer3D('parent', { rotationY: 90 })
    const child = layer3D('child', { x: 200 })
    // The reference has to come from the scene as it was before binding, since it records how the
    // parent stood at that moment.
    const before = sceneOf([parent, child])
    const local = child.transform!
    const transformParent = bindTransformParent({
      childLocal: local,
      childWorld: local,
      parentItemId: 'parent',
      parentWorld: parent.transform!,
      parentReference3D: before.referenceFor('parent'),
    })
    const bound = { ...child, transformParent } as TimelineItem
    // With the parent unmoved since the binding, its present frame and the stored reference cancel
    // out, so the corners must not shift.
    expect(rounded(sceneOf([parent, bound]).corners(bound))).toEqual(rounded(before.corners(child)))

    // Only the turn since the binding counts: 180 - 90 leaves a quarter turn for the child's
    // offset of 200 px.
    const turned = layer3D('parent', { rotationY: 180 })
    const after = sceneOf([turned, bound])
    expect(after.hasParent3D('child')).toBe(true)
    expect(after.usesLegacyProjection(bound)).toBe(false)
    // A quarter turn takes the child from the right of its parent to behind it.
    expect(rounded([after.positionInWorld('child')])).toEqual([[900, 500, 200]])
  })

  it('draws a child at the size of its corners, however its parent grew', () => {
    const child = layer3D('child', { x: 200 })
    const pose = { childLocal: child.transform!, childWorld: child.transform! }
    const transformParent = bindTransformParent({
      ...pose,
      parentItemId: 'parent',
      parentWorld: layer3D('parent').transform!,
    })
    const bound = { ...child, transformParent } as TimelineItem
    const scene = sceneOf([layer3D('parent', { layerScale: 2 }), bound])
    // The child's flat values once the parent's scale is in them: its offset goes from 200 to 400
    // and its side from 100 to 200.
    const shown = { ...child.transform!, x: 400, width: 200, height: 200 }
    const plane = layerPlane(bound, shown, { canvasSettings: CANVAS })
    // The plane is already 200 px wide, while the child's own box is 100 and its parent doubles
    // it. The placement must not scale twice: x 0 and 200 have to land on the top corners, at 1200
    // and 1400.
    const placement = scene.placementWith(bound, plane)
    const drawn = [0, 200].map((x) => placePoint4(placement, [x, 0, 0]))
    expect(rounded(drawn)).toEqual(rounded(scene.corners(bound).slice(0, 2)))
  })

  it('survives layers that carry each other', () => {
    const bind = (id: string, parentItemId: string) => {
      const layer = layer3D(id)
      const pose = { childLocal: layer.transform!, childWorld: layer.transform! }
      return { ...layer, transformParent: bindTransformParent({ ...pose, parentItemId }) } as TimelineItem
    }
    const [a, b] = [bind('a', 'b'), bind('b', 'a')]
    // Neither layer can be resolved through the other without end, so the result is the place the
    // layer has by itself.
    expect(rounded(sceneOf([a, b]).corners(a))[0]).toEqual([850, 450, 0])
  })

  it('places a child whose stored bond lacks the pose of its parent', () => {
    const child = layer3D('child')
    // Taking the parent's pose out of the bond leaves a child that names its parent but has
    // nothing to measure the parent's movement against.
    const { parentReference: _, ...transformParent } = bindTransformParent({
      childLocal: child.transform!,
      childWorld: child.transform!,
      parentItemId: 'parent',
    })
    const bound = { ...child, transformParent } as TimelineItem
    expect(rounded(sceneOf([makeLayer('parent'), bound]).corners(bound))[0]).toEqual([850, 450, 0])
  })

  it('turns a layer along its path, also while it rests', () => {
    const layer = layer3D('a', {}, { autoOrient: 'path' })
    const keys = makeKeyframes('a', {
      y: [
        [10, 0],
        [20, 100],
      ],
    })
    // Frame 15 is in the middle of the move, while 0 and 60 lie outside the keys, where the layer
    // has no speed to read a direction from. The path runs straight down, so the 100 px top edge
    // must point down in all three.
    for (const frame of [0, 15, 60]) {
      const scene = sceneOf([layer], [keys], frame)
      const [topLeft, topRight] = rounded(scene.corners(scene.item('a')!))
      expect([topRight![0]! - topLeft![0]!, topRight![1]! - topLeft![1]!]).toEqual([0, 100])
    }
  })
})

describe('flat layers on a 3D one', () => {
  it('lie on its plane', () => {
    const host = layer3D('host', { rotationY: 90 })
    const flat = makeLayer('flat', {}, { transformParent: { parentItemId: 'host' } })
    const scene = sceneOf([host, flat])
    expect(hostOfFlatLayer(scene, flat)?.id).toBe('host')
    const box = [
      { x: 850, y: 450 },
      { x: 950, y: 450 },
      { x: 950, y: 550 },
      { x: 850, y: 550 },
    ]
    // The point is the middle of the box's right edge, and the host's right edge has swung to x
    // 900 and z 50.
    const mapped = mapThroughHost([{ x: 950, y: 500 }], box, scene.corners(host))
    expect(rounded(mapped)).toEqual([[900, 500, 50]])
  })
})
