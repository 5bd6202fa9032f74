/*
 * Checks `gifFrameCache` with small generated GIFs and a workspace that is opened before each
 * test. The first test leads one medium through decoding, lookup, storing, release, restoring and
 * clearing, so its steps depend on their order. The second clears a medium while its extraction is
 * still under way.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { readGifFrames } from '@/storage/workspace/gif-frame-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { makeTestGif } from '../media-fixture'
import { gifFrameCache } from './animated-images'

const COLORS = ['#ff0000', '#00ff00', '#0000ff']

beforeEach(async () => {
  await openTestWorkspace()
})

it('decodes an animation once, shows each frame at its time and finds it again after a restart', async () => {
  const url = URL.createObjectURL(makeTestGif(6, 4, COLORS, 200))
  const heard = vi.fn()
  const stop = gifFrameCache.subscribe('gif', heard)
  const percents: number[] = []
  // The second call joins the request of the first, so both get the same object.
  const [frames, same] = await Promise.all([
    gifFrameCache.getGifFrames('gif', url, (percent) => percents.push(Math.round(percent))),
    gifFrameCache.getGifFrames('gif', url),
  ])
  expect(same).toBe(frames)
  expect(percents).toEqual([33, 67, 100])
  expect(heard).toHaveBeenCalledExactlyOnceWith(frames)
  expect(frames).toMatchObject({ width: 6, height: 4, totalDuration: 600, sizeBytes: 3 * 6 * 4 * 4 })
  // With three frames of 200 ms, 199 is still the first and 200 already the second; 600 wraps to 0
  // and -1 to 599.
  const shown = [0, 199, 200, 599, 600, -1].map((time) =>
    colorOf(gifFrameCache.getFrameAtTime(frames, time).frame),
  )
  expect(shown).toEqual([COLORS[0], COLORS[0], COLORS[1], COLORS[2], COLORS[0], COLORS[2]])

  // Saving is delayed and skips frames that have left the cache, so the release has to wait for
  // the record.
  await vi.waitFor(async () => expect(await readGifFrames('gif')).not.toBeNull())
  gifFrameCache.release(['gif'])
  // Nothing can be loaded from this address: the frames must come from the record.
  const restored = await gifFrameCache.getGifFrames('gif', 'blob:gone')
  expect(restored.frames.map(colorOf)).toEqual(COLORS)
  expect(heard).toHaveBeenCalledTimes(2)
  stop()

  await gifFrameCache.clearMedia('gif')
  await expect(gifFrameCache.getGifFrames('gif', 'blob:gone')).rejects.toThrow()
})

it('gives up an extraction whose medium is cleared', async () => {
  const frames = gifFrameCache.getGifFrames('other', URL.createObjectURL(makeTestGif(6, 4, COLORS)))
  // Attached before the clearing, so that the rejection finds a handler.
  const outcome = expect(frames).rejects.toThrow('Aborted')
  await gifFrameCache.clearMedia('other')
  await outcome
})

function colorOf(frame: ImageBitmap): string {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(frame, 0, 0)
  const [red, green, blue] = context.getImageData(0, 0, 1, 1).data
  return `#${[red, green, blue].map((value) => value!.toString(16).padStart(2, '0')).join('')}`
}
