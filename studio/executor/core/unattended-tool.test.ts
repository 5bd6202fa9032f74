/*
 * Runs two tools through runToolUnattended on a freshly opened editor: an edit given without a
 * revision, whose commit shows on the track, and a read, whose data comes straight back.
 */
import { beforeEach, expect, it } from 'vitest'
import { spansOnTrack } from '@/document/core/timeline-fixture'
import { openEditor } from './editor-fixture'
import { runToolUnattended } from './unattended-tool'

beforeEach(() => openEditor())

it('edits without anybody to ask', async () => {
  const operations = [{ type: 'delete_clips', itemIds: ['a'] }]
  const done = await runToolUnattended('edit_timeline', { summary: 'Cut', operations }, 'film')
  expect(done).toMatchObject({
    summary: 'Cut',
    details: ['Delete 1 clips, leaving gaps', expect.any(String)],
  })
  expect(spansOnTrack('V1')).toEqual([[100, 200]])
})

// Two clips again, since beforeEach opens the editor anew.
it('reads', async () => {
  expect(await runToolUnattended('list_clips', {}, 'film')).toMatchObject({ data: { total: 2 } })
})
