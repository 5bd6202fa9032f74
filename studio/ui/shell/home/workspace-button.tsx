/*
 * Shows the open workspace by name and icon and opens the list of workspaces on a click. It reads
 * two stores: the session connection for the workspace, and the project move for its progress,
 * which appears before the button while a move runs. The two icons are exported for that list too.
 */
import { Folder, HardDrive } from 'lucide'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { SessionConnectionStore } from '../start/session-connection'
import { openWorkspaces } from './project-dialogs'
import { ProjectMoveStore } from './project-move'
import './workspace-button.css'

export const FolderIcon = createIcon(Folder, 'FolderIcon')
export const BrowserStorageIcon = createIcon(HardDrive, 'BrowserStorageIcon')

/** Tells where the projects are kept and leads to other places; a move shows how far it is. */
export function WorkspaceButton() {
  const translate = useTranslate()
  const workspace = useStore(SessionConnectionStore, (state) => state.workspace)
  // A share from 0 to 1, or null while nothing moves; 0.25 shows as 25 percent, and 0 still shows
  // the bar, at its start.
  const share = useStore(ProjectMoveStore, (state) => state.share)
  // Nothing is drawn, not even a running move, until a workspace is open.
  if (workspace?.state !== 'open') return null
  const name = workspace.isPrivate ? translate('workspaces.browser') : workspace.workspace.name
  const moving = translate('workspaces.moving')
  return (
    <>
      {share !== null && (
        <div className="quobrix-project-move" role="status">
          <span>{moving}</span>
          <Progress value={100 * share} aria-label={moving} />
        </div>
      )}
      <Button
        className="quobrix-workspace-button"
        variant="ghost"
        size="sm"
        aria-label={`${translate('workspaces.title')}: ${name}`}
        data-tooltip={translate('workspaces.title')}
        onClick={openWorkspaces}
      >
        {workspace.isPrivate ? <BrowserStorageIcon /> : <FolderIcon />}
        <span>{name}</span>
      </Button>
    </>
  )
}
