/*
 * Makes the planes that layer styles paint with, using canvases and pixel loops. Shadow and glow
 * masks are awaited first, because the returned methods are synchronous. Strokes, bevel and satin
 * share one reading of the layer's alpha and edge distances, made when the first of them asks for
 * it. Canvases made here go through `keep`, and nothing here releases them, so that is up to the
 * caller.
 */
import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import type { Matrix2D, Point } from '@/base/geometry'
import type { LayerStyles, SatinStyle } from '@/document/records'
import { alphaPlaneCanvas, blurField, edgeDistances, type PixelField, readAlpha } from './alpha-field'
import { type BevelPlanes, bevelMaps } from './bevel'
import { shadowGlowMask } from './shadow-glow'
import type { StylePlanes } from './style-plan'
import { bevelLight, completeSatin, completeStroke, rayOf } from './style-values'

export interface PlaneOptions {
  pool: CanvasPool
  pixelScale: number
  /** Carries the way of the light, which doesn't turn with the layer, onto the canvas. */
  lightMatrix: Matrix2D
}

/** On canvases in the colours of the styles, for pages without a GPU: what follows an outline is worked out of pixels. */
export async function canvasPlanes(
  layer: OffscreenCanvas,
  styles: LayerStyles,
  options: PlaneOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): Promise<StylePlanes<OffscreenCanvas>> {
  const { pool, pixelScale, lightMatrix } = options
  const { dropShadow, outerGlow, innerGlow, innerShadow } = styles
  // Keyed by the style object itself, so `silhouette` must be asked with the same object that
  // `styles` holds, not with a copy.
  const silhouettes = new Map<object, OffscreenCanvas>()
  for (const style of [dropShadow, outerGlow, innerGlow, innerShadow]) {
    if (!style) continue
    const isInner = style === innerGlow || style === innerShadow
    silhouettes.set(style, keep(await shadowGlowMask(layer, isInner, style, options)).canvas)
  }
  // Undefined until the layer is first read, null once it has turned out to be empty; the
  // difference keeps an empty layer from being read again.
  let known: { alpha: PixelField; distances: Float32Array } | null | undefined
  const outline = () => {
    if (known === undefined) {
      const alpha = readAlpha(layer, outlineReach(styles) * pixelScale + 2)
      known = alpha && { alpha, distances: edgeDistances(alpha) }
    }
    return known
  }
  const planeOf = (color: string, values: Float32Array | undefined) => {
    const alpha = outline()?.alpha
    // An empty layer still gets a canvas, with nothing drawn on it, so callers needn't deal with a
    // missing plane.
    if (!alpha || !values) return keep(pool.acquire({ width: layer.width, height: layer.height })).canvas
    return keep(alphaPlaneCanvas(pool, layer, { ...alpha, values }, color)).canvas
  }
  // Light and shade come out of the same calculation, so the part asked for first works out both.
  // The settings of that first bevel hold for later calls too.
  let relief: BevelPlanes | null = null

  return {
    silhouette: (style) => silhouettes.get(style)!,
    stroke({ size, position, color }, side) {
      // A centred stroke is split between its two sides: a size of 10 at a pixel scale of 2 gives
      // 10 px outside and 10 px inside.
      const width = size * pixelScale * (position === 'center' ? 0.5 : 1)
      return planeOf(
        color,
        side === 'outside' ? strokeAround(outline(), width) : strokeWithin(outline(), width),
      )
    },
    bevel(bevel, part) {
      const field = outline()
      relief ??=
        field &&
        bevelMaps(field.alpha, field.distances, bevel, bevelLight(bevel, lightMatrix), {
          size: bevel.size * pixelScale,
          soften: bevel.soften * pixelScale,
        })
      const color = part === 'shadow' ? bevel.shadowColor : bevel.highlightColor
      return planeOf(color, relief?.[part])
    },
    satin(satin) {
      const offset = rayOf(satin.angle, satin.distance, lightMatrix)
      const alpha = outline()?.alpha
      return planeOf(satin.color, alpha && satinMask(alpha, satin, { offset, size: satin.size * pixelScale }))
    },
    picture(draw) {
      const { canvas, ctx } = keep(pool.acquire({ width: layer.width, height: layer.height }))
      draw(ctx)
      return canvas
    },
  }
}

