import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  grantWorkspaceAccess,
  retryConnection,
  SessionConnectionStore,
  takeWorkspaceFolder,
} from './session-connection'
import { SignInPageLayout, SignInStatusScreen } from './sign-in-screens'

type PickFolder = (options: { mode: 'readwrite' }) => Promise<FileSystemDirectoryHandle>

/** Until the workspace is open: nothing while it opens, else what the person can do about it. */
export function WorkspaceScreen() {
  const translate = useTranslate()
  const { workspace, error } = useStore(SessionConnectionStore, (state) => state)

  if (error) {
    return (
      <SignInPageLayout title={translate('auth.workspaceFailedTitle')} description={error.message} isProblem>
        <Button onClick={retryConnection}>{translate('auth.retry')}</Button>
        <ChooseFolder />
      </SignInPageLayout>
    )
  }
  if (workspace?.state === 'needs-permission') {
    const { name } = workspace
    return (
      <SignInPageLayout
        title={translate('auth.workspacePermissionTitle')}
        description={translate('auth.workspacePermissionDescription', { name })}
      >
        <Button onClick={grantWorkspaceAccess}>{translate('auth.workspacePermissionGrant')}</Button>
        <ChooseFolder />
      </SignInPageLayout>
    )
  }
  if (workspace?.state === 'missing' || workspace?.state === 'none') {
    const key = workspace.state === 'missing' ? 'workspaceMissing' : 'workspaceNone'
    const name = workspace.state === 'missing' ? workspace.name : ''
    return (
      <SignInPageLayout
        title={translate(`auth.${key}Title`)}
        description={translate(`auth.${key}Description`, { name })}
      >
        <ChooseFolder />
      </SignInPageLayout>
    )
  }
  return <SignInStatusScreen onRetry={retryConnection} />
}

function ChooseFolder() {
  const translate = useTranslate()
  const pickFolder = (window as { showDirectoryPicker?: PickFolder }).showDirectoryPicker
  if (!pickFolder) return null
  const choose = async () => {
    const folder = await pickFolder.call(window, { mode: 'readwrite' }).catch(() => null)
    if (folder) await takeWorkspaceFolder(folder)
  }
  return (
    <Button variant="secondary" onClick={choose}>
      {translate('auth.workspaceChoose')}
    </Button>
  )
}
