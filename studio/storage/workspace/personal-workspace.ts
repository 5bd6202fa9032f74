/*
 * Gives each account one workspace inside a folder that the user picked, and recognises it later
 * by a marker file. The picked folder gets a container with its own marker, the container a folder
 * for each account key, and that folder the workspace marker with the identity and the owner.
 * Setup goes from the outside in and writes each marker before the content it vouches for, so a
 * setup that was cut off can be continued. A marker that is damaged or foreign leads to one common
 * error.
 */
import type { PersonalWorkspaceManifest } from '@quobrix/desktop-bridge/native-storage'
import {
  CONTAINER_FOLDER,
  CONTAINER_MARKER,
  isContainerManifest,
  isWorkspaceManifestOf,
  WORKSPACE_MARKER,
} from '@quobrix/desktop-bridge/workspace-markers'
import { newReason, TextError } from '@/base/text-error'
import type { Account, Workspace, WorkspaceFileScope } from '../records'
import { accountRootScope, assertAccountCurrent } from '../session'
import { nativeEntryOf } from './native-storage'
import { isTemporaryFileName } from './paths'
import {
  CorruptJsonError,
  findFolder,
  listWorkspaceEntries,
  makeFolder,
  readJson,
  withWorkspaceLock,
  writeJsonAtomic,
} from './workspace-files'

export type WorkspaceLocation = Pick<Workspace, 'root' | 'workspaceId' | 'name'>

/**
 * The key becomes a folder name under `accounts`, so its form is checked before any folder is
 * touched.
 */
const ACCOUNT_KEY = /^[0-9a-f]{64}$/
/**
 * One key for all folders and accounts. Without the lock two setups could both find no marker and
 * each write its own `workspaceId`.
 */
const SETUP_LOCK_KEY = 'quobrix-studio:personal-workspace-init:v1'

/** Finds or makes the account's workspace in a picked folder; a folder with other content is refused. */
export async function initializePersonalWorkspace(
  folder: FileSystemDirectoryHandle,
  account: Account,
): Promise<WorkspaceLocation> {
  assertAccountCurrent(account)
  if (!ACCOUNT_KEY.test(account.key)) throw markerError()
  return accountRootScope(folder, account, (scope) =>
    withWorkspaceLock('initialize', () => findOrMakeWorkspace(folder, account, scope), {
      ...scope,
      lockKey: SETUP_LOCK_KEY,
    }),
  )
}

/** The account's workspace in a folder, as far as there is one. */
export async function findPersonalWorkspace(
  folder: FileSystemDirectoryHandle,
  account: Account,
): Promise<WorkspaceLocation | null> {
  // The empty path stands for the picked folder itself, which may be the workspace; only then is
  // the place inside the container tried. Nothing is created on the way.
  for (const path of [[], [CONTAINER_FOLDER, 'accounts', account.key]]) {
    const root = await findFolder(folder, path)
    const marker = root && (await readPersonalWorkspaceMarker(root, account))
    if (marker) return { root, workspaceId: marker.workspaceId, name: folder.name }
  }
  return null
}

/** Null when the folder has no marker; throws when the file is damaged or another account's. */
export async function readPersonalWorkspaceMarker(
  folder: FileSystemDirectoryHandle,
  account: Account,
): Promise<PersonalWorkspaceManifest | null> {
  const marker = await readMarker(folder, [WORKSPACE_MARKER])
  if (marker === null) return null
  if (!isWorkspaceManifestOf(marker, account)) throw markerError()
  // A desktop marker counts only in a folder that has a native entry; reached through a plain
  // browser handle it is refused.
  if (marker.host === 'desktop' && !nativeEntryOf(folder)) throw markerError()
  return marker
}

