/*
 * Draws what a layer contains, before anything that is done to the finished layer. One table leads
 * from the item's type to a draw function, and each of these checks the type again to narrow it.
 * Text, captions and shapes are drawn in the px they are stored in, while media is fitted straight
 * into the output box. Media that can't be decoded or played throws under strict media; otherwise
 * it is reported as left out, or marked as pending for a video in preview. Shapes and groups may
 * first wait for a graphic that paints them.
 */
import type { CanvasSettings } from '@/animation/records'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import type { Canvas2D } from '@/base/canvas-pool'
import { newReason } from '@/base/text-error'
import { patchItem } from '@/document/core/item-patch'
import { layerAge } from '@/document/core/later-starts'
import { playedTiming } from '@/document/core/source-window'
import type { ItemType, TimelineItem } from '@/document/records'
import { gifFrameCache } from '@/media/frames/animated-images'
import { drawMediaFitted, mediaDrawRects } from '@/media/frames/draw-media'
import { sourceWarpAt } from '@/media/frames/layer-draw'
import { renderVideoLayerFrame } from '@/media/frames/video-layer-frame'
import { awaitVideoReadiness } from '@/media/frames/video-readiness'
import { drawSubtitleItem } from '@/text/captions/draw-captions'
import { drawTextItem } from '@/text/drawing/draw-text'
import type { TextFrameInfo } from '@/text/records'
import type { LayerDrawRequest } from '../records'
import { drawShape } from '../shapes/draw-shape'
import { renderCompositionItem } from './compound-clip'
import { renderGraphicLayer, renderHtmlPaint } from './graphic-layer'
import { drawGroupBox } from './group-box'
import { authoredBox, boxOnCanvas, drawInAuthoredPixels } from './layer-placement'
import { authoredCanvas } from './layer-values'
import { lottieFrameOf } from './lottie-time'
import { correctPicture, needsCorrections } from './picture-corrections'
import { uprightLayer } from './upright-layer'

/**
 * Some kinds finish at once and others return a promise; the single caller awaits both.
 */
type DrawContent = (context: Canvas2D, request: LayerDrawRequest) => Promise<void> | void

/** What each kind of layer shows in its upright box; the others show nothing by themselves. */
const CONTENT: Partial<Record<ItemType, DrawContent>> = {
  video: drawVideoContent,
  image: drawImageItem,
  text: drawTextContent,
  shape: drawShapeContent,
  composition: drawCompositionContent,
  controller: drawControllerContent,
  subtitle: drawCaptionContent,
  lottie: drawLottieItem,
  graphic: renderGraphicLayer,
}

/**
 * Types without an entry in the table draw nothing and raise no error.
 */
export async function renderItemContent(context: Canvas2D, request: LayerDrawRequest): Promise<void> {
  await CONTENT[request.item.type]?.(context, request)
}

async function drawVideoContent(context: Canvas2D, request: LayerDrawRequest): Promise<void> {
  const { item, transform, frame, rctx, sourceFrameOffset, renderSpan } = request
  if (item.type !== 'video') return
  // The wait comes before `showsPixelByPixel` looks up the item's decoder. Without a decoder that
  // test is false and the smoothing quality stays as it was.
  await awaitVideoReadiness(item, rctx)
  // A finer filter reads sixteen pixels of the film for each one, also where they fall on each other.
  if (showsPixelByPixel(context, request)) context.imageSmoothingQuality = 'low'
  const isDrawn = needsCorrections(item, rctx)
    ? await drawCorrected(context, request)
    : await renderVideoLayerFrame(context, item, transform, frame, rctx, sourceFrameOffset, renderSpan)
  if (isDrawn) return
  // Reached when no frame was drawn. A preview marks its frame as pending and reports nothing,
  // while other modes name the layer as left out.
  if (rctx.strictMedia) throw new Error('A video frame could not be decoded for visual evidence.')
  if (rctx.renderMode === 'preview') rctx.markActivePreviewFramePending?.()
  else rctx.reportLeftOut(item.id, newReason('errors.videoFrameUndecoded'))
}

/** The pixels of the film are those of the canvas. */
function showsPixelByPixel(context: Canvas2D, { item, transform, rctx }: LayerDrawRequest): boolean {
  const decoder = rctx.videoExtractors.get(item.id)
  if (!decoder) return false
  const film = decoder.getDimensions()
  const { mediaRect } = mediaDrawRects(film.width, film.height, transform, rctx.canvasSettings, item.crop)
  // The matrix may only move, not scale or turn, and the film has to land on whole pixels. The sum
  // counts: a rectangle at 10.5 under a shift of 0.5 starts at 11 and passes.
  const { a, b, c, d, e, f } = context.getTransform()
  return (
    mediaRect.width === film.width &&
    mediaRect.height === film.height &&
    [a, b, c, d].join() === '1,0,0,1' &&
    Number.isInteger(mediaRect.x + e) &&
    Number.isInteger(mediaRect.y + f)
  )
}

