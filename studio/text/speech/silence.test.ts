/*
 * Checks the silence search on made-up sound, first the detector alone and then the analysis of
 * clips on a timeline. Sine waves stand in for voice and hum, and a replaced sound port hands them
 * out by source time, so no media are decoded. The expected ranges follow from the voice
 * stretches, the shortest silence and the padding.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import type { SourceRange } from '@/storage/records'
import { speechPorts } from './ports'
import { buildLevelEnvelope } from './quiet-pauses'
import { analyzeSilenceForItems, DEFAULT_SILENCE_REMOVAL_SETTINGS } from './silence'
import { findSilences } from './silence-detector'

/**
 * Samples per second, so a sample index is also a time in milliseconds.
 */
const RATE = 1000

/** A room that hums, with a voice in these stretches. */
function makeSound(seconds: number, voice: [number, number][], hum = 0.001): Float32Array<ArrayBuffer> {
  return Float32Array.from({ length: seconds * RATE }, (_, at) => {
    const isVoice = voice.some(([start, end]) => at >= start * RATE && at < end * RATE)
    return (isVoice ? 0.3 : hum) * Math.sin(at)
  })
}

/**
 * Rounds to steps of 0.05 s, since window edges need not fall exactly on the edges of the voice.
 */
const rounded = (ranges: SourceRange[]) =>
  ranges.map(({ start, end }) => [start, end].map((time) => Math.round(time * 20) / 20))

describe('the level detector', () => {
  // Smoothing and padding are off, so the found edges lie where the sound changes; cases that test
  // padding turn it on again.
  const settings = { ...DEFAULT_SILENCE_REMOVAL_SETTINGS, smoothingMs: 0, paddingStartMs: 0, paddingEndMs: 0 }
  const detect = async (sound: Float32Array, request = {}) => {
    // The span starts at 10 s and not at 0, so a result that forgets the offset fails. Voice
    // ending at 1 s shows up as silence from 11.
    const span = { start: 10, end: 10 + sound.length / RATE }
    // The reader may be asked for time outside the span; there it returns zeros.
    const level = await buildLevelEnvelope([span], async (start, duration) => ({
      samples: Float32Array.from(
        { length: duration * RATE },
        (_, at) => sound[at + (start - span.start) * RATE] ?? 0,
      ),
      rate: RATE,
    }))
    return rounded(findSilences(level!, [span], { ...settings, ...request }))
  }

  // The pause from 1 to 1.3 s is under the 500 ms minimum, and the click of 40 ms is under the 80
  // ms that end a silence. Padding of 400 ms on both sides uses up a pause of 600 ms. With the
  // fixed threshold of -70 dB even the hum, about -63 dB, is too loud to be quiet.
  it.each<[string, [number, number][], object, number[][]]>([
    [
      'long pauses alone, also at the end',
      [
        [0, 1],
        [1.3, 2],
        [3, 4],
      ],
      {},
      [
        [12, 13],
        [14, 16],
      ],
    ],
    [
      'a silence that a click does not end',
      [
        [0, 1],
        [2, 2.04],
        [4, 6],
      ],
      {},
      [[11, 14]],
    ],
    [
      'less than the silence by what is to stay',
      [
        [0, 1],
        [3, 6],
      ],
      { paddingStartMs: 200, paddingEndMs: 200 },
      [[11.2, 12.8]],
    ],
    [
      'nothing where all is too short to keep',
      [
        [0, 1],
        [1.6, 6],
      ],
      { paddingStartMs: 400, paddingEndMs: 400 },
      [],
    ],
    ['nothing in a voice without a pause', [[0, 6]], {}, []],
    [
      'by thresholds of its own',
      [
        [0, 1],
        [3, 6],
      ],
      { autoThresholds: false, silenceThresholdDb: -70 },
      [],
    ],
  ])('finds %s', async (_, voice, request, found) => {
    expect(await detect(makeSound(6, voice), request)).toEqual(found)
  })
})

