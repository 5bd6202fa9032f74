/*
 * Runs organize_assets through a started agent run and checks both the receipt and the stores
 * behind it. It covers filing and tagging with a repeat that changes nothing, a plan and its
 * script in one call, and the requests that are refused. The library holds one file, shot, and
 * there is no plan at the start of a test.
 */
import { beforeEach, expect, it } from 'vitest'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { HistoryStore } from '@/document/core/history'
import { PlanStore } from '@/document/core/plan-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openEditor, startRun } from '../core/editor-fixture'

const PLAN = {
  type: 'propose_plan',
  title: 'Launch',
  brief: { goal: 'Show it', platform: 'youtube' },
  scenes: [{ beat: 'Open', narration: 'Hello', visual: { kind: 'footage', description: 'A door' } }],
}

// The stores are shared by all tests, so the organization and the plan are emptied and the library
// is set afresh each time.
beforeEach(() => {
  openEditor()
  AssetOrganizationStore.getState().hydrate(null)
  PlanStore.getState().hydrate(null)
  const media = { id: 'shot', fileName: 'footage/shot.mp4', mimeType: 'video/mp4' } as MediaMetadata
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaItems: [media],
    mediaById: { shot: media },
  })
})

/**
 * Starts a new run for each call, so a repeated request is judged by what the stores hold and not
 * by what an earlier run remembers.
 */
const organize = (...operations: object[]) =>
  startRun().call('organize_assets', { summary: 'Organize', operations })

it('files assets in one undo step, and asks for nothing when they lie there already', async () => {
  const operations = [
    { type: 'assign_assets', assetIds: ['shot'], folderPath: ['Interviews', 'Day 1'] },
    { type: 'tag_assets', assetIds: ['shot'], add: ['wide'], remove: [] },
  ]
  const { call, asked } = startRun()
  const receipt = await call('organize_assets', { summary: 'Organize', operations })
  // One path of two names makes two folders, Interviews and the Day 1 inside it.
  expect(receipt).toMatchObject({
    status: 'success',
    data: { organizedAssetIds: ['shot'], folderCount: 2, physicalFilesMoved: false },
  })
  // The details show the bare file name, although the library has it as footage/shot.mp4.
  expect(asked[0]?.details.slice(0, 2)).toEqual([
    'File shot.mp4 in Interviews / Day 1.',
    'Tags for shot.mp4. Add: wide. Remove: none.',
  ])
  // Two operations were sent, yet one undo takes back both.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  expect(await organize(...operations)).toMatchObject({
    status: 'no-op',
    summary: 'The library already matches this organization.',
  })
})

it('writes a plan and its script in one call', async () => {
  const script = { type: 'write_script', scenes: [{ ...PLAN.scenes[0], narration: 'Good day' }] }
  // The script builds on the plan proposed just before it in the same call, which is why the
  // version is already 2 while the history gains one entry.
  expect(await organize(PLAN, script)).toMatchObject({ status: 'success', data: { version: 2 } })
  expect(PlanStore.getState().plan?.scenes).toMatchObject([{ narration: 'Good day' }])
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it.each<[string, object[], string]>([
  [
    'a script without a plan',
    [{ type: 'write_script', scenes: PLAN.scenes }],
    'This project has no plan yet. Propose one first with quobrix plan propose.',
  ],
  [
    'plan and library at once',
    [PLAN, { type: 'create_folder', path: ['New'] }],
    'Plan operations and library operations go in separate calls.',
  ],
  [
    'an asset of another project',
    [{ type: 'label_asset', assetId: 'other', label: 'x' }],
    'An asset is not in this project.',
  ],
])('refuses %s', async (_, operations, message) => {
  // A refusal comes back as a receipt with the status invalid; the call does not throw.
  const receipt = await organize(...operations)
  expect(receipt.status).toBe('invalid')
  expect(receipt.summary).toContain(message)
})