/** In its upright box, as corrections read and replace pixels. A steadied picture is bent with all that they made of it. */
async function drawCorrected(context: Canvas2D, request: LayerDrawRequest): Promise<boolean> {
  const { frame, renderSpan, rctx, sourceFrameOffset: subFrame } = request
  // Two sets of values are in use from here on: `transform` and `upright` belong to the picture
  // being prepared, while `request.transform` and `rctx` tell where it goes on the real canvas.
  const { item, transform, rctx: upright } = uprightLayer(request).request
  const { canvasPool: pool } = rctx
  const { width, height } = transform
  if (item.type !== 'video' || !(width > 0 && height > 0)) return false
  // Rounded up, so that a width of 100.2 gets 101 pixels and the last partly covered column isn't
  // lost.
  const picture = pool.acquire({ width: Math.ceil(width), height: Math.ceil(height) })
  try {
    const keyframes = rctx.getCurrentKeyframes(item.id)
    const seconds = itemSourceTimeAt(item, frame, rctx.fps, { renderSpan, subFrame, keyframes })
    const sourceWarp = sourceWarpAt(item, seconds)
    // With a warp, the film is first drawn without stabilization and crop, as the final draw
    // applies the warp and the crop. Leaving them on would apply them twice.
    const film = sourceWarp ? patchItem(item, { stabilization: undefined, crop: undefined }) : item
    const { ctx } = picture
    if (!(await renderVideoLayerFrame(ctx, film, transform, frame, upright, subFrame, renderSpan)))
      return false
    // Corrections need the decoded frame in place, and they come before the bend so that it
    // carries their result along.
    await correctPicture({ context: ctx, item: film, transform, seconds, rctx: upright })
    const { canvasSettings: canvas } = rctx
    if (sourceWarp) {
      // These shadow the layer's size: from here width and height are those of the warp's source.
      const { width, height } = sourceWarp
      // Where the film lies within the prepared picture, so that the final draw reads that part
      // and not the margins around it.
      const { mediaRect: sourceRect } = mediaDrawRects(width, height, transform, upright.canvasSettings)
      const bent = { ...request.transform, sourceWarp }
      drawMediaFitted(context, picture.canvas, width, height, bent, canvas, item.crop, { sourceRect, pool })
    } else {
      // Without a warp the picture is already at its output size and is copied to the box's corner
      // unscaled.
      const { x, y } = boxOnCanvas(request.transform, canvas)
      context.drawImage(picture.canvas, x, y)
    }
    return true
  } finally {
    pool.release(picture.canvas)
  }
}

/**
 * The output box is replaced by the stored one, and the canvas settings by the authored ones, so
 * that layout and drawing use the same units. `drawInAuthoredPixels` brings the result to the
 * output size.
 */
function drawTextContent(context: Canvas2D, { item, transform, frame, rctx }: LayerDrawRequest): void {
  if (item.type !== 'text') return
  const { canvasSettings: canvas } = rctx
  // Laid out as it is stored, so that lines break alike at every size of the picture.
  drawInAuthoredPixels(context, canvas, () =>
    drawTextItem(
      context,
      item,
      { ...transform, ...authoredBox(transform, canvas) },
      { ...rctx, canvasSettings: authoredCanvas(canvas) },
      frameInfoOf(item, frame, canvas),
    ),
  )
}

/**
 * Captions take the same route as text, so they too break lines in stored px.
 */
function drawCaptionContent(context: Canvas2D, { item, transform, frame, rctx }: LayerDrawRequest): void {
  if (item.type !== 'subtitle') return
  const { canvasSettings: canvas } = rctx
  drawInAuthoredPixels(context, canvas, () =>
    drawSubtitleItem(
      context,
      item,
      { ...transform, ...authoredBox(transform, canvas) },
      { ...rctx, canvasSettings: authoredCanvas(canvas) },
      frameInfoOf(item, frame, canvas),
    ),
  )
}

