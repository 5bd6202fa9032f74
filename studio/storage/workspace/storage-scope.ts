/*
 * Decides which private storage a page or worker uses, and guards the file work in it against the
 * scope closing. The scope lives in module state: it is either bound once from outside or derived
 * from the open workspace on first use, and later calls get the same object. It carries an id, an
 * abort signal, a check that throws and a root folder that is opened on demand; the helpers ask
 * the check around their steps and let waits reject on the signal. Cache files lie elsewhere, in
 * the workspace folder itself, and need a scope that matches the open workspace.
 */
import { lastOf } from '@/base/known-entries'
import type { Account, StorageScope, Workspace, WorkspaceFileScope } from '../records'
import {
  assertAccountCurrent,
  assertWorkspaceCurrent,
  currentWorkspace,
  storageClosedError,
  WorkspaceScopeClosedError,
  workspaceFileScope,
} from '../session'
import { backgroundWorkSignal, isSessionClosing } from '../session-switch'
import { assertStorageSegment, checkStoragePath } from './paths'
import type { FileContent } from './replace-file'
import {
  makeFolder,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

export { assertStorageSegment, checkStoragePath }

const PRIVATE_FOLDER = 'quobrix-studio-private'

/** A page or worker serves one scope for its life: another account or workspace needs a new page. */
let documentScope: StorageScope | null = null
/**
 * Tells the two kinds of scope apart: null beside a set `documentScope` means that the scope was
 * bound from outside, a workspace means that it was derived from that one.
 */
let scopeWorkspace: Workspace | null = null

/** The private storage of the open account and workspace; in a bound worker the scope that it was given. */
export function currentWorkspaceScope(): StorageScope {
  if (documentScope && !scopeWorkspace) {
    documentScope.assertCurrent()
    return documentScope
  }
  const workspace = currentWorkspace()
  if (!workspace) throw new WorkspaceScopeClosedError()
  if (scopeWorkspace && scopeWorkspace !== workspace) throw storageClosedError()
  // If making the scope throws, both variables stay as they were and a later call can try again.
  documentScope ??= makeWorkspaceScope(workspace)
  scopeWorkspace = workspace
  documentScope.assertCurrent()
  return documentScope
}

/** The private storage of one engine document; from then on the page's own scope. */
export function createHeadlessScope(
  id: string,
  signal: AbortSignal,
  assertCurrent: () => void,
  folders: readonly string[],
): StorageScope {
  return bindDocumentScope({
    id,
    signal,
    assertCurrent,
    getRoot: sharedRoot(signal, assertCurrent, () => openPrivateFolder(folders, assertCurrent)),
  })
}

/** What was made of the media of a workspace that no longer holds any. */
export async function removePrivateFiles({ key }: Account, workspaceId: string): Promise<void> {
  await removeEntry(await navigator.storage.getDirectory(), [PRIVATE_FOLDER, key, workspaceId], {
    recursive: true,
  })
}

/** For a page or worker that has no workspace of its own. */
export function bindDocumentScope(scope: StorageScope): StorageScope {
  // A scope derived from a workspace counts as well, so binding has to come before the first
  // successful call of `currentWorkspaceScope`.
  if (documentScope) throw new Error('Worker storage initialization is missing or already bound')
  documentScope = scope
  return scope
}

/** The scope that this worker was bound to, if any. */
export function boundDocumentScope(): StorageScope | null {
  return scopeWorkspace ? null : documentScope
}

/** Ends with the job too. */
export function jobScope(scope: StorageScope, signal: AbortSignal): StorageScope {
  // Keeps the id, so the job shares locks and the workspace binding with its parent. Ending the
  // job leaves the parent scope open.
  return {
    id: scope.id,
    signal: AbortSignal.any([scope.signal, signal]),
    assertCurrent() {
      scope.assertCurrent()
      if (signal.aborted) throw storageClosedError()
    },
    getRoot: () => scope.getRoot(),
  }
}

/** Rejects as soon as the scope closes. */
export function guardScopeWait<T>(scope: StorageScope, wait: Promise<T>): Promise<T> {
  // The check is handed over without its object, so a scope's `assertCurrent` must not rely on
  // `this`.
  return guardWait(scope.signal, scope.assertCurrent, wait)
}

export async function resolveStorageFile(
  scope: StorageScope,
  path: string,
  options: { create?: boolean } = {},
): Promise<FileSystemFileHandle> {
  const { folders, fileName } = splitFilePath(path)
  let folder = await scope.getRoot()
  for (const name of folders) {
    scope.assertCurrent()
    // Without `create`, a missing folder rejects here and nothing is made on the way.
    folder = await folder.getDirectoryHandle(name, { create: options.create })
  }
  scope.assertCurrent()
  return folder.getFileHandle(fileName, { create: options.create })
}

/** Made when it is missing. */
export async function openScopedFolder(
  scope: StorageScope,
  path: string,
): Promise<FileSystemDirectoryHandle> {
  const names = checkStoragePath(path)
  const root = await scope.getRoot()
  // Closing the scope ends the wait, not the work: folders may still be made after the caller has
  // got the error.
  return guardScopeWait(scope, makeFolder(root, names))
}

export async function readScopedFile(scope: StorageScope, path: string): Promise<File | null> {
  const names = checkStoragePath(path)
  return guardScopeWait(scope, readWorkspaceFile(await scope.getRoot(), names))
}

/** Makes folders on the way; an earlier file stays whole until the new one is. */
export async function writeScopedFile(scope: StorageScope, path: string, data: FileContent): Promise<void> {
  const { folders, fileName } = splitFilePath(path)
  await writeWorkspaceFile(await scope.getRoot(), [...folders, fileName], data, lockScopeOf(scope))
}

export async function removeScopedFile(scope: StorageScope, path: string): Promise<void> {
  const names = checkStoragePath(path)
  const root = await scope.getRoot()
  scope.assertCurrent()
  await removeEntry(root, names, { recursive: true })
}

/** One task a name at a time, across tabs and workers of the same scope. */
export function withScopedLock<T>(scope: StorageScope, name: string, task: () => Promise<T>): Promise<T> {
  return withWorkspaceLock(name, task, lockScopeOf(scope))
}

function lockScopeOf({ id, signal, assertCurrent }: StorageScope): WorkspaceFileScope {
  return { lockKey: `private:${id}`, signal, assertCurrent }
}

/** Gives the file up when the scope closes. */
export function scopedWritableStream(
  file: FileSystemWritableFileStream,
  scope: StorageScope,
): WritableStream {
  // Aborting this takes the listener off the scope's signal, so a finished stream is not held by a
  // scope that lives on.
  const watching = new AbortController()
  const giveUp = async () => {
    watching.abort()
    await file.abort().catch(() => {})
  }
  const runStep = async (step: () => Promise<void>) => {
    try {
      scope.assertCurrent()
      await guardScopeWait(scope, step())
    } catch (error) {
      // Any failed step gives up the whole file; the error then goes on to the stream, which takes
      // no further chunks.
      await giveUp()
      throw error
    }
  }
  return new WritableStream({
    async start(controller) {
      const close = () => {
        void giveUp()
        controller.error(storageClosedError())
      }
      // A signal that has already aborted fires no event any more, so this case is handled by
      // hand.
      if (scope.signal.aborted) close()
      else scope.signal.addEventListener('abort', close, { once: true, signal: watching.signal })
    },
    write: (chunk) => runStep(() => file.write(chunk)),
    async close() {
      // Watching ends after the close, so a scope that closes in the meantime still gives the file
      // up.
      await runStep(() => file.close())
      watching.abort()
    },
    async abort(reason) {
      watching.abort()
      await file.abort(reason)
    },
  })
}

/** The workspace folder that belongs to a scope. */
export function workspaceBindingOf(
  scope: StorageScope,
): { root: FileSystemDirectoryHandle; assertCurrent(): void } | null {
  const workspace = currentWorkspace()
  // A headless scope has an id of another form and gets null, even while a workspace is open.
  if (!workspace || scope.id !== workspaceScopeId(workspace)) return null
  return {
    root: workspace.root,
    assertCurrent() {
      scope.assertCurrent()
      assertWorkspaceCurrent(workspace)
    },
  }
}

export interface CacheFileAccess {
  read(path: readonly string[]): Promise<File | null>
  write(path: readonly string[], data: Blob | BufferSource): Promise<void>
  writeJson(path: readonly string[], value: unknown): Promise<void>
  remove(path: readonly string[], recursive?: boolean): Promise<void>
}

/** Cache files in the workspace folder; without one, reads find nothing and writes do nothing. */
export function createCacheFileAccess(scope: StorageScope): CacheFileAccess {
  const withRoot = async <T>(
    path: readonly string[],
    step: (root: FileSystemDirectoryHandle) => Promise<T>,
  ): Promise<T | null> => {
    scope.assertCurrent()
    if (path.length === 0) throw new Error('A cache file path is required')
    path.forEach(assertStorageSegment)
    const binding = workspaceBindingOf(scope)
    // Null here means no workspace folder; for `read` it looks the same as a missing file, and the
    // writing methods drop it.
    if (!binding) return null
    const result = await step(binding.root)
    scope.assertCurrent()
    return result
  }
  return {
    read: (path) => withRoot(path, (root) => readWorkspaceFile(root, path)),
    async write(path, data) {
      await withRoot(path, (root) => writeWorkspaceFile(root, path, data, workspaceFileScope(root, scope)))
    },
    async writeJson(path, value) {
      await withRoot(path, (root) => writeJsonAtomic(root, path, value, scope))
    },
    async remove(path, recursive = false) {
      await withRoot(path, (root) => removeEntry(root, path, { recursive }))
    },
  }
}

/** Opens a scope's root once; a failed opening is forgotten. */
export function sharedRoot(
  signal: AbortSignal,
  assertCurrent: () => void,
  open: () => Promise<FileSystemDirectoryHandle>,
): StorageScope['getRoot'] {
  // Callers that come at the same time share this one promise, and so does everybody after it has
  // succeeded.
  let opening: Promise<FileSystemDirectoryHandle> | null = null
  return async () => {
    assertCurrent()
    if (!opening) {
      const current = open()
      opening = current
      current.catch(() => {
        // Forgets the opening only if it is still the current one, so a late failure cannot throw
        // away a newer try.
        if (opening === current) opening = null
      })
    }
    return guardWait(signal, assertCurrent, opening)
  }
}

function makeWorkspaceScope(workspace: Workspace): StorageScope {
  const { account, workspaceId } = workspace
  const assertCurrent = () => {
    if (isSessionClosing()) throw storageClosedError()
    assertWorkspaceCurrent(workspace)
    assertAccountCurrent(account)
  }
  assertCurrent()
  const folders = [PRIVATE_FOLDER, account.key, workspaceId].map(assertStorageSegment)
  // Whichever of the three ends first closes the scope; once aborted, the combined signal stays
  // so.
  const signal = AbortSignal.any([account.signal, workspace.signal, backgroundWorkSignal()])
  return {
    id: workspaceScopeId(workspace),
    signal,
    assertCurrent,
    getRoot: sharedRoot(signal, assertCurrent, () => openPrivateFolder(folders, assertCurrent)),
  }
}

function workspaceScopeId(workspace: Workspace): string {
  // `workspaceBindingOf` compares this text to match a scope with the open workspace, so both have
  // to build it here.
  return `workspace:${workspace.account.key}:${workspace.workspaceId}`
}

async function openPrivateFolder(
  folders: readonly string[],
  assertCurrent: () => void,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory()
  for (const name of folders) {
    assertCurrent()
    folder = await folder.getDirectoryHandle(assertStorageSegment(name), { create: true })
  }
  return folder
}

function guardWait<T>(signal: AbortSignal, assertCurrent: () => void, wait: Promise<T>): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const close = () => reject(storageClosedError())
    const settle = () => signal.removeEventListener('abort', close)
    try {
      assertCurrent()
    } catch (error) {
      // Nobody will wait for this promise now; without a handler its failure would be reported as
      // an unhandled rejection.
      wait.catch(() => {})
      reject(error)
      return
    }
    signal.addEventListener('abort', close, { once: true })
    wait.then(
      (value) => {
        settle()
        try {
          // The check can fail without the signal having fired, so a value that arrives too late
          // is turned into an error.
          assertCurrent()
          resolve(value)
        } catch (error) {
          reject(error)
        }
      },
      (error) => {
        settle()
        reject(error)
      },
    )
  })
}

function splitFilePath(path: string): { folders: string[]; fileName: string } {
  // A trailing slash names a folder, so it is refused before the path is split. Of the names
  // cache, film and a.bin, the last becomes the file and the other two its folders.
  if (typeof path === 'string' && path.endsWith('/')) throw new Error('Invalid OPFS path: missing filename')
  const names = checkStoragePath(path)
  return { folders: names.slice(0, -1), fileName: lastOf(names) }
}
