import { IDENTITY, multiply, placePoint } from '@/animation/values/box-matrix'
import { type Canvas2D, createRenderCanvasContext, type PooledCanvas } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import type { LayerStyles } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { boundsOfPoints } from '../frame/layer-bounds'
import type { ItemDrawRequest, RenderContext } from '../records'
import { applyLayerStyles } from '../styles/layer-styles'
import { activeLayerStyles, layerStyleExtent } from '../styles/style-extent'
import { drawsAsOne } from './group-box'
import { layerOverhang } from './layer-overhang'
import { type PlacedPicture, styledLayerKey } from './styled-layer-cache'
import { isStill } from './surface-cache'
import { boxMatrix, drawWarpedItem, scaleOf } from './warped-item'

/** The layer in its place, with its styles. */
export async function drawStyledItem(
  target: Canvas2D,
  request: ItemDrawRequest,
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
    drawPlaced(target, known, opacity)
    return
  }
  const { canvas, pad } = await renderStyled(target, request, styles)
  try {
    const whole = { canvas, x: -pad, y: -pad }
    const isKept = key && cache?.meetsAgain(item.id, key)
    const picture = (isKept && croppedTo(inkRegion(target, request), whole, target, rctx)) || whole
    drawPlaced(target, picture, opacity)
    if (isKept && picture !== whole) cache?.set(key, picture)
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

/** On a canvas of the pool that reaches `pad` px past the target on each side. */
async function renderStyled(
  target: Canvas2D,
  request: ItemDrawRequest,
  styles: LayerStyles,
): Promise<{ canvas: OffscreenCanvas; pad: number }> {
  const { transform, frame, rctx, turn = IDENTITY } = request
  const { canvasPool: pool, canvasSettings: canvas } = rctx
  const { uniform } = outputScale(canvas)
  const matrix = target.getTransform()
  const pixelScale = uniform * scaleOf(matrix)
  const pad = Math.ceil(layerStyleExtent(styles) * pixelScale) + 2
  const { width, height } = target.canvas
  const layer: PooledCanvas = pool.acquire({ width: width + 2 * pad, height: height + 2 * pad })
  try {
    const padded = multiply({ ...IDENTITY, e: pad, f: pad }, matrix)
    layer.ctx.setTransform(padded)
    await drawWarpedItem(layer.ctx, request, 1)
    layer.ctx.resetTransform()
    const region = inkRegion(target, request)
    const styled = await applyLayerStyles(layer, styles, {
      ...{ pool, frame, pixelScale, boxScale: uniform },
      lightMatrix: multiply(multiply(matrix, turn), { ...IDENTITY, a: uniform, d: uniform }),
      boxMatrix: multiply(padded, boxMatrix(request)),
      box: { width: transform.width, height: transform.height },
      region: { ...region, x: region.x + pad, y: region.y + pad },
      linear: canvas.colorBlending === 'linear',
      colorSpace: canvas.colorSpace,
      openDevice: async () => (await rctx.effectsPipeline())?.getDevice() ?? null,
      openCompositor: () => rctx.gpu.ensureLayerStyles(),
    })
    return { canvas: styled.canvas, pad }
  } finally {
    pool.release(layer.canvas)
  }
}

/** The pixels of the target's canvas, and around it, that the styled layer may cover. */
function inkRegion(target: Canvas2D, request: ItemDrawRequest): Rect {
  const { item, transform } = request
  const { width, height } = target.canvas
  if (drawsAsOne(item)) return { x: 0, y: 0, width, height }
  const [left, top, right, bottom] = layerOverhang(request)
  const matrix = multiply(target.getTransform(), boxMatrix(request))
  const corners = [-left, transform.width + right].flatMap((x) =>
    [-top, transform.height + bottom].map((y) => placePoint(matrix, { x, y })),
  )
  return boundsOfPoints(corners)
}

/** A canvas of its own for the part that shows; null when none does. */
function croppedTo(
  region: Rect,
  { canvas, x, y }: PlacedPicture,
  target: Canvas2D,
  { canvasSettings }: RenderContext,
): PlacedPicture | null {
  const left = Math.max(0, Math.floor(region.x))
  const top = Math.max(0, Math.floor(region.y))
  const width = Math.min(target.canvas.width, Math.ceil(region.x + region.width)) - left
  const height = Math.min(target.canvas.height, Math.ceil(region.y + region.height)) - top
  if (width <= 0 || height <= 0) return null
  const context = createRenderCanvasContext(new OffscreenCanvas(width, height), canvasSettings)
  context.drawImage(canvas, x - left, y - top)
  return { canvas: context.canvas, x: left, y: top }
}

/** The layer looks the same as long as its record does. */
async function holdsStill({ item, rctx }: ItemDrawRequest): Promise<boolean> {
  if (rctx.transitionSources) return false
  if (item.type !== 'image') return isStill(item)
  const picture = await rctx.ensureImageItemReady(item)
  return picture !== null && !picture.animation
}

function drawPlaced(target: Canvas2D, { canvas, x, y }: PlacedPicture, opacity: number): void {
  target.save()
  target.resetTransform()
  target.globalAlpha *= opacity
  target.drawImage(canvas, x, y)
  target.restore()
}
