/*
 * Checks how points of 3D layers convert to the world and to the picture of a camera and back, and
 * which angles face a point. A stub scene gives one placement to convertPoint, which takes the
 * conversion by its number. The eye stands 1000 px before the centre of the canvas with a zoom of
 * 1000, so what lies at depth 0 of the world keeps its size.
 */
import { expect, it } from 'vitest'
import type { Matrix4 } from '@/base/matrix4'
import type { SceneView } from '../records'
import { CANVAS, makeLayer } from '../values/layer-fixture'
import { convertPoint, orientationTowards } from './expression-space'

const IDENTITY: Matrix4 = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]
/** The box of 100 px around the centre of the canvas, its right edge turned away from the viewer. */
const TURNED: Matrix4 = [0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, 500, 450, -50, 1]
const TILTED: Matrix4 = [0.6, 0, 0.8, 0, 0, 1, 0, 0, -0.8, 0, 0.6, 0, 470, 450, -40, 1]

const layer = makeLayer('a', {}, { threeD: true })
const convert = (placement: Matrix4, conversion: number, point: [number, number, number]) => {
  const scene: SceneView = {
    camera: { eye: [500, 500, -1000], rotation: IDENTITY, zoom: 1000, centre: { x: 500, y: 500 } },
    placementOf: () => placement,
    boxSize: () => ({ width: 100, height: 100 }),
  }
  const run = {
    preValue: 0,
    globalFrame: 0,
    fps: 30,
    canvas: CANVAS,
    resolveProperty: () => 0,
    sceneAt: () => scene,
  }
  return convertPoint(run, layer, conversion, point, 0).map((value) => Math.round(value * 1e6) / 1e6)
}

it('sees 3D layers through the camera', () => {
  expect(convert(TURNED, 2, [100, 50, 0])).toEqual([0, 0, 50])
  expect(convert(TURNED, 3, [0, 0, 50])).toEqual([100, 50, 0])
  // The corner lies 950 px from the eye and 50 above its axis, so it is seen at -50 * 1000 / 950.
  expect(convert(TURNED, 0, [0, 0, 0])).toEqual([0, -52.631579, 950])
  // Only the place in the picture goes back, without the depth; the layer's plane settles the
  // rest.
  const seen = convert(TILTED, 0, [90, 10, 0]) as [number, number, number]
  expect(convert(TILTED, 1, [seen[0], seen[1], 0])).toEqual([90, 10, 0])
})

it('turns a layer to face a point', () => {
  // Negating an x of 0 gives -0, which toEqual tells from 0.
  expect(orientationTowards([0, 0, 5])).toEqual([0, -0, 0])
  expect(orientationTowards([0, 5, 5])[0]).toBeCloseTo(45)
  expect(orientationTowards([-5, 0, 5])[1]).toBeCloseTo(45)
})
