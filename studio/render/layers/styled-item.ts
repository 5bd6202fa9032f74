/*
 * Draws a layer with its styles onto a target canvas. A layer without active styles goes straight
 * to `drawWarpedItem`; any other is drawn at full opacity on a surface of its own, styled there by
 * the GPU or on a canvas, and then placed. Pictures of layers that hold still can be reused
 * through `rctx.styledLayers`. The target's transform fixes the position and pixel scale of the
 * surface, so it must be set before the call.
 */
import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { IDENTITY, multiply, placePoint } from '@/animation/values/box-matrix'
import { type Canvas2D, createRenderCanvasContext, drawInTurn } from '@/base/canvas-pool'
import { boundsOfPoints, cornersOfRect, type Matrix2D, type Rect, type Size } from '@/base/geometry'
import { pictureTraits } from '@/document/core/picture-traits'
import type { LayerStyles } from '@/document/records'
import { activeLayerStyles } from '@/document/values/layer-styles'
import { outputScale } from '@/document/values/output-scale'
import type { LayerDrawRequest, RenderContext } from '../records'
import { applyLayerStylesOnGpu, type StyleGpu } from '../styles/gpu-styles'
import { applyLayerStyles, type StyleOptions } from '../styles/layer-styles'
import { layerStyleExtent } from '../styles/style-extent'
import { drawsAsOne } from './group-box'
import { itemScreenBounds } from './item-bounds'
import { layerOverhang } from './layer-overhang'
import { type PlacedPicture, styledLayerKey } from './styled-layer-cache'
import { isStill } from './surface-cache'
import { boxMatrix, drawWarpedItem, largestScaleOf } from './warped-item'

const EDGE_PX = 2
const SURFACE_STEP_PX = 64

/** The layer in its place, with its styles. */
export async function drawStyledItem(
  target: Canvas2D,
  request: LayerDrawRequest,
  opacity: number,
): Promise<void> {
  const { item, rctx } = request
  const styles = activeLayerStyles(item.layerStyles)
  if (!styles) {
    await drawWarpedItem(target, request, opacity)
    return
  }
  const cache = (await holdsStill(request)) ? rctx.styledLayers : undefined
  const key = cache && styledLayerKey(request, { canvas: target.canvas, matrix: target.getTransform() })
  const known = key && cache?.get(key)
  if (known) {
    // Opacity is applied only here and is not in the key, so one kept picture serves a whole fade.
    drawPlaced(target, known, opacity)
    return
  }
  const picture = await renderStyled(target, request, styles)
  try {
    drawPlaced(target, picture, opacity)
    await pauseAfterSlice()
    // `meetsAgain` notes the key even when it answers no, so a picture is first kept when the same
    // key comes twice in a row. A layer that changes at each drawing costs no copies.
    if (key && cache?.meetsAgain(item.id, key)) cache.set(key, copyOf(picture, rctx))
  } finally {
    rctx.canvasPool.release(picture.canvas)
  }
}

/** Where a styled layer is drawn, px of the target's canvas, and what its styles go by there. */
export function styleOptionsOf(
  request: LayerDrawRequest,
  styles: LayerStyles,
  matrix: Matrix2D,
  target: Size,
): StyleOptions & { surface: Rect } {
  const { transform, frame, rctx, turn = IDENTITY } = request
  const { canvasPool: pool, canvasSettings: canvas } = rctx
  const { uniform } = outputScale(canvas)
  // With a uniform scale of 0.5 under a matrix that enlarges by 2, this is 1; an extent of 20.5
  // then gives a reach of 21 + 2 = 23.
  const pixelScale = uniform * largestScaleOf(matrix)
  // Shadows of what lies past the frame fall into it.
  const reach = Math.ceil(layerStyleExtent(styles) * pixelScale) + EDGE_PX
  const surface = surfaceAround(inkRegion(request, matrix), target, reach)
  // In `boxMatrix` the rightmost matrix acts first: from the box to the canvas, on to the target,
  // then back by the surface's corner, because the styles work in pixels of the surface.
  return {
    pool,
    frame,
    pixelScale,
    surface,
    boxScale: uniform,
    lightMatrix: multiply(multiply(matrix, turn), { ...IDENTITY, a: uniform, d: uniform }),
    boxMatrix: multiply({ ...IDENTITY, e: -surface.x, f: -surface.y }, multiply(matrix, boxMatrix(request))),
    box: { width: transform.width, height: transform.height },
    linear: canvas.colorBlending === 'linear',
    colorSpace: canvas.colorSpace,
  }
}

/** Null without a GPU. */
export async function styleGpuOf({ gpu, uploadPool }: RenderContext): Promise<StyleGpu | null> {
  const renderer = await gpu.ensureLayerStyles()
  if (!renderer || !gpu.effects) return null
  return {
    renderer,
    device: gpu.effects.getDevice(),
    textures: gpu.ensureTexturePool(),
    canvases: uploadPool,
  }
}