function drawShapeContent(
  context: Canvas2D,
  { item, transform, frame, rctx }: LayerDrawRequest,
): Promise<void> | void {
  if (item.type !== 'shape') return
  const { canvasSettings: canvas, canvasPool: pool, transitionSources } = rctx
  const box = authoredBox(transform, canvas)
  // Wrapped in a function because a painted shape is drawn later, once its picture has arrived or
  // failed to.
  const draw = (picture?: CanvasImageSource) =>
    drawInAuthoredPixels(context, canvas, () => {
      // The box's position is an offset from the middle of the canvas. On a logical width of 1920,
      // an x of 100 and a width of 400 give 960 + 100 - 200 = 860.
      const left = canvas.logicalWidth / 2 + box.x - box.width / 2
      const top = canvas.logicalHeight / 2 + box.y - box.height / 2
      context.translate(left, top)
      drawShape(context, item, box, { pool, picture, seconds: layerAge(item, frame) / canvas.fps })
    })
  // An HTML paint takes precedence; the picture of a transition source is used only without one.
  if (item.htmlPaint) return renderHtmlPaint(item, rctx, frame, draw)
  draw(item.transitionSource && transitionSources?.[item.transitionSource])
}

async function drawCompositionContent(context: Canvas2D, request: LayerDrawRequest): Promise<void> {
  const { item, transform, frame, rctx, renderSpan, options } = request
  if (item.type !== 'composition') return
  await renderCompositionItem(context, item, transform, frame, rctx, renderSpan, options.collapsedLayers)
}

function drawControllerContent(
  context: Canvas2D,
  { item, transform, frame, rctx, options }: LayerDrawRequest,
): Promise<void> | void {
  // When just deep knockouts are wanted, the group's own box must stay out, as its fill would add
  // to the coverage.
  if (item.type !== 'controller' || options.deepKnockoutOnly) return
  const draw = (picture?: CanvasImageSource) =>
    drawGroupBox(context, item, transform, rctx.canvasSettings, picture)
  return item.htmlPaint ? renderHtmlPaint(item, rctx, frame, draw) : draw()
}

/**
 * Counts frames from the item's start: frame 50 of an item that begins at 20 is relative frame 30.
 * `startFrame` is passed on from the canvas unchanged.
 */
function frameInfoOf(
  { from, durationInFrames }: TimelineItem,
  frame: number,
  { fps, startFrame }: CanvasSettings,
): TextFrameInfo {
  return { relativeFrame: frame - from, fps, durationInFrames, startFrame }
}

async function drawLottieItem(
  context: Canvas2D,
  { item, transform, frame, rctx, sourceFrameOffset }: LayerDrawRequest,
): Promise<void> {
  if (item.type !== 'lottie') return
  const { canvasSettings: canvas, canvasPool: pool, fps } = rctx
  const animation = await rctx.ensureLottieItemReady(item, rctx.markActivePreviewFallbackUsed)
  // Drawn at once, as others may ask the same player for another frame.
  animation?.renderFrame(lottieFrameOf(item, frame + sourceFrameOffset, fps))
  // Covers both a missing animation and a player that isn't loaded. The test follows the request
  // for a frame, so the state after that call decides.
  if (!animation?.isLoaded) {
    if (rctx.strictMedia) throw new Error('An animation frame could not be rendered for visual evidence.')
    rctx.reportLeftOut(item.id, newReason('errors.animationUnplayed'))
    return
  }
  // This canvas belongs to the player, so nothing may be awaited between `renderFrame` and the
  // draw below.
  const { canvas: picture } = animation
  drawMediaFitted(context, picture, picture.width, picture.height, transform, canvas, item.crop, { pool })
}

/** A still picture, or the frame that an animated one shows at the time. */
async function drawImageItem(
  context: Canvas2D,
  { item, transform, frame, rctx }: LayerDrawRequest,
): Promise<void> {
  const { canvasSettings: canvas, canvasPool: pool, fps } = rctx
  const picture = await rctx.ensureImageItemReady(item)
  // Evidence has to be complete, so strict media turns a missing picture into an error; otherwise
  // the frame goes on without this layer.
  if (!picture) {
    if (rctx.strictMedia) throw new Error('An image could not be decoded for visual evidence.')
    rctx.reportLeftOut(item.id, newReason('errors.pictureUndecoded'))
    return
  }
  const { still, animation } = picture
  const { speed, sourceStart, sourceFps = fps } = playedTiming(item)
  // `sourceStart` counts in the source's own rate, which falls back to that of the canvas. At 25
  // fps, 50 frames in at speed 0.5, with a start of 25 and no own rate, this is 1 s + 1 s = 2000
  // ms.
  const milliseconds = (((frame - item.from) * speed) / fps + sourceStart / sourceFps) * 1000
  const source = animation?.frames.length
    ? gifFrameCache.getFrameAtTime(animation, milliseconds).frame
    : still.source
  // The same test as for the source, so the size belongs to the picture that is drawn; an
  // animation without frames falls back to the still for both.
  const { width, height } = animation?.frames.length ? animation : still
  drawMediaFitted(context, source, width, height, transform, canvas, item.crop, { pool })
}
