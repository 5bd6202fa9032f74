/*
 * Finds the folder that an account works in and opens it as the workspace. A picked folder must
 * first grant read and write access and carry this account's marker; without a picked one, the
 * browser's private storage serves, while native storage answers `none`. Both ways end in `open`,
 * which also starts following other tabs and plans the clean-up. Outcomes that the person can act
 * on come back as a state, other failures are thrown.
 */
import { scheduleBackgroundWork } from '@/base/background-work'
import type { Account, Workspace } from '../records'
import { assertAccountCurrent, openWorkspace } from '../session'
import { followOtherTabs } from '../session-switch'
import { permissionOf, requestPermission } from './handle-permission'
import { getHandle, listWorkspaceHandles, type WorkspaceHandleRecord } from './handle-registry'
import { isMissing } from './missing-files'
import { hasNativeStorage } from './native-storage'
import {
  initializePersonalWorkspace,
  readPersonalWorkspaceMarker,
  type WorkspaceLocation,
} from './personal-workspace'

/** `none`: the desktop app needs a folder. `missing`: the picked one is gone or no longer this account's. */
export type WorkspaceStart =
  | { state: 'open'; workspace: Workspace; isPrivate: boolean }
  | { state: 'needs-permission'; name: string; wasRefused: boolean; grant(): Promise<WorkspaceStart> }
  | { state: 'missing'; name: string }
  | { state: 'none' }

/**
 * Also how `isInPrivateFolder` recognises private workspaces, so the name must stay the same for
 * folders that exist already.
 */
const PRIVATE_WORKSPACE_FOLDER = 'quobrix-studio-workspace'
const CLEAN_UP_DELAY_MS = 20_000

/** Opens the workspace that the account used last; in the browser its private storage until a folder is picked. */
export async function openActiveWorkspace(account: Account): Promise<WorkspaceStart> {
  const active = await getHandle('workspace', 'current')
  // The account may have changed during the wait, and its folder must not open for another one.
  assertAccountCurrent(account)
  if (active) return openPickedFolder(active.handle as FileSystemDirectoryHandle, active.name, account)
  if (hasNativeStorage()) return { state: 'none' }
  return open(await findPrivateWorkspace(account), true)
}

/** The folder of the browser's own storage that can be chosen like one of the person's. */
export async function privateWorkspaceFolder(): Promise<FileSystemDirectoryHandle> {
  const privateStorage = await navigator.storage.getDirectory()
  return privateStorage.getDirectoryHandle(PRIVATE_WORKSPACE_FOLDER, { create: true })
}

/** Those that the person chose so far, newest first. */
export async function listWorkspaceFolders(account: Account): Promise<WorkspaceHandleRecord[]> {
  const folders = await listWorkspaceHandles(account)
  if (hasNativeStorage()) return folders
  const { workspaceId } = await findPrivateWorkspace(account)
  // The private workspace is told apart by its id, not by its folder or name.
  return folders.filter((folder) => folder.workspaceId !== workspaceId)
}

export async function findPrivateWorkspace(account: Account): Promise<WorkspaceLocation> {
  return initializePersonalWorkspace(await privateWorkspaceFolder(), account)
}

async function openPickedFolder(
  root: FileSystemDirectoryHandle,
  name: string,
  account: Account,
  wasRefused = false,
): Promise<WorkspaceStart> {
  if ((await permissionOf(root, 'readwrite')) !== 'granted') {
    // Nothing is asked until the caller runs `grant`. It then starts over with a new permission
    // check, so a refusal comes back as `needs-permission` with `wasRefused` true and can be tried
    // again.
    const grant = async () => {
      const answer = await requestPermission(root, 'readwrite')
      assertAccountCurrent(account)
      return openPickedFolder(root, name, account, answer !== 'granted')
    }
    return { state: 'needs-permission', name, wasRefused, grant }
  }
  try {
    const marker = await readPersonalWorkspaceMarker(root, account)
    assertAccountCurrent(account)
    if (!marker) return { state: 'missing', name }
    return open({ root, workspaceId: marker.workspaceId, name }, await isInPrivateFolder(root))
  } catch (error) {
    // Only a folder or file that is gone counts as `missing`; an account change and other errors
    // go on to the caller.
    if (isMissing(error)) return { state: 'missing', name }
    throw error
  }
}

async function isInPrivateFolder(root: FileSystemDirectoryHandle): Promise<boolean> {
  if (hasNativeStorage()) return false
  // `resolve` answers the names from the storage's root down to the folder, or null for one
  // outside it. A path that starts with the private folder's name gives true, null gives false.
  const path = await (await navigator.storage.getDirectory()).resolve(root)
  return path?.[0] === PRIVATE_WORKSPACE_FOLDER
}

function open(location: WorkspaceLocation, isPrivate: boolean): WorkspaceStart {
  const workspace = openWorkspace(location)
  followOtherTabs()
  scheduleBackgroundWork(
    async () => {
      // The workspace may have closed during the 20 seconds of delay, and the clean-up works on
      // whichever is current.
      if (workspace.signal.aborted) return
      const { cleanUpWorkspace } = await import('./clean-up')
      await cleanUpWorkspace(workspace)
    },
    { priority: 'heavy', delayMs: CLEAN_UP_DELAY_MS },
  )
  return { state: 'open', workspace, isPrivate }
}