async function findOrMakeWorkspace(
  folder: FileSystemDirectoryHandle,
  account: Account,
  scope: WorkspaceFileScope,
): Promise<WorkspaceLocation> {
  const picked = await readPersonalWorkspaceMarker(folder, account)
  if (picked) {
    await prepareFolder(folder)
    scope.assertCurrent()
    // The name comes from the marker, because the folder itself may be called after the 64 digits
    // of the account key.
    return { root: folder, workspaceId: picked.workspaceId, name: picked.name }
  }
  if (await readMarker(folder, [CONTAINER_MARKER])) throw markerError()
  await prepareContainer(folder, scope)

  const path = [CONTAINER_FOLDER, 'accounts', account.key]
  const root = await makeFolder(folder, path)
  scope.assertCurrent()
  // An existing marker is kept, so that repeated setups return the same `workspaceId`.
  const marker =
    (await readPersonalWorkspaceMarker(root, account)) ?? (await writeNewMarker(folder, path, account))
  // Has to follow the marker: if `projects` were made first and the setup then broke off, the next
  // attempt would find content without a marker and refuse the folder.
  await prepareFolder(root)
  scope.assertCurrent()
  return { root, workspaceId: marker.workspaceId, name: folder.name }
}

async function prepareContainer(folder: FileSystemDirectoryHandle, scope: WorkspaceFileScope): Promise<void> {
  // A container that is itself marked as a workspace is refused, so that no workspace lies within
  // another.
  if (await readMarker(folder, [CONTAINER_FOLDER, WORKSPACE_MARKER])) throw markerError()
  const container = await readMarker(folder, [CONTAINER_FOLDER, CONTAINER_MARKER])
  if (container) {
    if (!isContainerManifest(container)) throw markerError()
    return
  }
  // Without a marker the container may be new or hold only temporary files of an earlier attempt;
  // anything else belongs to somebody and is not claimed.
  if (!(await isEmpty(folder, [CONTAINER_FOLDER]))) throw markerError()
  scope.assertCurrent()
  await writeJsonAtomic(folder, [CONTAINER_FOLDER, CONTAINER_MARKER], {
    kind: 'quobrix-studio-account-container',
    version: 1,
    ...hostOf(folder),
  })
}

async function writeNewMarker(
  folder: FileSystemDirectoryHandle,
  path: readonly string[],
  account: Account,
): Promise<Pick<PersonalWorkspaceManifest, 'workspaceId'>> {
  // A last check before the folder is claimed: files without a marker might be another's, and a
  // new identity would take them over.
  if (!(await isEmpty(folder, path))) throw markerError()
  const { userId, realm, key } = account
  const marker = {
    kind: 'quobrix-studio-personal-workspace',
    version: 1,
    schemaVersion: '2.0',
    ...hostOf(folder),
    workspaceId: crypto.randomUUID(),
    name: folder.name,
    owner: { userId, realm, key },
    createdAt: Date.now(),
  }
  await writeJsonAtomic(folder, [...path, WORKSPACE_MARKER], marker)
  return marker
}

/** The desktop host takes only the markers of its own storage. */
function hostOf(folder: FileSystemDirectoryHandle): { host?: 'desktop' } {
  return nativeEntryOf(folder) ? { host: 'desktop' } : {}
}

async function prepareFolder(root: FileSystemDirectoryHandle): Promise<void> {
  for (const name of ['projects', 'media']) {
    if (!(await findFolder(root, [name]))) await makeFolder(root, [name])
  }
}

/** What a write that was cut off left behind is no content. */
async function isEmpty(folder: FileSystemDirectoryHandle, path: readonly string[]): Promise<boolean> {
  const entries = await listWorkspaceEntries(folder, path)
  // An empty list passes too. A name like `project.json.<uuid>.tmp` is ignored, while a single
  // `holiday.jpg` makes the folder count as used.
  return entries.every((entry) => isTemporaryFileName(entry.name))
}

async function readMarker(folder: FileSystemDirectoryHandle, path: readonly string[]): Promise<unknown> {
  try {
    return await readJson(folder, path)
  } catch (error) {
    // Only damaged JSON becomes the marker error, with the original as its cause. Other failures,
    // such as a withdrawn permission, pass through and do not look like a foreign folder.
    throw error instanceof CorruptJsonError ? markerError(error) : error
  }
}

function markerError(cause?: unknown): Error {
  return new TextError(newReason('errors.foreignFolder'), { cause })
}
