/*
 * Runs the whole path of a compound clip that no longer fits: wrap a clip, change its length
 * inside, leave, and fit the wrapper. The second clip on the track shows that what follows moves
 * along. The edits are wired once before the tests run.
 */
import { beforeAll, expect, it } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { wireEdits } from '../../wire-edits'
import { trimItem } from '../clips/trim'
import { fitCompoundClips } from './compound-fit'

beforeAll(wireEdits)

it.each([
  ['longer', 40, [50, 190]],
  ['shorter', -30, [50, 120]],
])('a compound clip whose contents became %s is named, and can be fitted to them', (_, frames, fitted) => {
  CompositionsStore.getState().setCompositions([])
  fillTimeline({ items: [makeClip('film', 'V1', 50, 150), makeClip('next', 'V1', 150, 250)] })
  const { enterComposition, leaveTo } = CompositionNavigationStore.getState()
  const open = () => CompositionNavigationStore.getState()
  enterComposition(createCompoundClip('Scene', ['film']) as string)
  leaveTo(0)
  // Leaving without an edit must name no clip, or the check after the trim would prove nothing.
  expect(open().outdatedClipIds).toEqual([])

  enterComposition(CompositionsStore.getState().compositions[0]!.id)
  trimItem(ItemsStore.getState().items[0]!.id, 'end', frames)
  leaveTo(0)
  const { outdatedClipIds } = open()
  expect(outdatedClipIds).toEqual(
    ItemsStore.getState().items.flatMap(({ id, compositionId }) => (compositionId ? [id] : [])),
  )
  fitCompoundClips(outdatedClipIds)
  // The film starts with 100 frames at 50. With 40 more it ends at 190 and the next clip spans 190
  // to 290; with 30 fewer they meet at 120. The next clip keeps its 100 frames either way.
  expect(spansOnTrack('V1')).toEqual([fitted, [fitted[1]!, fitted[1]! + 100]])
})
