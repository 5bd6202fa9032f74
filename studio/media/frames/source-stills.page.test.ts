/*
 * Runs the stills against media made on the spot: an MP4 of 20 numbered frames, an image, a GIF of
 * two colours and a blob that is no film. The number read back from a canvas tells which picture
 * was drawn. The second test opens the film that the first one registered, so it needs the first
 * to have run.
 */
import { expect, it } from 'vitest'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { makeTestGif, makeTestPicture, makeTestVideo, readFrameNumber } from '../media-fixture'
import { watchDecodedFrames } from './decoded-frames-fixture'
import { openSourceFrameEvidence } from './source-stills'

const decoded = watchDecodedFrames()
const { signal } = new AbortController()

it('gives pictures of a film at its own times', async () => {
  mediaBlobUrls.acquire(
    'film',
    await makeTestVideo({ width: 64, height: 36, fps: 10, frames: 20, format: 'mp4' }),
  )
  const stills = await openSourceFrameEvidence('film', 'video/mp4', 32, signal)
  // At 10 frames a second 1.25 s falls into frame 12, which lasts from 1.2 to 1.3 s; a long edge
  // of 32 halves 64 by 36.
  const { canvas, sampleTimeSeconds, sampleDurationSeconds } = await stills.frame(1.25)
  expect([canvas.width, canvas.height, readFrameNumber(canvas)]).toEqual([32, 18, 12])
  expect([sampleTimeSeconds, sampleDurationSeconds].map((time) => time.toFixed(2))).toEqual(['1.20', '0.10'])
  const series: unknown[] = []
  // Going back from 1 to 0 makes the stream start anew, and 99 s is held to the end of the film,
  // which gives the last frame, 19.
  for await (const { time, canvas: picture } of stills.series([1, 0, 99])) {
    series.push([time, readFrameNumber(picture)])
  }
  expect(series).toEqual([
    [1, 10],
    [0, 0],
    [99, 19],
  ])
  stills.dispose()
  await expect.poll(decoded.countOpen).toBe(0)
})

it('gives pictures of images, and stops when it is told to', async () => {
  mediaBlobUrls.acquire('picture', await makeTestPicture(100, 50))
  const picture = await openSourceFrameEvidence('picture', 'image/png', 20, signal)
  expect(readFrameNumber((await picture.frame(5)).canvas)).toBe(1)
  mediaBlobUrls.acquire('gif', makeTestGif(4, 4, ['#ff0000', '#0000ff']))
  const gif = await openSourceFrameEvidence('gif', 'image/gif', 20, signal)
  expect(await gif.frame(0.15)).toMatchObject({ sampleTimeSeconds: 0.1, sampleDurationSeconds: 0.1 })
  mediaBlobUrls.acquire('noise', new Blob(['no film']))
  await expect(openSourceFrameEvidence('noise', 'video/mp4', 20, signal)).rejects.toThrow()
  const ending = new AbortController()
  const stills = await openSourceFrameEvidence('film', 'video/mp4', 32, ending.signal)
  ending.abort()
  await expect(stills.frame(0)).rejects.toMatchObject({ name: 'AbortError' })
  stills.dispose()
})
