import { placePoint } from '@/animation/values/box-matrix'
import { itemPictureTimeAt } from '@/animation/values/source-time'
import { intersect, type Rect, type Size } from '@/base/geometry'
import type { TimelineItem, VideoItem } from '@/document/records'
import type { MediaDraw, MediaPipeline } from '@/gpu/compositing/media-pipelines'
import { drawsOnProcessor } from '@/gpu/device'
import { giveBackPixels, readVideoFrame } from '@/gpu/video-frames'
import { mediaAlphaOf, mediaDrawRects } from '@/media/frames/draw-media'
import { mayLoseBlue } from '@/media/frames/exact-blue'
import { readyVideoFrameAt } from '@/media/frames/frame-engine'
import type { LayerDrawRequest } from '../records'
import { composeClipOnGpu } from './compound-clip'
import { boxOnCanvas, layerTurn } from './layer-placement'

/** The picture of a layer as it comes to the GPU, without a canvas in between. */
export interface SourcePicture extends Size {
  /** What holds it already. */
  texture?: GPUTexture
  fit: 'contain' | 'fill'
  /** It has smaller copies, so that it can be drawn at any size. */
  isStill?: boolean
  place(media: MediaPipeline, target: GPUTexture, draw: MediaDraw, colorSpace: PredefinedColorSpace): boolean
  release(): void
}

/** Beyond it a frame of a video flickers, as the GPU reads only some of its pixels. */
const SMALLEST_SCALE = 1 / 8

/** A still picture, the frame of a video that the frame engine has ready, or a composition; null for anything else. */
export async function sourcePictureOf(request: LayerDrawRequest): Promise<SourcePicture | null> {
  const { item, rctx } = request
  if (item.type === 'composition') {
    const texture = await composeClipOnGpu(request)
    return texture && composedPicture(texture, () => rctx.gpu.texturePool?.release(texture))
  }
  if (item.type === 'image') {
    const picture = await rctx.ensureImageItemReady(item)
    if (!picture || picture.animation) return null
    return { ...mediaPicture(picture.still.source, picture.still), isStill: true }
  }
  if (rctx.renderMode === 'export') {
    const frame = await lendVideoFrame(request)
    if (!frame) return null
    const { displayWidth: width, displayHeight: height } = frame
    const { colorSpace } = rctx.canvasSettings
    const isQuick = drawsOnProcessor(rctx.gpu.made('effects').getDevice()) && !mayLoseBlue(frame)
    const pixels = isQuick ? await readVideoFrame(frame, colorSpace) : null
    if (!pixels) return { ...mediaPicture(frame, { width, height }), release: () => frame.close() }
    frame.close()
    return { ...mediaPicture(pixels, pixels), release: () => giveBackPixels(pixels) }
  }
  if (!isVideoAsFilmed(item)) return null
  const ready = readyVideoFrameAt(item, sourceSecondsOf(request))
  if (!ready || typeof ready === 'string') return null
  if (ready.standIn) rctx.markActivePreviewFallbackUsed?.()
  return mediaPicture(ready.bitmap, ready.bitmap)
}

/** As the decoder has it. What it can't lend is drawn by the canvas route, which also counts its failures. */
export async function lendVideoFrame(
  request: LayerDrawRequest,
  /** With the values of the file, for another film. */
  isStored?: boolean,
): Promise<VideoFrame | null> {
  const { item, rctx } = request
  // Reversed ones have decoded a run of frames, from its end on.
  if (!isVideoAsFilmed(item) || item.isReversed) return null
  const itemId = item.sourceLaneId ?? item.id
  if (!rctx.extractorReadyItems.has(itemId))
    await rctx.ensureVideoItemReady?.(itemId, item).catch(() => false)
  if (!rctx.extractorReadyItems.has(itemId) || rctx.extractorDisabledItems.has(itemId)) return null
  return (await rctx.videoExtractors.get(itemId)?.lendFrame(sourceSecondsOf(request), isStored)) ?? null
}

/** Its pictures are neither mixed with their neighbours nor freed of a colour behind them. */
function isVideoAsFilmed(item: TimelineItem): item is VideoItem {
  return item.type === 'video' && !item.frameBlending && !mediaAlphaOf(item.mediaId)
}

function sourceSecondsOf({ item, frame, rctx, renderSpan }: LayerDrawRequest): number {
  const keyframes = rctx.getCurrentKeyframes(item.id)
  return itemPictureTimeAt(item, frame, rctx.fps, { renderSpan, keyframes })
}

/** Where the picture lands on a surface that covers this part of the frame; null where it shows nothing. */
export function placementOf(
  { item, transform, rctx: { canvasSettings: canvas } }: LayerDrawRequest,
  { width, height, fit, isStill }: Pick<SourcePicture, 'width' | 'height' | 'fit' | 'isStill'>,
  surface: Rect,
): MediaDraw | null {
  const rects = mediaDrawRects(width, height, transform, canvas, item.crop, fit)
  const { mediaRect: whole, featherPixels } = rects
  // The viewport is snapped outward: beyond the picture there is nothing to read.
  const shown = intersect(whole, rects.viewportRect)
  const [scaleX, scaleY] = [whole.width / width, whole.height / height]
  if (!(shown.width > 0 && shown.height > 0)) return null
  if (!isStill && Math.min(scaleX, scaleY) < SMALLEST_SCALE) return null
  const box = boxOnCanvas(transform, canvas)
  // The GPU turns a picture about its centre, which the layer's own pivot moves.
  const center = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  const turned = placePoint(layerTurn(item, transform, canvas), center)
  const move = { x: turned.x - center.x - surface.x, y: turned.y - center.y - surface.y }
  const { flipHorizontal, flipVertical } = item.transform ?? {}
  return {
    sourceWidth: width,
    sourceHeight: height,
    outputWidth: surface.width,
    outputHeight: surface.height,
    sourceRect: {
      x: (shown.x - whole.x) / scaleX,
      y: (shown.y - whole.y) / scaleY,
      width: shown.width / scaleX,
      height: shown.height / scaleY,
    },
    destRect: { ...shown, x: shown.x + move.x, y: shown.y + move.y },
    transformRect: { ...box, x: box.x + move.x, y: box.y + move.y },
    featherPixels,
    cornerRadius: transform.cornerRadius,
    rotationRad: (transform.rotation * Math.PI) / 180,
    flipX: flipHorizontal,
    flipY: flipVertical,
  }
}

function mediaPicture(source: CanvasImageSource | ImageData, { width, height }: Size): SourcePicture {
  return {
    width,
    height,
    fit: 'contain',
    place: (media, target, draw, colorSpace) => media.renderSourceToTexture(source, target, draw, colorSpace),
    release: () => {},
  }
}

function composedPicture(texture: GPUTexture, release: () => void): SourcePicture {
  return {
    texture,
    width: texture.width,
    height: texture.height,
    fit: 'fill',
    release,
    place: (media, target, draw) =>
      media.renderTextureToTexture(texture, target, { ...draw, sourcePremultipliedAlpha: true }),
  }
}
