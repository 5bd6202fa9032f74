/*
 * Turns a shape record and a box size into outlines of Bézier vertices. shapePaths is the way in:
 * drawn paths are scaled to the box, rectangles fill it, and other types are built at the origin
 * in a size that fits, then moved to the centre. Handles are offsets from their own vertex, so
 * they scale as positions do, while a move leaves them alone. Regular figures begin as points on
 * the unit circle, which become either a polygon with optional cut corners or a curve with handles
 * along the ellipse.
 */
import type { Point, Size } from '@/base/geometry'
import { distanceBetween } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { FractionPair, PathVertex, ShapeGeometry, ShapePath, ShapeType } from '@/document/records'
import { MAX_SHAPE_VERTICES } from '@/document/values/shape-path'

/** Top left, top right, bottom right, bottom left. */
export type CornerRadii = readonly [number, number, number, number]

/** The handle of a quarter circle as a share of its radius, with the smallest error. */
const QUARTER_HANDLE = 0.551915
/**
 * One pair is shared by many vertices, so writing into a handle in place would change the others
 * too.
 */
const NO_HANDLE: FractionPair = [0, 0]
/**
 * A star has two corners for each point and a rounded corner takes two vertices, so this limit
 * allows a star at most 400 vertices.
 */
const MAX_POINTS = 100

/** The outlines of a shape in px of its box. One that keeps its proportions is centred as large as it fits. */
export function shapePaths(
  shape: ShapeGeometry,
  { width, height }: Size,
  keepsProportions = true,
): ShapePath[] {
  // Written as a negation so that NaN ends here as well as zero and negative sizes.
  if (!(width > 0 && height > 0)) return []
  const { shapeType } = shape
  if (shapeType === 'path') return drawnPaths(shape, width, height)
  if (shapeType === 'rectangle') return [rectanglePath({ width, height }, cornerRadiiOf(shape))]
  const proportions = proportionsOf(shapeType, shape.direction)
  // A circle in a box of 200 × 100 gets the size 100 × 100, then a left offset of 50 and a top
  // offset of 0. Without proportions the shape is stretched over the whole box.
  const size = keepsProportions && proportions ? fitInside(proportions, { width, height }) : { width, height }
  const left = (width - size.width) / 2
  const top = (height - size.height) / 2
  return [movePath(builtInPath(shapeType, shape, size), left, top)]
}

/**
 * A corner left undefined takes cornerRadius, while an explicit 0 keeps that corner square.
 */
function cornerRadiiOf({
  cornerRadius = 0,
  cornerTopLeft = cornerRadius,
  cornerTopRight = cornerRadius,
  cornerBottomRight = cornerRadius,
  cornerBottomLeft = cornerRadius,
}: Partial<ShapeGeometry>): CornerRadii {
  return [cornerTopLeft, cornerTopRight, cornerBottomRight, cornerBottomLeft]
}

/** Radii that meet on a side shrink together, as those of a web page do. */
function fitCornerRadii(radii: CornerRadii, { width, height }: Size): CornerRadii {
  const [topLeft, topRight, bottomRight, bottomLeft] = mapTuple(radii, (radius) => Math.max(0, radius || 0))
  const share = (length: number, taken: number) => (taken > length ? length / taken : 1)
  // The tightest side sets one scale for the four corners, which keeps their ratio. If that side
  // is 100 wide and its radii are 80 and 40, the scale is 100 / 120 and they become 66.7 and 33.3,
  // which just fill it.
  const scale = Math.min(
    share(width, topLeft + topRight),
    share(width, bottomLeft + bottomRight),
    share(height, topLeft + bottomLeft),
    share(height, topRight + bottomRight),
  )
  return [topLeft * scale, topRight * scale, bottomRight * scale, bottomLeft * scale]
}

