import { PLACED_IN_3D } from '@quobrix/agent-core/catalogue/properties'
import { linearPart } from '@/animation/values/box-matrix'
import type { Layer3D } from '@/animation/values/evaluate-item'
import type { Matrix2D, Point, Rect, Size } from '@/base/geometry'
import { type Matrix4, multiply4, placePoint4 } from '@/base/matrix4'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { liftFlat, placeLayer3D } from '../math/layer-model'
import { projectPoint } from '../math/projection'
import type { CameraRecord, LayerPlane } from '../records'

/** px by which a corner may miss that of a parallelogram. */
const PARALLELOGRAM_TOLERANCE = 0.05

/** The flat rectangle that a layer is, in px of the surface. */
export function layerPlane(
  { transform: stored }: Pick<TimelineItem, 'transform'>,
  transform: ItemTransform,
  { canvasSettings: canvas }: { canvasSettings: Size },
): LayerPlane {
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  return {
    left: canvas.width / 2 + transform.x - width / 2,
    top: canvas.height / 2 + transform.y - height / 2,
    width,
    height,
    anchorX,
    anchorY,
    rotation: transform.rotation,
    skew: transform.skew ?? 0,
    skewAxis: transform.skewAxis ?? 0,
    flipX: stored?.flipHorizontal ?? false,
    flipY: stored?.flipVertical ?? false,
  }
}

/** Layers that always stay in the picture plane, so that no 3D parent carries them. */
export function isPlanarItem({ type }: Pick<TimelineItem, 'type'>): boolean {
  return !PLACED_IN_3D.includes(type)
}

/** From px of the plane, counted from its top left corner, onto the canvas. */
export function planeMatrix(plane: LayerPlane): Matrix4 {
  const { left, top, anchorX, anchorY, flipX, flipY } = plane
  const linear = linearPart(plane)
  const [x, y] = [flipX ? -1 : 1, flipY ? -1 : 1]
  const [a, b, c, d] = [linear.a * x, linear.b * x, linear.c * y, linear.d * y]
  const e = left + anchorX - a * anchorX - c * anchorY
  const f = top + anchorY - b * anchorX - d * anchorY
  return liftFlat({ a, b, c, d, e, f }, { x: 0, y: 0 })
}

/** Stands the plane up about its anchor. */
export function placePlane(plane: LayerPlane, values: Layer3D, aim?: Matrix4): Matrix4 {
  const anchor = { x: plane.left + plane.anchorX, y: plane.top + plane.anchorY }
  return multiply4(placeLayer3D(anchor, values, aim), planeMatrix(plane))
}

/** Null when a point lies at or behind the camera. */
export function projectPlane(
  points: readonly Point[],
  placement: Matrix4,
  camera: CameraRecord,
): Point[] | null {
  const projected = points.map(({ x, y }) => projectPoint(camera, placePoint4(placement, [x, y, 0])))
  return projected.every((point) => point !== null) ? projected.map(([x, y]) => ({ x, y })) : null
}

/** What draws a rectangle into a quad; null unless that is a parallelogram. */
export function quadAffine({ x, y, width, height }: Rect, quad: readonly Point[]): Matrix2D | null {
  const [topLeft, topRight, bottomRight, bottomLeft] = quad as [Point, Point, Point, Point]
  const missX = topLeft.x + bottomRight.x - topRight.x - bottomLeft.x
  const missY = topLeft.y + bottomRight.y - topRight.y - bottomLeft.y
  if (Math.hypot(missX, missY) > PARALLELOGRAM_TOLERANCE || width <= 0 || height <= 0) return null
  const a = (topRight.x - topLeft.x) / width
  const b = (topRight.y - topLeft.y) / width
  const c = (bottomLeft.x - topLeft.x) / height
  const d = (bottomLeft.y - topLeft.y) / height
  return { a, b, c, d, e: topLeft.x - a * x - c * y, f: topLeft.y - b * x - d * y }
}
