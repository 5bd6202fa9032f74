/*
 * Lists what styles paint within a layer, as canvases or plain colours with an opacity and a blend
 * mode, the lowest first. Overlays start the list, and satin, inner glow and shadow, stroke and
 * bevel follow from ready shapes or fresh masks. Gradients and patterns are laid out in the
 * layer's box, then carried onto the canvas by its matrix. To fill the whole canvas under such a
 * matrix, its corners are taken back through the inverse. Canvases go through `keep`, so the
 * caller looks after them.
 */
import { IDENTITY, invert, multiply, placePoint, radians } from '@/animation/values/box-matrix'
import type { PooledCanvas } from '@/base/canvas-pool'
import { seededRandom } from '@/base/seeded-random'
import type { LayerStyles, PatternOverlayStyle } from '@/document/records'
import { gradientFillOf } from '@/document/values/paint'
import type { StylePaint } from '@/gpu/compositing/layer-style-renderer'
import { fillPathWithGradient } from '../shapes/gradient-fill'
import type { StyleOptions } from './layer-styles'
import { shadowGlowMask } from './shadow-glow'
import type { StyleShapes } from './style-shapes'

/** px of the layer at a scale of 100 %. */
const TILE_PX = 24
const NOISE_SEED = 24

/** What is painted within the layer, the lowest first. */
export function innerPaints(
  layer: OffscreenCanvas,
  shapes: StyleShapes,
  styles: LayerStyles,
  options: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): StylePaint[] {
  const { satin, stroke, bevel } = styles
  const paints = overlayPaints(layer, styles, options, keep)
  // Skips a missing canvas, so the calls below can pass shapes that a layer doesn't have; the
  // fallback values then go unused.
  const paint = (canvas: PooledCanvas | undefined, opacity: number, mode: StylePaint['mode'] = 'normal') => {
    if (canvas) paints.push({ canvas: canvas.canvas, opacity, mode })
  }
  paint(shapes.satin, satin?.opacity ?? 0.5, satin?.blendMode ?? 'multiply')
  for (const kind of ['innerGlow', 'innerShadow'] as const) {
    const style = styles[kind]
    if (style) paint(keep(shadowGlowMask(layer, kind, style, options)), style.opacity)
  }
  paint(shapes.innerStroke, stroke?.opacity ?? 1)
  // Shade goes below light, so the highlight is blended over it.
  paint(shapes.innerBevel?.shadow, bevel?.shadowOpacity ?? 0.75, bevel?.shadowMode ?? 'multiply')
  paint(shapes.innerBevel?.highlight, bevel?.highlightOpacity ?? 0.75, bevel?.highlightMode ?? 'screen')
  return paints
}

/** Pattern, gradient and colour, the lowest first. */
export function overlayPaints(
  { width, height }: OffscreenCanvas,
  { patternOverlay, gradientOverlay, colorOverlay }: LayerStyles,
  options: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): StylePaint[] {
  const { pool, boxMatrix, box } = options
  const paints: StylePaint[] = []
  if (patternOverlay) {
    const { canvas, ctx } = keep(pool.acquire({ width, height }))
    fillPatternOverlay(ctx, patternOverlay, options)
    paints.push({
      canvas,
      opacity: patternOverlay.opacity ?? 0.5,
      mode: patternOverlay.blendMode ?? 'normal',
    })
  }
  const gradient = gradientOverlay && gradientFillOf(gradientOverlay)
  if (gradient) {
    const { canvas, ctx } = keep(pool.acquire({ width, height }))
    ctx.setTransform(boxMatrix)
    // The path is in the coordinates of the box, like the gradient, but covers the canvas, so soft
    // or overhanging parts of the layer get colour too.
    fillPathWithGradient(ctx, wholeCanvas(ctx, boxMatrix), 'nonzero', gradient, box)
    paints.push({
      canvas,
      opacity: gradientOverlay.opacity ?? 1,
      mode: gradientOverlay.blendMode ?? 'normal',
    })
  }
  if (colorOverlay) {
    const { color, opacity = 1, blendMode = 'normal' } = colorOverlay
    // A plain colour needs no canvas of its own.
    paints.push({ color, opacity, mode: blendMode })
  }
  return paints
}

