import { notices } from '@/base/notices'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { currentWorkspace } from '@/storage/session'
import { permissionOf, requestPermission } from '@/storage/workspace/handle-permission'
import { hasNativeStorage } from '@/storage/workspace/native-storage'
import { pickFolder } from '@/storage/workspace/system-picker'

let isToldOfLoss = false

/** What the desktop's dialog says, and whether Studio writes there. */
const PURPOSES = {
  workspace: { id: 'quobrix-workspace', title: 'workspaces.title', mode: 'readwrite' },
  import: { id: 'quobrix-studio-import', title: 'projects.import.folder', mode: 'readwrite' },
  copy: { id: 'quobrix-workspace', title: 'workspaces.copyHere', mode: 'read' },
} as const

/** Null when the person changes their mind; rejects with a sentence for them. */
export async function chooseFolder(
  purpose: keyof typeof PURPOSES = 'workspace',
): Promise<FileSystemDirectoryHandle | null> {
  const { id, title, mode } = PURPOSES[purpose]
  const isWorkspace = purpose === 'workspace'
  try {
    return await pickFolder({ id, mode, startIn: 'documents', title: translate(title), isWorkspace })
  } catch (error) {
    const { name } = error as Error
    if (name === 'AbortError') return null
    // The desktop host says itself what is wrong with the folder.
    if (hasNativeStorage()) throw error
    const isRefused = name === 'NotAllowedError' || name === 'SecurityError'
    const key = isRefused ? 'errors.systemFolder' : 'errors.folderNotChosen'
    throw new TextError(newReason(key), { cause: error })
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