describe('silence in clips', () => {
  // Start and length of each read, to show which parts of the source were decoded.
  const reads: number[][] = []
  beforeEach(() => {
    // At 30 frames a second the first two clips play source seconds 0 to 6, and the third plays 20
    // to 25. All three share one medium, while the fourth has a medium whose sound cannot be read.
    fillTimeline({
      items: [
        makeClip('one', 'V1', 0, 180),
        makeClip('sound', 'A1', 0, 180),
        makeClip('two', 'V1', 300, 450, { sourceStart: 600, sourceEnd: 750 }),
        makeClip('lost', 'V2', 0, 60, { mediaId: 'lost' }),
      ],
    })
    for (const id of ['media', 'lost']) setServedMediaUrl(id, `https://media.test/${id}`)
    reads.length = 0
    const read = async (start: number, duration: number) => {
      reads.push([start, duration])
      const whole = makeSound(
        30,
        [
          [0, 1],
          [1.2, 2],
          [4, 5],
          [20, 21],
          [23, 25],
        ],
        0.002,
      )
      return { samples: whole.slice(start * RATE, (start + duration) * RATE), rate: RATE }
    }
    speechPorts.soundLevels = async (source, spans) =>
      source.endsWith('lost') ? null : buildLevelEnvelope(spans, read)
  })

  it.each([0, 0.05, 0.2])(
    'is a quiet gap between words that seem to end %s s early, else a stretch without sound',
    async (early) => {
      // The word times are off by the given amount while the sound stays the same, and the result
      // must not change.
      const word = (start: number, end: number) => ({ text: 'word', start, end })
      const fractions: number[] = []
      const found = await analyzeSilenceForItems(
        ['one', 'sound', 'two', 'lost'],
        { minSilenceMs: 500, paddingMs: 100 },
        {
          words: async () => [word(0, 1 - early), word(1.2, 2 - early), word(4 + early, 5 - early)],
          onProgress: (fraction) => fractions.push(fraction),
        },
      )
      expect(found.analyzedMediaIds).toEqual(['media'])
      expect(found.failedMediaIds).toEqual(['lost'])
      // The gap of 0.2 s after the first word is too short. The pause from 2 to 4 s loses 0.1 s on
      // each side, and the one after 5 s runs to the span end without padding there. No words lie
      // between 20 and 25 s, so that last range comes from the sound alone.
      expect(rounded(found.rangesByMediaId.media!)).toEqual([
        [2.1, 3.9],
        [5.1, 6],
        [21.1, 22.9],
      ])
      // One step per medium, and the one that fails counts as well.
      expect(fractions).toEqual([0.5, 1])
      // Two reads for three clips: the picture and its sound share a span, and the second read
      // begins a quarter of a second ahead of its span.
      expect(reads.map(([start]) => start)).toEqual([0, 19.75])
    },
  )

  it('reaches to the start of a clip where the word before was cut out but for a trace', async () => {
    // The clip starts at 58 / 30, about 1.93 s, so just 0.07 s of the word ending at 2 s is left.
    // Its middle, 1.6 s, lies before the clip, so the range starts at the clip start with no
    // padding, and ends 0.1 s before the next word.
    fillTimeline({ items: [makeClip('rest', 'V1', 0, 90, { sourceStart: 58, sourceEnd: 148 })] })
    const words = async () => [
      { text: 'cut', start: 1.2, end: 2 },
      { text: 'next', start: 4, end: 5 },
    ]
    const found = await analyzeSilenceForItems(['rest'], { paddingMs: 100 }, { words })
    expect(found.rangesByMediaId.media).toEqual([{ start: 58 / 30, end: 3.9 }])
  })

  // The stop comes after the work has begun, so it has to be noticed on the way and must reject
  // instead of listing the medium as failed.
  it('ends when it is stopped', async () => {
    const stop = new AbortController()
    const running = analyzeSilenceForItems(['one'], {}, { signal: stop.signal, words: async () => [] })
    stop.abort()
    await expect(running).rejects.toMatchObject({ name: 'AbortError' })
  })
})