type Outline = { alpha: PixelField; distances: Float32Array } | null

/**
 * Full cover up to `width` px from the edge, then a fall over one px: at a width of 4, a distance
 * of 4.2 gives 0.3. Dividing by `strongest` tells a faint layer's solid part from its soft edge:
 * where own alpha equals the strongest, the stroke is 0. An alpha of 1 is handled apart, as it
 * would divide by zero.
 */
function strokeAround(outline: Outline, width: number): Float32Array | undefined {
  const strongest = outline?.alpha.values.reduce((most, value) => Math.max(most, value), 0) ?? 0
  return outline?.distances.map((distance, at) => {
    const own = outline.alpha.values[at]!
    // The layer's alpha is taken out of it later, which would leave it standing behind a faint layer.
    return own < 1 ? (coverOf(width - distance) * (1 - own / strongest)) / (1 - own) : 0
  })
}

/**
 * Distances are below 0 inside, so the sum is how far a pixel lies within the stroke: at a width
 * of 4, a distance of −4.2 gives 0.3. Pixels outside the layer get full cover too; nothing here
 * limits the stroke to the layer.
 */
function strokeWithin(outline: Outline, width: number): Float32Array | undefined {
  return outline?.distances.map((distance) => coverOf(width + distance))
}

/** Of a pixel that reaches so many px into a shape. */
function coverOf(depth: number): number {
  // An edge through the middle of a pixel, at depth 0, covers half of it.
  return clampUnit(depth + 0.5)
}

/** Px of the layer from its edge that the styles which follow it read. */
function outlineReach({ stroke, bevel, satin }: LayerStyles): number {
  const { distance, size } = completeSatin(satin ?? { color: '', distance: 0, size: 0 })
  // The largest need wins, as all share one field. Blurs run at half of `soften` or `size` as
  // sigma, and their three boxes reach about three sigma, hence the 1.5. The satin's copies each
  // move by half the distance.
  return Math.max(
    stroke ? completeStroke(stroke).size : 0,
    bevel ? bevel.size + 1.5 * bevel.soften : 0,
    distance / 2 + 1.5 * size,
  )
}

/** The difference of two soft copies of the layer that lie apart by `offset`, px of the field. */
function satinMask(
  alpha: PixelField,
  { invert }: Pick<SatinStyle, 'invert'>,
  { offset, size }: { offset: Point; size: number },
): Float32Array {
  const { width, height } = alpha
  const soft = blurField(alpha.values, alpha, size / 2)
  const read = sampler(soft, width, height)
  const values = new Float32Array(soft.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Each copy moves half the way, so the result stays centred on the layer. Where both read
      // the same alpha, as deep inside a wide layer, the difference is 0, or 1 when inverted.
      const apart = Math.abs(
        read(x - offset.x / 2, y - offset.y / 2) - read(x + offset.x / 2, y + offset.y / 2),
      )
      values[y * width + x] = invert ? 1 - apart : apart
    }
  }
  return values
}

/** Between pixels; 0 outside. */
function sampler(values: Float32Array, width: number, height: number): (x: number, y: number) => number {
  const at = (x: number, y: number) =>
    x < 0 || y < 0 || x >= width || y >= height ? 0 : values[y * width + x]!
  // Weighs the four pixels around the place: at x = 2.25, column 2 counts for three quarters and
  // column 3 for one. Neighbours outside count as 0, so values fade out at the border.
  return (x, y) => {
    const left = Math.floor(x)
    const top = Math.floor(y)
    const across = x - left
    const upper = at(left, top) + (at(left + 1, top) - at(left, top)) * across
    const lower = at(left, top + 1) + (at(left + 1, top + 1) - at(left, top + 1)) * across
    return upper + (lower - upper) * (y - top)
  }
}
