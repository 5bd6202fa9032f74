/*
 * Draws a mask whose softness varies along its outline. The sharp shape is filled once, blurred at
 * a few radii, and each blurred copy is cut by a coarse grid of weights before the copies are
 * added up on the target. At each node of the grid the weights sum to 255, so together the copies
 * keep nearly the full coverage. Outline pieces and grid nodes are in target pixels, while the
 * pooled canvases begin at the corner of the bounds.
 */
import { placePoint } from '@/animation/values/box-matrix'
import type { CanvasPool } from '@/base/canvas-pool'
import type { Matrix2D, Point, Rect } from '@/base/geometry'
import { sampleVertices } from '../shapes/path-sampling'
import { fillMaskPath, type MaskGeometry, type MaskStep } from './mask-path'

/** A piece of the outline on the target with the blur radius at both ends. */
interface FeatherSegment {
  from: Point
  to: Point
  fromRadius: number
  toRadius: number
}

/**
 * Each level costs a blur over the whole bounds.
 */
const MAX_LEVELS = 6
/** Feathers change slowly, so a coarse grid holds them. */
const MAX_GRID_CELLS = 64
/**
 * Bounds 100 px wide would otherwise get cells of 2 px.
 */
const SMALLEST_CELL_PX = 4
/** Between the grid and the pieces of the outline. */
const MOST_DISTANCES = 500_000
/**
 * In target px; divided by the pixel scale before the outline is sampled in layer px.
 */
const OUTLINE_FLATNESS_PX = 4
/** Pieces farther away weigh less than a hundredth. */
const FARTHEST_REACH = 5

/**
 * A soft edge whose width changes from point to point: the mask blurred by a few radii, each let through where the
 * outline nearby asks for it.
 */
export function drawPointFeathers(
  context: OffscreenCanvasRenderingContext2D,
  step: MaskStep & { pointFeathers: readonly number[] },
  geometry: MaskGeometry,
  pool: CanvasPool,
): void {
  // The blur radius is half the feather on the target: 20 at a pixel scale of 1.5 gives 15.
  // Negative feathers count as sharp.
  const radii = step.pointFeathers.map((feather) => Math.max(0, (feather * geometry.pixelScale) / 2))
  const largest = Math.max(...radii)
  const segments = featherSegments(step, radii, geometry)
  // `blur()` takes a standard deviation, and past three of them hardly anything is left. A largest
  // radius of 10 with an expansion of 4 target px gives 30 + 4 + 2 = 36.
  const margin = Math.ceil(3 * largest + Math.max(0, step.expansion * geometry.pixelScale)) + 2
  const bounds = boundsWithin(segments, margin, context.canvas)
  if (!bounds) return
  // Puts the corner of the bounds at 0, 0 of the pooled canvases; `drawImage` adds it back.
  const moved = { ...geometry, matrix: movedBy(geometry.matrix, -bounds.x, -bounds.y) }
  const { width, height } = bounds
  const raster = pool.acquire({ width, height })
  const level = pool.acquire({ width, height })
  try {
    fillMaskPath(raster.ctx, step, moved)
    // Sums the alphas. With 'source-over', two halves of a level pair would give only three
    // quarters.
    context.globalCompositeOperation = 'lighter'
    for (const { radius, weights } of featherLevels(segments, radii, bounds)) {
      // Replaces all of the previous level, and has to be set in each round because `letThrough`
      // leaves another mode behind.
      level.ctx.globalCompositeOperation = 'copy'
      level.ctx.filter = radius > 0 ? `blur(${radius}px)` : 'none'
      level.ctx.drawImage(raster.canvas, 0, 0)
      // The weights drawn next must not be blurred as well.
      level.ctx.filter = 'none'
      letThrough(level.ctx, weights, pool)
      context.drawImage(level.canvas, bounds.x, bounds.y)
    }
    context.globalCompositeOperation = 'source-over'
    // Far inside, the levels may add up to a little less than all.
    raster.ctx.clearRect(0, 0, width, height)
    // Taking this much off the edge leaves only the part that even the widest blur hardly touches,
    // which can be filled outright.
    fillMaskPath(raster.ctx, step, moved, 3 * largest + 1)
    context.drawImage(raster.canvas, bounds.x, bounds.y)
  } finally {
    pool.release(raster.canvas)
    pool.release(level.canvas)
  }
}

