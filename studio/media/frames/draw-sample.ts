/*
 * Draws a decoded picture into a rectangle, trying the HDR path first when the look names an HDR
 * source. If that path answers false, the plain draw takes over.
 */
import type { VideoSample } from 'mediabunny'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import { drawHdrSource } from '@/effects/hdr-source'
import type { HdrSourceColor } from '@/effects/records'

/** How the pictures of a source reach a canvas. */
export interface SampleLook {
  hdr: HdrSourceColor | null
  colorSpace: PredefinedColorSpace
  /** Light above white, for half-float canvases. */
  keepLight: boolean
}

/** Draws the picture upright into the rectangle. */
export function drawSample(context: Canvas2D, sample: VideoSample, rect: Rect, look: SampleLook): void {
  if (!look.hdr || !drawHdrSample(context, sample, rect, { ...look, hdr: look.hdr })) {
    sample.draw(context, rect.x, rect.y, rect.width, rect.height)
  }
}

function drawHdrSample(
  context: Canvas2D,
  sample: VideoSample,
  { x, y, width, height }: Rect,
  { hdr, colorSpace, keepLight }: SampleLook & { hdr: HdrSourceColor },
): boolean {
  const frame = sample.toVideoFrame()
  context.save()
  try {
    if (sample.flip) {
      // Mirrors around the middle of the rectangle, so the picture stays in place: with x 100 and
      // width 50, the left edge lands at 250 - 100 = 150, the right one at 100.
      context.translate(2 * x + width, 0)
      context.scale(-1, 1)
    }
    return drawHdrSource(context, frame, sample.rotation, x, y, width, height, hdr, colorSpace, keepLight)
  } finally {
    context.restore()
    frame.close()
  }
}
