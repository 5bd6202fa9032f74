/*
 * Checks how recognized words are grouped into phrases, when clips count as covered, and how
 * existing captions take over a newer transcript. The inputs come from a helper that spaces words
 * evenly, so each expected cut follows from word counts, punctuation or a gap put in on purpose.
 * No storage or recognizer is involved.
 */
import { describe, expect, it } from 'vitest'
import type { CaptionCue, CaptionItem, TimelineItem } from '@/document/records'
import type { TranscriptSegment } from '@/storage/records'
import { refreshCaptionTranscript, transcriptToSourceCues } from './transcript-captions'
import { createTranscript, segmentTranscriptPhrases, transcriptCoversClips } from './transcripts'

/** A word every half second. */
const heard = (text: string, from = 0): TranscriptSegment => {
  // "one two" gives 0 to 0.4 and 0.5 to 0.9. The gap of 0.1 seconds is far below a pause, so only
  // a new start time can make one.
  const words = text.split(' ').map((word, at) => ({
    text: word,
    start: from + at / 2,
    end: from + at / 2 + 0.4,
  }))
  return { text, start: from, end: words.at(-1)!.end, words }
}
const phrases = (...segments: TranscriptSegment[]) =>
  segmentTranscriptPhrases(segments).map(({ text }) => text)

describe('phrases', () => {
  it.each([
    ['at sentences', [heard('It ends. Dr. Who goes on')], ['It ends.', 'Dr. Who goes on']],
    ['at pauses', [heard('one two'), heard('three four', 3)], ['one two', 'three four']],
    ['across segments', [heard('one two'), heard('three four', 1)], ['one two three four']],
    ['so that no last word stands alone', [heard('a b c d e f g h i j k')], ['a b c d e f g h i', 'j k']],
    [
      'of a sentence neither',
      [heard('a b c d e f g h i j end. l m')],
      ['a b c d e f g h i', 'j end.', 'l m'],
    ],
    [
      'but not by joining what a pause parts',
      [heard('one two three'), heard('four', 9)],
      ['one two three', 'four'],
    ],
  ])('are cut %s', (_, segments, expected) => {
    // Eleven words exceed the limit of ten and would leave "k" alone, so it takes "j" over. In the
    // pause case "four" stays alone, because "three" ends at 1.4 and "four" starts at 9.
    expect(phrases(...segments)).toEqual(expected)
  })

  it('keep segments without words in their places', () => {
    const wordless = { text: ' [Music] ', start: 5, end: 6 }
    // A blank word is no usable word, so this segment is kept by its own text and times, between
    // the music and the spoken phrase.
    const silent = { ...heard('gone', 8), words: [{ text: ' ', start: 8, end: 9 }] }
    expect(phrases(wordless, { text: '', start: 7, end: 8 }, heard('one two', 9), silent)).toEqual([
      ...['[Music]', 'gone'],
      'one two',
    ])
    // The second segment ends where it starts and is dropped.
    expect(segmentTranscriptPhrases([wordless, { ...wordless, end: 5 }])).toEqual([
      { text: '[Music]', start: 5, end: 6 },
    ])
  })
})

it('tells what it was made from and whether clips are covered', () => {
  const settings = {
    mediaId: 'm',
    model: 'whisper-base',
    quantization: 'hybrid',
    sourceRanges: [{ start: 0, end: 4 }],
  }
  const transcript = createTranscript(settings, [heard('one two')], false)
  expect(transcript).toMatchObject({ id: 'm', text: 'one two', captionSyncPolicy: 'manual' })
  expect(createTranscript(settings, [])).not.toHaveProperty('captionSyncPolicy')
  // 90 frames at 30 a second from source frame 30 play seconds 1 to 4, inside the heard 0 to 4.
  // From frame 60 they play 2 to 5, which goes a second too far.
  const clip = { from: 0, durationInFrames: 90, sourceStart: 30 } as TimelineItem
  expect(transcriptCoversClips(transcript, [clip], 30, 30)).toBe(true)
  expect(transcriptCoversClips(transcript, [{ ...clip, sourceStart: 60 } as TimelineItem], 30, 30)).toBe(
    false,
  )
})

it('renews captions once, with their looks and the words that were changed by hand', () => {
  const cuesOf = (...segments: TranscriptSegment[]) => transcriptToSourceCues('m', segments, true)
  // The two cues stand for captions made earlier: one with a misheard word and an emoji, the other
  // rewritten by hand.
  const [first, second] = cuesOf(heard('helo world'), heard('second line', 4)) as [CaptionCue, CaptionCue]
  const captions = {
    type: 'subtitle',
    source: { type: 'transcript', mediaId: 'm', clipId: 'clip' },
    transcript: {
      updatedAt: 1,
      cues: [
        { ...first, emoji: '🎉' },
        { ...second, text: 'My line', textEditedAt: 1 },
      ],
    },
  } as CaptionItem
  const transcript = createTranscript({ mediaId: 'm', model: '', quantization: '' }, [])
  const renewed = refreshCaptionTranscript(
    captions,
    'm',
    transcript,
    cuesOf(heard('Hello world', 0.1), heard('second lime', 4)),
  )!
  // The first cue takes the corrected text although it starts 0.1 seconds later, and keeps its
  // emoji. The second ignores the new "second lime", since a hand edit outranks the recognizer.
  expect(renewed.transcript!.cues.map(({ text, emoji }) => [text, emoji])).toEqual([
    ['Hello world', '🎉'],
    ['My line', undefined],
  ])
  // The same transcript a second time must change nothing. The empty cue list would otherwise wipe
  // the captions.
  expect(refreshCaptionTranscript(renewed, 'm', transcript, [])).toBeNull()
})
