/*
 * Moves the studio to another workspace folder. Each way first gets hold of a folder, and one that
 * the user picked must grant write permission; then all of them meet in one last step that asks to
 * leave the open project and takes the folder over. Until that step the workspace is unchanged, so
 * a refusal or a missing folder leaves things as they were.
 */
import { newReason, TextError } from '@/base/text-error'
import { currentAccount } from '@/storage/session'
import { privateWorkspaceFolder } from '@/storage/workspace/active-workspace'
import { requestPermission } from '@/storage/workspace/handle-permission'
import type { WorkspaceHandleRecord } from '@/storage/workspace/handle-registry'
import { readPersonalWorkspaceMarker } from '@/storage/workspace/personal-workspace'
import { takeWorkspaceFolder } from '../start/session-connection'
import { chooseFolder } from '../start/workspace-access'
import { confirmLeave } from './leave-blockers'

interface MoveOptions {
  /** Those of the browser's own storage. */
  bringsProjects: boolean
}

/** Like the others here, it rejects with a `TextError` when everything stays as it was. */
export async function moveToNewFolder(options: MoveOptions): Promise<void> {
  const folder = await chooseFolder()
  // Without a choice it ends quietly: nothing moves and nothing is thrown.
  if (!folder) return
  await assertPermission(folder, folder.name)
  await leaveFor(folder, options)
}

export async function moveToKnownFolder(
  { handle, name }: WorkspaceHandleRecord,
  options: MoveOptions,
): Promise<void> {
  const folder = handle as FileSystemDirectoryHandle
  await assertPermission(folder, name)
  const account = currentAccount()
  // The permission comes first because the marker is read from the folder itself. A folder without
  // a marker for this account counts as missing.
  if (!account || !(await readPersonalWorkspaceMarker(folder, account))) {
    throw new TextError(newReason('errors.workspaceMissing', { name }))
  }
  await leaveFor(folder, options)
}

export async function moveToPrivateStorage(): Promise<void> {
  await leaveFor(await privateWorkspaceFolder(), { bringsProjects: false })
}

async function assertPermission(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  if ((await requestPermission(folder, 'readwrite')) === 'granted') return
  throw new TextError(newReason('errors.workspaceRefused', { name }))
}

async function leaveFor(folder: FileSystemDirectoryHandle, options: MoveOptions): Promise<void> {
  // Saying no here resolves like a finished move, so callers cannot tell the two apart.
  if (await confirmLeave('project')) await takeWorkspaceFolder(folder, options)
}
