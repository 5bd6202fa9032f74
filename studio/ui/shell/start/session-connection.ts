import { accountKey } from '@quobrix/desktop-bridge/native-storage'
import { createStore } from '@/base/store'
import type { Account } from '@/storage/records'
import { openAccount } from '@/storage/session'
import { requestSessionSwitch } from '@/storage/session-switch'
import { openActiveWorkspace, type WorkspaceStart } from '@/storage/workspace/active-workspace'
import { prepareWorkspaceHandleChange } from '@/storage/workspace/handle-registry'
import { connectStorageSession, hasNativeStorage } from '@/storage/workspace/native-storage'
import { initializePersonalWorkspace } from '@/storage/workspace/personal-workspace'
import { planProjectMove } from '../home/project-move'
import { signInClient } from './sign-in-client'
import { recordBootMark } from './telemetry-client'

interface SessionConnection {
  account: Account | null
  /** Null while the workspace opens. */
  workspace: WorkspaceStart | null
  error: Error | null
}

/** The account and workspace of this page, on their way to being open. */
export const SessionConnectionStore = createStore<SessionConnection>(() => ({
  account: null,
  workspace: null,
  error: null,
}))

/** Where nobody sees the files of the workspace but the studio. */
export function isInBrowserStorage({ workspace }: SessionConnection): boolean {
  return workspace?.state === 'open' && workspace.isPrivate
}

let connectedUserId: string | null = null

/** Opens the account and the workspace that it used last; a second call for the same person does nothing. */
export async function connectSession(userId: string): Promise<void> {
  if (userId === connectedUserId) return
  connectedUserId = userId
  await settle(async () => {
    const { realm } = signInClient
    const account = openAccount({ userId, realm, key: await accountKey(realm, userId) })
    if (hasNativeStorage()) await connectStorageSession(account)
    SessionConnectionStore.setState({ account })
    recordBootMark('session')
    return openActiveWorkspace(account)
  })
}

export async function retryConnection(): Promise<void> {
  const userId = connectedUserId
  connectedUserId = null
  if (userId) await connectSession(userId)
}

/** The browser asks the person, so this runs in answer to a click. */
export async function grantWorkspaceAccess(): Promise<void> {
  const { workspace } = SessionConnectionStore.getState()
  if (workspace?.state === 'needs-permission') await settle(() => workspace.grant())
}

/**
 * The folder becomes the workspace. An open one is saved and left first, which ends in a new page; then the projects
 * of the browser's own storage follow on request. Rejects, with all as it was, when that folder cannot be one.
 */
export async function takeWorkspaceFolder(
  folder: FileSystemDirectoryHandle,
  { bringsProjects = false } = {},
): Promise<void> {
  const { account, workspace } = SessionConnectionStore.getState()
  if (!account) return
  if (workspace?.state !== 'open') {
    await settle(async () => {
      const select = await initializePersonalWorkspace(folder, account)
      await prepareWorkspaceHandleChange({ select })()
      return openActiveWorkspace(account)
    })
    return
  }
  const select = await initializePersonalWorkspace(folder, account)
  if (select.workspaceId === workspace.workspace.workspaceId) return
  const change = prepareWorkspaceHandleChange({ select })
  const afterSave = async () => {
    if (bringsProjects) planProjectMove(select.workspaceId)
    await change()
  }
  await requestSessionSwitch({ reason: 'workspace-changed', notifyOtherTabs: true, afterSave })
}

async function settle(open: () => Promise<WorkspaceStart>): Promise<void> {
  SessionConnectionStore.setState({ error: null })
  try {
    const workspace = await open()
    SessionConnectionStore.setState({ workspace })
    if (workspace.state === 'open') recordBootMark('workspace')
  } catch (error) {
    SessionConnectionStore.setState({ error: error as Error })
  }
}
