/*
 * Exports a film of two clips for each pairing of container and frame rate, then reads the
 * pictures and sound back out of the finished blob. The frame numbers found in the pictures are
 * held against the source frames due at each place, and a tone in the sound against the picture it
 * belongs to.
 */
import { expect, it } from 'vitest'
import { loudnessOfChannels } from '@/audio/loudness/loudness-meter'
import { levelAt } from '@/audio/signals-fixture'
import {
  discardExports,
  exportFilm,
  makeSettings,
  openFilm,
  readPictures,
  readSound,
  SIZE,
  SOUND_RATE,
  storeExportsIn,
} from './film-export-fixture'

storeExportsIn('film-export')

it.each([
  ['mp4', 30],
  ['webm', 30],
  ['mp4', 23.976],
  ['webm', 23.976],
  ['mov', 30],
  ['mkv', 30],
] as const)(
  'exports %s at %f frames a second, every frame once and in step with its sound',
  async (container, fps) => {
    const { composition, clipFrames, overlap, secondStart } = await openFilm(fps)
    const { result, renderPath } = await exportFilm(composition, makeSettings(container, fps))
    const film = { ...(await readPictures(result.blob)), ...(await readSound(result.blob)) }
    await discardExports()

    expect(renderPath).toBe('worker')
    expect(result.leftOut).toEqual([])
    expect(film.size).toEqual(SIZE)
    const frameSeconds = 1 / fps
    // The length may be off by less than one frame.
    expect(Math.abs(film.seconds - clipFrames * 2 * frameSeconds)).toBeLessThan(frameSeconds)
    // Frames near the cut show both clips, so their number isn't compared. With 60 clip frames and
    // an overlap of 5, these are frames 55 to 64.
    const isMixed = (frame: number) => Math.abs(frame + 0.5 - clipFrames) < overlap
    const expected = Array.from({ length: clipFrames * 2 }, (_, frame) =>
      frame < clipFrames ? frame : frame - clipFrames + secondStart,
    )
    expect(film.frames.map(({ number }, frame) => (isMixed(frame) ? expected[frame] : number))).toEqual(
      expected,
    )

    // The second clip beeps where its source begins another second.
    const second = film.frames.find(
      ({ number }, frame) => frame > clipFrames + overlap && number! >= 2 * fps - 0.01,
    )!
    const toneFrom = (time: number) => levelAt(film.channels[0]!, 1000, time, time + frameSeconds)
    expect(toneFrom(second.time + frameSeconds)).toBeGreaterThan(
      toneFrom(second.time - 2 * frameSeconds) + 20,
    )
    // The mix has to land within 0.1 of -14 LUFS.
    const { integratedLufs } = loudnessOfChannels(film.channels, SOUND_RATE)
    expect(Math.abs(integratedLufs! + 14)).toBeLessThan(0.1)
  },
)