/** Repeats the tile over the whole canvas, from the middle of the layer. */
export function fillPatternOverlay(
  context: OffscreenCanvasRenderingContext2D,
  { pattern, color, scale = 100, angle = 0 }: PatternOverlayStyle,
  { pixelScale, boxMatrix, box, boxScale }: StyleOptions,
): void {
  const length = (TILE_PX * scale) / 100
  // Drawn at about the size it has on the canvas, to stay crisp, and at least 2 px so that it can
  // be halved.
  const raster = Math.max(2, Math.round(length * pixelScale))
  const fill = context.createPattern(patternTile(pattern, raster, color), 'repeat')
  if (!fill) return
  const turn = radians(angle)
  // Makes up for the rounding of the tile: a length of 13.2 drawn on 13 px is stretched by 13.2 /
  // 13, so repeats don't drift from the wanted spacing.
  const size = (length * boxScale) / raster
  const [cos, sin] = [Math.cos(turn) * size, Math.sin(turn) * size]
  // A corner of the tile lies on the middle of the box, and the pattern turns around that point.
  const matrix = multiply(boxMatrix, { a: cos, b: sin, c: -sin, d: cos, e: box.width / 2, f: box.height / 2 })
  context.setTransform(matrix)
  context.fillStyle = fill
  // The matrix moves pattern and path alike; as the path was taken back through it, it lands on
  // the canvas's own corners.
  context.fill(wholeCanvas(context, matrix))
  context.resetTransform()
}

export function patternTile(
  kind: PatternOverlayStyle['pattern'],
  size: number,
  color: string,
): OffscreenCanvas {
  const tile = new OffscreenCanvas(size, size)
  const context = tile.getContext('2d')!
  const half = size / 2
  context.fillStyle = color
  // Each motif has to join up with itself when repeated: the two squares of the checks, for
  // instance, meet those of the next tile corner to corner.
  if (kind === 'dots') {
    context.arc(half, half, 0.3 * size, 0, 2 * Math.PI)
    context.fill()
  } else if (kind === 'lines') context.fillRect(0, 0, size, half)
  else if (kind === 'checks') {
    context.fillRect(0, 0, half, half)
    context.fillRect(half, half, half, half)
  } else if (kind === 'grid') {
    // A twelfth of the tile, 4 px of 48, but never thinner than 1 px. Two sides are enough, as the
    // next tiles close the cell.
    const line = Math.max(1, size / 12)
    context.fillRect(0, 0, size, line)
    context.fillRect(0, 0, line, size)
  } else drawNoise(context, size)
  return tile
}

function drawNoise(context: OffscreenCanvasRenderingContext2D, size: number): void {
  // A fixed seed, so that the grain doesn't change from one drawing to the next.
  const random = seededRandom(NOISE_SEED)
  const cell = size / TILE_PX
  for (let y = 0; y < TILE_PX; y++) {
    for (let x = 0; x < TILE_PX; x++) {
      context.globalAlpha = random()
      // Rounded down in place and up in size, so cells may overlap but leave no gaps: on a tile of
      // 36 px, cells of 1.5 px start at 0, 1, 3 and 4 and are 2 px wide.
      context.fillRect(Math.floor(x * cell), Math.floor(y * cell), Math.ceil(cell), Math.ceil(cell))
    }
  }
}

/** The canvas as a path under a matrix. */
function wholeCanvas(
  { canvas: { width, height } }: OffscreenCanvasRenderingContext2D,
  matrix: typeof IDENTITY,
): Path2D {
  // A matrix that squeezes the box flat has no inverse; the corners are then used as they are.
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
    // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is needed.
    path.lineTo(corner.x, corner.y)
  }
  path.closePath()
  return path
}