/** Clockwise from the top left. */
export function rectanglePath({ width, height }: Size, radii: CornerRadii): ShapePath {
  const [topLeft, topRight, bottomRight, bottomLeft] = fitCornerRadii(radii, { width, height })
  // `enter` and `leave` are unit directions from the corner to where its curve begins and ends;
  // the handles point back to the corner. With a radius of 10 the top left curve starts at (0, 10)
  // with the handle (0, -5.52) and ends at (10, 0) with (-5.52, 0).
  const corner = (x: number, y: number, radius: number, enter: FractionPair, leave: FractionPair) => {
    if (radius === 0) return [plainVertex(x, y)]
    const handle = radius * QUARTER_HANDLE
    return [
      {
        position: [x + enter[0] * radius, y + enter[1] * radius],
        inHandle: NO_HANDLE,
        outHandle: [-enter[0] * handle, -enter[1] * handle],
      },
      {
        position: [x + leave[0] * radius, y + leave[1] * radius],
        inHandle: [-leave[0] * handle, -leave[1] * handle],
        outHandle: NO_HANDLE,
      },
    ] satisfies PathVertex[]
  }
  return {
    vertices: [
      ...corner(0, 0, topLeft, [0, 1], [1, 0]),
      ...corner(width, 0, topRight, [-1, 0], [0, 1]),
      ...corner(width, height, bottomRight, [0, -1], [-1, 0]),
      ...corner(0, height, bottomLeft, [1, 0], [0, -1]),
    ],
    closed: true,
  }
}

export function ellipsePath({ width, height }: Size): ShapePath {
  return inEllipse(
    regularPoints(4, () => 1),
    { width, height },
    () => QUARTER_HANDLE,
  )
}

/** Corners point `up` unless told otherwise. */
function trianglePath(
  { width, height }: Size,
  direction: ShapeGeometry['direction'] = 'up',
  cornerRadius = 0,
): ShapePath {
  const corners = (
    {
      up: [
        [0.5, 0],
        [1, 1],
        [0, 1],
      ],
      down: [
        [0, 0],
        [1, 0],
        [0.5, 1],
      ],
      left: [
        [1, 0],
        [1, 1],
        [0, 0.5],
      ],
      right: [
        [0, 0],
        [1, 0.5],
        [0, 1],
      ],
    } as const
  )[direction]
  return roundedPolygonPath(
    corners.map(([x, y]) => ({ x: x * width, y: y * height })),
    cornerRadius,
  )
}

/** The first point straight up; roundness bends the points into curves, below 0 into loops. */
function starPath(
  { width, height }: Size,
  {
    points = 5,
    innerRadius = 0.5,
    cornerRadius = 0,
    starOuterRoundness = 0,
    starInnerRoundness = 0,
  }: Pick<
    ShapeGeometry,
    'points' | 'innerRadius' | 'cornerRadius' | 'starOuterRoundness' | 'starInnerRoundness'
  >,
): ShapePath {
  const count = pointCount(points)
  const radiusOf = (at: number) => (at % 2 === 0 ? 1 : innerRadius)
  const corners = regularPoints(2 * count, radiusOf)
  // One roundness other than 0 is enough to leave cornerRadius unused, because the bent star is
  // built on the uncut corners.
  if (!starOuterRoundness && !starInnerRoundness) {
    return roundedPolygonPath(stretch(corners, { width, height }), cornerRadius)
  }
  const handleOf = (at: number) => {
    const roundness = at % 2 === 0 ? starOuterRoundness : starInnerRoundness
    // At a roundness of 100 this is half the angle between neighbouring corners: for 5 points 2π /
    // 20, so a handle of 0.314 of the point's own radius. A negative value makes the two handles
    // change sides, which gives the loops.
    return ((2 * Math.PI) / (4 * count)) * (roundness / 100)
  }
  return inEllipse(corners, { width, height }, handleOf)
}

function polygonPath({ width, height }: Size, sides = 6, cornerRadius = 0): ShapePath {
  const corners = regularPoints(pointCount(sides), () => 1)
  return roundedPolygonPath(stretch(corners, { width, height }), cornerRadius)
}

