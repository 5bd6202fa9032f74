/*
 * Turns small timelines into compositions and checks the cues that a subtitle file would get from
 * them. The shared composition covers sources, order, markup and clipping at the end; a second one
 * covers languages and a line that a cut divides.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { collectCompositionCues } from './composition-cues'
import { convertTimelineToComposition } from './export-composition'

const cue = (startSeconds: number, endSeconds: number, text: string) => ({
  id: text,
  startSeconds,
  endSeconds,
  text,
})
const item = (id: string, fields: object) =>
  ({ id, trackId: 'V1', from: 0, durationInFrames: 90, label: id, ...fields }) as TimelineItem

/**
 * The film lasts 90 / 30 = 3 seconds. The spoken item starts at second 1, so 'late' would run from
 * 2 to 10 but is cut to 3, while 'after the end' would start at 6 and drops out.
 */
const composition = convertTimelineToComposition({
  fps: 30,
  width: 320,
  height: 180,
  tracks: [],
  transitions: [],
  keyframes: [],
  compositions: [],
  outPoint: 90,
  items: [
    item('title', { type: 'text', text: 'Title', from: 15, durationInFrames: 15 }),
    item('spoken', {
      type: 'subtitle',
      from: 30,
      source: { type: 'transcript' },
      cues: [cue(1, 9, 'late'), cue(0, 1, 'early'), cue(5, 6, 'after the end')],
    }),
    item('imported', {
      type: 'subtitle',
      source: { type: 'subtitle-import' },
      cues: [cue(0, 1, '{\\an8}<font color="red"><I>imp</I>orted</font>')],
    }),
  ],
})

it('tells one language alone, and as one line what a cut has divided', () => {
  const word = (text: string, startSeconds: number) => ({
    id: text,
    text,
    startSeconds,
    endSeconds: startSeconds + 0.5,
  })
  // `beside` holds the word on the other side of the cut, timed from this piece's own start, hence
  // the -0.5 in the second piece.
  const piece = (from: number, said: string, other: string, later: number) =>
    item(said, {
      type: 'subtitle',
      from,
      durationInFrames: 15,
      source: { type: 'transcript' },
      cues: [{ ...cue(0, 0.5, said), words: [word(said, 0)], beside: [word(other, later)] }],
    })
  const german = { type: 'subtitle', source: { type: 'subtitle-import' }, sourceLabel: 'Deutsch' }
  const film = convertTimelineToComposition({
    fps: 30,
    width: 320,
    height: 180,
    tracks: [],
    transitions: [],
    keyframes: [],
    compositions: [],
    items: [
      piece(0, 'So', 'we', 0.5),
      piece(15, 'we', 'So', -0.5),
      item('german', { ...german, cues: [cue(0, 1, 'Also wir')] }),
    ],
  })
  // The first piece tells both words and reaches to the end of 'we' at second 1. The second tells
  // nothing, as the line's first word isn't its own.
  expect(collectCompositionCues(film, 'captions', '')).toEqual([
    { startSeconds: 0, endSeconds: 1, text: 'So we' },
  ])
  expect(collectCompositionCues(film, 'captions', 'Deutsch').map(({ text }) => text)).toEqual(['Also wir'])
})

it.each([
  ['all', ['0-1 <i>imp</i>orted', '0.5-1 Title', '1-2 early', '2-3 late']],
  ['captions', ['0-1 <i>imp</i>orted', '1-2 early', '2-3 late']],
  ['transcript', ['1-2 early', '2-3 late']],
] as const)('tells %s words of the film in their order', (source, expected) => {
  const cues = collectCompositionCues(composition, source)
  expect(cues.map(({ startSeconds, endSeconds, text }) => `${startSeconds}-${endSeconds} ${text}`)).toEqual(
    expected,
  )
})
