/*
 * Turns composition layers into flat pictures that a scene can use as surfaces. `openScreens`
 * returns a lookup bound to one frame, and `renderScreen` does the drawing. The map holds
 * promises, so two callers that ask for the same layer at once share one render.
 */
import { context2D } from '@/base/canvas-pool'
import { patchItem } from '@/document/core/item-patch'
import { coversFrame } from '@/document/core/item-rules'
import type { CompositionItem } from '@/document/records'
import type { RenderContext } from '../records'
import { renderLayerRaster } from './layer-raster'
import { resolveRenderTransform } from './layer-values'

/** The pictures of composition layers that models of a scene show, each drawn once for the frame. */
export function openScreens(
  frame: number,
  rctx: RenderContext,
): (itemId: string) => Promise<OffscreenCanvas | null> {
  const screens = new Map<string, Promise<OffscreenCanvas | null>>()
  return (itemId) => {
    const layer = rctx.canvasSettings.getExpressionItem?.(itemId)
    // An unknown id, a layer of another type and one that isn't on at this frame all give null,
    // without an entry in the map.
    if (layer?.type !== 'composition' || !coversFrame(layer, frame)) {
      return Promise.resolve(null)
    }
    const screen = screens.get(itemId) ?? renderScreen(layer, frame, rctx)
    screens.set(itemId, screen)
    return screen
  }
}

/** The layer in its own box, upright and opaque, wherever it stands. */
async function renderScreen(
  layer: CompositionItem,
  frame: number,
  rctx: RenderContext,
): Promise<OffscreenCanvas | null> {
  const { canvasPool, canvasSettings } = rctx
  const keyframes = rctx.getCurrentKeyframes(layer.id)
  const placed = resolveRenderTransform(layer, keyframes, frame, canvasSettings)
  // Width and height stay as resolved, with their keyframes.
  const transform = { ...placed, x: 0, y: 0, rotation: 0, opacity: 1 }
  const item = patchItem(layer, { threeD: undefined, motionBlur: undefined, transformParent: undefined })
  const request = { item, transform, frame, rctx, masksAbove: [], sourceFrameOffset: 0, options: {} }
  const { compositionWidth = transform.width } = layer
  // The scale asks for the composition's own width: 1920 in a box of 480 gives 4. Without a stored
  // width it is 1.
  const raster = await renderLayerRaster(request, compositionWidth / transform.width, (target, drawn) =>
    rctx.renderItem(target, drawn.item, drawn.transform, frame, drawn.rctx),
  )
  if (!raster) return null
  const { canvas, scale, pad } = raster
  try {
    const width = Math.max(1, Math.round(transform.width * scale))
    const height = Math.max(1, Math.round(transform.height * scale))
    const screen = new OffscreenCanvas(width, height)
    // `pad` is in layer units, so it is scaled before the shift that brings the box's corner to 0,
    // 0.
    context2D(screen).drawImage(canvas, -pad[0] * scale, -pad[1] * scale)
    return screen
  } finally {
    canvasPool.release(canvas)
  }
}
