import { describe, expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Track } from '@/document/records'
import { moveTracksToNewEdgeTracks, reorderTrackMoves, startTrackReorder } from './track-reorder'

const track = (id: string, order: number, fields: Partial<Track> = {}) =>
  ({ id, name: id, order, kind: id.startsWith('A') ? 'audio' : 'video', height: 64, ...fields }) as Track

const clips = ['a', 'b', 'c', 'd'].map((id) => makeClip(`on-${id}`, id, 10, 20))

describe('tracks dragged by their headers', () => {
  it('take the selected ones of their section along', () => {
    const tracks = [track('V2', 0), track('V1', 1), track('A1', 2)]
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
    expect(moves(['b', 'c'], 4)).toEqual([
      { id: 'on-b', from: 10, trackId: 'c' },
      { id: 'on-c', from: 10, trackId: 'd' },
      { id: 'on-d', from: 10, trackId: 'b' },
    ])
    expect(moves(['b'], 2)).toEqual([])
    expect(moves(['b'], 1)).toEqual([])
  })

  it('get new tracks beyond the edge, in their order and with their heights', () => {
    const tracks = [track('V2', 0, { height: 40 }), track('V1', 1, { height: 90 }), track('A1', 2)]
    const items = [makeClip('high', 'V2', 0, 10), makeClip('low', 'V1', 5, 10)]
    const plan = moveTracksToNewEdgeTracks({ tracks, kind: 'video', draggedTrackIds: ['V1', 'V2'], items })!
    const trackOf = (id: string) =>
      plan.tracks.find((entry) => entry.id === plan.updates.find((move) => move.id === id)?.trackId)!
    expect([trackOf('high').height, trackOf('low').height]).toEqual([40, 90])
    expect(trackOf('high').order).toBeLessThan(trackOf('low').order)
    expect(trackOf('low').order).toBeLessThan(0)
    expect(plan.tracks).toHaveLength(5)
    expect(moveTracksToNewEdgeTracks({ tracks, kind: 'audio', draggedTrackIds: ['V1'], items })).toBeNull()
  })
})
