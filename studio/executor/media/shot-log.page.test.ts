/*
 * Tests the shot log against real workspace files, and the handing on of notes with plain records.
 * The file tests share one workspace and one project, so the second starts with the log that the
 * first wrote.
 */
import { beforeAll, expect, it } from 'vitest'
import { currentWorkspaceRoot } from '@/storage/session'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { listWorkspaceEntries, writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import type { ShotLogRecord, ShotRecord } from '../records'
import { changeShotLog, readShotLog } from './shot-log'
import { keepNotes } from './shot-notes'

const FOLDER = ['projects', 'film', 'authoring']

beforeAll(async () => {
  await openTestWorkspace()
})

it('keeps what two calls write at once', async () => {
  const add = (assetId: string) =>
    changeShotLog('film', (log) => {
      log.assets[assetId] = { assetId } as ShotLogRecord
    })
  // Both changes start before either has written. Without the lock, each could read the old log
  // and the later write would drop the other's entry.
  await Promise.all([add('boat'), add('harbour')])
  expect(Object.keys((await readShotLog('film')).assets).sort()).toEqual(['boat', 'harbour'])
})

it('keeps a damaged log beside the new one', async () => {
  const root = currentWorkspaceRoot()
  // JSON that breaks off midway, written over the log of the test before; hence only the pier is
  // left below.
  await writeWorkspaceFile(root, [...FOLDER, 'shot-log.json'], new Blob(['{"assets": {"boat"']))
  await changeShotLog('film', (log) => {
    log.assets.pier = { assetId: 'pier' } as ShotLogRecord
  })
  expect(Object.keys((await readShotLog('film')).assets)).toEqual(['pier'])
  const names = (await listWorkspaceEntries(root, FOLDER)).map(({ name }) => name)
  expect(names.filter((name) => name.startsWith('shot-log.json.damaged-'))).toHaveLength(1)
})

it('gives each note to the shot that shares most with its old one', () => {
  const shot = (start: number, end: number, note?: string) =>
    ({ start, end, ...(note && { note }) }) as ShotRecord
  // The last new shot, 3.9 to 6, shares a full second with both the pier and the gulls, so it gets
  // both notes. The middle one inherits from a shot without a note and stays without.
  const earlier = [shot(0, 2, 'boat'), shot(2, 4), shot(4, 5, 'pier'), shot(5, 6, 'gulls')]
  expect(keepNotes([shot(0, 2.04), shot(2.04, 3.9), shot(3.9, 6)], earlier).map(({ note }) => note)).toEqual([
    'boat',
    undefined,
    'pier; gulls',
  ])
})
