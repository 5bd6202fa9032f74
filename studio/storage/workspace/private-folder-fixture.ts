import type { Workspace } from '../records'
import { openAccount, openWorkspace } from '../session'
import { SCRATCH_FOLDER } from './paths'
import { currentWorkspaceScope, openScopedFolder } from './storage-scope'

/** For tests: a fresh folder of the browser's private storage. */
export async function makeTestFolder(): Promise<FileSystemDirectoryHandle> {
  const privateStorage = await navigator.storage.getDirectory()
  return privateStorage.getDirectoryHandle(`test-${crypto.randomUUID()}`, { create: true })
}

interface BrokenWrite {
  wasReached(): boolean
  /** Settles once `write` has, or once it is known that it never will. */
  outcomeOf(write: Promise<unknown>): Promise<'done' | 'failed' | 'dead'>
  restore(): void
}

/**
 * Lets the next steps of writing run and breaks the one with this number (from 0): it throws, or, as when the
 * page dies, never ends. Half of the bytes of a broken `write` still arrive.
 */
export function breakWriteAtStep(number: number, way: 'fail' | 'die'): BrokenWrite {
  let count = 0
  let die = () => {}
  const death = new Promise<'dead'>((resolve) => {
    die = () => resolve('dead')
  })
  const restores: (() => void)[] = []

  const wrap = (prototype: object, method: string, counts: (args: unknown[]) => boolean = () => true) => {
    const target = prototype as Record<string, (...args: unknown[]) => Promise<unknown>>
    const original = target[method]!
    target[method] = async function (this: unknown, ...args: unknown[]) {
      if (!counts(args) || count++ !== number) return original.apply(this, args)
      if (method === 'write') {
        const part = args[0] as Blob
        await original.call(this, part.slice(0, Math.floor(part.size / 2)))
      }
      if (way === 'fail') throw new DOMException(`broken at ${method}`, 'QuotaExceededError')
      // The browser gives up the open files of a page that ends.
      if (this instanceof FileSystemWritableFileStream) await this.abort()
      die()
      return new Promise(() => {})
    }
    restores.push(() => {
      target[method] = original
    })
  }

  const creates = (args: unknown[]) => (args[1] as { create?: boolean } | undefined)?.create === true
  wrap(FileSystemDirectoryHandle.prototype, 'getFileHandle', creates)
  wrap(FileSystemFileHandle.prototype, 'createWritable')
  wrap(FileSystemWritableFileStream.prototype, 'write')
  wrap(FileSystemWritableFileStream.prototype, 'close')
  wrap(FileSystemFileHandle.prototype, 'move')

  return {
    wasReached: () => count > number,
    outcomeOf: (write) =>
      Promise.race([
        write.then(
          () => 'done' as const,
          () => 'failed' as const,
        ),
        death,
      ]),
    restore: () => {
      for (const restore of restores) restore()
    },
  }
}

/** Signs somebody in and opens a workspace in a fresh folder, or in the given one as after a new start. */
export async function openTestWorkspace(root?: FileSystemDirectoryHandle): Promise<Workspace> {
  openAccount({ userId: 'test', realm: 'local', key: 'a'.repeat(64) })
  return openWorkspace({
    root: root ?? (await makeTestFolder()),
    workspaceId: crypto.randomUUID(),
    name: 'Test',
  })
}

/** What unfinished work has left in the open workspace. */
export async function scratchFiles(): Promise<string[]> {
  const folder = await openScopedFolder(currentWorkspaceScope(), SCRATCH_FOLDER)
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  return names
}
