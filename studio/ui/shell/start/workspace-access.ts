import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { currentWorkspace } from '@/storage/session'
import { permissionOf, requestPermission } from '@/storage/workspace/handle-permission'

type PickFolder = (options: {
  id: string
  mode: 'readwrite'
  startIn: 'documents'
}) => Promise<FileSystemDirectoryHandle>

let isToldOfLoss = false

export function canChooseFolder(): boolean {
  return 'showDirectoryPicker' in window
}

/** Null when the person changes their mind; rejects with a sentence for them. The picker remembers a folder for each id. */
export async function chooseFolder(id = 'quobrix-workspace'): Promise<FileSystemDirectoryHandle | null> {
  const { showDirectoryPicker } = window as unknown as { showDirectoryPicker: PickFolder }
  try {
    return await showDirectoryPicker({ id, mode: 'readwrite', startIn: 'documents' })
  } catch (error) {
    const { name } = error as Error
    if (name === 'AbortError') return null
    const isRefused = name === 'NotAllowedError' || name === 'SecurityError'
    const key = isRefused ? 'cannotSelectSystemFolders' : 'selectDestinationFailed'
    throw new Error(translate(`projects.import.${key}`), { cause: error })
  }
}

/** The person can take the permission back in the browser's own menus, which is noticed on return to the page. */
export function watchWorkspaceAccess(): () => void {
  const check = async () => {
    const workspace = currentWorkspace()
    if (!workspace || (await permissionOf(workspace.root, 'readwrite')) === 'granted') {
      isToldOfLoss = false
      return
    }
    if (isToldOfLoss) return
    isToldOfLoss = true
    notices.error(translate('workspaces.accessLost.title', { name: workspace.name }), {
      description: translate('workspaces.accessLost.text'),
      action: {
        label: translate('auth.workspacePermissionGrant'),
        onClick: () => void requestPermission(workspace.root, 'readwrite').then(check),
      },
    })
  }
  addEventListener('focus', check)
  return () => removeEventListener('focus', check)
}
