import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { type Matrix4, placePoint4, type Vector3 } from '@/base/matrix4'
import { dot3 } from './vectors'

/** Of the zoom: the nearest that a camera goes to a single point. */
const NEAREST = 0.01

/** Where a camera with that turn stands so that the points just fill its picture, and what it looks at. */
export function fitCamera(
  points: readonly Vector3[],
  rotation: Matrix4,
  { zoom, canvas, margin }: { zoom: number; canvas: Size; margin: number },
): { eye: Vector3; target: Vector3 } {
  const [across, down, along] = mapTuple([0, 4, 8], (column) => {
    const axis: Vector3 = [rotation[column]!, rotation[column + 1]!, rotation[column + 2]!]
    return points.map((point) => dot3(point, axis))
  })
  const free = 1 - 2 * margin
  const x = fitAxis(across, along, (canvas.width / 2 / zoom) * free)
  const y = fitAxis(down, along, (canvas.height / 2 / zoom) * free)
  const nearest = Math.min(...along)
  const depth = Math.min(x.depth, y.depth, nearest - NEAREST * zoom)
  const middle = (nearest + Math.max(...along)) / 2
  return {
    eye: placePoint4(rotation, [x.place, y.place, depth]),
    target: placePoint4(rotation, [x.place, y.place, middle]),
  }
}

/** `slope` is how far aside the camera sees at a distance of 1. */
function fitAxis(places: readonly number[], depths: readonly number[], slope: number) {
  const most = Math.max(...places.map((place, at) => place - slope * depths[at]!))
  const least = Math.min(...places.map((place, at) => place + slope * depths[at]!))
  return { place: (most + least) / 2, depth: (least - most) / (2 * slope) }
}
