/*
 * Carries out what the page asks of files and folders without reading or writing their content.
 * The page names things by entries, a grant with a path below it, and `GrantTable.resolve` turns
 * them into disk paths after checking the scope, the right to write and that the path stays inside
 * the grant. The helpers then work on that path and answer with entries or plain values, so no
 * absolute path goes back to the page. A failure is thrown.
 */
import type { BigIntStats } from 'node:fs'
import { mkdir, open, readdir, realpath, rename, rm, stat, unlink } from 'node:fs/promises'
import { relative, sep } from 'node:path'
import {
  type NativeEntry,
  type NativeStorageRequest,
  OUTDATED_FILE,
} from '@quobrix/desktop-bridge/native-storage'
import { newReason } from '@/base/text-error'
import { withFileLock } from '@/headless/lib/file-lock'
import { isContained } from '@/headless/lib/http-security'
import { isEntryName } from './contained-path'
import type { GrantTable } from './grant-table'
import { isMissingFile, refusal, StorageError } from './storage-refusal'

type EntryRequest = Extract<
  NativeStorageRequest,
  { op: 'child' | 'list' | 'remove' | 'resolve' | 'same' | 'permission' | 'move' }
>

/** What the page's handles ask of files and folders, apart from their content. */
export async function answerEntryRequest(grants: GrantTable, request: EntryRequest): Promise<unknown> {
  const { entry } = request
  switch (request.op) {
    case 'child':
      return findChild(grants, request)
    case 'list':
      return listFolder(grants, entry)
    case 'remove':
      return removeChild(grants, request)
    case 'move':
      return moveFile(grants, request)
    case 'permission':
      return request.mode === 'read' || grants.grantOf(entry).isWritable ? 'granted' : 'denied'
    case 'same':
      // Compared by real path, so a link and its target, or two grants of one folder, count as the
      // same.
      return (await realPathOf(grants, entry)) === (await realPathOf(grants, request.other))
    case 'resolve': {
      const folder = await realPathOf(grants, entry)
      const other = await realPathOf(grants, request.other)
      if (!isContained(folder, other)) return null
      // For `/films` and `/films/a/b.mp4` this gives `['a', 'b.mp4']`. For the folder itself
      // `relative` gives an empty text, which the filter drops, leaving an empty list.
      return relative(folder, other).split(sep).filter(Boolean)
    }
  }
}

/** A move leaves it as it is. */
export function versionOf({ ino, mtimeNs, size }: BigIntStats): string {
  // Needs bigint stats: plain ones have no `mtimeNs`. Inode 42 with 5 bytes changed at 1000 ns
  // gives `42 1000 5`.
  return [ino, mtimeNs, size].join(' ')
}

async function findChild(
  grants: GrantTable,
  { entry, name, kind, create }: Extract<EntryRequest, { op: 'child' }>,
): Promise<NativeEntry> {
  const child = { ...entry, path: [...entry.path, name], kind, name }
  // Asking to create needs a writable grant, even where the child exists already.
  const path = await grants.resolve(child, { toWrite: create, mayBeMissing: create })
  if (create) {
    // An entry of either kind may be there already; which one shows below.
    await (kind === 'directory' ? mkdir(path) : open(path, 'wx').then((file) => file.close())).catch(
      (error: NodeJS.ErrnoException) => {
        if (error.code !== 'EEXIST') throw error
      },
    )
  }
  if ((await kindOf(path)) !== kind) {
    throw new StorageError('TypeMismatchError', newReason('errors.otherEntry'))
  }
  return child
}

async function listFolder(grants: GrantTable, entry: NativeEntry): Promise<NativeEntry[]> {
  const folder = await grants.resolve(entry)
  const found = await readdir(folder, { withFileTypes: true })
  const children = await Promise.all(
    found.map(async (child) => {
      const { name } = child
      // `containedPath` would refuse such a name when the page hands it back.
      if (!isEntryName(name)) return null
      const kind = child.isSymbolicLink()
        ? await kindOfLink(grants, entry, name)
        : child.isDirectory()
          ? 'directory'
          : child.isFile() && 'file'
      return kind ? { ...entry, path: [...entry.path, name], kind, name } : null
    }),
  )
  return children.filter((child) => child !== null)
}

/** Nothing for a link that leads out or nowhere: the page could do nothing with it. */
async function kindOfLink(
  grants: GrantTable,
  entry: NativeEntry,
  name: string,
): Promise<NativeEntry['kind'] | null> {
  try {
    return await kindOf(await grants.resolve({ ...entry, path: [...entry.path, name] }))
  } catch {
    // One bad link must not fail the list of the whole folder.
    return null
  }
}

async function removeChild(
  grants: GrantTable,
  { entry, name, recursive }: Extract<EntryRequest, { op: 'remove' }>,
): Promise<void> {
  const path = await grants.resolve({ ...entry, path: [...entry.path, name] }, { toWrite: true })
  // The folders before the last name are real already, so a different real path means that the
  // last name is a link. The link goes and its target stays; without this test `readdir` below
  // would look into the target.
  if ((await kindOf(path)) === 'file' || (await realpath(path)) !== path) return unlink(path)
  if (recursive) return rm(path, { recursive: true })
  if ((await readdir(path)).length > 0) {
    throw new StorageError('InvalidModificationError', newReason('errors.folderFilled'))
  }
  // `rm` refuses a folder without `recursive`, even an empty one.
  await rm(path, { recursive: true })
}

async function moveFile(
  grants: GrantTable,
  { entry, parent, name, basis }: Extract<EntryRequest, { op: 'move' }>,
): Promise<NativeEntry> {
  // An empty path is the root of the grant, and moving it would leave the grant pointing at
  // nothing.
  if (entry.path.length === 0) throw refusal()
  // Session and grant come from the parent, so a file can move from one grant to another. Both
  // ends then have to be writable.
  const moved: NativeEntry = { ...parent, path: [...parent.path, name], kind: entry.kind, name }
  const from = await grants.resolve(entry, { toWrite: true })
  const to = await grants.resolve(moved, { toWrite: true, mayBeMissing: true })
  // Without a basis the move replaces a file that is there already.
  if (basis === undefined) await rename(from, to)
  else {
    // Version check and rename share one lock. Otherwise another holder of this lock could write
    // in between, and its change would be lost.
    await withFileLock(to, async () => {
      if ((await findVersion(to)) !== basis) {
        throw new StorageError(OUTDATED_FILE, newReason('errors.fileOutdated'))
      }
      // The wait for the lock can outlast the scope, so it is checked once more right before the
      // disk changes.
      grants.assertCurrent()
      await rename(from, to)
    })
  }
  return moved
}

/**
 * Null for a missing file. It equals no version text, so a move based on an old version is refused
 * once its destination was deleted.
 */
async function findVersion(path: string): Promise<string | null> {
  try {
    return versionOf(await stat(path, { bigint: true }))
  } catch (error) {
    if (isMissingFile(error)) return null
    throw error
  }
}

async function realPathOf(grants: GrantTable, entry: NativeEntry): Promise<string> {
  // `resolve` leaves a link at the end of the path unfollowed; this follows it.
  return realpath(await grants.resolve(entry))
}

/**
 * `stat` follows links, so a link to a folder is a directory. Whatever is no folder counts as a
 * file.
 */
async function kindOf(path: string): Promise<NativeEntry['kind']> {
  return (await stat(path)).isDirectory() ? 'directory' : 'file'
}
