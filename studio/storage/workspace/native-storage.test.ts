/*
 * Runs the native storage handles, the workspace file helpers and the handle registry against a
 * `MemoryHost` that stands in for the desktop bridge. A test acts through handles or helpers, then
 * checks both what the host holds and which requests it got. The host is new for every test, but
 * the modules under test keep their state between tests, such as known handles and the storage
 * connection.
 */
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { NATIVE_CHUNK_BYTES } from '@quobrix/desktop-bridge/native-storage'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openAccount, openWorkspace } from '../session'
import { getHandle, listWorkspaceHandles, saveHandleRecord } from './handle-registry'
import { MemoryHost, refusal } from './memory-host-fixture'
import { connectStorageSession, handleOfEntry, type NativeStorageDirectoryHandle } from './native-storage'
import { readJson, writeJsonAtomic } from './workspace-files'

let host: MemoryHost
let root: NativeStorageDirectoryHandle

beforeEach(() => {
  host = new MemoryHost()
  globalThis.quobrixDesktop = host as unknown as DesktopBridge
  // The root entry has the same key in every test, so this may be the handle of an earlier one. It
  // holds no host of its own: its requests go to the bridge that is installed when they are made.
  root = handleOfEntry(host.root) as NativeStorageDirectoryHandle
})

afterEach(() => {
  globalThis.quobrixDesktop = undefined
})

it('keeps workspace files through the host, whole ones only', async () => {
  openAccount(host.account)
  openWorkspace({ root, workspaceId: 'w', name: 'W' })
  await writeJsonAtomic(root, ['projects', 'a', 'project.json'], { a: 1 }, undefined, 0)
  expect(host.text('projects/a/project.json')).toBe('{"a":1}')
  // No helper file may be left beside the record after an atomic write.
  expect([...host.files.keys()]).toEqual(['projects/a/project.json'])
  expect(await readJson(root, ['projects', 'a', 'project.json'])).toEqual({ a: 1 })
  expect(await readJson(root, ['projects', 'b', 'project.json'])).toBeNull()

  // Bound, because the replacement below calls it as a bare function and it needs its `this`.
  const storage = host.storage.bind(host)
  host.storage = async (request) => {
    // Thrown before the real `storage` runs, so the refused chunk is missing from `host.requests`,
    // while the abort that follows it is logged.
    if (request.op === 'write-chunk') throw refusal('QuotaExceededError')
    return storage(request)
  }
  const failure = await writeJsonAtomic(root, ['projects', 'a', 'project.json'], { a: 2 }).catch(
    (error) => error,
  )
  expect(failure).toMatchObject({ name: 'QuotaExceededError', message: 'Refused.' })
  expect(host.requests.some(({ op }) => op === 'write-abort')).toBe(true)
  expect(host.text('projects/a/project.json')).toBe('{"a":1}')
  expect([...host.files.keys()]).toHaveLength(1)
})

it('writes large data in pieces, and moves its position as the commands say', async () => {
  const file = await root.getFileHandle('f', { create: true })
  const stream = await file.createWritable()
  await stream.write(new Uint8Array(NATIVE_CHUNK_BYTES + 5).fill(65))
  // Five bytes more than a chunk holds make two requests, the second starting where the first
  // ended.
  const chunks = host.requests.filter((request) => request.op === 'write-chunk')
  expect(chunks.map((request) => [request.position, request.data.byteLength])).toEqual([
    [0, NATIVE_CHUNK_BYTES],
    [NATIVE_CHUNK_BYTES, 5],
  ])
  // From here the content goes `AAA` (position 3), `AAAb` (4), then six zero bytes are added while
  // the position stays 4. The command without data only moves it to 1, the blob gives `AcAb`, and
  // `d` at 0 gives `dcAb` and the zeros.
  await stream.truncate(3)
  await stream.write('b')
  await stream.truncate(10)
  await stream.write({ type: 'write', position: 1 })
  await stream.write(new Blob(['c']))
  await stream.seek(0)
  await stream.write({ type: 'write', data: 'd' })
  await stream.close()
  expect(host.text('f')).toBe('dcAb\0\0\0\0\0\0')
})

it('stands for the same file after a move, and asks nothing about foreign handles', async () => {
  const folder = await root.getDirectoryHandle('sub', { create: true })
  const file = (await root.getFileHandle('f', { create: true })) as FileSystemFileHandle & {
    move(parent: FileSystemDirectoryHandle, name: string): Promise<void>
    requestPermission(options?: object): Promise<PermissionState>
  }
  await file.move(folder, 'g')
  expect(file.name).toBe('g')
  // The very same object: the move filed the handle under its new key, where the entry answered
  // for `g` finds it.
  expect(await folder.getFileHandle('g')).toBe(file)
  await expect(root.getFileHandle('f')).rejects.toMatchObject({ name: 'NotFoundError' })
  expect(await root.resolve(file)).toEqual(['sub', 'g'])
  expect(await file.requestPermission({ mode: 'readwrite' })).toBe('prompt')

  // The count is taken here so that the last check proves that handles without a native entry are
  // turned down before any request.
  const asked = host.requests.length
  const foreign = { kind: 'file', name: 'g' } as FileSystemFileHandle
  expect(await file.isSameEntry(foreign)).toBe(false)
  expect(await root.resolve(foreign)).toBeNull()
  await expect(file.move(foreign as unknown as FileSystemDirectoryHandle, 'h')).rejects.toMatchObject({
    name: 'NotAllowedError',
  })
  expect(host.requests).toHaveLength(asked)
})

it('connects once an account and refuses another one', async () => {
  const account = openAccount({ ...host.account, key: 'c'.repeat(64) })
  // The host still answers with its own key, so the comparison in `connect` fails. The failed
  // attempt is dropped, which lets the next call try again.
  await expect(connectStorageSession(account)).rejects.toMatchObject({ message: 'Account changed' })
  host.account = { ...host.account, key: account.key }
  const [first, second] = await Promise.all([connectStorageSession(account), connectStorageSession(account)])
  expect(first).toBe(second)
  // One for the failed attempt and one that the two parallel calls share.
  expect(host.requests.filter(({ op }) => op === 'connect')).toHaveLength(2)
  // A copy with equal fields is refused too, since accounts are compared by identity.
  await expect(connectStorageSession({ ...account })).rejects.toMatchObject({ name: 'NotAllowedError' })
})

it('remembers picked files in the registry of the host, never handles of the browser', async () => {
  const account = openAccount({ ...host.account, key: 'c'.repeat(64) })
  host.account = { ...host.account, key: account.key }
  openWorkspace({ root, workspaceId: 'w', name: 'W' })
  const handle = await root.getFileHandle('clip.mp4', { create: true })
  const picked = { kind: 'media', id: 'm', handle, name: 'clip.mp4', pickedAt: 1, lastSeenSize: 5 } as const
  await saveHandleRecord(picked)
  expect(await getHandle('media', 'm')).toMatchObject({ handle, lastSeenSize: 5, workspaceId: 'w' })
  expect(await listWorkspaceHandles()).toEqual([])
  const foreign = { ...picked, handle: { kind: 'file', name: 'x' } as FileSystemFileHandle }
  await expect(saveHandleRecord(foreign)).rejects.toThrow(
    'Browser handles cannot be saved in native storage.',
  )
  // The foreign handle was refused before a record reached the host.
  expect(host.records).toHaveLength(1)
})
