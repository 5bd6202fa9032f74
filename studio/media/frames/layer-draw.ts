import type { RenderSpan } from '@/animation/records'
import { propertyKeysOf } from '@/animation/values/interpolation'
import { itemPictureTimeAt, itemSourceMomentAt, itemSourceTimeAt } from '@/animation/values/source-time'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type { ItemKeyframes, ItemTransform, VideoItem } from '@/document/records'
import type { VideoFramePass } from '@/gpu/compositing/frame-passes'
import type { OpticalFlowEngine } from '@/gpu/compositing/optical-flow'
import { mediaSourceSize } from '@/gpu/source-upload'
import type { DecodedFrame, FrameExtractor, VideoLayerContext } from '../records'
import { type BlendSample, blendSampleAt } from './blend-frames'
import { drawMediaFitted, type MediaAlpha, mediaAlphaOf } from './draw-media'
import { mixVideoFrames } from './mix-frames'
import { type FramePathTrace, traceFramePath } from './render-diagnostics'
import { stabilisationWarpAt } from './stabilisation'

/** One video layer at one frame, on its way to a picture. */
export interface LayerDraw {
  context: Canvas2D
  item: VideoItem
  /** Under which the decoders know it. */
  itemId: string
  transform: ItemTransform
  frame: number
  render: VideoLayerContext
  /** Of the source, as `tolerance`: where a decoder finds the picture. */
  seconds: number
  /** When its source frame begins. */
  frameSeconds: number
  /** Closer than this is the same frame. */
  tolerance: number
  sourceFps: number
  hasTimeKeys: boolean
  /** Two frames to mix, where the clip blends and none falls on the moment. */
  blend: BlendSample | null
  alpha?: MediaAlpha
  mixer: VideoFramePass | null
  flow: OpticalFlowEngine | null
}

const ALIGNMENT_SLACK = 1e-5
/** Share of the shorter frame, of source and timeline. */
const SAME_FRAME_SHARE = 0.25

export async function openLayerDraw(
  context: Canvas2D,
  item: VideoItem,
  transform: ItemTransform,
  frame: number,
  render: VideoLayerContext,
  subFrame: number,
  renderSpan: RenderSpan | undefined,
): Promise<LayerDraw> {
  const keyframes = render.getCurrentKeyframes(item.id)
  const sourceFps = item.sourceFps ?? render.fps
  const times = { renderSpan, subFrame, keyframes }
  const isBlended = item.frameBlending !== undefined && !isFrameAligned(item, render.fps, subFrame, keyframes)
  const seconds = isBlended
    ? itemSourceMomentAt(item, frame + subFrame, render.fps, renderSpan, keyframes)
    : itemPictureTimeAt(item, frame, render.fps, times)
  const frameSeconds = isBlended ? seconds : itemSourceTimeAt(item, frame, render.fps, times)
  const lastFrame = (item.sourceDuration ?? Number.POSITIVE_INFINITY) - 1
  const blend = isBlended ? blendSampleAt(seconds, sourceFps, lastFrame) : null
  const alpha = mediaAlphaOf(item.mediaId)
  const needsMixer =
    alpha !== undefined || (blend !== null && render.canvasSettings.colorBlending === 'linear')
  const needsFlow = blend !== null && item.frameBlending === 'interpolate'
  const [mixer, flow] = await Promise.all([
    needsMixer ? render.videoFramePipeline() : null,
    needsFlow ? render.opticalFlowPipeline() : null,
  ])
  if (needsFlow && !flow && render.canvasSettings.strictEffects) {
    throw new Error('GPU effects are unavailable for visual evidence.')
  }
  return {
    context,
    item,
    frame,
    render,
    seconds,
    frameSeconds,
    sourceFps,
    blend,
    mixer,
    flow,
    itemId: item.sourceLaneId ?? item.id,
    transform: { ...transform, sourceWarp: sourceWarpAt(item, frameSeconds) },
    tolerance: SAME_FRAME_SHARE / Math.max(sourceFps, render.fps),
    hasTimeKeys: hasTimeKeys(keyframes),
    ...(alpha && { alpha: { ...alpha, gpu: mixer } }),
  }
}

export function extractorOf({ render, itemId }: LayerDraw): FrameExtractor | undefined {
  return render.videoExtractors.get(itemId)
}

/** True even where the crop leaves nothing of it: the layer is drawn. */
export function drawPicture(layer: LayerDraw, picture: CanvasImageSource | VideoFrame, size?: Size): true {
  const { context, item, transform, render, alpha } = layer
  const { width, height } = size ?? mediaSourceSize(picture)
  const options = { pool: render.canvasPool, alpha }
  drawMediaFitted(context, picture, width, height, transform, render.canvasSettings, item.crop, options)
  return true
}

/** The key names both frames: their times. */
export function drawMixed(
  layer: LayerDraw,
  earlier: DecodedFrame,
  later: DecodedFrame,
  weight: number,
  key: string,
): true {
  const { item, render, alpha, mixer, flow } = layer
  const route = { canvas: render.canvasSettings, flow, mixer, alpha, source: item.mediaId ?? item.src ?? '' }
  const { width, height } = mediaSourceSize(earlier)
  const mixed = mixVideoFrames(route, earlier, later, width, height, weight, key)
  return drawPicture({ ...layer, alpha: undefined }, mixed, { width, height })
}

/** The preview draws this frame again. */
export function leavePending({ render }: LayerDraw): false {
  if (render.renderMode === 'preview') render.markActivePreviewFramePending?.()
  return false
}

export function traceLayer(layer: LayerDraw, path: FramePathTrace['path']): void {
  traceFramePath({ frame: layer.frame, itemId: layer.item.id, path, sourceTime: layer.seconds })
}

/** Its frames fall on those of the timeline, so there is nothing to blend. */
function isFrameAligned(
  item: VideoItem,
  fps: number,
  subFrame: number,
  keyframes: ItemKeyframes | undefined,
): boolean {
  const start = item.sourceStart ?? item.trimStart ?? 0
  return (
    Math.abs((item.sourceFps ?? fps) / fps - 1) <= ALIGNMENT_SLACK &&
    Math.abs((item.speed ?? 1) - 1) <= ALIGNMENT_SLACK &&
    Math.abs(start - Math.round(start)) <= ALIGNMENT_SLACK &&
    subFrame === 0 &&
    !hasTimeKeys(keyframes)
  )
}

function hasTimeKeys(keyframes: ItemKeyframes | undefined): boolean {
  return ['timeRemap', 'speedRamp'].some((lane) => propertyKeysOf(keyframes, lane)?.length)
}

/** What steadies the clip's picture at a second of its source. */
export function sourceWarpAt(item: VideoItem, seconds: number): ItemTransform['sourceWarp'] {
  const record = item.stabilization
  const warp = record && record.mediaId === item.mediaId ? stabilisationWarpAt(record, seconds) : null
  return record && warp ? { warp, width: record.sourceWidth, height: record.sourceHeight } : undefined
}