/** Each corner is cut at the radius, at most halfway along its shorter side, and bent. */
function roundedPolygonPath(corners: readonly Point[], radius: number): ShapePath {
  if (corners.length < 3) return { vertices: [], closed: true }
  if (!(radius > 0)) return { vertices: corners.map(({ x, y }) => plainVertex(x, y)), closed: true }
  const vertices = corners.flatMap((corner, at): PathVertex[] => {
    const before = corners.at(at - 1)!
    const after = corners[(at + 1) % corners.length]!
    const shorter = Math.min(distanceBetween(before, corner), distanceBetween(after, corner))
    // Two cuts on one side take at most half of it each, so they can meet but not cross. Between
    // sides of 30 and 50 a radius of 20 is held to 15.
    const cut = Math.min(radius, shorter / 2)
    // Neighbouring corners on one spot give a cut of 0; stopping here keeps `towards` from
    // dividing by a distance of 0.
    if (cut === 0) return [plainVertex(corner.x, corner.y)]
    const enter = towards(corner, before, cut)
    const leave = towards(corner, after, cut)
    // Two thirds of the way to the corner: the quadratic curve that has it as its control point.
    const handle = (from: Point): FractionPair => [
      ((corner.x - from.x) * 2) / 3,
      ((corner.y - from.y) * 2) / 3,
    ]
    return [
      { position: [enter.x, enter.y], inHandle: NO_HANDLE, outHandle: handle(enter) },
      { position: [leave.x, leave.y], inHandle: handle(leave), outHandle: NO_HANDLE },
    ]
  })
  return { vertices, closed: true }
}

/** The right lobe rises more steeply than the left one. */
function heartPath({ width, height }: Size): ShapePath {
  // Points of a heart of 110 × 100, from the tip over the left lobe.
  const knots: readonly { at: FractionPair; before: FractionPair; after: FractionPair }[] = [
    { at: [55, 100], before: [78, 69], after: [32, 69] },
    { at: [0, 25], before: [0, 60], after: [0, 13] },
    { at: [27.5, 0], before: [13, 0], after: [42, 0] },
    { at: [55, 17], before: [50, 7], after: [60, 7] },
    { at: [82.5, 0], before: [70, 0], after: [97, 0] },
    { at: [110, 25], before: [110, 13], after: [110, 60] },
  ]
  // Handles need offsets from their knot, not places. In a box of 220 × 200 the tip's `before` of
  // (78, 69) lies (23, -31) from (55, 100) and becomes (46, -62).
  const offset = ([x, y]: FractionPair, from: FractionPair): FractionPair => [
    ((x - from[0]) / 110) * width,
    ((y - from[1]) / 100) * height,
  ]
  return {
    vertices: knots.map(({ at, before, after }) => ({
      position: offset(at, [0, 0]),
      inHandle: offset(before, at),
      outHandle: offset(after, at),
    })),
    closed: true,
  }
}

function builtInPath(
  type: Exclude<ShapeType, 'path' | 'rectangle'>,
  shape: ShapeGeometry,
  size: Size,
): ShapePath {
  switch (type) {
    case 'circle':
    case 'ellipse':
      return ellipsePath(size)
    case 'triangle':
      return trianglePath(size, shape.direction, shape.cornerRadius)
    case 'star':
      return starPath(size, shape)
    case 'polygon':
      return polygonPath(size, shape.points, shape.cornerRadius)
    case 'heart':
      return heartPath(size)
  }
}

/** Null for shapes that take any. */
function proportionsOf(type: ShapeType, direction: ShapeGeometry['direction']): Size | null {
  if (type === 'ellipse') return null
  if (type === 'heart') return { width: 1.1, height: 1 }
  if (type !== 'triangle') return { width: 1, height: 1 }
  // The height of an equilateral triangle with sides of 1, about 0.866. It becomes the width when
  // the triangle points sideways.
  const depth = Math.sqrt(3) / 2
  return direction === 'left' || direction === 'right'
    ? { width: depth, height: 1 }
    : { width: 1, height: depth }
}

