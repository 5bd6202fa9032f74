/*
 * Checks which library operations the schema takes and refuses, and that it can be turned into a
 * JSON schema. The samples sit on the limits, such as a path of eight names against one of nine.
 */
import { expect, it } from 'vitest'
import { z } from 'zod'
import { organizationOperationSchema } from './library'

it('files, labels and tags assets', () => {
  const takes = (operation: unknown) => organizationOperationSchema.safeParse(operation).success
  const names = (count: number) => Array(count).fill('Day')
  const accepted = [
    { type: 'create_folder', path: names(8) },
    { type: 'move_folder', folderId: 'f', parentId: null },
    { type: 'assign_assets', assetIds: ['a'], folderPath: null },
    { type: 'label_asset', assetId: 'a', label: null },
    { type: 'tag_assets', assetIds: ['a'], add: [], remove: [] },
    { type: 'mark_build', sceneId: 's1', status: 'making', progress: 0.5 },
    { type: 'revise_script', note: 'Warmer', voice: null },
  ]
  // Filtering leaves the wrongly handled operations, so a failure prints them instead of a bare
  // false.
  expect(accepted.filter((operation) => !takes(operation))).toEqual([])
  // The blank name is trimmed to nothing and misses the minimum of one character. `parentId` and
  // `remove` may be null or empty respectively, but not absent.
  const refused = [
    { type: 'create_folder', path: names(9) },
    { type: 'create_folder', path: [' '] },
    { type: 'move_folder', folderId: 'f' },
    { type: 'tag_assets', assetIds: ['a'], add: [] },
    { type: 'revise_script', title: 'Without a note' },
    { type: 'save_series', rule: 'Never shout' },
  ]
  expect(refused.filter(takes)).toEqual([])
})

// `toJSONSchema` throws on types that JSON Schema can't express, so a new field that uses one
// fails here.
it('can be published to agents', () => {
  expect(() => z.toJSONSchema(organizationOperationSchema, { io: 'input', target: 'draft-7' })).not.toThrow()
})
