/*
 * Draws a still or a video frame into a pooled texture and runs its GPU effects on it, or answers
 * null. renderMediaItemOnGpu first weighs the values of the layer, then lets readyPictureOf fetch
 * the picture, and borrows textures only once nothing is left to refuse but the drawing itself.
 * The picture is placed in one texture and the effect engine writes from that into a second, so
 * the first is free again as soon as the effects have run.
 */
import { radians } from '@/animation/values/box-matrix'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import type { Size } from '@/base/geometry'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, ItemTransform, TimelineItem } from '@/document/records'
import { effectLayerIds } from '@/document/values/effect-params'
import { outputScale } from '@/document/values/output-scale'
import { buildGpuEffectList } from '@/effects/effect-list'
import { mediaAlphaOf, mediaDrawRects } from '@/media/frames/draw-media'
import { readyVideoFrameAt } from '@/media/frames/frame-engine'
import { buildItemDrawRequest } from '../layers/draw-request'
import type { LayerRenderRequest, RenderContext } from '../records'
import { isPlainPicture } from './occlusion'

/** Below it a picture flickers, as the GPU reads only a few of its pixels. */
const SMALLEST_SCALE = 0.5

/**
 * The size is in the picture's own pixels, as the scale and the source rectangle are worked out
 * from it.
 */
interface PlacedPicture extends Size {
  source: CanvasImageSource
}

/**
 * A picture with GPU effects, drawn without any canvas in between. Null for whatever needs one; the texture, in straight
 * alpha, goes back to the pool.
 */
export async function renderMediaItemOnGpu(
  request: LayerRenderRequest,
  rctx: RenderContext,
): Promise<GPUTexture | null> {
  const { transform, effects, masks, renderFrame, renderSpan } = request
  const { canvasSettings: canvas, gpu } = rctx
  // An empty list is refused by its length, since every() would let it pass.
  if (effects.length === 0 || masks.length > 0 || canvas.hdrPeak > 1 || !effects.every(actsOnOnePicture))
    return null
  const { item } = buildItemDrawRequest(request.item, transform, renderFrame, rctx, { renderSpan })
  // The request further down carries a rectangle, a rotation and flips but no anchor and no skew,
  // so a layer that turns about another point would land in the wrong place.
  if (!isPlainPicture(item, rctx) || item.depth || item.eyeContact || !turnsAboutItsCentre(transform))
    return null
  const picture = await readyPictureOf(item, request, rctx)
  const engine = picture && (await rctx.effectsPipeline())
  if (!picture || !engine || !gpu.ensureMedia() || !gpu.media) return null

  const { width, height, colorSpace } = canvas
  const rects = mediaDrawRects(picture.width, picture.height, transform, canvas, item.crop)
  const { mediaRect: whole, viewportRect: shown, featherPixels } = rects
  const scale = whole.width / picture.width
  // A picture 4,000 pixels wide that is laid 1,000 wide has a scale of 0.25 and is refused. Asking
  // for sizes above zero and negating the answer also refuses NaN.
  if (scale < SMALLEST_SCALE || !(shown.width > 0 && shown.height > 0)) return null
  const pool = gpu.ensureTexturePool()
  const placed = pool.acquire(width, height)
  const finished = pool.acquire(width, height)
  // The source rectangle is the shown part led back to the picture's pixels: with the whole at x
  // 100, the shown part at 150 and a scale of 0.5, reading starts at pixel 100.
  const isPlaced = gpu.media.renderSourceToTexture(
    picture.source,
    placed,
    {
      sourceWidth: picture.width,
      sourceHeight: picture.height,
      outputWidth: width,
      outputHeight: height,
      sourceRect: {
        x: (shown.x - whole.x) / scale,
        y: (shown.y - whole.y) / scale,
        width: shown.width / scale,
        height: shown.height / scale,
      },
      destRect: shown,
      transformRect: {
        x: width / 2 + transform.x - transform.width / 2,
        y: height / 2 + transform.y - transform.height / 2,
        width: transform.width,
        height: transform.height,
      },
      featherPixels,
      cornerRadius: transform.cornerRadius,
      opacity: transform.opacity,
      rotationRad: radians(transform.rotation),
      flipX: item.transform?.flipHorizontal,
      flipY: item.transform?.flipVertical,
    },
    colorSpace,
  )
  // A time of 0 in the settings counts as set; without one, frame 45 at 30 frames a second gives
  // 1.5 seconds.
  const seconds = canvas.effectTimeSeconds ?? renderFrame / canvas.fps
  const chain = buildGpuEffectList(effects, seconds, outputScale(canvas).uniform)
  const isFinished =
    isPlaced && engine.applyTextureEffectsToTexture(placed, chain, finished, width, height, colorSpace)
  pool.release(placed)
  if (isFinished) return finished
  // Either step may have failed here, and the texture holds nothing that may be handed on.
  pool.release(finished)
  return null
}

/** A still picture, or the frame of a video that the frame engine has ready. */
async function readyPictureOf(
  item: TimelineItem,
  { renderFrame, renderSpan }: LayerRenderRequest,
  rctx: RenderContext,
): Promise<PlacedPicture | null> {
  if (item.type === 'image') {
    const picture = await rctx.ensureImageItemReady(item)
    return picture && !picture.animation ? picture.still : null
  }
  if (item.type !== 'video' || item.frameBlending || mediaAlphaOf(item.mediaId)) return null
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const frame = readyVideoFrameAt(
    item,
    itemSourceTimeAt(item, renderFrame, rctx.fps, { renderSpan, keyframes }),
  )
  // Whatever comes back in place of a frame object, a string included, ends this way of drawing.
  if (!frame || typeof frame === 'string') return null
  if (frame.standIn) rctx.markActivePreviewFallbackUsed?.()
  return { source: frame.bitmap, width: frame.bitmap.width, height: frame.bitmap.height }
}

function actsOnOnePicture({ effect }: EffectEntry): boolean {
  const definition = getGpuEffect(effect.gpuEffectType)
  return (
    definition !== undefined &&
    definition.category !== 'time' &&
    effectLayerIds(definition, effect.params).length === 0
  )
}

function turnsAboutItsCentre({
  width,
  height,
  anchorX = width / 2,
  anchorY = height / 2,
  skew,
}: ItemTransform): boolean {
  // Missing anchors fall back to the centre and pass. The tolerance takes in rounding: at a width
  // of 100, an anchor at 50.004 passes and one at 50.02 does not.
  return !skew && Math.abs(anchorX - width / 2) < 0.01 && Math.abs(anchorY - height / 2) < 0.01
}
