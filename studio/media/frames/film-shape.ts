import { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'

/** By which a coded picture may be larger than what is to be seen of it. */
const ROUNDING = 0.02

/**
 * A recorded window changes its shape while it is recorded; those pictures stand between bars, as players show them.
 * Takes the sample.
 */
export function inFilmShape(sample: VideoSample, { width, height }: Size): VideoSample {
  const ratio = (sample.displayWidth * height) / (sample.displayHeight * width)
  if (Math.abs(Math.log(ratio)) < ROUNDING) return sample
  const canvas = new OffscreenCanvas(width, height)
  const [shownWidth, shownHeight] = ratio > 1 ? [width, height / ratio] : [width * ratio, height]
  const { timestamp, duration } = sample
  const context = context2D(canvas, { alpha: false })
  sample.draw(context, (width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight)
  sample.close()
  return new VideoSample(canvas, { timestamp, duration })
}
