/*
 * Checks that duplicated layers get new tracks in the stacking order of their originals, and that
 * track settings go along.
 */
import { expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Track } from '@/document/records'
import { duplicateLayers } from './layer-copies'

it('stacks copies as their originals, on tracks of the same kind', async () => {
  const audioEq = { outputGainDb: 3 } as Track['audioEq']
  // The track orders differ from the order in which the ids are passed below, so a copy that
  // merely followed the call would fail.
  fillTimeline({
    items: [
      makeClip('box', 'V3', 0, 50),
      makeClip('title', 'V1', 0, 50),
      makeClip('sketch', 'V2', 0, 50),
      makeClip('song', 'A1', 0, 50),
    ],
    tracks: { V1: { order: 0 }, V2: { order: 1, guide: true }, V3: { order: 2 }, A1: { order: 3, audioEq } },
  })
  // Noted before the call, so that the new tracks can be told by their ids.
  const { tracks } = ItemsStore.getState()
  await duplicateLayers(['box', 'song', 'title', 'sketch'])
  const { items, tracks: after } = ItemsStore.getState()
  const copies = after.filter((track) => !tracks.some(({ id }) => id === track.id))
  const copyOf = (label: string) => {
    // A copy shares its original's label, so the last match is taken.
    const { trackId } = items.findLast((item) => item.label === label)!
    return copies.find(({ id }) => id === trackId)!
  }
  const labels = ['box', 'song', 'title', 'sketch'].sort((a, b) => copyOf(a).order - copyOf(b).order)
  expect(labels).toEqual(['title', 'sketch', 'box', 'song'])
  expect(copyOf('sketch').guide).toBe(true)
  expect(copyOf('song').audioEq).toEqual(audioEq)
})
