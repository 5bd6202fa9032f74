/*
 * Checks that deleting a medium removes its clips beyond the reach of undo, while an unrelated
 * step made earlier can still be undone.
 */
import { expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { deleteMediaWithClips } from './delete-media'

it('takes the clips of a deleted medium away for good, and leaves the other steps', async () => {
  // Resolves at once, so the clips are removed without any real storage.
  MediaLibraryStore.setState({ deleteMediaBatch: async () => {} })
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 50, { mediaId: 'film' }),
      makeClip('b', 'V1', 50, 90, { mediaId: 'other' }),
    ],
  })
  updateItem('b', { label: 'Renamed' })
  await deleteMediaWithClips(['film'])
  expect(HistoryStore.getState().undoStack.map(({ type }) => type)).toEqual(['UPDATE_ITEM'])
  stepEditorHistory('undo')
  // Undo took back the rename alone: `b` has its first label again and `a` stays away.
  expect(ItemsStore.getState().items.map(({ id, label }) => [id, label])).toEqual([['b', 'b']])
})
