import { context2D } from '@/base/canvas-pool'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'

const LONGEST_SIDE = 512

/** The picture on the screen at a size that scopes and measures need: single pixels of it, never mixed ones. */
export async function sampleShownPicture(): Promise<OffscreenCanvas | null> {
  const picture = await PreviewCaptureStore.getState().captureCanvasSource?.()
  if (!picture) return null
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
  const sample = new OffscreenCanvas(
    Math.max(1, Math.round(picture.width * scale)),
    Math.max(1, Math.round(picture.height * scale)),
  )
  const context = context2D(sample)
  context.imageSmoothingEnabled = false
  context.drawImage(picture, 0, 0, sample.width, sample.height)
  return sample
}

export function pixelsOf(picture: OffscreenCanvas): ImageData {
  return context2D(picture).getImageData(0, 0, picture.width, picture.height)
}
