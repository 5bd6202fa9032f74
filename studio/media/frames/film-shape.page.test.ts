/*
 * Checks that `inFilmShape` puts bars beside a picture of another shape and hands back the same
 * sample when the shapes nearly agree.
 */
import { VideoSample } from 'mediabunny'
import { expect, it } from 'vitest'
import { context2D } from '@/base/canvas-pool'
import { inFilmShape } from './film-shape'

const film = { width: 64, height: 36 }

function white(width: number, height: number): VideoSample {
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  return new VideoSample(canvas, { timestamp: 2, duration: 0.1 })
}

it('shows pictures of another shape whole, between bars', () => {
  const sample = inFilmShape(white(36, 64), film)
  expect(sample).toMatchObject({ displayWidth: 64, displayHeight: 36, timestamp: 2, duration: 0.1 })
  const context = context2D(new OffscreenCanvas(64, 36))
  sample.draw(context, 0, 0)
  sample.close()
  // The picture is 20.25 px wide and covers x from about 21.9 to 42.1, so 20 and 44 just miss it.
  const reds = [2, 20, 32, 44, 62].map((x) => context.getImageData(x, 1, 1, 1).data[0])
  expect(reds).toEqual([0, 0, 255, 0, 0])
})

it('leaves pictures as they are that only the codec made larger', () => {
  // The ratio is 1080 / 1088, whose logarithm of about 0.007 stays below the limit.
  const sample = white(1920, 1088)
  expect(inFilmShape(sample, { width: 1920, height: 1080 })).toBe(sample)
  sample.close()
})
