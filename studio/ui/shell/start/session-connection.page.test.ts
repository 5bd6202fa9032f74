/*
 * Follows a workspace change through real storage: a folder that is refused, then one that is
 * taken, and finally the reopening that finds it.
 */
import { expect, test, vi } from 'vitest'
import { openAccount } from '@/storage/session'
import { registerSessionSaver, requestSessionSwitch, subscribeSessionSwitch } from '@/storage/session-switch'
import { openActiveWorkspace } from '@/storage/workspace/active-workspace'
import { makeTestFolder } from '@/storage/workspace/private-folder-fixture'
import { connectSession, SessionConnectionStore, takeWorkspaceFolder } from './session-connection'

test('a picked folder takes the place of the open workspace, once that is saved', async () => {
  await connectSession('somebody')
  const { account, workspace } = SessionConnectionStore.getState()
  if (!account || workspace?.state !== 'open') throw new Error('No workspace is open.')

  const flush = vi.fn(async () => {})
  registerSessionSaver({ flush })
  // The subfolder already holds a file that isn't the studio's, so the folder is refused. That
  // check comes before the switch, which is why nothing was flushed.
  const foreign = await makeTestFolder()
  const taken = await foreign.getDirectoryHandle('Quobrix Studio', { create: true })
  await taken.getFileHandle('letter.txt', { create: true })
  await expect(takeWorkspaceFolder(foreign)).rejects.toThrow('cannot be the workspace')
  expect(flush).not.toHaveBeenCalled()

  const loadPage = vi.fn()
  // Asks for a second switch while the first is under way. One flush and one `loadPage` show that
  // both end as a single departure.
  const stop = subscribeSessionSwitch(() => {
    stop()
    void requestSessionSwitch({ reason: 'test', complete: loadPage })
  })
  const folder = await makeTestFolder()
  await takeWorkspaceFolder(folder)
  expect([flush.mock.calls.length, loadPage.mock.calls.length]).toEqual([1, 1])
  expect(account.signal.aborted).toBe(true)

  // The old account has been aborted, so it is opened afresh, as a new page would do.
  const next = await openActiveWorkspace(openAccount(account))
  expect(next).toMatchObject({ state: 'open', workspace: { name: folder.name } })
})
