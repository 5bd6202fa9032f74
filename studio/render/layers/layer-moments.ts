import { createRenderCanvasContext } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import { coversFrame } from '@/document/core/item-rules'
import { uploadFormat } from '@/gpu/source-upload'
import { itemEvaluationFrame } from '../frame/frame-state'
import { releaseLayerResult } from '../frame/layer-composition'
import type { DrawOptions, LayerRenderRequest, LayerResult, LayerStack, RenderContext } from '../records'
import type { PictureOf } from './layer-effects'
import { layerInputIds } from './layer-inputs'
import { renderLayerTask } from './layer-task'
import { resolveRenderTransform } from './layer-values'
import { pieceShownAt } from './shown-span'
import { lookOf, numberOf } from './surface-cache'

const MAX_BYTES = 256 * 1024 * 1024
/** The seconds of an effect seldom make whole frames; so near to one it is meant. */
const WHOLE_FRAME_SLACK = 0.01

/**
 * Layers as they looked at frames that time effects needed. What one frame reads ahead or behind, its neighbours read
 * too: without them each frame would draw, and decode, all of it again.
 */
export type LayerMoments = LruCache<string, OffscreenCanvas>

export function createLayerMoments(): LayerMoments {
  return new LruCache({ maxBytes: MAX_BYTES, sizeOf: ({ width, height }) => width * height * 8 })
}

/**
 * The layer with the request's effects at another frame; null where it isn't on screen, or its film isn't decoded yet.
 * The picture may be kept for other frames, so nothing draws on it.
 */
export async function renderLayerAtFrame(
  frame: number,
  request: LayerRenderRequest,
  stack: LayerStack,
  options: DrawOptions & { pictureOf?: PictureOf } = {},
): Promise<LayerResult | null> {
  const nearest = Math.round(frame)
  const time = Math.abs(frame - nearest) < WHOLE_FRAME_SLACK ? nearest : frame
  const { item, renderSpan } = request
  const { layerMoments: moments, canvasSettings: canvas, getCurrentKeyframes } = stack.rctx
  if (!coversFrame(renderSpan ?? item, time)) {
    const piece = pieceShownAt(item, time, canvas)
    const ofPiece = piece && { ...request, item: piece, renderSpan: undefined }
    return ofPiece ? renderLayerAtFrame(time, ofPiece, stack, options) : null
  }

  const key = keyOf(time, request, stack.rctx, options)
  const kept = key === null ? undefined : moments.get(key)
  if (kept) return { source: kept, poolCanvases: [] }

  const renderFrame = itemEvaluationFrame(item, time, canvas.fps)
  const keyframes = getCurrentKeyframes(item.id)
  const transform = resolveRenderTransform(item, keyframes, renderFrame, canvas, renderSpan, time)
  let isWhole = true
  const rctx: RenderContext = {
    ...stack.rctx,
    canvasSettings: { ...canvas, effectTimeSeconds: (time + (canvas.startFrame ?? 0)) / canvas.fps },
    markActivePreviewFramePending() {
      isWhole = false
      stack.rctx.markActivePreviewFramePending?.()
    },
  }
  const result = await renderLayerTask({ ...request, transform, renderFrame }, null, rctx, options)
  if (!result?.source) return result
  const isKept = isWhole && key !== null
  // Half a neighbour would mislead an effect; half the frame itself is better than none.
  if (!isKept && (isWhole || time === stack.frame)) return result
  try {
    if (!isKept) return null
    const { width, height } = result.source
    const colorBlending = uploadFormat(result.source) === 'rgba16float' ? 'linear' : 'srgb'
    const own = createRenderCanvasContext(new OffscreenCanvas(width, height), { ...canvas, colorBlending })
    own.drawImage(result.source, 0, 0)
    moments.set(key, own.canvas)
    return { source: own.canvas, poolCanvases: [] }
  } finally {
    releaseLayerResult(result, rctx)
  }
}

/** Null for a picture that another frame, or another drawing of this one, may not take over. */
function keyOf(
  frame: number,
  { item, effects, layerEffects, masks, renderSpan }: LayerRenderRequest,
  rctx: RenderContext,
  { coverageOnly, deepKnockoutOnly, collapsedLayers }: DrawOptions,
): string | null {
  const { canvasSettings: canvas, revision, compositionStack, isRenderingTransition } = rctx
  const { graphicBackground, transitionSources, subjectMatteItemIds } = rctx
  const cuts = masks.map(({ look }) => look)
  const readsMore = graphicBackground || transitionSources || subjectMatteItemIds || collapsedLayers
  if (readsMore || cuts.includes(null) || layerInputIds([...effects, ...layerEffects]).length > 0) return null
  const { width, height, logicalWidth, logicalHeight } = canvas
  const keyframes = rctx.getCurrentKeyframes(item.id)
  return JSON.stringify([
    ...[frame, lookOf(item), keyframes ? numberOf(keyframes) : 0, revision],
    [...effects, ...layerEffects].map(numberOf),
    [width, height, logicalWidth, logicalHeight],
    [coverageOnly, deepKnockoutOnly, isRenderingTransition],
    ...[cuts, renderSpan, [...compositionStack]],
  ])
}
