/*
 * Checks the pure helpers for transcripts, with no workspace behind them: source ranges from
 * clips, the merging of a partial run, and the cleaning of stored segments. Times in the
 * transcripts are seconds, while clips are given in frames.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { Transcript } from '../records'
import { computeClipSourceRanges, mergePartialTranscript, normalizeTranscriptSegments } from './transcripts'

it('computes the stretches of source that clips cover', () => {
  const clip = (fields: object) => ({ durationInFrames: 60, ...fields }) as TimelineItem
  // Each clip lasts 60 frames at 30 fps, so 2 s, or 4 s of source at speed 2. The first starts at
  // 30 / 30 = 1 and ends at 5; the second would end at 4 but stops at 75 / 25 = 3. The last three
  // cover 3–5, 0–2 and 2–4, which touch and become 0–5.
  const cases: [object[], number | undefined, { start: number; end: number }[]][] = [
    [[{ speed: 2, sourceStart: 30, sourceFps: 30 }], undefined, [{ start: 1, end: 5 }]],
    [[{ speed: 2, sourceStart: 0, sourceEnd: 75, sourceFps: 25 }], undefined, [{ start: 0, end: 3 }]],
    [[{ sourceStart: 50 }], 25, [{ start: 2, end: 4 }]],
    [[{ sourceStart: 90 }, { sourceStart: 0 }, { sourceStart: 60 }], undefined, [{ start: 0, end: 5 }]],
  ]
  for (const [clips, fallback, ranges] of cases) {
    expect(computeClipSourceRanges(clips.map(clip), 30, fallback)).toEqual(ranges)
  }
  // The frame rate is checked before any clip, so even an empty list throws.
  expect(() => computeClipSourceRanges([], 0)).toThrow('Invalid timeline frame rate.')
  expect(() => computeClipSourceRanges([clip({ speed: 0 })], 30)).toThrow('invalid source timing')
})

it('puts what was heard in some ranges into the earlier transcript', () => {
  const earlier = makeTranscript([
    ['before', 0, 2],
    ['wrong', 2, 4],
    ['after', 4, 6],
  ])
  const made = {
    ...makeTranscript([['right', 2, 4]]),
    sourceRanges: [{ start: 2, end: 4 }],
    createdAt: 9,
    updatedAt: 9,
  }
  // The middle of 'wrong' is 3, inside 2–4, so it gives way; the middles 1 and 5 lie outside and
  // stay.
  const merged = mergePartialTranscript(earlier, made)
  expect(merged).toMatchObject({ text: 'before right after', createdAt: 1, updatedAt: 9 })
  expect(merged).not.toHaveProperty('sourceRanges')
  const partial = { ...earlier, sourceRanges: [{ start: 0, end: 3 }] }
  expect(mergePartialTranscript(partial, made).sourceRanges).toEqual([{ start: 0, end: 4 }])
  const english = { ...made, language: 'en' }
  // Another language means another run: the new transcript comes back as the same object, hence
  // `toBe`.
  expect(mergePartialTranscript({ ...earlier, language: 'de' }, english)).toBe(english)
  expect(mergePartialTranscript(null, made)).toBe(made)
})

it('drops what is no segment or word', () => {
  // The word stays without its confidence, since NaN is no finite number.
  const word = { text: ' hi ', start: 1, end: 2, confidence: Number.NaN }
  const stored = [
    { text: ' b ', start: 1, end: 2, words: [word, { text: 'x', start: 2, end: 2 }, null] },
    { text: 'a', start: 0, end: 1 },
    { text: 'no time' },
    7,
  ]
  expect(normalizeTranscriptSegments(stored)).toEqual([
    { text: 'a', start: 0, end: 1 },
    { text: 'b', start: 1, end: 2, words: [{ text: 'hi', start: 1, end: 2 }] },
  ])
  expect(normalizeTranscriptSegments('nothing')).toEqual([])
})

/**
 * It names neither language nor ranges, so it counts as a whole transcript, and two of them as the
 * same kind of run.
 */
function makeTranscript(segments: [string, number, number][]): Transcript {
  return {
    id: 'm',
    mediaId: 'm',
    model: 'whisper-base',
    quantization: 'hybrid',
    text: segments.map(([text]) => text).join(' '),
    segments: segments.map(([text, start, end]) => ({ text, start, end })),
    createdAt: 1,
    updatedAt: 1,
  }
}
