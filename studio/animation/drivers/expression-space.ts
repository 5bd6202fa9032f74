/*
 * Converts points between a layer's own space, its composition and the world, and finds the angles
 * that face a point. convertPoint picks one of two sets of conversions: through the camera where
 * the layer is in 3D and the context has a scene for the frame, and by a flat matrix otherwise.
 * Both sets have the same shape, so the conversion is looked up by name in either. In the flat set
 * composition and world are the same.
 */
import { IDENTITY4, invert4, placePoint4, type Vector3 } from '@/base/matrix4'
import { isIn3D } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { ExpressionRunContext, SceneView } from '../records'
import { boxMatrixOf, degrees, IDENTITY, invert, placePoint } from '../values/box-matrix'
import { fittedTransform } from '../values/fitted-transform'

/** In the order in which the prelude counts them. */
const CONVERSIONS = ['toComp', 'fromComp', 'toWorld', 'fromWorld', 'toCompVec'] as const

/**
 * A layer's own space begins at the corner of its unscaled box; the composition's and the world's lie around the
 * centre of the canvas, as positions do.
 */
export function convertPoint(
  context: ExpressionRunContext,
  layer: TimelineItem,
  conversion: number,
  point: Vector3,
  frame: number,
): number[] {
  const name = CONVERSIONS[conversion]!
  const scene = isIn3D(layer) ? context.sceneAt?.(frame) : undefined
  const spaces = scene ? spacesIn3D(scene, layer, context) : flatSpaces(context, layer, frame)
  if (name !== 'toCompVec') return spaces[name](point)
  // A vector has a direction but no place, so what the origin becomes is taken off again: if [0,
  // 0] lands at [10, 20] and the point at [10, 70], [0, 50] is left.
  const origin = spaces.toComp([0, 0, 0])
  return spaces.toComp(point).map((value, axis) => value - origin[axis]!)
}

/** The angles that turn a layer's z axis that way: x tips its top away, y turns its right edge away. */
export function orientationTowards([x, y, z]: Vector3): [number, number, number] {
  const length = Math.hypot(x, y, z)
  // A point at no distance has no direction; without the check 0 / 0 would make an angle NaN.
  return length === 0 ? [0, 0, 0] : [degrees(Math.atan2(y, z)), degrees(Math.asin(-x / length)), 0]
}

type Convert = (point: Vector3) => number[]
type Spaces = Record<'toComp' | 'fromComp' | 'toWorld' | 'fromWorld', Convert>

function flatSpaces(context: ExpressionRunContext, layer: TimelineItem, frame: number): Spaces {
  const box = fittedTransform(layer, context.canvas ?? DEFAULT_CANVAS)
  const world = context.worldTransform?.(layer.id, frame)
  const matrix = world ? boxMatrixOf(world) : IDENTITY
  const back = invert(matrix) ?? IDENTITY
  // The matrix takes a box one unit wide around its centre, so in a box of 100 by 100 px the point
  // [100, 50] goes in as x 0.5 and y 0.
  const outwards: Convert = ([x, y]) => {
    const place = placePoint(matrix, { x: x / box.width - 0.5, y: y / box.height - 0.5 })
    return [place.x, place.y]
  }
  const inwards: Convert = ([x, y]) => {
    const place = placePoint(back, { x, y })
    return [(place.x + 0.5) * box.width, (place.y + 0.5) * box.height]
  }
  return { toComp: outwards, toWorld: outwards, fromComp: inwards, fromWorld: inwards }
}

function spacesIn3D(
  scene: SceneView,
  layer: TimelineItem,
  { canvas = DEFAULT_CANVAS }: ExpressionRunContext,
): Spaces {
  const { eye, rotation, zoom, centre } = scene.camera
  const box = fittedTransform(layer, canvas)
  const drawn = scene.boxSize(layer.id)
  // Points count in px of the unscaled box, the placement in px of the drawn one: with 200 px
  // drawn for 100, an x of 30 is placed as 60.
  const [scaleX, scaleY] = [drawn.width / box.width, drawn.height / box.height]
  const placement = scene.placementOf(layer)
  const back = invert4(placement) ?? IDENTITY4
  const intoView = invert4(rotation) ?? IDENTITY4
  const middle = [canvas.width / 2, canvas.height / 2, 0] as const

  const place: (point: Vector3) => Vector3 = ([x, y, z]) =>
    placePoint4(placement, [x * scaleX, y * scaleY, z])
  const unplace = (point: Vector3): Vector3 => {
    const [x, y, z] = placePoint4(back, point)
    return [x / scaleX, y / scaleY, z]
  }
  return {
    toWorld: (point) => subtract(place(point), middle),
    fromWorld: (point) => [...unplace(add(point, middle))],
    toComp(point) {
      const [x, y, depth] = placePoint4(intoView, subtract(place(point), eye))
      const size = zoom / depth
      return [centre.x + x * size - middle[0], centre.y + y * size - middle[1], depth]
    },
    /** Where the line of sight through the point meets the layer. */
    fromComp([x, y]) {
      // Undoes the perspective of toComp for a depth of 1; the rotation and the eye then put that
      // point into the scene.
      const sight: Vector3 = [(x + middle[0] - centre.x) / zoom, (y + middle[1] - centre.y) / zoom, 1]
      const near = unplace(eye)
      const far = unplace(add(eye, placePoint4(rotation, sight)))
      // The layer is the plane where z is 0. With z 6 at the eye and 4 at the far point the share
      // is 6 / 2 = 3, so the crossing lies beyond the far point.
      const share = near[2] / (near[2] - far[2])
      return [near[0] + (far[0] - near[0]) * share, near[1] + (far[1] - near[1]) * share, 0]
    },
  }
}

function add(a: Vector3, b: Vector3): Vector3 {
  return [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
}

function subtract(a: Vector3, b: Vector3): [number, number, number] {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
}
