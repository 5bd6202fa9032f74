/*
 * Turns a folder that a person picked into the workspace folder of one account, and tells where it
 * is. The work goes from the outside in: container folder, container marker, `accounts`, the
 * account's folder, and the workspace marker last. Each step accepts what an earlier run finished,
 * so a run that stopped halfway is continued by the next one. The marker files decide whose a
 * folder is, and a folder with unknown content is refused, not taken over. The location is read
 * back from the manifest on disk, also right after it was written.
 */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { access, lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type {
  AccountContainerManifest,
  AccountOwner,
  PersonalWorkspaceManifest,
} from '@quobrix/desktop-bridge/native-storage'
import {
  CONTAINER_FOLDER,
  CONTAINER_MARKER,
  isContainerManifest,
  isWorkspaceManifestOf,
  WORKSPACE_MARKER,
} from '@quobrix/desktop-bridge/workspace-markers'
import { newReason } from '@/base/text-error'
import { containedPath } from './contained-path'
import { isUnfinishedFile, readIntactJson, writeJsonFileAtomic } from './json-file'
import { isMissingFile, refusal, StorageError } from './storage-refusal'

export interface WorkspaceLocation {
  /** The real path of the folder with `projects` and `media`. */
  root: string
  name: string
  workspaceId: string
  /** Milliseconds since the epoch. */
  pickedAt: number
}

/**
 * Read, write and enter for the owner alone. It counts for folders made here; one that exists
 * already keeps its mode.
 */
const PRIVATE_FOLDER = 0o700
/** What the system puts into folders by itself. */
const SYSTEM_FILES = new Set(['.DS_Store'])

/**
 * Finds or makes the account's workspace in a picked folder. `assertCurrent` throws once the account has gone, which
 * stops the work before the next change of the disk.
 */
export async function ensureAccountWorkspace(
  pickedFolder: string,
  account: AccountOwner,
  assertCurrent: () => void,
): Promise<WorkspaceLocation> {
  // `containedPath` refuses a base that is not its own real path, so links have to be followed
  // first.
  const picked = await realpath(pickedFolder)
  // The workspace folder itself may be picked, too. It is then opened in place, once `locate` has
  // checked the owner.
  if (await isThere(join(picked, WORKSPACE_MARKER))) return locate(picked, account)
  // Going on from here would nest a second container inside the first.
  if (await isThere(join(picked, CONTAINER_MARKER))) throw foreignWorkspace()

  const container = await containedPath(picked, [CONTAINER_FOLDER], { mayBeMissing: true })
  await makePrivateFolder(container, assertCurrent)
  await markContainer(container, assertCurrent)
  await makePrivateFolder(await containedPath(container, ['accounts'], { mayBeMissing: true }), assertCurrent)
  const root = await containedPath(container, ['accounts', account.key], { mayBeMissing: true })
  await makePrivateFolder(root, assertCurrent)

  // An existing marker is not rewritten, so the `workspaceId` stays the same from one call to the
  // next.
  if (!(await isThere(join(root, WORKSPACE_MARKER)))) {
    if (!(await isEmptyFolder(root))) throw refusal()
    const manifest: PersonalWorkspaceManifest = {
      kind: 'quobrix-studio-personal-workspace',
      version: 1,
      schemaVersion: '2.0',
      host: 'desktop',
      workspaceId: randomUUID(),
      // The root of a drive has no name.
      name: basename(picked).trim() ? basename(picked) : CONTAINER_FOLDER,
      owner: { userId: account.userId, realm: account.realm, key: account.key },
      createdAt: Date.now(),
    }
    await writeJsonFileAtomic(join(root, WORKSPACE_MARKER), manifest, { beforeCommit: assertCurrent })
  }
  return locate(root, account)
}

/** Rejects unless the folder is a workspace of this account, made by the desktop host, and may be changed. */
export async function readPersonalWorkspaceManifest(
  root: string,
  account: AccountOwner,
): Promise<PersonalWorkspaceManifest> {
  // A missing marker rejects here with the error of the file system, as `mayBeMissing` is left
  // out. A damaged one becomes undefined below.
  const path = await containedPath(root, [WORKSPACE_MARKER])
  const manifest = await readIntactJson(path)
  if (!isWorkspaceManifestOf(manifest, account) || manifest.host !== 'desktop') throw foreignWorkspace()
  await access(root, constants.R_OK | constants.W_OK)
  return manifest
}

async function locate(root: string, account: AccountOwner): Promise<WorkspaceLocation> {
  const { name, workspaceId } = await readPersonalWorkspaceManifest(root, account)
  // The time of this call; the manifest holds no such value.
  return { root, name, workspaceId, pickedAt: Date.now() }
}

async function markContainer(container: string, assertCurrent: () => void): Promise<void> {
  const path = join(container, CONTAINER_MARKER)
  if (await isThere(path)) {
    // A damaged one is nobody's, and never replaced.
    const marker = await readIntactJson(await containedPath(container, [CONTAINER_MARKER]))
    if (!isContainerManifest(marker) || marker.host !== 'desktop') throw foreignWorkspace()
    return
  }
  // Without this check the marker would claim a folder that already holds somebody's files.
  if (!(await isEmptyFolder(container))) {
    throw new StorageError('NotAllowedError', newReason('errors.unmanagedFiles'))
  }
  const marker: AccountContainerManifest = {
    kind: 'quobrix-studio-account-container',
    version: 1,
    host: 'desktop',
  }
  await writeJsonFileAtomic(path, marker, { beforeCommit: assertCurrent })
}

async function makePrivateFolder(path: string, assertCurrent: () => void): Promise<void> {
  assertCurrent()
  await mkdir(path, { recursive: true, mode: PRIVATE_FOLDER }).catch((error: NodeJS.ErrnoException) => {
    // A file in this place gives EEXIST. It is passed over here so that the check below can answer
    // with a refusal.
    if (error.code !== 'EEXIST') throw error
  })
  // `lstat` does not follow links, so a link to a folder is refused as well.
  if (!(await lstat(path)).isDirectory()) throw refusal()
}

/** Removes what cut-off writes left there. */
async function isEmptyFolder(path: string): Promise<boolean> {
  const names = (await readdir(path)).filter((name) => !SYSTEM_FILES.has(name))
  // All names are checked before the first is removed: with `notes.txt` beside a leftover nothing
  // is deleted, while `.DS_Store` beside a leftover loses the leftover and counts as empty.
  if (!names.every(isUnfinishedFile)) return false
  for (const name of names) await rm(join(path, name), { force: true })
  return true
}

async function isThere(path: string): Promise<boolean> {
  try {
    // A link to nowhere counts as there, because `lstat` looks at the link itself.
    await lstat(path)
    return true
  } catch (error) {
    if (isMissingFile(error)) return false
    // Taking a failure such as a denied access for a missing marker would start a new workspace
    // over an existing one.
    throw error
  }
}

function foreignWorkspace(): StorageError {
  return new StorageError('NotAllowedError', newReason('errors.foreignWorkspace'))
}
