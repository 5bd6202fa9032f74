/*
 * Draws an item's picture for one frame with the item's own decoder, trying several ways in a
 * fixed order: cached frames of a reversed export, a blend of two frames, a picture kept from
 * scrubbing, then a fresh decode. The outcome is a drawn frame, a stop because the preview has
 * moved on, or a failure. Failure counts and the set of items without a decoder live in the render
 * state, so trouble in one frame affects how later ones are drawn. When the decoder merely has no
 * sample, the preview may show a kept picture instead.
 */
import { type Canvas2D, liesInMemory } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { FrameExtractor } from '../records'
import { withBlendPair } from './blend-frames'
import { mediaDrawRects, openMediaTarget } from './draw-media'
import { filmPlanes, frameOfPlanes } from './film-planes'
import { drawMixed, drawPicture, extractorOf, type LayerDraw, traceLayer } from './layer-draw'

const EARLIER_SLACK_SECONDS = 1e-4
/** By which a box may miss whole pixels. */
const SLACK_PIXELS = 0.01
/** Then the item leaves its decoder for the rest of the render. */
const MAX_FAILURES = 3

const log = createLogger('VideoLayer')

type Box = [left: number, top: number, width: number, height: number]

/** `stopped`: nobody wants the frame any more. */
export async function drawFromExtractor(layer: LayerDraw): Promise<'drawn' | 'stopped' | 'failed'> {
  const { render, itemId } = layer
  const extractor = extractorOf(layer)
  if (!extractor || render.extractorDisabledItems.has(itemId)) return 'failed'
  // The first true ends the chain, so a fresh decode runs only after the other ways have declined.
  const isDrawn =
    (await drawReversed(layer, extractor)) ||
    (await drawBlended(layer, extractor)) ||
    drawScrubbed(layer) ||
    (await drawDecoded(layer, extractor))
  if (isDrawn) {
    traceLayer(layer, 'extractor')
    // Only failures in a row add up: two failures, a drawn frame and two more failures leave the
    // item its decoder.
    render.extractorFailureCountByItem.set(itemId, 0)
    return 'drawn'
  }
  // Asked before the failure is noted, so a draw that the preview gave up doesn't count against
  // the decoder.
  if (!isWanted(layer)) return 'stopped'
  return noteFailure(layer, extractor) ? 'drawn' : 'failed'
}

/** The frame that the preview showed last of this item, or the nearest to a moment. */
export function drawKeptFrame(layer: LayerDraw, seconds?: number, tolerance?: number): boolean {
  const { render, itemId } = layer
  const kept = render.scrubbingCache?.getVideoFrameEntry(itemId, seconds, tolerance)
  if (!kept) return false
  drawPicture(layer, kept.frame, extractorOf(layer)?.getDimensions())
  // The picture is drawn even when it is too far off, but the render is told: kept at 2.0 s for a
  // wanted 2.5 s with a tolerance of 0.1 s, it counts as a fallback.
  if (Math.abs(kept.sourceTime - layer.frameSeconds) > layer.tolerance)
    render.markActivePreviewFallbackUsed?.()
  return true
}

/** An export of a clip that plays backwards. */
async function drawReversed(layer: LayerDraw, extractor: FrameExtractor): Promise<boolean> {
  const { render, item, itemId, seconds: sourceTime, sourceFps, blend } = layer
  const frames = render.reverseVideoFrameCache
  // Clips with time keys are left to the other ways, as is everything in the preview.
  if (render.renderMode !== 'export' || !frames || !item.isReversed || layer.hasTimeKeys) return false
  const request = { itemId, extractor, sourceTime, sourceFps }
  if (!blend) {
    const found = await frames.getFrame(request)
    return found !== null && drawPicture(layer, found.frame)
  }
  const pair = await frames.getFramePair(request)
  if (!pair) return false
  const [earlier, later] = pair
  return drawMixed(layer, earlier.frame, later.frame, blend.weight, `${earlier.time}:${later.time}`)
}

async function drawBlended(layer: LayerDraw, extractor: FrameExtractor): Promise<boolean> {
  const { blend: nominal, seconds, sourceFps } = layer
  if (!nominal) return false
  const isDrawn = await withBlendPair(
    extractor,
    { seconds, nominal, sourceFps },
    ({ earlier, later, weight }) =>
      drawMixed(layer, earlier.frame, later.frame, weight, `${earlier.time}:${later.time}`),
  )
  // The comparison turns any answer but true into false, so that the next way gets its turn.
  return isDrawn === true
}

function drawScrubbed(layer: LayerDraw): boolean {
  const { render, itemId, frameSeconds: seconds, tolerance } = layer
  if (render.renderMode !== 'preview') return false
  const kept = render.scrubbingCache?.getVideoFrameEntry(itemId, seconds, tolerance)
  // The tolerance reaches to both sides, but a later picture is refused here: for 1.0 s, one of
  // 1.02 s is too late, since only 0.0001 s is allowed.
  if (!kept || kept.sourceTime > seconds + EARLIER_SLACK_SECONDS) return false
  return drawPicture(layer, kept.frame, extractorOf(layer)?.getDimensions())
}

