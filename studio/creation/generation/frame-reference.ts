/*
 * Takes a still PNG of the preview for use as a reference file.
 */
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'

/** The picture that the preview shows; null without one. */
export async function captureFrameReference(): Promise<File | null> {
  const { captureCanvasSource, captureFrame } = PreviewCaptureStore.getState()
  const canvas = await captureCanvasSource?.()
  // Tries the canvas first; the full-resolution frame capture runs only if that gives no picture.
  const picture =
    (await canvas?.convertToBlob({ type: 'image/png' })) ??
    (await captureFrame?.({ format: 'image/png', quality: 1, fullResolution: true }))
  return picture ? new File([picture], `frame-${Date.now()}.png`, { type: 'image/png' }) : null
}
