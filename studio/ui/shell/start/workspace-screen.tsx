/*
 * Renders one of four pages from the store of the session connection, which holds the workspace
 * and the last error. The screen keeps no state of its own: its buttons call functions of the
 * connection, and a change in that store picks the next page. Three of the pages also offer other
 * folders, which a shared helper finds and hands to the same connection.
 */
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { privateWorkspaceFolder } from '@/storage/workspace/active-workspace'
import { hasNativeStorage } from '@/storage/workspace/native-storage'
import { canPickFolder } from '@/storage/workspace/system-picker'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  grantWorkspaceAccess,
  retryConnection,
  SessionConnectionStore,
  takeWorkspaceFolder,
} from './session-connection'
import { SignInPageLayout, SignInStatusScreen } from './sign-in-screens'
import { chooseFolder } from './workspace-access'

/** A workspace that does not open by itself: what the person can do about it. */
export default function WorkspaceScreen() {
  const translate = useTranslate()
  const { workspace, error } = useStore(SessionConnectionStore, (state) => state)

  // Comes before the states of the workspace, so that an error is shown even while a workspace is
  // set.
  if (error) {
    return (
      <SignInPageLayout
        title={translate('auth.workspaceFailedTitle')}
        description={errorText(error)}
        isProblem
      >
        <Button onClick={retryConnection}>{translate('auth.retry')}</Button>
        <OtherPlaces />
      </SignInPageLayout>
    )
  }
  if (workspace?.state === 'needs-permission') {
    const { name, wasRefused } = workspace
    // Just the end of a translation key; a refusal changes the text and marks the page as a
    // problem, but the button to ask again stays.
    const description = wasRefused ? 'workspaceRefusedDescription' : 'workspacePermissionDescription'
    return (
      <SignInPageLayout
        title={translate('auth.workspacePermissionTitle')}
        description={translate(`auth.${description}`, { name })}
        isProblem={wasRefused}
      >
        <Button onClick={grantWorkspaceAccess}>{translate('auth.workspacePermissionGrant')}</Button>
        <OtherPlaces />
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
        <OtherPlaces />
      </SignInPageLayout>
    )
  }
  // Takes what is left, also the time in which there is no workspace in the store yet.
  return <SignInStatusScreen onRetry={retryConnection} />
}

/** The folder is not lost with another choice: the list of workspaces on home still leads to it. */
function OtherPlaces() {
  const translate = useTranslate()
  // The catch covers both the search for a folder and its opening. The click handlers do not wait
  // for this promise, so without it a failure would go unhandled and unseen.
  const take = async (findFolder: () => Promise<FileSystemDirectoryHandle | null>) => {
    try {
      const folder = await findFolder()
      // No folder means that nothing was chosen: the screen stays as it is, without a notice.
      if (folder) await takeWorkspaceFolder(folder)
    } catch (error) {
      notices.error(errorText(error as Error))
    }
  }
  return (
    <>
      {canPickFolder() && (
        <Button variant="secondary" onClick={() => take(chooseFolder)}>
          {translate('auth.workspaceChoose')}
        </Button>
      )}
      {!hasNativeStorage() && (
        <Button variant="ghost" onClick={() => take(privateWorkspaceFolder)}>
          {translate('auth.workspaceUseBrowser')}
        </Button>
      )}
    </>
  )
}
