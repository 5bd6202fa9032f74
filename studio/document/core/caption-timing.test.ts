/*
 * Checks how the cues of a transcript, timed in seconds of the media, land on a clip that is
 * trimmed, cut, sped up, reversed or shifted. Cue times are expected in seconds from the clip's
 * first frame, whereas the last table expects frames of the timeline.
 */
import { describe, expect, it } from 'vitest'
import type { CaptionItem, TimelineItem } from '../records'
import { captionFramesOf, captionTimingFields } from './caption-timing'
import { makeClip } from './timeline-fixture'

const FPS = 30
const word = (text: string, startSeconds: number, endSeconds: number) => ({
  id: text,
  text,
  startSeconds,
  endSeconds,
})
/**
 * The second cue has no words, so it is kept or dropped as a whole.
 */
const caption = (fields: Partial<CaptionItem> = {}) =>
  ({
    type: 'subtitle',
    source: { type: 'transcript', clipId: 'clip' },
    cues: [],
    transcript: {
      updatedAt: 1,
      cues: [
        {
          id: 'one',
          startSeconds: 1,
          endSeconds: 3,
          text: 'Hello there, world',
          words: [word('Hello', 1, 1.5), word('there,', 1.5, 2), word('world', 2.2, 3)],
        },
        { id: 'two', startSeconds: 4, endSeconds: 5, text: 'Bye' },
      ],
    },
    ...fields,
  }) as CaptionItem
/**
 * The source window is as long as the clip, which fits speed 1; a test with another speed must
 * give its own `sourceEnd`.
 */
const clip = (from: number, end: number, sourceStart: number, fields: Partial<TimelineItem> = {}) =>
  makeClip('clip', 'V1', from, end, { sourceStart, sourceEnd: sourceStart + end - from, ...fields })
const shown = (item: CaptionItem, source: TimelineItem) =>
  captionTimingFields(item, source, FPS).cues.map((cue) => [
    cue.id,
    cue.startSeconds,
    cue.endSeconds,
    cue.text,
  ])

describe('captions of a clip', () => {
  it('count from the clip and show what the clip plays', () => {
    expect(captionTimingFields(caption(), clip(300, 450, 0), FPS)).toMatchObject({
      from: 300,
      durationInFrames: 150,
    })
    expect(shown(caption(), clip(300, 450, 0))).toEqual([
      ['one', 1, 3, 'Hello there, world'],
      ['two', 4, 5, 'Bye'],
    ])
    // The clip plays source frames 48 to 108. "Hello" has its middle before that and is dropped;
    // the cue is cut to start at 0 and ends at (90 - 48) / 30 = 1.4 seconds.
    expect(shown(caption(), clip(0, 60, 48))).toEqual([['one', 0, 1.4, 'there, world']])
  })

  it('leave each word of a cut clip to one piece', () => {
    // "there," runs over the cut, from frame 45 to 60, but its middle rounds to 53, so the first
    // piece gets it.
    const pieces = [clip(0, 55, 0), clip(55, 150, 55)]
    const words = pieces.map((piece) =>
      captionTimingFields(caption(), piece, FPS).cues.flatMap(
        (cue) => cue.words?.map((entry) => entry.text) ?? [],
      ),
    )
    expect(words).toEqual([['Hello', 'there,'], ['world']])
  })

  it('follow speed, reversal and their own offset', () => {
    // 75 frames play 150 source frames, so second 4 of the media is heard at second 2.
    expect(shown(caption(), clip(0, 75, 0, { speed: 2, sourceEnd: 150 }))[1]).toEqual(['two', 2, 2.5, 'Bye'])
    // Played backwards over 5 seconds, the cue from 4 to 5 comes first, at 0 to 1.
    expect(shown(caption(), clip(0, 150, 0, { isReversed: true }))[0]).toEqual(['two', 0, 1, 'Bye'])
    const late = caption({ captionPresentation: { timingOffsetSeconds: 0.5 } as never })
    expect(shown(late, clip(0, 150, 0))[0]).toEqual(['one', 1.5, 3.5, 'Hello there, world'])
  })

  it('keep the times of the speech between frames, wherever the clip stands', () => {
    const spoken = {
      id: 'a',
      startSeconds: 1.018,
      endSeconds: 2.009,
      text: 'Hi',
      words: [word('Hi', 1.018, 2.009)],
    }
    const item = caption({ transcript: { updatedAt: 1, cues: [spoken] } })
    // Adding and subtracting a large start leaves tiny errors in the sums; the results must still
    // equal the spoken times exactly.
    for (const from of [0, 7, 100_003]) {
      expect(captionTimingFields(item, clip(from, from + 150, 0), FPS).cues).toEqual([spoken])
    }
  })

  it('stay as they are without a transcript', () => {
    const cues = [{ id: 'own', startSeconds: 0, endSeconds: 1, text: 'Own' }]
    // `toBe` asks for the very same array, not an equal copy.
    expect(captionTimingFields(caption({ transcript: undefined, cues }), clip(0, 9, 0), FPS).cues).toBe(cues)
  })
})

// The clip shows its source from timeline frame 10. The second row rounds both ends to 25 and
// still gets one frame; the third is cut at the clip's end; the last lies wholly behind it.
it.each([
  [0, 1, { from: 10, to: 40 }],
  [0.5, 0.501, { from: 25, to: 26 }],
  [1.5, 9, { from: 55, to: 60 }],
  [8, 9, null],
])('finds the frames of %d to %d seconds', (start, end, frames) => {
  expect(captionFramesOf(clip(10, 60, 0), start, end, FPS)).toEqual(frames)
})
