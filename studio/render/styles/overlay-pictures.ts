import { IDENTITY, invert, multiply, placePoint, radians } from '@/animation/values/box-matrix'
import { context2D } from '@/base/canvas-pool'
import type { Matrix2D, Size } from '@/base/geometry'
import { seededRandom } from '@/base/seeded-random'
import type { PatternOverlayStyle } from '@/document/records'
import type { GradientFill } from '@/document/values/paint'
import { fillPathWithGradient } from '../shapes/gradient-fill'

/** px of the layer at a scale of 100 %. */
const TILE_PX = 24
const NOISE_SEED = 24

/** Where a layer lies on the canvas of its styles. */
export interface OverlayPlace {
  /** Px of the canvas for a px that the layer is stored in. */
  pixelScale: number
  /** Px of its box for such a px. */
  boxScale: number
  /** From px of the layer's box onto the canvas. */
  boxMatrix: Matrix2D
  box: Size
}

export function fillGradientOverlay(
  context: OffscreenCanvasRenderingContext2D,
  gradient: GradientFill,
  { boxMatrix, box }: OverlayPlace,
): void {
  context.setTransform(boxMatrix)
  fillPathWithGradient(context, wholeCanvas(context, boxMatrix), 'nonzero', gradient, box)
  context.resetTransform()
}

/** Repeats the tile over the whole canvas, from the middle of the layer. */
export function fillPatternOverlay(
  context: OffscreenCanvasRenderingContext2D,
  { pattern, color, scale = 100, angle = 0 }: PatternOverlayStyle,
  { pixelScale, boxMatrix, box, boxScale }: OverlayPlace,
): void {
  const length = (TILE_PX * scale) / 100
  const raster = Math.max(2, Math.round(length * pixelScale))
  const fill = context.createPattern(patternTile(pattern, raster, color), 'repeat')
  if (!fill) return
  const turn = radians(angle)
  const size = (length * boxScale) / raster
  const [cos, sin] = [Math.cos(turn) * size, Math.sin(turn) * size]
  const matrix = multiply(boxMatrix, { a: cos, b: sin, c: -sin, d: cos, e: box.width / 2, f: box.height / 2 })
  context.setTransform(matrix)
  context.fillStyle = fill
  context.fill(wholeCanvas(context, matrix))
  context.resetTransform()
}

function patternTile(kind: PatternOverlayStyle['pattern'], size: number, color: string): OffscreenCanvas {
  const tile = new OffscreenCanvas(size, size)
  const context = context2D(tile)
  const half = size / 2
  context.fillStyle = color
  if (kind === 'dots') {
    context.arc(half, half, 0.3 * size, 0, 2 * Math.PI)
    context.fill()
  } else if (kind === 'lines') context.fillRect(0, 0, size, half)
  else if (kind === 'checks') {
    context.fillRect(0, 0, half, half)
    context.fillRect(half, half, half, half)
  } else if (kind === 'grid') {
    const line = Math.max(1, size / 12)
    context.fillRect(0, 0, size, line)
    context.fillRect(0, 0, line, size)
  } else drawNoise(context, size)
  return tile
}

function drawNoise(context: OffscreenCanvasRenderingContext2D, size: number): void {
  const random = seededRandom(NOISE_SEED)
  const cell = size / TILE_PX
  for (let y = 0; y < TILE_PX; y++) {
    for (let x = 0; x < TILE_PX; x++) {
      context.globalAlpha = random()
      context.fillRect(Math.floor(x * cell), Math.floor(y * cell), Math.ceil(cell), Math.ceil(cell))
    }
  }
}

/** The canvas as a path under a matrix. */
function wholeCanvas(
  { canvas: { width, height } }: OffscreenCanvasRenderingContext2D,
  matrix: Matrix2D,
): Path2D {
  const inverse = invert(matrix) ?? IDENTITY
  const path = new Path2D()
  const corners = [
    [0, 0],
    [width, 0],
    [width, height],
    [0, height],
  ] as const
  for (const [x, y] of corners) {
    const corner = placePoint(inverse, { x, y })
    path.lineTo(corner.x, corner.y)
  }
  path.closePath()
  return path
}
