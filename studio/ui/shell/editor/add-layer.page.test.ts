/*
 * Checks on the real stores that a composition lands at the playhead, can be placed a second time,
 * and is not offered while it is open.
 */
import { beforeEach, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { addComposition, placeableCompositions, placeComposition } from './add-layer'

beforeEach(() => fillTimeline({ items: [makeClip('A', 'V1', 0, 100)] }))

it('places a composition anew, but never inside itself', () => {
  addComposition()
  // addComposition has entered the new composition, the only one there is.
  expect(placeableCompositions()).toEqual([])
  CompositionNavigationStore.getState().leaveTo(0)
  const [composition] = placeableCompositions()
  PlaybackStore.getState().setCurrentFrame(30)
  placeComposition(composition!)
  const clips = ItemsStore.getState().items.filter((item) => item.compositionId === composition!.id)
  // The clip at 0 came with addComposition, the one at 30 from placeComposition.
  expect(clips.map(({ from }) => from)).toEqual([0, 30])
})
