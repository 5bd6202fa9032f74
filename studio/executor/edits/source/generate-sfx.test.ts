/*
 * Changes a clip while generate_sfx is importing its sound, and checks that the call still
 * succeeds and reports the asset.
 */
import { expect, it } from 'vitest'
import { updateItem } from '@/document/core/item-commands'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openEditor, startRun } from '../../core/editor-fixture'

it('tells of a sound that it made for the library, also when the person edits meanwhile', async () => {
  openEditor()
  MediaLibraryStore.setState({
    // The rename happens inside the import, so the document changes between planning and commit.
    async importMediaFromFile() {
      updateItem('a', { label: 'Renamed' })
      return [{ id: 'made' } as MediaMetadata]
    },
  })
  expect(await startRun().call('generate_sfx', { kind: 'click' })).toMatchObject({
    status: 'success',
    data: { asset: { assetId: 'made' } },
  })
})
