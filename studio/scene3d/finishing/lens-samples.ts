import type { Point } from '@/base/geometry'
import { placePoint4, type Vector3 } from '@/base/matrix4'
import type { DepthOfFieldRequest } from '../pass/records'
import type { CameraRecord } from '../records'

const SAMPLES = { draft: 8, preview: 16, export: 64 }
/** The angle after which the points of a sunflower never line up. */
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
const SIDES: Readonly<Record<string, number>> = {
  triangle: 3,
  square: 4,
  'fast-rectangle': 4,
  pentagon: 5,
  hexagon: 6,
  heptagon: 7,
  octagon: 8,
  nonagon: 9,
  decagon: 10,
}

/** Through how many points of the lens the scene is seen. */
export function lensSampleCount(dof: DepthOfFieldRequest | null, quality: keyof typeof SAMPLES): number {
  return dof && apertureRadius(dof) > 0 ? SAMPLES[quality] : 1
}

/** The camera at one point of its lens, still looking at the same plane in focus. */
export function cameraAtLensPoint(
  camera: CameraRecord,
  dof: DepthOfFieldRequest,
  index: number,
  count: number,
): CameraRecord {
  const point = irisPoint(dof, index, count)
  const radius = apertureRadius(dof)
  const [x, y] = [point.x * radius, point.y * radius]
  const moved = placePoint4([...camera.rotation.slice(0, 12), ...camera.eye, 1], [x, y, 0]) as Vector3
  // The picture is shifted back by as much as the plane in focus has moved in it.
  const shift = camera.zoom / dof.focusDistance
  return {
    ...camera,
    eye: moved,
    centre: { x: camera.centre.x + x * shift, y: camera.centre.y + y * shift },
  }
}

/** px; the aperture is the diameter of the lens. */
function apertureRadius({ aperture, blurLevel }: DepthOfFieldRequest): number {
  return (aperture / 2) * (blurLevel / 100)
}

/** Spread evenly over an iris of radius 1. */
function irisPoint({ iris }: DepthOfFieldRequest, index: number, count: number): Point {
  const angle = index * GOLDEN_ANGLE
  const sides = SIDES[iris.shape]
  const edge = sides ? polygonEdge(angle, sides, iris.roundness / 100) : 1
  const radius = Math.sqrt((index + 0.5) / count) * edge
  const turn = angle + (iris.rotation * Math.PI) / 180
  const stretch = Math.sqrt(Math.max(0.01, iris.aspectRatio))
  return { x: Math.cos(turn) * radius * stretch, y: (Math.sin(turn) * radius) / stretch }
}

function polygonEdge(angle: number, sides: number, roundness: number): number {
  const sector = (2 * Math.PI) / sides
  const within = (((angle % sector) + sector) % sector) - sector / 2
  const straight = Math.cos(sector / 2) / Math.cos(within)
  return straight + (1 - straight) * roundness
}
