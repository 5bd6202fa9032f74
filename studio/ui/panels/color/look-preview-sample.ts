/*
 * Supplies the picture that looks are previewed on, fitted to the requested size. Two effects fill
 * one state independently: one loads the poster of the medium, the other captures the displayed
 * frame and tries again while nothing comes back. Both pass their result through the fitting
 * function below, and a capture wins over a poster whichever arrives first. The state carries the
 * item id, so that a picture of another clip is neither merged nor returned.
 */
import { useEffect, useState } from 'react'
import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import { sampleShownPicture } from './shown-picture'
import { loadTileImage } from './tile-images'

const RETRY_AFTER_MS = 400
/**
 * The first attempt counts, so at most four retries follow. A thrown error is logged and ends the
 * series early.
 */
const MAX_CAPTURES = 5
/**
 * Compared with cover / contain, which is 1 for equal shapes. Up to 1 % of mismatch is left as a
 * thin empty edge.
 */
const SAME_ASPECT = 1.01

const log = createLogger('LookPreview')

/** What the looks are shown on: the clip as it is on the screen, as long as it has no grade, else the poster of its medium. */
export function useLookPreviewSample(request: {
  itemId: string
  mediaId: string | undefined
  /** The screen shows the clip, and without a grade. */
  isUngradedShown: boolean
  width: number
  height: number
}): OffscreenCanvas | null {
  const { itemId, mediaId, isUngradedShown, width, height } = request
  const [samples, setSamples] = useState<{
    itemId: string
    poster?: OffscreenCanvas
    captured?: OffscreenCanvas
  }>({ itemId })
  const canCapture = useStore(PreviewCaptureStore, (state) => state.captureCanvasSource !== null)
  // A boolean rather than the frame itself: as an effect dependency it changes when a frame
  // appears or goes, not with each new frame.
  const hasFrame = useStore(PreviewCaptureStore, (state) => state.displayedFrame !== null)

  useEffect(() => {
    if (!mediaId) return
    let isShown = true
    const load = async () => {
      const { mediaLibraryService } = await import('@/storage/library/media-library-service')
      const url = await mediaLibraryService.getThumbnailBlobUrl(mediaId)
      const image = url && (await loadTileImage(url))
      const poster = image && fitPreviewSample(image, { width, height })
      // Keeps a capture of the same clip; for another clip `false` is spread, which adds nothing,
      // and the old pictures are dropped.
      if (isShown && poster) setSamples((kept) => ({ ...(kept.itemId === itemId && kept), itemId, poster }))
    }
    load().catch((error) => log.warn('Failed to load look preview poster', String(error)))
    return () => {
      isShown = false
    }
  }, [itemId, mediaId, width, height])

  useEffect(() => {
    if (!isUngradedShown || !canCapture || !hasFrame) return
    let isShown = true
    let retry: ReturnType<typeof setTimeout> | undefined
    const capture = async (attempt: number) => {
      const picture = await sampleShownPicture()
      // The clip or the size may have changed during the await. Without this check an old picture
      // would be stored, or a timer set after the cleanup had run.
      if (!isShown) return
      const captured = picture && fitPreviewSample(picture, { width, height })
      if (captured) setSamples((kept) => ({ ...(kept.itemId === itemId && kept), itemId, captured }))
      else if (attempt < MAX_CAPTURES) retry = setTimeout(start, RETRY_AFTER_MS, attempt + 1)
    }
    const start = (attempt: number) => {
      capture(attempt).catch((error) => log.warn('Failed to capture look preview frame', String(error)))
    }
    start(1)
    return () => {
      isShown = false
      clearTimeout(retry)
    }
  }, [itemId, isUngradedShown, canCapture, hasFrame, width, height])

  if (samples.itemId !== itemId) return null
  // A capture stays in use once the clip gets a grade: the effect then takes no new one, but
  // clears nothing either.
  return samples.captured ?? samples.poster ?? null
}

/** The whole picture; where its shape is another one, over a dark and blurred copy that fills the rest. */
export function fitPreviewSample(
  picture: HTMLImageElement | OffscreenCanvas,
  { width, height }: Size,
): OffscreenCanvas | null {
  // A side of 0 would make the scales below infinite.
  if (picture.width === 0 || picture.height === 0) return null
  const sample = new OffscreenCanvas(width, height)
  const context = context2D(sample, IN_MEMORY)
  context.imageSmoothingQuality = 'high'
  const draw = (scale: number) => {
    const size = { width: picture.width * scale, height: picture.height * scale }
    context.drawImage(picture, (width - size.width) / 2, (height - size.height) / 2, size.width, size.height)
  }
  const scales = [width / picture.width, height / picture.height]
  // A 1920×1080 picture in a 160×120 sample has the scales 0.083 and 0.111: contain draws it
  // 160×90 with 15 px free above and below, cover draws it 213×120 and fills them.
  const [contain, cover] = [Math.min(...scales), Math.max(...scales)]
  if (cover / contain > SAME_ASPECT) {
    context.filter = 'blur(12px) brightness(0.5)'
    draw(cover)
    // The filter stays on the context, so without the reset the sharp copy would be blurred too.
    context.filter = 'none'
  }
  draw(contain)
  return sample
}
