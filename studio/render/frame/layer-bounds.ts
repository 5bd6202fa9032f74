import { linearPart, placePoint } from '@/animation/values/box-matrix'
import { boundsOfPoints, type Point, type Rect, type Size } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { clipToNearPlane, projectPoint } from '@/scene3d/math/projection'
import type { CameraRecord } from '@/scene3d/records'

export type LayerQuad = [topLeft: Point, topRight: Point, bottomRight: Point, bottomLeft: Point]

type FlippedItem = Pick<TimelineItem, 'transform'>

/** The corners of a layer's box on the canvas after flips, skew and rotation. */
export function layerQuad(item: FlippedItem, transform: ItemTransform, canvas: Size): LayerQuad {
  const left = canvas.width / 2 + transform.x - transform.width / 2
  const top = canvas.height / 2 + transform.y - transform.height / 2
  return layerBoxCorners(item, transform, left, top)
}

export function layerBounds(item: FlippedItem, transform: ItemTransform, canvas: Size): { bounds: Rect } {
  return { bounds: boundsOfPoints(layerQuad(item, transform, canvas)) }
}

/** The same for a box whose upright top left corner lies anywhere. */
function layerBoxCorners(item: FlippedItem, transform: ItemTransform, left: number, top: number): LayerQuad {
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  const mirrorX = item.transform?.flipHorizontal ? -1 : 1
  const mirrorY = item.transform?.flipVertical ? -1 : 1
  const turn = { ...linearPart(transform), e: left + anchorX, f: top + anchorY }
  const corner = (x: number, y: number) =>
    placePoint(turn, { x: (x - anchorX) * mirrorX, y: (y - anchorY) * mirrorY })
  return [corner(0, 0), corner(width, 0), corner(width, height), corner(0, height)]
}

/** Where the camera sees a layer; without bounds all of it lies behind the camera. */
export interface ProjectedBounds {
  bounds: Rect | null
  behindCamera: boolean
  /** A part of it is too near to be shown. */
  nearClipped: boolean
}

export function projectBoundsThroughCamera(
  camera: CameraRecord,
  points: readonly Vector3[],
): ProjectedBounds {
  const shown = clipToNearPlane(points, camera).flatMap((point) => {
    const projected = projectPoint(camera, point)
    return projected ? [{ x: projected[0], y: projected[1] }] : []
  })
  if (shown.length === 0) return { bounds: null, behindCamera: true, nearClipped: false }
  const nearClipped = points.some((point) => projectPoint(camera, point) === null)
  return { bounds: boundsOfPoints(shown), behindCamera: false, nearClipped }
}
