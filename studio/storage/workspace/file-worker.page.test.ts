/*
 * Writes 120 media into a test workspace, more than the 100 file accesses after which
 * `isForFileWorker` sends media paths to the worker. It then watches the page's directory handle
 * methods while it writes, reads, lists and removes.
 */
import { expect, it, vi } from 'vitest'
import { closeWorkspace } from '../session'
import { openTestWorkspace } from './private-folder-fixture'
import {
  listWorkspaceEntries,
  readDirectoryFiles,
  readWorkspaceFile,
  removeEntry,
  writeWorkspaceFile,
} from './workspace-files'

it('reaches the files of many media without a handle of the page', async () => {
  const { root } = await openTestWorkspace()
  const pathOf = (at: number) => ['media', `m${at}`, 'cache', 'peaks.bin']
  const write = (at: number) => writeWorkspaceFile(root, pathOf(at), new Uint8Array([at]))
  for (let at = 0; at < 120; at++) await write(at)

  // The spies start only now, because the first hundred accesses may use handles of the page.
  const handles = [
    vi.spyOn(FileSystemDirectoryHandle.prototype, 'getDirectoryHandle'),
    vi.spyOn(FileSystemDirectoryHandle.prototype, 'getFileHandle'),
    vi.spyOn(FileSystemDirectoryHandle.prototype, 'entries'),
  ]
  await write(120)
  const bytes = await (await readWorkspaceFile(root, pathOf(120)))!.arrayBuffer()
  expect([...new Uint8Array(bytes)]).toEqual([120])
  expect(await readDirectoryFiles(root, ['media', 'm7', 'cache'])).toMatchObject([{ name: 'peaks.bin' }])
  expect(await listWorkspaceEntries(root, ['media'])).toHaveLength(121)
  // A folder that still holds something is refused unless `recursive` is set, and the error keeps
  // its name on the way back from the worker.
  await expect(removeEntry(root, ['media', 'm7'])).rejects.toMatchObject({
    name: 'InvalidModificationError',
  })
  await removeEntry(root, ['media', 'm7'], { recursive: true })
  expect(await readWorkspaceFile(root, pathOf(7))).toBeNull()
  for (const handle of handles) expect(handle).not.toHaveBeenCalled()

  closeWorkspace()
  await expect(write(8)).rejects.toThrow('Workspace root')
})
