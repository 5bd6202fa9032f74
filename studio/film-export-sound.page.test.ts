/*
 * Exports sound, decodes the finished file and measures it, so the effect of the encoder is
 * included. One test finds a beep at its expected time in a file of sound alone; the other checks
 * that the peaks of a mastered mix stay under a limit in two codecs.
 */
import { expect, it } from 'vitest'
import { loudnessOfChannels } from '@/audio/loudness/loudness-meter'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { levelAt, soundFileUrl } from '@/audio/signals-fixture'
import { seededRandom } from '@/base/seeded-random'
import type { TimelineItem } from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import {
  exportFilm,
  makeSettings,
  openFilm,
  readSound,
  SIZE,
  SOUND_RATE,
  storeExportsIn,
} from './film-export-fixture'

storeExportsIn('film-export-sound')

it('exports sound alone', async () => {
  const { composition } = await openFilm(30)
  const { result, renderPath } = await exportFilm(composition, {
    mode: 'audio',
    container: 'mp3',
    audioCodec: 'mp3',
  })
  const { channels, seconds } = await readSound(result.blob)
  expect(renderPath).toBe('worker')
  expect(Math.abs(seconds - 4)).toBeLessThan(0.05)
  // The second clip starts at 2 s with source second 1, so source second 2 and its beep fall on 3
  // s. The two windows of 20 ms lie just after and just before that. The music, at 220 and 3300
  // Hz, stays away from the 1000 Hz measured here.
  const toneFrom = (time: number) => levelAt(channels[0]!, 1000, time, time + 0.02)
  expect(toneFrom(3.005)).toBeGreaterThan(toneFrom(2.97) + 20)
})

/** Short noise, 4 a second: encoders make its peaks higher. */
function makeHits(seconds: number): Float32Array {
  const random = seededRandom(4)
  return Float32Array.from({ length: seconds * SOUND_RATE }, (_, index) => {
    // A hit starts every 12,000 samples and falls to about 37% within 400 of them, or 8 ms. Noise
    // of up to 0.8 and an edge of 0.6 add up to 1.4 at most, which the factor 0.5 brings to 0.7 of
    // full scale.
    const at = index % (SOUND_RATE / 4)
    const edge = Math.sin((2 * Math.PI * 3100 * index) / SOUND_RATE) > 0 ? 0.6 : -0.6
    return 0.5 * Math.exp(-at / 400) * (0.8 * (2 * random() - 1) + edge)
  })
}

it.each([
  ['webm', 'opus'],
  ['mp3', 'mp3'],
] as const)('keeps sharp hits below the true peak of the master in %s', async (container, audioCodec) => {
  const hits = makeHits(4)
  const item = { id: 'hits', type: 'audio', trackId: 'A1', from: 0, durationInFrames: 120, label: 'hits' }
  const composition = convertTimelineToComposition({
    ...SIZE,
    fps: 30,
    tracks: [],
    transitions: [],
    keyframes: [],
    compositions: [],
    items: [{ ...item, src: soundFileUrl([hits, hits]), sourceStart: 0, sourceFps: 30 } as TimelineItem],
    loudness: LOUDNESS_TARGETS.social,
  })
  // An MP3 file holds no picture, so the mode has to change with the container. The other case
  // needs the video codec that goes with its container.
  const choices = container === 'mp3' ? { mode: 'audio' as const } : makeSettings(container, 30)
  const { result } = await exportFilm(composition, { ...choices, container, audioCodec })
  const { channels } = await readSound(result.blob)
  expect(loudnessOfChannels(channels, SOUND_RATE).truePeakDbtp).toBeLessThan(-0.9)
})