async function drawDecoded(layer: LayerDraw, extractor: FrameExtractor): Promise<boolean> {
  const { context, item, itemId, seconds, transform, render, alpha } = layer
  const { width, height } = extractor.getDimensions()
  const rects = mediaDrawRects(width, height, transform, render.canvasSettings, item.crop)
  // With nothing visible there is nothing to decode, and that counts as drawn. The negated form
  // also catches sizes that are NaN.
  if (!(rects.viewportRect.width > 0 && rects.viewportRect.height > 0)) return true
  const place = { transform, canvas: render.canvasSettings, pool: render.canvasPool, alpha }
  const target = openMediaTarget(context, rects, place)
  const { x, y, width: drawnWidth, height: drawnHeight } = rects.mediaRect
  // Both ways of drawing take the same arguments; the last one lets the decoder ask whether the
  // frame is still wanted.
  const request = [target.context, seconds, x, y, drawnWidth, drawnHeight, () => isWanted(layer)] as const
  try {
    const { scrubbingCache } = render
    const isKept = render.renderMode === 'preview' && render.captureDecodedVideoFrames !== false
    if (!scrubbingCache || !isKept) {
      const isDrawn =
        (await drawScaled(target.context, layer, extractor, rects.mediaRect)) ||
        (await extractor.drawFrame(...request))
      if (!isDrawn) return false
    } else {
      const drawn = await extractor.drawFrameWithCapture(...request)
      const { capturedFrame, capturedSourceTime } = drawn
      // The picture is kept under the time it really has, or under the wanted time when the
      // decoder names none. This happens before the success check, so a captured picture is kept
      // even if drawing failed.
      if (capturedFrame) scrubbingCache.putVideoFrame(itemId, capturedFrame, capturedSourceTime ?? seconds)
      if (!drawn.success) return false
    }
    // Reached only after a successful draw; a failed one skips it and just closes the target.
    target.finish()
    return true
  } finally {
    target.close()
  }
}

/** A canvas in plain memory takes many times longer to scale a film than to draw it as it is. */
async function drawScaled(
  context: Canvas2D,
  { seconds, render: { renderMode, canvasSettings: canvas } }: LayerDraw,
  extractor: FrameExtractor,
  { x, y, ...size }: Rect,
): Promise<boolean> {
  const [left, top, width, height] = [x, y, size.width, size.height].map(Math.round) as Box
  // One distance covers all four numbers: a left edge of 10.004 with the rest whole is off by
  // 0.004 and passes, 10.02 does not.
  const isOnPixels = Math.hypot(x - left, y - top, size.width - width, size.height - height) < SLACK_PIXELS
  const isInside = width <= canvas.width && height <= canvas.height
  const from = extractor.getDimensions()
  const isScaled = from.width !== width || from.height !== height
  // I420 stores colour at half the width and height, so an odd size would not divide evenly.
  const isEven = width > 0 && height > 0 && width % 2 === 0 && height % 2 === 0
  if (renderMode !== 'export' || !isScaled || !isInside || !isOnPixels || !isEven) return false
  // The scaled film is drawn without a size, one pixel to one pixel, which is only right when the
  // context has no transform of its own.
  if (!liesInMemory(context) || !context.getTransform().isIdentity) return false
  const film = await extractor.lendFrame(seconds)
  try {
    // Other formats go back to the decoder's own drawing; the lent frame is closed on this way out
    // too.
    if (film?.format !== 'I420') return false
    const scaled = frameOfPlanes(await filmPlanes(film, { width, height }), { width, height }, film)
    context.drawImage(scaled, left, top)
    scaled.close()
    return true
  } finally {
    film?.close()
  }
}

/**
 * An export wants every frame. A preview frame is wanted until the render reports it superseded,
 * judged by the root timeline's frame where there is one and by the layer's own frame otherwise.
 */
function isWanted({ render, frame }: LayerDraw): boolean {
  const { renderMode, previewRootTimelineFrame = frame } = render
  return renderMode !== 'preview' || !render.isActivePreviewFrameSuperseded?.(previewRootTimelineFrame)
}

/** True when another picture could stand in. */
function noteFailure(layer: LayerDraw, extractor: FrameExtractor): boolean {
  const { render, itemId, frame, seconds: sourceTime } = layer
  const isPreview = render.renderMode === 'preview'
  // A missing sample is no fault of the decoder, so it leaves the failure count alone.
  if (extractor.getLastFailureKind() === 'no-sample') {
    log.debug('The decoder has no sample for this time; using the fallback of this frame', {
      itemId,
      sourceTime,
    })
    return isPreview && drawKeptFrame(layer)
  }
  const failureCount = (render.extractorFailureCountByItem.get(itemId) ?? 0) + 1
  render.extractorFailureCountByItem.set(itemId, failureCount)
  const isLast = failureCount >= MAX_FAILURES
  // The third failure in a row puts the item into the set that drawFromExtractor checks first, so
  // later frames no longer reach the decoder.
  if (isLast) render.extractorDisabledItems.add(itemId)
  log[isPreview ? 'debug' : 'warn'](
    isLast
      ? 'Decoder disabled for this item after repeated failures; using the fallback for the rest of the render'
      : 'A frame could not be drawn by the decoder; using the fallback',
    { itemId, frame, sourceTime, failureCount },
  )
  return false
}
