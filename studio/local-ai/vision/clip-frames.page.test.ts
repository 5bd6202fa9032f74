/*
 * Checks that frames are read by their place in the film, even where its first picture does not
 * start at 0.
 */
import { expect, it } from 'vitest'
import { retimeFilm } from '@/media/frames/retimed-film-fixture'
import { makeTestVideo } from '@/media/media-fixture'
import { frameTimes, openClipFrames } from './clip-frames'

const SIZE = { width: 64, height: 36 }

async function readFrames(film: Blob): Promise<Uint8ClampedArray[]> {
  const clip = await openClipFrames(film)
  const pictures: Uint8ClampedArray[] = []
  for await (const picture of clip.read(frameTimes({ start: 0, fps: 10 }, 0, 4), SIZE)) pictures.push(picture)
  clip.dispose()
  return pictures
}

it('reads the same frames of a film whose picture waits for the lead of its sound', async () => {
  const film = await makeTestVideo({ ...SIZE, fps: 10, frames: 4, format: 'mp4' })
  const pictures = await readFrames(film)
  // Otherwise the comparison below would also hold if one frame were read four times.
  expect(pictures[0]).not.toEqual(pictures[1])
  // The first frame is asked for at 0.001 s, which lies before a picture that starts at 0.023 s
  // unless the delay is added.
  expect(await readFrames(await retimeFilm(film, { times: [0.023, 0.123, 0.223, 0.323] }))).toEqual(pictures)
})
