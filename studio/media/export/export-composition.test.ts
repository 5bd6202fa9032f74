/*
 * Converts one short timeline with different in and out points and checks what the export keeps:
 * places counted from the in point, the length, the markers, and which clips still open media. The
 * last test follows linked sound, which must not come back from the picture when its own clip
 * falls outside the range or on a guide track.
 */
import { describe, expect, it } from 'vitest'
import { hasOwnSound } from '@/document/core/linked-clips'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, Transition } from '@/document/records'
import { convertTimelineToComposition } from './export-composition'

const track = (id: string, fields = {}) => ({
  ...createTrack({ tracks: [], kind: 'video', order: 0 }),
  id,
  ...fields,
})
const clip = (id: string, from: number, end: number, trackId = 'V1') =>
  ({ id, type: 'video', trackId, from, durationInFrames: end - from, label: id, mediaId: id }) as TimelineItem
/**
 * Centred on the cut at frame 60, its ten frames run from 55 to 65.
 */
const fade = {
  id: 'fade',
  leftClipId: 'b',
  rightClipId: 'c',
  durationInFrames: 10,
  alignment: 0.5,
} as Transition

const timeline = {
  tracks: [track('V1'), track('guides', { guide: true })],
  items: [clip('a', 0, 30), clip('b', 30, 60), clip('c', 60, 90), clip('hint', 0, 200, 'guides')],
  transitions: [fade],
  keyframes: [],
  markers: [{ id: 'm', frame: 50, color: 'red' }],
  fps: 30,
  width: 320,
  height: 180,
  compositions: [],
}

/** Each layer's place, in brackets when it opens no media. */
function layout(range: { inPoint?: number | null; outPoint?: number | null } = {}) {
  const { tracks, durationInFrames, markers } = convertTimelineToComposition({ ...timeline, ...range })
  const places = tracks.flatMap(({ items }) =>
    items.map(({ id, from, mediaId }) => (mediaId ? `${id} ${from}` : `(${id} ${from})`)),
  )
  return { places, durationInFrames, marker: markers?.[0]?.frame }
}

describe('an exported timeline', () => {
  it('is as long as its last clip; guides stay in the editor', () => {
    // The guide's clip runs to frame 200, yet the length stays 90.
    expect(layout()).toEqual({ places: ['a 0', 'b 30', 'c 60'], durationInFrames: 90, marker: 50 })
  })

  it('begins at its in point and opens only the media that it shows', () => {
    // Places move back by 40, so 'a' ended before the range and 'c' begins at 20, after its ten
    // frames. Both keep their place but lose their media.
    expect(layout({ inPoint: 40, outPoint: 50 })).toEqual({
      places: ['(a -40)', 'b -10', '(c 20)'],
      durationInFrames: 10,
      marker: 10,
    })
  })

  it('keeps a clip that only a transition shows', () => {
    // The range ends before 'c' starts at 60, but the fade already shows it from 55.
    expect(layout({ inPoint: 40, outPoint: 57 }).places).toEqual(['(a -40)', 'b -10', 'c 20'])
  })

  it('keeps a picture silent whose sound lies outside', () => {
    const sound = { ...clip('sound', 0, 20, 'A1'), type: 'audio', mediaId: 'film' } as TimelineItem
    const film = { ...clip('film', 0, 90), linkedGroupId: 'pair' }
    const soundingIn = (guide: boolean) => {
      const { tracks } = convertTimelineToComposition({
        ...timeline,
        tracks: [track('V1'), track('A1', { kind: 'audio', guide })],
        items: [film, { ...sound, linkedGroupId: 'pair' }],
        inPoint: 40,
      })
      const items = tracks.flatMap((entry) => entry.items)
      return items.filter((item) => hasOwnSound(item, items)).map(({ id, from }) => `${id} ${from}`)
    }
    // The sound clip ends at frame 20, before the in point, yet it still keeps its linked picture
    // from sounding.
    expect(soundingIn(false)).toEqual(['sound -40'])
    expect(soundingIn(true)).toEqual([])
  })
})
