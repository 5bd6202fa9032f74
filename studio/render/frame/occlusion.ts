import type { RenderSpan } from '@/animation/records'
import { placePoint } from '@/animation/values/box-matrix'
import { boundsOfPoints, type Rect, type Size } from '@/base/geometry'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { TimelineItem } from '@/document/records'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import { mediaDrawRects } from '@/media/frames/draw-media'
import { buildItemDrawRequest } from '../layers/draw-request'
import { layerTurn } from '../layers/layer-placement'
import { effectsOf, layerTraits } from '../layers/layer-traits'
import { resolveRenderTransform } from '../layers/layer-values'
import { masksAbove } from '../layers/shape-masks'
import type { LayerStack, RenderContext } from '../records'
import { itemEvaluationFrame } from './frame-state'
import { openNestedStack } from './nested-stack'
import type { TrackRenderState } from './render-plan'

/** Pixels by which an edge may stay inside the frame. */
const EDGE_TOLERANCE = 1
/** What a picture that fills the frame may have on it. */
const COVERS_STILL: readonly PictureTrait[] = ['places', 'crops', 'recolours', 'filters', 'retimes']

/** The highest track with a picture that hides all below it. */
export async function firstOccludingTrackOrder(
  { visibleTracksByOrderAsc }: TrackRenderState,
  stack: LayerStack,
  isLayer: (item: TimelineItem) => boolean,
): Promise<number | null> {
  for (const { order, items } of visibleTracksByOrderAsc) {
    for (const item of items) {
      if (isLayer(item) && (await isFullyOccludingItem(item, order, stack))) return order
    }
  }
  return null
}

/** The picture covers the whole frame, and each of its pixels is known to be opaque. */
export async function isFullyOccludingItem(
  item: TimelineItem,
  trackOrder: number,
  stack: LayerStack,
  /** Beyond the clip's own, as in a transition. */
  renderSpan?: RenderSpan,
): Promise<boolean> {
  const { width, height } = stack.rctx.canvasSettings
  const box = await opaqueBoxOf(item, trackOrder, stack, renderSpan)
  return (
    box !== null &&
    Math.max(box.x, box.y) <= EDGE_TOLERANCE &&
    box.x + box.width >= width - EDGE_TOLERANCE &&
    box.y + box.height >= height - EDGE_TOLERANCE
  )
}

/** Where an upright picture lies whose pixels are all known to be opaque; null for any other one. */
export async function opaqueBoxOf(
  item: TimelineItem,
  trackOrder: number,
  { frame, rctx, activeMasks, adjustmentLayers }: LayerStack,
  renderSpan?: RenderSpan,
): Promise<Rect | null> {
  if (!isPicture(item) || masksAbove(activeMasks, trackOrder).length > 0) return null
  const current = rctx.getCurrentItem(item)
  const above = adjustmentLayers.filter((adjustment) => adjustment.trackOrder < trackOrder)
  const { canvasSettings: canvas } = rctx
  const heldFrame = itemEvaluationFrame(current, frame, canvas.fps)
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const transform = resolveRenderTransform(current, keyframes, heldFrame, canvas, renderSpan, frame)
  const { item: shown } = buildItemDrawRequest(current, transform, heldFrame, rctx)
  const { opacity, rotation, skew = 0, cornerRadius = 0 } = transform
  const effects = [shown, ...above.map(({ layer }) => layer)].flatMap((layer) => effectsOf(layer, rctx))
  if (!hasOnly(layerTraits(shown, rctx, effects), COVERS_STILL)) return null
  if (opacity < 1 || rotation % 180 !== 0 || skew !== 0 || cornerRadius > 0) return null
  const size = await opaqueSizeOf(shown, heldFrame, rctx)
  if (!size) return null
  const { viewportRect, featherPixels } = mediaDrawRects(
    size.width,
    size.height,
    transform,
    canvas,
    shown.crop,
    shown.type === 'composition' ? 'fill' : 'contain',
  )
  const [right, bottom] = [viewportRect.x + viewportRect.width, viewportRect.y + viewportRect.height]
  // A half turn or a flip about an anchor beside the middle moves it.
  const turn = layerTurn(shown, transform, canvas)
  const corners = [viewportRect, { x: right, y: bottom }].map((corner) => placePoint(turn, corner))
  return Object.values(featherPixels).every((feather) => feather === 0) ? boundsOfPoints(corners) : null
}

function isPicture(item: TimelineItem): boolean {
  if (item.type === 'composition') return !item.collapseTransformations
  return item.type === 'image' || item.type === 'video'
}

/** What lies below it may lose its pixels. */
export function cutsBelow({ blendMode = 'normal', layerStyles }: TimelineItem): boolean {
  return layerStyles?.knockout !== undefined || canvasBlendOperation(blendMode).startsWith('destination')
}

/** Null when a pixel may be transparent, or nothing is decoded yet. */
async function opaqueSizeOf(item: TimelineItem, frame: number, rctx: RenderContext): Promise<Size | null> {
  if (item.type === 'image') {
    const picture = await rctx.ensureImageItemReady(item)
    return picture?.still.isOpaque && !picture.animation ? picture.still : null
  }
  if (item.type === 'composition') {
    const nested = openNestedStack(item, frame, rctx)
    if (!nested || nested.composition.stack.getItems().some(cutsBelow)) return null
    const { plan, stack, isLayer } = nested.composition
    const cutoff = await firstOccludingTrackOrder(plan.trackRenderState, stack, isLayer)
    return cutoff === null ? null : nested.size
  }
  const extractor = rctx.videoExtractors.get(item.id)
  const isDecoding = rctx.extractorReadyItems.has(item.id) && !rctx.extractorDisabledItems.has(item.id)
  return extractor && isDecoding && !extractor.getCanBeTransparent() ? extractor.getDimensions() : null
}
