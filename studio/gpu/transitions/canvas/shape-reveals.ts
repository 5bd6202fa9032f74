/*
 * Reveals the incoming clip through a path that grows with progress: a polygon, oval or eye from
 * the middle, a triangle from an upper corner, or a heart. A renderer builds its path anew for
 * each frame and gives it to `drawSplit`, with one callback for the inside and one for the
 * outside. Most of the arithmetic settles how large a shape must become to cover the whole frame
 * at progress 1.
 */
import { edgesOf, type Size } from '@/base/geometry'
import {
  type CanvasFrame,
  canvasRenderer,
  drawSplit,
  fillDimmed,
  fillIncoming,
  fillOutgoing,
  fillWith,
} from './canvas-frame'

type Vertex = readonly [x: number, y: number]

/** Around the middle of the frame, y downwards. */
const POLYGONS = {
  arrow: [
    [0, -1],
    [0.68, 1],
    [0, 0.36],
    [-0.68, 1],
  ],
  cross: [
    [-0.28, -1],
    [0.28, -1],
    [0.28, -0.28],
    [1, -0.28],
    [1, 0.28],
    [0.28, 0.28],
    [0.28, 1],
    [-0.28, 1],
    [-0.28, 0.28],
    [-1, 0.28],
    [-1, -0.28],
    [-0.28, -0.28],
  ],
  diamond: regularPolygon(4),
  hexagon: regularPolygon(6, 0),
  pentagon: regularPolygon(5),
  square: [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ],
  triangle: regularPolygon(3),
} satisfies Record<string, readonly Vertex[]>

type IrisShape = keyof typeof POLYGONS | 'oval' | 'eye'

/** The next clip shows through a growing shape, while this one dims a little. */
export function irisShapeCanvas(shape: IrisShape) {
  return canvasRenderer((frame) => {
    const { outgoingDim } = frame.properties
    // Anything but a number falls back to 0.06, and numbers are held between 0 and 0.12.
    const dim = typeof outgoingDim === 'number' ? Math.min(0.12, Math.max(0, outgoingDim)) : 0.06
    const { progress } = frame
    const opacity = 0.9 + 0.1 * progress
    drawSplit(
      frame,
      irisPath(shape, frame),
      (apart) => fillWith(apart, apart.incoming, opacity),
      (apart) => fillDimmed(apart, dim * progress, opacity),
    )
  })
}

export function cornerTriangleCanvas(side: 'left' | 'right') {
  return canvasRenderer((frame) => {
    const { width, height, progress } = frame
    // At half progress the legs are just over one side long, so the slanted edge passes through
    // the two neighbouring corners.
    const reach = progress * COVERING
    const corner = side === 'left' ? 0 : width
    const path = new Path2D()
    path.moveTo(corner, 0)
    path.lineTo(side === 'left' ? width * reach : width - width * reach, 0)
    path.lineTo(corner, height * reach)
    path.closePath()
    drawSplit(frame, path, fillIncoming, fillOutgoing)
  })
}

export const heartCanvas = canvasRenderer((frame) =>
  drawSplit(frame, heartPath(frame), fillIncoming, fillOutgoing),
)

/** A triangle over one corner needs twice the frame's sides to reach the opposite one. */
const COVERING = 2.01

function irisPath(shape: IrisShape, { width, height, progress }: CanvasFrame): Path2D {
  const path = new Path2D()
  const x = width / 2
  const y = height / 2
  if (shape === 'oval') {
    // Half axes of 0.707 of the sides put the frame's corners exactly on the ellipse; the last
    // hundredth carries them inside.
    const reach = progress * Math.SQRT1_2 * 1.01
    path.ellipse(x, y, width * reach, height * reach, 0, 0, 2 * Math.PI)
    return path
  }
  if (shape === 'eye') {
    const across = width * 1.1 * progress
    // A cubic curve whose inner control points share one height rises to three quarters of it, so
    // the lids end 0.615 of the height from the middle.
    const up = height * 0.82 * progress
    path.moveTo(x - across, y)
    path.bezierCurveTo(x - across / 2, y - up, x + across / 2, y - up, x + across, y)
    path.bezierCurveTo(x + across / 2, y + up, x - across / 2, y + up, x - across, y)
    path.closePath()
    return path
  }
  const vertices: readonly Vertex[] = POLYGONS[shape]
  const scale = progress * coveringScale(vertices, { width, height })
  // On an empty path the first `lineTo` merely sets the starting point.
  for (const vertex of vertices) path.lineTo(x + vertex[0] * scale, y + vertex[1] * scale)
  path.closePath()
  return path
}

/** The size at which the frame lies on the inner side of every edge. */
function coveringScale(vertices: readonly Vertex[], { width, height }: Size): number {
  // Compares how far the frame extends towards an edge with the edge's own distance from the
  // middle. The square's top edge gives 540 for a frame of 1920 by 1080 and its right edge 960.
  // Vertices must run clockwise on screen, with the middle on the inner side of each edge, or
  // distances turn negative.
  const scales = edgesOf(vertices).map(([[x, y], [nextX, nextY]]) => {
    const normalX = nextY - y
    const normalY = x - nextX
    const distance = normalX * x + normalY * y
    return (Math.abs(normalX) * width + Math.abs(normalY) * height) / 2 / distance
  })
  // The most demanding edge decides, here 960, with a hundredth to spare.
  return Math.max(...scales) * 1.01
}

function heartPath({ width, height, progress }: CanvasFrame): Path2D {
  // The point lies 0.9 of this below the middle and the notch 0.5 above it; the second curve
  // mirrors the first.
  const size = progress * (0.58 * width + 0.42 * height)
  const x = width / 2
  const y = height / 2
  const path = new Path2D()
  path.moveTo(x, y + 0.9 * size)
  path.bezierCurveTo(x - 1.5 * size, y - 0.1 * size, x - 0.75 * size, y - 1.15 * size, x, y - 0.5 * size)
  path.bezierCurveTo(x + 0.75 * size, y - 1.15 * size, x + 1.5 * size, y - 0.1 * size, x, y + 0.9 * size)
  path.closePath()
  return path
}

/** The first vertex stands at the top, or to the right for an angle of 0. */
function regularPolygon(corners: number, startAngle = -Math.PI / 2): readonly Vertex[] {
  // Has to stay a function declaration: `POLYGONS` calls it while the module loads, before this
  // place is reached.
  return Array.from({ length: corners }, (_, index) => {
    const angle = startAngle + (index * 2 * Math.PI) / corners
    return [Math.cos(angle), Math.sin(angle)] as const
  })
}