interface FeatherWeights {
  cell: number
  columns: number
  rows: number
  /** 0 to 255, one a node of the grid. */
  values: Uint8ClampedArray
}

/**
 * For each node, splits 255 between the two levels on either side of the radius wanted there.
 * Levels that get no weight anywhere are dropped, which saves their blur.
 */
function featherLevels(
  segments: readonly FeatherSegment[],
  radii: readonly number[],
  bounds: Rect,
): { radius: number; weights: FeatherWeights }[] {
  const levels = blurLevels(radii)
  // Every node is measured against every piece. Up to about 122 pieces the full 64 cells a side
  // are used; with 500 pieces it is about 31.
  const cells = Math.min(MAX_GRID_CELLS, Math.sqrt(MOST_DISTANCES / segments.length))
  const cell = Math.max(SMALLEST_CELL_PX, Math.ceil(Math.max(bounds.width, bounds.height) / cells))
  // One node more than cells, so the far edge has a node at or past it: 100 px in cells of 4 need
  // 26.
  const columns = Math.ceil(bounds.width / cell) + 1
  const rows = Math.ceil(bounds.height / cell) + 1
  const weights = levels.map(() => new Uint8ClampedArray(columns * rows))
  const radiusAt = makeRadiusAt(segments)
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const node = row * columns + column
      const radius = radiusAt(bounds.x + column * cell, bounds.y + row * cell)
      // Between levels 3 and 8, a radius of 5 lies 0.4 of the way: the upper gets 102 and the
      // lower 153.
      const found = levels.findIndex((level) => level >= radius)
      // Rounding can leave the last level a trace below the largest radius; then the last one is
      // taken.
      const upper = found < 0 ? levels.length - 1 : found
      const lower = Math.max(0, upper - 1)
      const span = levels[upper]! - levels[lower]!
      const share = span > 0 ? Math.min(1, (radius - levels[lower]!) / span) : 1
      const weight = Math.round(share * 255)
      weights[upper]![node] = weight
      if (lower !== upper) weights[lower]![node] = 255 - weight
    }
  }
  return levels.flatMap((radius, at) => {
    const values = weights[at]!
    return values.some((weight) => weight > 0) ? [{ radius, weights: { cell, columns, rows, values } }] : []
  })
}

/** From the smallest to the largest radius, each larger by the same factor. */
function blurLevels(radii: readonly number[]): number[] {
  const low = Math.min(...radii)
  const high = Math.max(...radii)
  // One blur will do for radii this close, and the steps below need not divide an almost empty
  // range.
  if (high - low < 0.25) return [high]
  // The added 1 allows a smallest radius of 0. From 0 to 3 the ratio is 4, which makes five
  // levels: 0, 0.41, 1, 1.83 and 3.
  const ratio = (high + 1) / (low + 1)
  const count = Math.min(MAX_LEVELS, Math.max(2, Math.ceil(Math.log2(ratio) * 2) + 1))
  return Array.from({ length: count }, (_, at) => (low + 1) * ratio ** (at / (count - 1)) - 1)
}

