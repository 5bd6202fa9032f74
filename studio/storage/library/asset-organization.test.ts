/*
 * Runs the library's organization operations on small hand-made organizations and checks the
 * results by value and by identity. The first two tests call the pure functions alone. The third
 * goes through the shared stores and the editor history, so it sets up their state first. The last
 * one covers filtering, sorting and the remembered list.
 */
import { expect, it } from 'vitest'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { AssetOrganization, Project } from '@/document/records'
import type { MediaMetadata } from '../records'
import {
  applyOrganizationOperations,
  discardDeletedAssetOrganization,
  filterAndSortAssets,
  folderPath,
  type LibraryOperation,
  setAssetOrganization,
  validateAssetOrganization,
} from './asset-organization'

const EMPTY: AssetOrganization = { folders: [], assets: [] }

/**
 * Knows just the media a and b, so an operation on another asset id is refused.
 */
const apply = (organization: AssetOrganization, ...operations: LibraryOperation[]) =>
  applyOrganizationOperations(organization, operations, ['a', 'b']).next

it('files, labels and tags assets, and keeps the old value when nothing changes', () => {
  const path = ['Shots', 'Day 1']
  const filed = apply(
    EMPTY,
    { type: 'assign_assets', assetIds: ['a', 'b'], folderPath: path },
    { type: 'assign_assets', assetIds: ['b'], folderPath: ['shots'] },
    { type: 'label_asset', assetId: 'a', label: 'Opening' },
    { type: 'tag_assets', assetIds: ['a'], add: ['wide', 'dawn'], remove: ['dawn'] },
  )
  expect(filed.folders.map(({ name }) => name)).toEqual(path)
  const [a, b] = filed.assets
  expect(a).toMatchObject({ assetId: 'a', label: 'Opening', tags: ['wide'] })
  expect([a!, b!].map(({ folderId }) => folderPath(filed, folderId!))).toEqual([path, ['Shots']])
  // Both operations ask for what is already there. The result has to be the very same object,
  // since that identity is what tells callers to record no undo step.
  expect(
    apply(
      filed,
      { type: 'create_folder', path },
      { type: 'tag_assets', assetIds: ['a'], add: ['wide'], remove: [] },
    ),
  ).toBe(filed)
  // With no folder, label or tags left, b loses its whole entry.
  const unfiled = apply(filed, { type: 'assign_assets', assetIds: ['b'], folderPath: null })
  expect(unfiled.assets.map(({ assetId }) => assetId)).toEqual(['a'])
})

/**
 * Shots and the inner shots differ only in case, which is allowed because they have different
 * parents. The asset in side makes that folder impossible to delete.
 */
const NESTED: AssetOrganization = {
  folders: [
    { id: 'top', parentId: null, name: 'Shots' },
    { id: 'inner', parentId: 'top', name: 'shots' },
    { id: 'side', parentId: null, name: 'Music' },
  ],
  assets: [{ assetId: 'a', folderId: 'side', label: null, tags: [] }],
}

it.each<[string, LibraryOperation, string]>([
  ['a folder that is gone', { type: 'rename_folder', folderId: 'x', name: 'y' }, 'no longer exists'],
  ['a name twice', { type: 'rename_folder', folderId: 'side', name: 'SHOTS' }, 'unique within their parent'],
  ['a move into itself', { type: 'move_folder', folderId: 'top', parentId: 'inner' }, 'cannot lie in itself'],
  ['a parent that is gone', { type: 'move_folder', folderId: 'top', parentId: 'x' }, 'no longer exists'],
  ['a folder with a folder', { type: 'delete_folder', folderId: 'top' }, 'No media was deleted.'],
  ['a folder with assets', { type: 'delete_folder', folderId: 'side' }, 'No media was deleted.'],
  ['an unknown asset', { type: 'label_asset', assetId: 'x', label: 'y' }, 'no longer in this project'],
])('refuses %s', (_what, operation, reason) => {
  expect(() => apply(NESTED, operation)).toThrow(reason)
  // The fixture has to be valid by itself, so that a refusal comes from the operation and not from
  // the starting point.
  expect(() => validateAssetOrganization(NESTED)).not.toThrow()
})

it('forgets a deleted asset in every step, so that undo goes on', () => {
  CurrentProjectStore.setState({ currentProject: { id: 'p' } as Project })
  // The id must equal the one handed to the discard below, which otherwise returns without doing
  // anything.
  AssetOrganizationStore.setState({ projectId: 'p', organization: EMPTY })
  // The history is shared state; emptied here, it holds just the two steps that follow.
  HistoryStore.getState().clearHistory()
  const file = (assetId: string) => {
    // Read afresh on each call, so that filing b builds on the organization that already holds a.
    const { organization } = AssetOrganizationStore.getState()
    const operation = { type: 'assign_assets' as const, assetIds: [assetId], folderPath: ['Shots'] }
    setAssetOrganization(applyOrganizationOperations(organization, [operation], ['a', 'b']))
  }
  const filed = () => AssetOrganizationStore.getState().organization.assets.map(({ assetId }) => assetId)
  file('a')
  file('b')
  discardDeletedAssetOrganization('p', ['a'])
  expect(filed()).toEqual(['b'])
  const steps = ['undo', 'undo', 'redo', 'redo'] as const
  // Each pair steps first and reads the assets afterwards. The states were none, a, then a and b;
  // without a they are none, none and b. Two undos and two redos therefore give none, none, none,
  // b, and a step with no visible change in assets still counts as taken.
  expect(steps.map((direction) => [stepEditorHistory(direction), filed()])).toEqual([
    [true, []],
    [true, []],
    [true, []],
    [true, ['b']],
  ])
})

it('filters and sorts by what the person sees', () => {
  const media = (id: string, fileName: string, fileSize: number, createdAt: number) =>
    ({ id, fileName, fileSize, createdAt, mimeType: 'video/mp4', tags: [] }) as unknown as MediaMetadata
  // File name, size and date each give a different order, so a mixed-up sort key would show.
  const items = [media('a', 'z.mp4', 1, 1), media('b', 'm.mp4', 3, 2), media('c', 'b.mp4', 2, 3)]
  const assets = [{ assetId: 'a', folderId: 'side', label: 'Alps', tags: ['wide'] }]
  const organization = { ...NESTED, assets }
  const list = (...options: [Parameters<typeof filterAndSortAssets>[2], 'name'?]) =>
    filterAndSortAssets(items, organization, options[0], undefined, options[1]).map(({ id }) => id)
  // The label Alps stands in for z.mp4, which moves a from last place to first.
  expect(list({}, 'name')).toEqual(['a', 'c', 'b'])
  expect(list({})).toEqual(['a', 'b', 'c'])
  expect(list({ folderId: null })).toEqual(['b', 'c'])
  expect(list({ query: ' alp' })).toEqual(['a'])
  expect(list({ tag: 'wide' })).toEqual(['a'])
  const shown = filterAndSortAssets(items, organization, {}, 'video', 'size')
  expect(shown.map(({ id }) => id)).toEqual(['b', 'c', 'a'])
  // The two filter objects are different literals with equal contents, and still the same array
  // comes back.
  expect(filterAndSortAssets(items, organization, {}, 'video', 'size')).toBe(shown)
})
