/*
 * Draws one Lottie item: awaits its player, has it render the frame that the timeline asks for,
 * and fits the player's canvas into the layer's transform and crop. Items of other types are
 * passed over.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { drawMediaFitted } from '@/media/frames/draw-media'
import type { ItemDrawRequest } from '../records'
import { lottieFrameOf } from './lottie-time'

export async function drawLottieItem(
  context: Canvas2D,
  { item, transform, frame, rctx, sourceFrameOffset }: ItemDrawRequest,
): Promise<void> {
  if (item.type !== 'lottie') return
  const { canvasSettings: canvas, canvasPool: pool, fps } = rctx
  const animation = await rctx.ensureLottieItemReady(item, rctx.markActivePreviewFallbackUsed)
  // Drawn at once, as others may ask the same player for another frame.
  animation?.renderFrame(lottieFrameOf(item, frame + sourceFrameOffset, fps))
  // No player and a player that is not loaded count alike. Strict rendering throws, otherwise the
  // item is reported and the frame goes on without it.
  if (!animation?.isLoaded) {
    if (rctx.strictMedia) throw new Error('An animation frame could not be rendered for visual evidence.')
    rctx.reportLeftOut(item.id, 'The animation could not be played.')
    return
  }
  const { canvas: picture } = animation
  drawMediaFitted(context, picture, picture.width, picture.height, transform, canvas, item.crop, { pool })
}
