/*
 * Exercises the planning behind header drags and the overview strip on small made-up timelines.
 * The drag cases check which tracks go along, which clip moves a drop gives, and what a drop
 * beyond the section's edge adds. The strip cases check which clip shows when, and how shots,
 * sections and markers are trimmed and numbered. The functions under test return plans, so the
 * cases compare return values and need no store.
 */
import { describe, expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Track } from '@/document/records'
import {
  moveTracksToNewEdgeTracks,
  overviewShotSpans,
  overviewStripEntries,
  reorderTrackMoves,
  startTrackReorder,
} from './track-reorder'

/**
 * The first letter of the id decides the kind: a capital A gives an audio track, anything else a
 * video track. Since fields are spread last, they win over these defaults.
 */
const track = (id: string, order: number, fields: Partial<Track> = {}) =>
  ({ id, name: id, order, kind: id.startsWith('A') ? 'audio' : 'video', height: 64, ...fields }) as Track

const clips = ['a', 'b', 'c', 'd'].map((id) => makeClip(`on-${id}`, id, 10, 20))

describe('tracks dragged by their headers', () => {
  it('take the selected ones of their section along', () => {
    const tracks = [track('V2', 0), track('V1', 1), track('A1', 2)]
    // The selection is listed out of row order and includes an audio track, so the result shows
    // both the sorting by rows and the limit to one kind.
    const drag = (anchorTrackId: string) =>
      startTrackReorder({ tracks, anchorTrackId, selectedTrackIds: ['A1', 'V1', 'V2'] })
    expect(drag('V1')).toEqual({
      kind: 'video',
      sectionTrackIds: ['V2', 'V1'],
      draggedTrackIds: ['V2', 'V1'],
    })
    expect(drag('gone')).toBeNull()
  })

  it('move their clips between the rows', () => {
    const moves = (draggedTrackIds: string[], insertIndex: number) =>
      reorderTrackMoves({ sectionTrackIds: ['a', 'b', 'c', 'd'], draggedTrackIds, insertIndex, items: clips })
    // Taking b and c to the end gives the order a, d, b, c. Read against the fixed rows a to d,
    // the clip of d lands on b, that of b on c and that of c on d, while a needs no move.
    expect(moves(['b', 'c'], 4)).toEqual([
      { id: 'on-b', from: 10, trackId: 'c' },
      { id: 'on-c', from: 10, trackId: 'd' },
      { id: 'on-d', from: 10, trackId: 'b' },
    ])
    // For b at place 1, the indexes 1 and 2 are the gaps right before and right after it, so both
    // leave the order as it was.
    expect(moves(['b'], 2)).toEqual([])
    expect(moves(['b'], 1)).toEqual([])
  })

  it('get new tracks beyond the edge, in their order and with their heights', () => {
    const tracks = [track('V2', 0, { height: 40 }), track('V1', 1, { height: 90 }), track('A1', 2)]
    const items = [makeClip('high', 'V2', 0, 10), makeClip('low', 'V1', 5, 10)]
    // The dragged ids are given bottom first, which must not turn the new tracks round.
    const plan = moveTracksToNewEdgeTracks({ tracks, kind: 'video', draggedTrackIds: ['V1', 'V2'], items })!
    const trackOf = (id: string) =>
      plan.tracks.find((entry) => entry.id === plan.updates.find((move) => move.id === id)?.trackId)!
    expect([trackOf('high').height, trackOf('low').height]).toEqual([40, 90])
    expect(trackOf('high').order).toBeLessThan(trackOf('low').order)
    // A lower order is a higher row, so a negative one lies above V2, the former top row.
    expect(trackOf('low').order).toBeLessThan(0)
    // Three old tracks and two new ones: the emptied tracks stay.
    expect(plan.tracks).toHaveLength(5)
    expect(moveTracksToNewEdgeTracks({ tracks, kind: 'audio', draggedTrackIds: ['V1'], items })).toBeNull()
  })
})

describe('the overview strip', () => {
  const tracks = [track('V2', 0), track('V1', 1), track('A1', 2)]
  // The last two numbers are the first frame and the end frame, not a duration.
  const below = makeClip('below', 'V1', 0, 100)
  const above = makeClip('above', 'V2', 40, 60)
  const sound = makeClip('sound', 'A1', 0, 200)

  it('shows the front-most shot of each stretch', () => {
    const spans = (list: Track[]) =>
      overviewShotSpans(list, [below, above, sound]).map(({ from, to, item }) => [from, to, item.id])
    expect(spans(tracks)).toEqual([
      [0, 40, 'below'],
      [40, 60, 'above'],
      [60, 100, 'below'],
    ])
    const hidden = tracks.map((entry) => (entry.id === 'V2' ? { ...entry, visible: false } : entry))
    expect(spans(hidden)).toEqual([[0, 100, 'below']])
  })

  it('numbers the shots found within a clip, the sections of sound and nameless markers', () => {
    const logged: Record<string, { from: number; to: number }[]> = {
      below: [
        { from: -10, to: 30 },
        { from: 30, to: 70 },
        { from: 70, to: 200 },
      ],
      above: [{ from: 40, to: 60 }],
      sound: [
        { from: 90, to: 200 },
        { from: 0, to: 90 },
      ],
    }
    // Without V2 the lower clip is in front over its whole length, 0 to 100.
    const strip = overviewStripEntries({
      tracks: tracks.slice(1),
      items: [below, sound],
      markers: [
        { id: 'm', frame: 5, color: '#fff' },
        { id: 'n', frame: 9, color: '#fff', label: 'Drop' },
      ],
      loggedSpans: (item) => logged[item.id] ?? [],
    })
    // Logged spans reach beyond the clip on both sides, so -10 becomes 0 and 200 becomes 100.
    expect(strip.shots.map(({ label, from, to }) => [label, from, to])).toEqual([
      ['below · 1', 0, 30],
      ['below · 2', 30, 70],
      ['below · 3', 70, 100],
    ])
    // The spans were logged in reverse, so numbering has to follow the sorting by time.
    expect(strip.sections.map(({ label, from }) => [label, from])).toEqual([
      ['Section 1', 0],
      ['Section 2', 90],
    ])
    expect(strip.markers.map((marker) => marker.label)).toEqual(['Marker 1', 'Drop'])
  })
})
