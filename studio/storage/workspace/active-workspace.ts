import { scheduleBackgroundWork } from '@/base/background-work'
import type { Account, Workspace } from '../records'
import { assertAccountCurrent, openWorkspace } from '../session'
import { followOtherTabs } from '../session-switch'
import { getHandle } from './handle-registry'
import { hasNativeStorage } from './native-storage'
import {
  initializePersonalWorkspace,
  readPersonalWorkspaceMarker,
  type WorkspaceLocation,
} from './personal-workspace'
import { isMissing } from './workspace-files'

/** `none`: the desktop app needs a folder. `missing`: the picked one is gone or no longer this account's. */
export type WorkspaceStart =
  | { state: 'open'; workspace: Workspace }
  | { state: 'needs-permission'; name: string; grant(): Promise<WorkspaceStart> }
  | { state: 'missing'; name: string }
  | { state: 'none' }

type PermissionHandle = FileSystemDirectoryHandle & {
  queryPermission?(options: { mode: 'readwrite' }): Promise<PermissionState>
  requestPermission?(options: { mode: 'readwrite' }): Promise<PermissionState>
}

const PRIVATE_WORKSPACE_FOLDER = 'quobrix-studio-workspace'
const CLEAN_UP_DELAY_MS = 20_000

/** Opens the workspace that the account used last; in the browser its private storage until a folder is picked. */
export async function openActiveWorkspace(account: Account): Promise<WorkspaceStart> {
  const active = await getHandle('workspace', 'current')
  assertAccountCurrent(account)
  if (active) return openPickedFolder(active.handle as PermissionHandle, active.name, account)
  if (hasNativeStorage()) return { state: 'none' }
  const privateStorage = await navigator.storage.getDirectory()
  const folder = await privateStorage.getDirectoryHandle(PRIVATE_WORKSPACE_FOLDER, { create: true })
  return open(await initializePersonalWorkspace(folder, account))
}

async function openPickedFolder(
  root: PermissionHandle,
  name: string,
  account: Account,
): Promise<WorkspaceStart> {
  const permission = (await root.queryPermission?.({ mode: 'readwrite' })) ?? 'granted'
  if (permission !== 'granted') {
    const grant = async () => {
      const answer = await root.requestPermission?.({ mode: 'readwrite' })
      assertAccountCurrent(account)
      return answer === 'granted'
        ? openPickedFolder(root, name, account)
        : ({ state: 'needs-permission', name, grant } as const)
    }
    return { state: 'needs-permission', name, grant }
  }
  try {
    const marker = await readPersonalWorkspaceMarker(root, account)
    assertAccountCurrent(account)
    return marker ? open({ root, workspaceId: marker.workspaceId, name }) : { state: 'missing', name }
  } catch (error) {
    if (isMissing(error)) return { state: 'missing', name }
    throw error
  }
}

function open(location: WorkspaceLocation): WorkspaceStart {
  const workspace = openWorkspace(location)
  followOtherTabs()
  scheduleBackgroundWork(
    async () => {
      if (workspace.signal.aborted) return
      const { cleanUpWorkspace } = await import('./clean-up')
      await cleanUpWorkspace(workspace)
    },
    { priority: 'heavy', delayMs: CLEAN_UP_DELAY_MS },
  )
  return { state: 'open', workspace }
}
