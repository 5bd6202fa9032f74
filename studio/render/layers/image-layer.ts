/*
 * Draws a picture item by waiting for its decoded image, choosing the still or the animation frame
 * for the current time, and fitting that into the layer's box.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { playedTiming } from '@/document/core/source-window'
import { gifFrameCache } from '@/media/frames/animated-images'
import { drawMediaFitted } from '@/media/frames/draw-media'
import type { ItemDrawRequest } from '../records'

/** A still picture, or the frame that an animated one shows at the time. */
export async function drawImageItem(
  context: Canvas2D,
  { item, transform, frame, rctx }: ItemDrawRequest,
): Promise<void> {
  const { canvasSettings: canvas, canvasPool: pool, fps } = rctx
  const picture = await rctx.ensureImageItemReady(item)
  if (!picture) {
    if (rctx.strictMedia) throw new Error('An image could not be decoded for visual evidence.')
    rctx.reportLeftOut(item.id, 'The picture could not be decoded.')
    return
  }
  const { still, animation } = picture
  const { speed, sourceStart, sourceFps = fps } = playedTiming(item)
  // Playing time plus the start within the source. At 30 fps, 30 frames into the item, with speed
  // 2, a `sourceStart` of 10 and a `sourceFps` of 10, this is 2 s + 1 s = 3000 ms.
  const milliseconds = (((frame - item.from) * speed) / fps + sourceStart / sourceFps) * 1000
  const source = animation?.frames.length
    ? gifFrameCache.getFrameAtTime(animation, milliseconds).frame
    : still.source
  const { width, height } = animation?.frames.length ? animation : still
  drawMediaFitted(context, source, width, height, transform, canvas, item.crop, { pool })
}
