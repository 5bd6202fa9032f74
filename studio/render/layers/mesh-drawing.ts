/*
 * Draws one triangle of a picture onto a 2D canvas by an affine map taken from the source and goal
 * corners. The inverse of that map tells which picture pixels the slightly grown goal triangle
 * needs. The canvas is then clipped to the grown outline, and just those pixels are drawn.
 */
import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, Point } from '@/base/geometry'

export type TrianglePoints = readonly [Point, Point, Point]

/** px by which a piece reaches over its edges, so that no seam shows between it and the next. */
const OVERLAP = 1.5

/** Draws a piece of a picture where its corners go, and a little around it. */
export function drawMappedTriangle(
  target: Canvas2D,
  picture: OffscreenCanvas,
  source: TrianglePoints,
  goal: TrianglePoints,
): void {
  const map = triangleMap(source, goal)
  const back = map && invert(map)
  if (!back) return
  const outline = grown(goal)
  const covered = outline.map((point) => placePoint(back, point))
  const xs = covered.map(({ x }) => x)
  const ys = covered.map(({ y }) => y)
  // One spare pixel on each side gives the smoothing neighbours to mix with; the clamps keep the
  // cut inside the picture.
  const left = Math.max(0, Math.floor(Math.min(...xs)) - 1)
  const top = Math.max(0, Math.floor(Math.min(...ys)) - 1)
  const width = Math.min(picture.width, Math.ceil(Math.max(...xs)) + 1) - left
  const height = Math.min(picture.height, Math.ceil(Math.max(...ys)) + 1) - top
  if (width <= 0 || height <= 0) return
  target.save()
  target.beginPath()
  for (const { x, y } of outline) target.lineTo(x, y)
  target.clip()
  target.transform(map.a, map.b, map.c, map.d, map.e, map.f)
  target.drawImage(picture, left, top, width, height, left, top, width, height)
  target.restore()
}

/** Null for a triangle without area. */
function triangleMap(source: TrianglePoints, goal: TrianglePoints): Matrix2D | null {
  const inverse = invert(basisOf(source))
  return inverse && multiply(basisOf(goal), inverse)
}

/**
 * Sends (0, 0), (1, 0) and (0, 1) to the three corners, so the goal's basis times the inverted
 * source basis takes corner to corner.
 */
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
    // At 3 px from the middle the factor is 4.5 / 3 = 1.5. A corner on the middle stays put, which
    // avoids a division by zero.
    const factor = away > 1e-6 ? (away + OVERLAP) / away : 1
    return { x: middle.x + (x - middle.x) * factor, y: middle.y + (y - middle.y) * factor }
  })
}
