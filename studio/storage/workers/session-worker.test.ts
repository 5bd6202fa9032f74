/*
 * Runs the worker holder against the real session module, with a fake worker that has nothing but
 * a `terminate` to count. Before each test a fresh account and workspace are opened, so the tests
 * can close or replace them freely.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { closeSession, openAccount, openWorkspace } from '../session'
import { createSessionScopedWorker } from './session-worker'

const openFolder = (name: string) =>
  openWorkspace({ root: {} as FileSystemDirectoryHandle, workspaceId: crypto.randomUUID(), name })

const createWorker = vi.fn(() => ({ terminate: vi.fn() }) as unknown as Worker)

beforeEach(() => {
  createWorker.mockClear()
  // The key must be new each time: with that of an account still open, `openAccount` would hand
  // back the same account and end nothing.
  openAccount({ userId: 'one', realm: 'local', key: crypto.randomUUID() })
  openFolder('first')
})

it('keeps one worker for a workspace and ends it with the next one', () => {
  const cleanUp = vi.fn()
  const holder = createSessionScopedWorker({ createWorker, setupWorker: () => cleanUp })
  const worker = holder.getWorker()
  expect(holder.getWorker()).toBe(worker)
  openFolder('second')
  expect(worker.terminate).toHaveBeenCalledOnce()
  expect([cleanUp.mock.calls.length, holder.peekWorker()]).toEqual([1, null])
  // This starts a second worker with the same clean-up. The first `terminate` below runs it, the
  // second finds nothing held, so the count is 1 + 1 = 2.
  expect(holder.getWorker()).not.toBe(worker)
  holder.terminate()
  holder.terminate()
  expect(cleanUp).toHaveBeenCalledTimes(2)
})

it('gives no worker while one ends, nor after the session has closed', () => {
  const whileEnding = vi.fn()
  const holder = createSessionScopedWorker({
    createWorker,
    setupWorker: () => () => {
      try {
        holder.getWorker()
      } catch (error) {
        whileEnding((error as Error).message)
      }
    },
  })
  holder.getWorker()
  holder.terminate()
  expect(whileEnding).toHaveBeenCalledExactlyOnceWith('Worker is terminating')
  closeSession()
  expect(() => holder.getWorker()).toThrow(new DOMException('Session closed', 'AbortError'))
})

it('leaves no worker running when its set-up makes another one', () => {
  let isFirst = true
  const holder = createSessionScopedWorker({
    createWorker,
    setupWorker() {
      if (!isFirst) return
      isFirst = false
      // The first worker ends inside its own set-up and a second takes its place. The outer call
      // then notices that it was replaced and ends the second too, hence one `terminate` each.
      holder.terminate()
      holder.getWorker()
    },
  })
  expect(() => holder.getWorker()).toThrow('Worker closed during setup')
  expect(createWorker.mock.results.map(({ value }) => value.terminate.mock.calls.length)).toEqual([1, 1])
  expect(holder.peekWorker()).toBeNull()
})
