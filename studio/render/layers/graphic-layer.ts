/*
 * Draws graphic layers from their scenes, and lends such a picture to a shape or a group that is
 * painted with one. Both paths build their request with the same helper and get a bitmap from the
 * render port, which must be closed here once it has been drawn. A failed request from either path
 * ends in one function, which throws it on or reports the layer as left out.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { reasonOf } from '@/base/text-error'
import { coversFrame } from '@/document/core/item-rules'
import type { ControllerItem, GraphicItem, ShapeItem } from '@/document/records'
import { drawMediaFitted } from '@/media/frames/draw-media'
import type { GraphicFrameRequest } from '@/media/records'
import { renderPorts } from '../ports'
import type { LayerDrawRequest, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { graphicInputs, scenePixels } from './graphic-inputs'
import { graphicFrameAt } from './graphic-time'
import { partBoxCache } from './part-box-cache'

/** A frame of the scene in the layer's box. */
export async function renderGraphicLayer(
  context: Canvas2D,
  { item, transform, frame, rctx }: LayerDrawRequest,
): Promise<void> {
  if (item.type !== 'graphic' || !item.scene) return
  const { canvasSettings: canvas, canvasPool: pool, graphicBackground } = rctx
  const placement = rctx.graphicBackgroundPlacement ?? { item, transform, canvasSettings: canvas }
  try {
    // The scene has to ask for the composition and a backdrop has to exist; otherwise the request
    // gets no `background` key at all.
    const readsBelow = item.scene.backgroundInput === 'composition' && graphicBackground
    const inputs = await graphicInputs(item, placement, rctx, frame)
    const { image, width, height } = await renderPorts.getGraphicFrame({
      ...frameRequest(item, frame, rctx),
      ...(readsBelow && { background: await scenePixels(graphicBackground, item, placement, rctx) }),
      ...(inputs && { inputs }),
    })
    // This inner block closes the bitmap even when drawing throws, and the error still reaches the
    // outer catch.
    try {
      drawMediaFitted(context, image, width, height, transform, canvas, item.crop, { pool })
    } finally {
      image.close()
    }
  } catch (error) {
    reportFailure(item.id, error, rctx)
  }
}

/** Hands over the picture of the graphic that paints a shape or a group; nothing where that one isn't shown. */
export async function renderHtmlPaint(
  item: ShapeItem | ControllerItem,
  rctx: RenderContext,
  frame: number,
  draw: (picture?: CanvasImageSource) => void,
): Promise<void> {
  // A missing item, one that doesn't cover this frame, or one without a scene leads to `draw()`
  // without a picture, so the caller still paints its plain look.
  const stored = item.htmlPaint && rctx.canvasSettings.getExpressionItem?.(item.htmlPaint.itemId)
  const isShown = stored && coversFrame(stored, frame)
  const paint = isShown ? itemAtFrame(stored, frame, rctx) : undefined
  if (paint?.type !== 'graphic' || !paint.scene) return draw()
  let image: ImageBitmap
  try {
    ;({ image } = await renderPorts.getGraphicFrame(frameRequest(paint, frame, rctx)))
  } catch (error) {
    // Reported under the id of the painting graphic, not that of the shape or group that uses it.
    reportFailure(paint.id, error, rctx)
    return draw()
  }
  // Kept outside the catch above: an error from `draw` goes to the caller and doesn't start a
  // second draw.
  try {
    draw(image)
  } finally {
    image.close()
  }
}

function frameRequest(item: GraphicItem, frame: number, rctx: RenderContext): GraphicFrameRequest {
  const { scene, values, parts = {} } = item
  return {
    projectId: scene.projectId,
    scene,
    values,
    frame: graphicFrameAt(item, frame, rctx.fps, rctx.canvasSettings.expressionMarkers),
    // With parts, even none, the scene tells where they lie.
    ...((partBoxCache.isFollowed() || Object.keys(parts).length > 0) && { parts }),
    asker: { itemId: item.id, signal: rctx.frameSignal },
    cache: false,
  }
}

/** A scene that fails leaves its layer out and not the whole frame. */
function reportFailure(
  itemId: string,
  error: unknown,
  { strictMedia, reportLeftOut, renderMode, signal, frameSignal }: RenderContext,
): void {
  // After an abort the error is thrown on, so that a cancelled frame isn't reported as a broken
  // scene.
  if (strictMedia || signal?.aborted || frameSignal?.aborted) throw error
  const shown = renderMode === 'preview' && error instanceof Error && error.cause ? error.cause : error
  reportLeftOut(itemId, reasonOf(shown))
}