/** That of the outline around, the nearest pieces counting most. */
function makeRadiusAt(segments: readonly FeatherSegment[]): (x: number, y: number) => number {
  const pieces = segments.map(({ from, to, fromRadius, toRadius }) => {
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    // The 1 stands in for the length of a piece that is a single point, which would divide by
    // zero.
    return { from, dx, dy, lengthSquared: dx * dx + dy * dy || 1, fromRadius, growth: toRadius - fromRadius }
  })
  // Scratch space shared by all calls of the returned function, which fills it anew for each
  // point.
  const distances = new Float64Array(pieces.length)
  const radii = new Float64Array(pieces.length)
  return (x, y) => {
    let nearest = Number.POSITIVE_INFINITY
    for (let at = 0; at < pieces.length; at++) {
      const { from, dx, dy, lengthSquared, fromRadius, growth } = pieces[at]!
      const [px, py] = [x - from.x, y - from.y]
      // The nearest place on the piece, held between its two ends.
      const share = Math.min(1, Math.max(0, (px * dx + py * dy) / lengthSquared))
      const [awayX, awayY] = [px - dx * share, py - dy * share]
      const distance = Math.sqrt(awayX * awayX + awayY * awayY)
      distances[at] = distance
      radii[at] = fromRadius + growth * share
      if (distance < nearest) nearest = distance
    }
    // Grows with the distance: on the outline pieces blend over about 1 px, 40 px away over 11.
    // This avoids hard seams where the nearest piece changes.
    const reach = 0.25 * nearest + 1
    let [sum, total] = [0, 0]
    for (let at = 0; at < pieces.length; at++) {
      const beyond = (distances[at]! - nearest) / reach
      if (beyond > FARTHEST_REACH) continue
      const weight = Math.exp(-beyond)
      sum += radii[at]! * weight
      total += weight
    }
    // The nearest piece weighs exactly 1, so the total cannot be zero.
    return sum / total
  }
}

function featherSegments(
  { vertices }: MaskStep,
  radii: readonly number[],
  { width, height, matrix, pixelScale }: MaskGeometry,
): FeatherSegment[] {
  const tolerance = OUTLINE_FLATNESS_PX / Math.max(1e-6, pixelScale)
  return vertices.flatMap((vertex, at) => {
    // The last vertex is joined to the first, as a mask's outline is closed.
    const next = (at + 1) % vertices.length
    const { points } = sampleVertices([vertex, vertices[next]!], width, height, false, tolerance)
    const radius = (progress: number) => radii[at]! + (radii[next]! - radii[at]!) * progress
    // Dropping the first point makes `before` the index of the point that precedes this one.
    return points.slice(1).map((point, before) => {
      const start = points[before]!
      return {
        from: placePoint(matrix, start),
        to: placePoint(matrix, point),
        fromRadius: radius(start.progress),
        toRadius: radius(point.progress),
      }
    })
  })
}

/** Whole pixels around the outline, at most the margin past the canvas. */
function boundsWithin(
  segments: readonly FeatherSegment[],
  margin: number,
  { width, height }: { width: number; height: number },
): Rect | null {
  const within = (value: number, length: number) => Math.min(length + margin, Math.max(-margin, value))
  // Starts are enough: on a closed outline each end is the start of another piece.
  const xs = segments.map(({ from }) => from.x)
  const ys = segments.map(({ from }) => from.y)
  const left = within(Math.floor(Math.min(...xs) - margin), width)
  const top = within(Math.floor(Math.min(...ys) - margin), height)
  const right = within(Math.ceil(Math.max(...xs) + margin), width)
  const bottom = within(Math.ceil(Math.max(...ys) + margin), height)
  // Null when the outline lies wholly past the margin, where nothing of it could reach the canvas.
  return right > left && bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : null
}

function letThrough(
  context: OffscreenCanvasRenderingContext2D,
  { cell, columns, rows, values }: FeatherWeights,
  pool: CanvasPool,
): void {
  const grid = pool.acquire({ width: columns, height: rows })
  try {
    const picture = new ImageData(columns, rows)
    // Only alpha counts for 'destination-in', so the colours stay 0.
    for (const [at, weight] of values.entries()) picture.data[at * 4 + 3] = weight
    grid.ctx.putImageData(picture, 0, 0)
    context.globalCompositeOperation = 'destination-in'
    // Each weight is a pixel stretched to a cell; moving back by half a cell puts its centre on
    // its node. Smoothing fills in the values between.
    context.drawImage(grid.canvas, -cell / 2, -cell / 2, columns * cell, rows * cell)
  } finally {
    pool.release(grid.canvas)
  }
}

function movedBy(matrix: Matrix2D, x: number, y: number): Matrix2D {
  // Added after the matrix has scaled and turned, so the shift is in target px.
  return { ...matrix, e: matrix.e + x, f: matrix.f + y }
}
