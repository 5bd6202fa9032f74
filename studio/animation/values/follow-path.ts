import { clampUnit } from '@/base/clamp'
import { distanceBetween, edgesOf, type Point } from '@/base/geometry'
import type { LayerBehaviour, PathVertex, TimelineItem } from '@/document/records'
import { bezierAt } from './bezier'
import { boxMatrixOf, normalizedAnchor, placePoint } from './box-matrix'

export type FollowPath = Extract<LayerBehaviour, { type: 'follow-path' }>

const SAMPLES_PER_SEGMENT = 16

/** The lane that moves a layer along its path. */
export function behaviourProgressKey(behaviourId: string): string {
  return `behaviour:${behaviourId}:progress`
}

/** Numbers of the shape that place its box, at the frame in question. */
export type ReadNumber = (itemId: string, property: string) => number

/** Points along a shape's path, px from the centre of the composition; none for other layers. */
export function followPathPoints(shape: TimelineItem, read: ReadNumber): Point[] {
  const vertices = shape.type === 'shape' ? shape.pathVertices : undefined
  if (!vertices?.length) return []
  const field = (property: string) => read(shape.id, property)
  const box = {
    x: field('x'),
    y: field('y'),
    width: field('width'),
    height: field('height'),
    anchorX: field('anchorX'),
    anchorY: field('anchorY'),
    rotation: field('rotation'),
    skew: field('skew'),
    skewAxis: field('skewAxis'),
  }
  const matrix = boxMatrixOf(box)
  const anchor = normalizedAnchor(box)
  // Flips and the layer's scale act about the anchor.
  const scale = field('layerScale')
  const scaleX = shape.transform?.flipHorizontal ? -scale : scale
  const scaleY = shape.transform?.flipVertical ? -scale : scale
  const place = ([u, v]: readonly [number, number]): Point =>
    placePoint(matrix, {
      x: anchor.x + (u - 0.5 - anchor.x) * scaleX,
      y: anchor.y + (v - 0.5 - anchor.y) * scaleY,
    })
  const points = [place(vertices[0]!.position)]
  for (const [from, to] of edgesOf(vertices, shape.pathClosed !== false)) {
    for (let step = 1; step <= SAMPLES_PER_SEGMENT; step++) {
      points.push(place(pointBetween(from, to, step / SAMPLES_PER_SEGMENT)))
    }
  }
  return points
}

/** The place after a share of the path's length, and the way it runs there in degrees. */
export function pointAlong(points: readonly Point[], share: number): { point: Point; angle: number } | null {
  const lengths = edgesOf(points, false).map(([from, to]) => distanceBetween(from, to))
  const total = lengths.reduce((sum, length) => sum + length, 0)
  if (total <= 0) return points[0] ? { point: points[0], angle: 0 } : null
  let rest = clampUnit(share) * total
  let at = 0
  while (at < lengths.length - 1 && (rest > lengths[at]! || lengths[at] === 0)) rest -= lengths[at++]!
  const from = points[at]!
  const to = points[at + 1]!
  const part = lengths[at]! > 0 ? rest / lengths[at]! : 0
  return {
    point: { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part },
    angle: (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI,
  }
}

function pointBetween(from: PathVertex, to: PathVertex, t: number): [number, number] {
  const along = (axis: 0 | 1) => {
    const start = from.position[axis]
    const end = to.position[axis]
    return bezierAt(t, start, start + from.outHandle[axis], end + to.inHandle[axis], end)
  }
  return [along(0), along(1)]
}
