/*
 * Joins three stretches of a 30 s sine with joinStretches and checks length, seams, timing and the
 * silence at the end. The fake track yields fixed pieces as a decoder would, so joins fall inside
 * pieces and not on their edges.
 */
import { expect, it } from 'vitest'
import type { SoundTrack } from '../decode/sound-track'
import { sine, TEST_RATE } from '../signals-fixture'
import { joinStretches } from './joined-sound'

const PIECE = 1024
const tone = sine(220, -6, 30)

/** Decoded in pieces, from the one that is heard at the start. */
const track: SoundTrack = {
  async *pieces(from = 0, to = Number.POSITIVE_INFINITY) {
    // Rounds down to a piece boundary, so the first piece may begin before the time asked for and
    // the reader has to trim it.
    const first = Math.floor((from * TEST_RATE) / PIECE) * PIECE
    for (let start = first; start < Math.min(tone.length, to * TEST_RATE); start += PIECE) {
      const samples = tone.slice(start, start + PIECE)
      yield { time: start / TEST_RATE, sampleRate: TEST_RATE, channels: [samples] }
    }
  },
  dispose() {},
}

it('joins stretches of music in time and without a click, and ends in silence where the music is over', async () => {
  const segments = [
    { sourceStart: 0, sourceEnd: 12.5013, outputStart: 0 },
    { sourceStart: 0.1, sourceEnd: 12.5013, outputStart: 12.5013 },
    { sourceStart: 0.1, sourceEnd: 30, outputStart: 24.9026 },
  ]
  const parts: Float32Array[] = []
  for await (const { channels } of joinStretches(track, segments, 55)) parts.push(channels[0]!)
  const joined = Float32Array.from(parts.flatMap((part) => [...part]))
  expect(joined).toHaveLength(55 * TEST_RATE)

  const steepest = Math.max(...tone.subarray(0, 1000).map((sample, i) => Math.abs(tone[i + 1]! - sample)))
  // The music runs out at 54.8026 s with no fade, so the search for clicks stops just before.
  const end = Math.round(54.8 * TEST_RATE)
  // The subarray starts at 1, so joined[i] is the sample before. Twice the sine's own steepest
  // step leaves room for the crossfade.
  const isClick = joined.subarray(1, end).some((sample, i) => Math.abs(sample - joined[i]!) > 2 * steepest)
  expect(isClick).toBe(false)
  const heard = (second: number) => joined[Math.round(second * TEST_RATE)]!
  // 14 s lies in the second stretch: 14 - 12.5013 + 0.1 = 1.5987 s of the source.
  expect(heard(14)).toBeCloseTo(tone[Math.round(1.5987 * TEST_RATE)]!, 3)
  expect(heard(54.9)).toBe(0)
})
