/*
 * Draws one frame of a Lottie animation offscreen and encodes it as a thumbnail. Once the renderer
 * is open, a failed or slow load and a failed encoding all give null.
 */
import { THUMBNAIL_QUALITY } from '@/storage/library/thumbnail-size'
import { openLottieRenderer } from '../frames/lottie-renderer'
import { withTimeout } from './media-probe'
import { encodeThumbnail } from './media-thumbnails'

const LONGEST_LOAD_MS = 12_000
/** Many animations begin and end with nothing. */
const SHOWN_PART = 0.4

export async function renderLottieThumbnail(
  src: string,
  width: number,
  height: number,
): Promise<Blob | null> {
  const canvas = new OffscreenCanvas(Math.max(1, width), Math.max(1, height))
  const animation = openLottieRenderer({ canvas, src })
  try {
    await withTimeout(animation.ready, LONGEST_LOAD_MS, 'Loading the animation')
    if (!animation.isLoaded) return null
    // Of 100 frames this draws number 40.
    animation.renderFrame(Math.floor(animation.totalFrames * SHOWN_PART))
    return await encodeThumbnail(canvas, THUMBNAIL_QUALITY)
  } catch {
    return null
  } finally {
    // Runs after the encoding too, because that is awaited inside the `try`.
    animation.destroy()
  }
}