function fitInside(proportions: Size, box: Size): Size {
  const scale = Math.min(box.width / proportions.width, box.height / proportions.height)
  return { width: proportions.width * scale, height: proportions.height * scale }
}

/** Paths come from outside: what no one can draw is left out. */
function drawnPaths(shape: ShapeGeometry, width: number, height: number): ShapePath[] {
  const drawn = [
    { vertices: shape.pathVertices ?? [], closed: shape.pathClosed !== false },
    ...(shape.pathSubpaths ?? []).map(({ vertices, closed }) => ({ vertices, closed: closed !== false })),
  ]
  // The allowance is shared by the main path and its subpaths, so later ones are shortened or
  // dropped once earlier ones have used it up.
  let room = MAX_SHAPE_VERTICES
  return drawn.flatMap(({ vertices, closed }) => {
    const usable = vertices.slice(0, room).filter(isFiniteVertex)
    room -= usable.length
    const scale = ([x, y]: FractionPair): FractionPair => [x * width, y * height]
    const placed = usable.map(
      ({ position, inHandle, outHandle }): PathVertex => ({
        position: scale(position),
        inHandle: scale(inHandle),
        outHandle: scale(outHandle),
      }),
    )
    return placed.length > 1 ? [{ vertices: placed, closed }] : []
  })
}

function isFiniteVertex({ position, inHandle, outHandle }: PathVertex): boolean {
  return [...position, ...inHandle, ...outHandle].every(Number.isFinite)
}

function movePath(path: ShapePath, dx: number, dy: number): ShapePath {
  if (dx === 0 && dy === 0) return path
  const vertices = path.vertices.map((vertex) => ({
    ...vertex,
    position: [vertex.position[0] + dx, vertex.position[1] + dy] as FractionPair,
  }))
  return { ...path, vertices }
}

/** On the unit circle, clockwise from the top. */
function regularPoints(count: number, radiusOf: (at: number) => number): Point[] {
  return Array.from({ length: count }, (_, at) => {
    // The quarter turn taken off puts the first point at the top, and as y runs down, growing
    // angles go clockwise. Four points come as top, right, bottom, left.
    const angle = (2 * Math.PI * at) / count - Math.PI / 2
    return { x: radiusOf(at) * Math.cos(angle), y: radiusOf(at) * Math.sin(angle) }
  })
}

function stretch(points: readonly Point[], { width, height }: Size): Point[] {
  return points.map(({ x, y }) => ({ x: ((x + 1) * width) / 2, y: ((y + 1) * height) / 2 }))
}

/** With handles along the circle through each point, as long as their share of its radius. */
function inEllipse(
  points: readonly Point[],
  { width, height }: Size,
  handleOf: (at: number) => number,
): ShapePath {
  const vertices = points.map(({ x, y }, at): PathVertex => {
    const reach = handleOf(at)
    // (-y, x) is the radius turned by a quarter, so the outgoing handle follows the clockwise
    // order of the points. In a circle of 100 px the top point (0, -1) gets (27.6, 0) with
    // QUARTER_HANDLE.
    const handle: Point = { x: (-y * reach * width) / 2, y: (x * reach * height) / 2 }
    return {
      position: [((x + 1) * width) / 2, ((y + 1) * height) / 2],
      inHandle: [-handle.x, -handle.y],
      outHandle: [handle.x, handle.y],
    }
  })
  return { vertices, closed: true }
}

function plainVertex(x: number, y: number): PathVertex {
  return { position: [x, y], inHandle: NO_HANDLE, outHandle: NO_HANDLE }
}

function pointCount(points: number): number {
  // NaN and 0 fall back to 3, so callers get at least a triangle; 7.4 gives 7 and 250 gives 100.
  return Math.min(MAX_POINTS, Math.max(3, Math.round(points) || 3))
}

function towards(from: Point, to: Point, length: number): Point {
  const share = length / distanceBetween(from, to)
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
}
