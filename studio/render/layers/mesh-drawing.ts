import { invert, multiply } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, Point } from '@/base/geometry'

export type TrianglePoints = readonly [Point, Point, Point]

/** px by which a piece reaches over its edges, so that no seam shows between it and the next. */
const OVERLAP = 1.5
/** Of the picture, around a piece, for smooth sampling at its edges. */
const SAMPLED_MARGIN = 2

/**
 * Draws a piece of a picture where its corners go, in place of what lies there: pieces overlap, and translucent ones
 * would otherwise show twice. So the target holds nothing else.
 */
export function drawMappedTriangle(
  target: Canvas2D,
  picture: OffscreenCanvas,
  source: TrianglePoints,
  goal: TrianglePoints,
): void {
  const map = triangleMap(source, goal)
  const xs = source.map(({ x }) => x)
  const ys = source.map(({ y }) => y)
  const left = Math.max(0, Math.floor(Math.min(...xs)) - SAMPLED_MARGIN)
  const top = Math.max(0, Math.floor(Math.min(...ys)) - SAMPLED_MARGIN)
  const width = Math.min(picture.width, Math.ceil(Math.max(...xs)) + SAMPLED_MARGIN) - left
  const height = Math.min(picture.height, Math.ceil(Math.max(...ys)) + SAMPLED_MARGIN) - top
  if (!map || width <= 0 || height <= 0) return
  target.save()
  target.beginPath()
  for (const { x, y } of grown(goal)) target.lineTo(x, y)
  target.clip()
  target.globalCompositeOperation = 'copy'
  target.transform(map.a, map.b, map.c, map.d, map.e, map.f)
  target.drawImage(picture, left, top, width, height, left, top, width, height)
  target.restore()
}

/** Null for a triangle without area. */
function triangleMap(source: TrianglePoints, goal: TrianglePoints): Matrix2D | null {
  const inverse = invert(basisOf(source))
  return inverse && multiply(basisOf(goal), inverse)
}

function basisOf([origin, first, second]: TrianglePoints): Matrix2D {
  return {
    a: first.x - origin.x,
    b: first.y - origin.y,
    c: second.x - origin.x,
    d: second.y - origin.y,
    e: origin.x,
    f: origin.y,
  }
}

function grown(points: TrianglePoints): Point[] {
  const middle = {
    x: (points[0].x + points[1].x + points[2].x) / 3,
    y: (points[0].y + points[1].y + points[2].y) / 3,
  }
  return points.map(({ x, y }) => {
    const away = Math.hypot(x - middle.x, y - middle.y)
    const factor = away > 1e-6 ? (away + OVERLAP) / away : 1
    return { x: middle.x + (x - middle.x) * factor, y: middle.y + (y - middle.y) * factor }
  })
}
