/*
 * Checks the summary of a video's style on small made-up timelines: how clips fall into lanes,
 * what counts towards colours, fonts and sound, and how captions are measured.
 */
import { expect, test } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { MediaMetadata } from '@/storage/records'
import { makeComposition, makeLayer, makeView } from '../review-fixture'
import { summarizeStyle } from './series-style'

const song = { id: 'song', fileName: 'strings.mp3' } as MediaMetadata
const talk = { id: 'talk', attribution: { provider: 'Quobrix avatar', author: 'Ada' } } as MediaMetadata

/**
 * The change overrides parts of the view, such as its tracks or compositions, while both media
 * records are there in each test.
 */
function styleOf(items: TimelineItem[], change: Partial<ReturnType<typeof makeView>> = {}) {
  return summarizeStyle({ ...makeView(items, change), mediaById: { song, talk } })
}

test('a video is read by lanes, with what it uses most first', () => {
  const inner = makeLayer('inner', 'text', { color: '#FF0000', fontFamily: 'Anton' })
  const { look, flow, sound } = styleOf(
    [
      makeLayer('shot', 'video', { durationInFrames: 90 }),
      makeLayer('cut', 'video', { from: 60, durationInFrames: 60 }),
      makeLayer('face', 'video', { from: 200, mediaId: 'talk' }),
      makeLayer('title', 'text', { color: '#ff0000ff', fontFamily: 'Inter' }),
      makeLayer('box', 'shape', { fillColor: '#00ff00', strokeColor: '#0000ff00' }),
      makeLayer('scene', 'composition', { compositionId: 'c' }),
      makeLayer('music', 'audio', { trackId: 'A1', mediaId: 'song', durationInFrames: 900 }),
    ],
    { compositionById: new Map([['c', makeComposition('c', [inner])]]) },
  )
  // Red is written in two ways and counts twice as one colour, so it leads; the stroke with zero
  // alpha is left out. The fonts tie at one use each and stay in the order they were met.
  expect(look).toEqual({ colors: ['#ff0000', '#00ff00'], fonts: ['Inter', 'Anton'] })
  expect(sound).toEqual({ presenter: { name: 'Ada' }, music: { name: 'strings.mp3', mediaId: 'song' } })
  // The music is the last to end: 900 frames at 30 a second.
  expect(flow.seconds).toBe(30)
  expect(flow.lanes.map(({ kind, clips }) => [kind, clips])).toEqual([
    ['presenter', 1],
    ['footage', 2],
    ['graphics', 2],
    ['titles', 1],
    ['music', 1],
  ])
  // The shots cover frames 0 to 90 and 60 to 120. Merged they are one span of 120 frames, so the
  // overlap is not counted twice and 4 seconds remain.
  expect(flow.lanes[1]).toEqual({ kind: 'footage', clips: 2, seconds: 4, spans: [[0, 4]] })
})

test('hidden tracks add nothing to the look, muted ones nothing to the sound', () => {
  const items = [
    makeLayer('title', 'text', { color: '#ff0000' }),
    makeLayer('music', 'audio', { trackId: 'A1', mediaId: 'song', soundRole: 'music' }),
  ]
  const { tracks } = makeView(items)
  // Each track is both hidden and muted, which takes out the title by the first and the music by
  // the second.
  const off = tracks.map((track) => ({ ...track, visible: false, muted: true }))
  expect(styleOf(items, { tracks: off })).toEqual({
    sound: {},
    look: { colors: [], fonts: [] },
    flow: { seconds: 0, lanes: [] },
  })
})

test('captions tell their look, their language and how many words show together', () => {
  const cue = (id: string, text: string, startSeconds: number) => ({
    id,
    text,
    startSeconds,
    endSeconds: startSeconds + 1,
  })
  const captions = makeLayer('captions', 'subtitle', {
    cues: [cue('a', 'One two three', 0), cue('b', 'Four', 5)],
    transcript: { cues: [], updatedAt: 0, language: 'de' },
    captionPresentation: {
      recipeId: 'clean-highlight',
      recipeVersion: 1,
      fontSizeMultiplier: 1.2,
      position: { xPercent: 50, yPercent: 80 },
    },
  })
  const { look, flow, sound } = styleOf([captions])
  expect(look.captionLook).toMatchObject({ id: 'clean-highlight', fontSizeMultiplier: 1.2, yPercent: 80 })
  // The pages hold 3 and 1 words. Of an even number the upper middle one is taken as the median,
  // here 3.
  expect(flow.captionWords).toEqual({ min: 1, median: 3, max: 3 })
  expect(sound.language).toEqual({ code: 'de', name: 'German' })
})
