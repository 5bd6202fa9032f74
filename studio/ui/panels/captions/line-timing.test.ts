/*
 * Checks how pointer and timeline positions become edits of words and lines, and also the grouping
 * into paragraphs and the grades of stroke and shadow. makeCaption builds a caption whose cues and
 * transcript hold the same words on two time scales. buildPhrases joins them at 30 frames per
 * second, so the expected values mix frames of the timeline with seconds of the source.
 */
import { expect, test } from 'vitest'
import type { CaptionCue, CaptionItem } from '@/document/records'
import { buildPhrases, groupPhrases, phraseBounds } from './caption-phrases'
import { borderAt, moveLineEnd } from './line-timing'
import { shadowGrade, shadowOfGrade, strokeGrade } from './stroke-and-shadow'

/** A clip at twice the speed that begins 10 s into its source and at frame 30. */
function makeCaption(lines: readonly { text: string; at: number }[]): CaptionItem {
  // Takes the time scale first, so that both sets of cues get the same ids and texts and differ
  // only in seconds. Each word lasts one second before scaling: the second word of a line at 4
  // runs from 5 to 6.
  const cueOf = (seconds: (at: number) => number) => (line: { text: string; at: number }, index: number) => {
    const words = line.text.split(' ').map((text, word) => ({
      id: `${index}-${word}`,
      text,
      startSeconds: seconds(line.at + word),
      endSeconds: seconds(line.at + word + 1),
    }))
    const [startSeconds, endSeconds] = [words[0]!.startSeconds, words.at(-1)!.endSeconds]
    return { id: `line-${index}`, text: line.text, startSeconds, endSeconds, words } satisfies CaptionCue
  }
  // A word at 1 to 2 is shown from 0.5 to 1 s of the clip, frames 45 to 60, and lies at 11 to 12 s
  // of the source.
  return {
    id: 'captions',
    type: 'subtitle',
    source: { type: 'transcript', clipId: 'talk' },
    from: 30,
    durationInFrames: 300,
    cues: lines.map(cueOf((at) => at / 2)),
    transcript: { cues: lines.map(cueOf((at) => 10 + at)), updatedAt: 0 },
  } as CaptionItem
}

test('a border follows the pointer in the time of the source and leaves both words their least', () => {
  const [phrase] = buildPhrases(makeCaption([{ text: 'one two', at: 0 }]), 30)
  const [one, two] = phrase!.words
  expect([phrase!.startFrame, phrase!.endFrame]).toEqual([30, 60])
  // Three quarters of the 30 frames point at frame 52.5, and three quarters of the 2 s of source
  // give 10 + 1.5 = 11.5. Only the frame is rounded, to 53.
  expect(borderAt(phrase!, one!, two!, 0.75)).toEqual({ frame: 53, seconds: 11.5 })
  // A share above 1 is clamped to the end of the line at 12 s, then held back so that the second
  // word keeps its least length.
  expect(borderAt(phrase!, one!, two!, 7).seconds).toBeCloseTo(11.96)
})

test('an end of a line stops at its neighbour', () => {
  const phrases = buildPhrases(
    makeCaption([
      { text: 'one two', at: 0 },
      { text: 'three', at: 4 },
    ]),
    30,
  )
  const bounds = phraseBounds(phrases, 0)
  // 'three' begins at 4 / 2 = 2 s of the clip, 60 frames after frame 30.
  expect(bounds).toEqual({ minStartFrame: 30, maxEndFrame: 90 })
  // Second 99 is frame 2970 and is cut to 90. The straight line through frame 30 at 10 s and frame
  // 60 at 12 s is carried on past its end: 10 + 60 / 30 × 2 = 14.
  expect(moveLineEnd(phrases[0]!, 'end', 99, bounds, 30)).toMatchObject({ wordId: '0-1', endSeconds: 14 })
  expect(moveLineEnd(phrases[0]!, 'start', 0, bounds, 30)).toMatchObject({ wordId: '0-0', startSeconds: 10 })
})

test('paragraphs end behind sentences and at pauses', () => {
  const texts = ['We came.', 'We saw.', 'Then we', 'left.', 'Later']
  // The lines begin at 0, 2, 4, 6 and 13. 'left.' ends at 7, so 6 s of source pass before 'Later'.
  // The stop after 'We came.' does not end a block, as the first two lines stay together.
  const lines = texts.map((text, at) => ({ text, at: at * 2 + (at === 4 ? 5 : 0) }))
  const blocks = groupPhrases(buildPhrases(makeCaption(lines), 30))
  expect(blocks.map(({ phrases }) => phrases.length)).toEqual([2, 2, 1])
})

test.each([
  [strokeGrade(3), 'large'],
  [shadowGrade(5), 'medium'],
  [shadowOfGrade('small', '#000'), { offsetX: 0, offsetY: 1, blur: 4, color: '#000' }],
  [shadowOfGrade('none', '#000'), { offsetX: 0, offsetY: 0, blur: 0, color: '#000' }],
])('a grade of stroke or shadow: %j', (answer, expected) => {
  expect(answer).toEqual(expected)
})
