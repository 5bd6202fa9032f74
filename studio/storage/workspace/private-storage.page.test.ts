import { beforeAll, expect, it, vi } from 'vitest'
import { requestSessionSwitch } from '../session-switch'
import { openTestWorkspace } from './private-folder-fixture'
import {
  checkStoragePath,
  createCacheFileAccess,
  currentWorkspaceScope,
  jobScope,
  readScopedFile,
  resolveStorageFile,
  scopedWritableStream,
  sharedRoot,
  workspaceBindingOf,
  writeScopedFile,
} from './storage-scope'
import { initializeWorkerStorage } from './worker-storage'

// A page serves one workspace for its life, so the tests share it; the last one closes it.
beforeAll(async () => {
  await openTestWorkspace()
})

/**
 * Refusal goes by form, not by where a path leads: `a/../b` would stay inside the folder and is
 * refused all the same.
 */
const BAD_PATHS = ['', '..', 'a/../b', './a', 'a//b', 'a:b', 'a\\b', '/a', 'a\u0001']

it('refuses paths that could leave the folder', async () => {
  const scope = currentWorkspaceScope()
  for (const path of BAD_PATHS) {
    // The second argument of `expect` names the path in the message, as the loop would otherwise
    // hide which one failed.
    expect(() => checkStoragePath(path), path).toThrow('Invalid OPFS path')
    await expect(writeScopedFile(scope, path, new Blob(['x'])), path).rejects.toThrow('Invalid OPFS path')
  }
  await expect(resolveStorageFile(scope, 'folder/')).rejects.toThrow('Invalid OPFS path: missing filename')
  expect(checkStoragePath('a/b.c')).toEqual(['a', 'b.c'])
})

it('keeps files in the folder of account and workspace', async () => {
  const scope = currentWorkspaceScope()
  expect(scope.id).toMatch(/^workspace:a{64}:[0-9a-f-]{36}$/)
  await writeScopedFile(scope, 'proxies/x/meta.json', new Blob(['{}']))
  expect(await (await readScopedFile(scope, 'proxies/x/meta.json'))?.text()).toBe('{}')
  expect(await readScopedFile(scope, 'nothing/here')).toBeNull()
  const privateStorage = await navigator.storage.getDirectory()
  const path = await privateStorage.resolve(await resolveStorageFile(scope, 'proxies/x/meta.json'))
  // The id `workspace:<account key>:<workspace id>` loses its first part, and the other two become
  // nested folders.
  expect(path?.join('/')).toBe(
    `quobrix-studio-private/${scope.id.split(':').slice(1).join('/')}/proxies/x/meta.json`,
  )
})

it('opens the root once, and again after a failure', async () => {
  const open = vi.fn(async () => navigator.storage.getDirectory())
  open.mockRejectedValueOnce(new Error('busy'))
  const getRoot = sharedRoot(new AbortController().signal, () => {}, open)
  await expect(getRoot()).rejects.toThrow('busy')
  // Two calls share one handle, so with the failed call before them, three calls open the root
  // twice.
  expect(await getRoot()).toBe(await getRoot())
  expect(open).toHaveBeenCalledTimes(2)
})

it('keeps cache files in the workspace folder that belongs to the scope', async () => {
  const scope = currentWorkspaceScope()
  const cache = createCacheFileAccess(scope)
  await cache.writeJson(['media', 'm', 'cache', 'a.json'], { a: 1 })
  expect(await (await cache.read(['media', 'm', 'cache', 'a.json']))?.text()).toContain('"a": 1')
  await cache.remove(['media', 'm', 'cache', 'a.json'])
  // Removing what is already gone must succeed.
  await cache.remove(['media', 'm', 'cache', 'a.json'])
  expect(await cache.read(['media', 'm', 'cache', 'a.json'])).toBeNull()
  await expect(cache.read([])).rejects.toThrow('A cache file path is required')
  await expect(cache.read(['a/b'])).rejects.toThrow('Invalid OPFS path segment')

  // An id without a workspace binding turns the cache off quietly: the write resolves, yet nothing
  // can be read back.
  const foreign = createCacheFileAccess({ ...scope, id: 'headless:x' })
  await foreign.write(['x'], new Blob(['x']))
  expect(await foreign.read(['x'])).toBeNull()
  expect(workspaceBindingOf({ ...scope, id: 'headless:x' })).toBeNull()
})

it('refuses a worker that answers for another scope or belongs to one', async () => {
  const scope = currentWorkspaceScope()
  const answer = (reply: object) => {
    const worker = new EventTarget() as Worker
    worker.terminate = vi.fn()
    // The reply goes to the port that was passed along, whatever the message says.
    worker.postMessage = ((_message: unknown, [port]: [MessagePort]) =>
      port.postMessage(reply)) as Worker['postMessage']
    return worker
  }
  const impostor = answer({ success: true, scopeId: 'another' })
  await expect(initializeWorkerStorage(impostor, scope)).rejects.toThrow('Worker storage identity mismatch')
  expect(impostor.terminate).toHaveBeenCalledOnce()

  const bound = answer({ success: true, scopeId: scope.id })
  // Binding the same worker to the same scope twice at once is fine; another scope is refused from
  // then on.
  await Promise.all([initializeWorkerStorage(bound, scope), initializeWorkerStorage(bound, scope)])
  await expect(initializeWorkerStorage(bound, { ...scope, id: 'another' })).rejects.toThrow('already bound')

  // Has to come before the call, so that its timeout runs on the fake clock.
  vi.useFakeTimers()
  const silent = answer({})
  silent.postMessage = () => {}
  const waiting = initializeWorkerStorage(silent, scope)
  // Attached before the clock moves, or the rejection would come while nobody handles it.
  const outcome = expect(waiting).rejects.toThrow('OPFS worker initialization timed out')
  await vi.advanceTimersByTimeAsync(30_000)
  await outcome
  vi.useRealTimers()
  expect(silent.terminate).toHaveBeenCalledOnce()
})

it('gives up its work when the person leaves', async () => {
  const scope = currentWorkspaceScope()
  const file = await resolveStorageFile(scope, 'film.mp4', { create: true })
  const stream = scopedWritableStream(await file.createWritable(), scope)
  const writer = stream.getWriter()
  // `closed` rejects too when the stream is aborted; unhandled, that would fail the run.
  writer.closed.catch(() => {})
  await writer.write(new Uint8Array(10))
  const job = new AbortController()
  // Ends with its own signal, while the scope it was made from remains current.
  const ending = jobScope(scope, job.signal)
  job.abort()
  expect(() => ending.assertCurrent()).toThrow('Storage job cancelled or session closed')

  await requestSessionSwitch({ reason: 'test', complete() {} })
  await expect(writer.write(new Uint8Array(10))).rejects.toMatchObject({ name: 'AbortError' })
  // Written bytes reach the file only on close, so an aborted stream leaves it empty despite the
  // ten bytes accepted before.
  expect((await file.getFile()).size).toBe(0)
  expect(() => currentWorkspaceScope()).toThrow()
})
