/*
 * Draws a layer from the page's video element: it picks the moment, seeks if the element is too
 * far off, and draws once there is a picture. An export waits a limited time for the seek and the
 * data, while a preview takes what is there or leaves the layer pending. HDR pictures go through a
 * pooled canvas first.
 */
import { createLogger } from '@/base/logger'
import { drawHdrSource, hdrSourceColorOf, withCapturedVideoFrame } from '@/effects/hdr-source'
import { drawPicture, type LayerDraw, leavePending } from './layer-draw'
import { awaitSeekedPicture } from './seeked-picture'
import { settledWithin } from './video-readiness'

/** The last picture is still there shortly before the end. */
const END_MARGIN_SECONDS = 0.01
/** An export needs its very frame, so less than half a short one. */
const RESEEK_SECONDS = { preview: 0.05, export: 0.008 }
const SEEK_WAIT_MS = 150
const PICTURE_WAIT_MS = 300
const HAVE_CURRENT_DATA = 2

const log = createLogger('VideoElementFrame')

/** The last way to a picture; only an export waits for it. */
export async function drawFromVideoElement(layer: LayerDraw): Promise<boolean> {
  const { render, itemId, frame } = layer
  const video = render.videoElements.get(itemId)
  if (!video) {
    log.warn('Video element not found', { itemId, frame })
    return leavePending(layer)
  }
  // The duration is NaN before the metadata is known and infinite for a live stream; neither sets
  // a limit.
  const end = Number.isFinite(video.duration) ? video.duration - END_MARGIN_SECONDS : Number.POSITIVE_INFINITY
  const seconds = Math.max(0, Math.min(layer.seconds, end))
  const waits = render.renderMode !== 'preview'
  // With the element at 1.00 and 1.03 wanted, a preview keeps its picture but an export seeks.
  if (Math.abs(video.currentTime - seconds) > RESEEK_SECONDS[render.renderMode]) {
    video.currentTime = seconds
    if (waits) {
      await eventWithin(video, ['seeked'], SEEK_WAIT_MS)
      await awaitSeekedPicture(video, seconds)
    }
  }
  if (waits && video.readyState < HAVE_CURRENT_DATA) {
    await eventWithin(video, ['canplay', 'loadeddata'], PICTURE_WAIT_MS)
  }
  // Also reached when the waits above ran out, so readiness is checked again.
  if (video.readyState < HAVE_CURRENT_DATA) return leavePending(layer)
  // Only null falls through to the browser's own drawing.
  return (
    withCapturedVideoFrame(video, (picture) => drawHdrPicture(layer, picture)) ?? drawPicture(layer, video)
  )
}

/** As the decoders' own frames look; null for a picture that the browser draws right. */
function drawHdrPicture(layer: LayerDraw, picture: VideoFrame): true | null {
  const source = hdrSourceColorOf(picture.colorSpace)
  if (!source) return null
  const { displayWidth: width, displayHeight: height } = picture
  const { canvasPool, canvasSettings } = layer.render
  const { colorSpace, hdrPeak } = canvasSettings
  const { canvas, ctx } = canvasPool.acquire({ width, height })
  try {
    const look = [source, colorSpace, hdrPeak > 1] as const
    const isDrawn = drawHdrSource(ctx, picture, 0, 0, 0, width, height, ...look)
    return isDrawn ? drawPicture(layer, canvas) : null
  } finally {
    // The pooled canvas has been passed to drawPicture by now, and goes back even if drawing
    // throws.
    canvasPool.release(canvas)
  }
}

async function eventWithin(video: HTMLVideoElement, names: readonly string[], ms: number): Promise<void> {
  const listening = new AbortController()
  const { signal } = listening
  const event = new Promise<void>((resolve) => {
    for (const name of names) video.addEventListener(name, () => resolve(), { signal })
  })
  await settledWithin(event, ms)
  // Removes the listeners that are left, also when no event came in time.
  listening.abort()
}