/** On a canvas of the pool. */
async function renderStyled(
  target: Canvas2D,
  request: LayerDrawRequest,
  styles: LayerStyles,
): Promise<PlacedPicture> {
  const { rctx } = request
  const matrix = target.getTransform()
  const options = styleOptionsOf(request, styles, matrix, target.canvas)
  const { x, y, width, height } = options.surface
  const isDeep = rctx.canvasSettings.hdrPeak > 1
  const gpu = rctx.staysInMemory || drawsAroundAlone(styles) ? null : await styleGpuOf(rctx)
  // The choice is kept in `surfaces` so that the layer's canvas returns to the pool it came from.
  const surfaces = gpu && !isDeep ? rctx.uploadPool : rctx.canvasPool
  const layer = surfaces.acquire({ width, height })
  try {
    // Moves the surface's corner to 0, 0: with x at -23, the target's left edge lies at 23.
    layer.ctx.setTransform(multiply({ ...IDENTITY, e: -x, f: -y }, matrix))
    await drawWarpedItem(layer.ctx, request, 1)
    layer.ctx.resetTransform()
    await drawInTurn(layer.canvas)
    // Without a GPU, or when it returns nothing, the canvas route styles the same drawn layer.
    const styled =
      (gpu && applyLayerStylesOnGpu(layer, styles, options, gpu, isDeep)) ??
      (await applyLayerStyles(layer, styles, options))
    return { canvas: styled.canvas, x, y }
  } finally {
    surfaces.release(layer.canvas)
  }
}

/** Shadows and glows around a layer are all that a canvas does as well. */
export function drawsAroundAlone({ dropShadow, outerGlow, ...others }: LayerStyles): boolean {
  // Goes by the keys present, whatever their values, so a record with neither of the two also
  // passes.
  return Object.keys(others).length === 0
}

/** The pixels that the styled layer may cover; null for a group, whose layers may lie anywhere. */
function inkRegion(request: LayerDrawRequest, onTarget: Matrix2D): Rect | null {
  const { item, transform } = request
  if (drawsAsOne(item)) return null
  const bounds = itemScreenBounds(request)
  // All four corners are mapped, since under a turned matrix two of them wouldn't give the bounds.
  if (bounds) return boundsOfPoints(cornersOfRect(bounds).map((corner) => placePoint(onTarget, corner)))
  const [left, top, right, bottom] = layerOverhang(request)
  const matrix = multiply(onTarget, boxMatrix(request))
  // Overhang is measured in the box's units: 10 on the left and 5 on the right of a width of 100
  // span -10 to 105.
  const corners = [-left, transform.width + right].flatMap((x) =>
    [-top, transform.height + bottom].map((y) => placePoint(matrix, { x, y })),
  )
  return boundsOfPoints(corners)
}

/** In steps of size, so that the surface of a layer that moves can be used again. */
function surfaceAround(ink: Rect | null, { width, height }: Size, reach: number): Rect {
  const across = sideAround(ink && [ink.x, ink.x + ink.width], width, reach)
  const down = sideAround(ink && [ink.y, ink.y + ink.height], height, reach)
  return { x: across.start, y: down.start, width: across.length, height: down.length }
}

function sideAround(
  ink: readonly [number, number] | null,
  length: number,
  reach: number,
): { start: number; length: number } {
  // For a length of 1000 and a reach of 23, ink from 100.4 to 219.2 starts at 98 and ends at 222;
  // these 124 px round up to 128. Without known ink the span is -23 to 1023, and the rounded 1088
  // is capped at 1046.
  const whole = length + 2 * reach
  const [from, to] = ink ?? [-reach, length + reach]
  const start = Math.max(-reach, Math.floor(from) - EDGE_PX)
  const end = Math.min(length + reach, Math.ceil(to) + EDGE_PX)
  // Ink wholly outside the reach would make the length negative; the 1 keeps one step, so the
  // canvas isn't empty.
  const steps = Math.ceil(Math.max(1, end - start) / SURFACE_STEP_PX)
  return { start: Math.min(start, length + reach), length: Math.min(whole, steps * SURFACE_STEP_PX) }
}

function copyOf({ canvas, x, y }: PlacedPicture, { canvasSettings }: RenderContext): PlacedPicture {
  const { width, height } = canvas
  // A canvas from outside the pool, so that no later drawing can claim it while the cache holds
  // it.
  const context = createRenderCanvasContext(new OffscreenCanvas(width, height), canvasSettings)
  context.drawImage(canvas, 0, 0)
  return { canvas: context.canvas, x, y }
}

/** The layer looks the same as long as its record does. */
export async function holdsStill({ item, rctx }: LayerDrawRequest): Promise<boolean> {
  if (rctx.transitionSources) return false
  if (item.type !== 'image') return isStill(item)
  // An image that can't be had counts as moving, so a picture drawn without it isn't kept.
  const picture = pictureTraits(item, []).has('plays') ? null : await rctx.ensureImageItemReady(item)
  return picture !== null && !picture.animation
}

function drawPlaced(target: Canvas2D, { canvas, x, y }: PlacedPicture, opacity: number): void {
  target.save()
  // The picture is already in target pixels; the target's transform would apply a second time.
  target.resetTransform()
  // Multiplied, so that an alpha set on the target still counts: 0.5 and 0.5 give 0.25.
  target.globalAlpha *= opacity
  target.drawImage(canvas, x, y)
  target.restore()
}
