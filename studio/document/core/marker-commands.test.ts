/*
 * Runs the marker commands against the real stores and reads the results back from them. Every
 * test starts from one clip whose source would begin at frame 60, and the expected offsets count
 * from there.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore } from './history'
import { ItemsStore } from './items-store'
import {
  addMarker,
  attachMarkerTrigger,
  markerOrigin,
  moveMarker,
  removeMarkerTrigger,
  setInPoint,
  setOutPoint,
  updateMarker,
} from './marker-commands'
import { MarkersStore } from './markers-store'
import { fillTimeline, makeClip } from './timeline-fixture'

const marker = (id: string) => MarkersStore.getState().markers.find((entry) => entry.id === id)

// The clip starts at 100 and shows its source from frame 40, hence the origin 100 - 40 = 60.
beforeEach(() => fillTimeline({ items: [makeClip('a', 'V1', 100, 200, { sourceStart: 40 })] }))

it('keeps the moment of its clip that a marker stands for', () => {
  const id = addMarker(120.4, undefined, 'Beat', { clipId: 'a', note: 'here' })
  expect(marker(id)).toEqual({
    id,
    frame: 120,
    color: '#3B82F6',
    label: 'Beat',
    note: 'here',
    clipId: 'a',
    clipOffset: 60,
  })
  // Trimming ten frames off the start moves `from` and `sourceStart` together, so the origin stays
  // 110 - 50 = 60 and the stored offset still leads to frame 120.
  ItemsStore.getState()._updateItem('a', { from: 110, sourceStart: 50, durationInFrames: 90 })
  expect(markerOrigin(ItemsStore.getState().items[0]!) + 60).toBe(120)

  moveMarker(id, 130)
  expect(marker(id)).toMatchObject({ frame: 130, clipOffset: 70 })
  // Without its clip the marker must lose the offset as well, since there is nothing left to count
  // from.
  updateMarker(id, { clipId: undefined })
  expect(marker(id)).not.toHaveProperty('clipOffset')
  // Adding, moving and updating make one step each; the direct change of the item store makes
  // none.
  expect(HistoryStore.getState().undoStack).toHaveLength(3)
})

it('drops the list of triggers with its last one', () => {
  const id = addMarker(10)
  const trigger = attachMarkerTrigger(id, { kind: 'cut', itemId: 'a' })
  expect(marker(id)?.triggers).toEqual([{ id: trigger, kind: 'cut', itemId: 'a' }])
  removeMarkerTrigger(id, trigger)
  expect(marker(id)).not.toHaveProperty('triggers')
})

it('clears a point that the other one passes', () => {
  setInPoint(20)
  setOutPoint(80)
  // 90 lies behind the out point at 80, so the newly set point stays and the older one goes.
  setInPoint(90)
  expect(MarkersStore.getState()).toMatchObject({ inPoint: 90, outPoint: null })
  setOutPoint(30)
  expect(MarkersStore.getState()).toMatchObject({ inPoint: null, outPoint: 30 })
})
