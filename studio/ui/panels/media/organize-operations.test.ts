/*
 * Checks which library operations come from a person's choice, one table row per rule. Each row
 * changes a few fields of a neutral choice and lists the exact operations expected, in order.
 */
import { expect, test } from 'vitest'
import type { AssetOrganization } from '@/document/records'
import { type OrganizeChoice, organizeOperations } from './organize-operations'

/**
 * Night lies in Shoot, so choosing it by id must give the full path of two names.
 */
const organization: AssetOrganization = {
  folders: [
    { id: 'shoot', parentId: null, name: 'Shoot' },
    { id: 'night', parentId: 'shoot', name: 'Night' },
  ],
  assets: [],
}
/**
 * Taken alone, this choice yields no operations: the folder is kept, there are no tags, and with
 * two assets the label is ignored.
 */
const nothing: OrganizeChoice = {
  assetIds: ['a', 'b'],
  folder: '__keep',
  newFolder: '',
  label: '',
  addTags: '',
  removeTags: '',
}

test.each<[string, Partial<OrganizeChoice>, object[]]>([
  ['several assets share no name', { label: 'Pier' }, []],
  [
    'one asset leaves its folder and its name',
    { assetIds: ['a'], folder: '__root', label: '  ' },
    [
      { type: 'assign_assets', assetIds: ['a'], folderPath: null },
      { type: 'label_asset', assetId: 'a', label: null },
    ],
  ],
  [
    'a folder is named with those it lies in',
    { folder: 'night' },
    [{ type: 'assign_assets', assetIds: ['a', 'b'], folderPath: ['Shoot', 'Night'] }],
  ],
  [
    'a new folder may lie in others',
    { folder: '__new', newFolder: 'Sound / Wild/' },
    [{ type: 'assign_assets', assetIds: ['a', 'b'], folderPath: ['Sound', 'Wild'] }],
  ],
  [
    'tags stand between commas',
    { addTags: ' b-roll,, dusk ', removeTags: 'raw' },
    [{ type: 'tag_assets', assetIds: ['a', 'b'], add: ['b-roll', 'dusk'], remove: ['raw'] }],
  ],
])('%s', (_, choice, operations) => {
  // `toEqual` compares the whole list, so an operation too many fails a row as well.
  expect(organizeOperations({ ...nothing, ...choice }, organization)).toEqual(operations)
})
