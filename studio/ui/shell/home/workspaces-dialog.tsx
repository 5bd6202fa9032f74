/*
 * Lists the places where projects can be kept, the browser's own storage and the folders known for
 * the account, and moves the studio to one of them or to a newly picked folder. The places are
 * read once on opening and again after a folder is forgotten. Switching and forgetting run through
 * one wrapper that shows a failure inside the dialog, while bringing or copying projects closes
 * the dialog first and goes on without it.
 */
import { X } from 'lucide'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import type { Account } from '@/storage/records'
import { listWorkspaceFolders } from '@/storage/workspace/active-workspace'
import { forgetWorkspaceHandle, type WorkspaceHandleRecord } from '@/storage/workspace/handle-registry'
import { hasNativeStorage } from '@/storage/workspace/native-storage'
import { countPrivateProjects } from '@/storage/workspace/private-projects'
import { canPickFolder } from '@/storage/workspace/system-picker'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { SessionConnectionStore } from '../start/session-connection'
import { closeProjectDialog, openStorageUse } from './project-dialogs'
import { copyProjectsHere, moveProjectsHere, ProjectMoveStore } from './project-move'
import { formatRelativeTime } from './relative-time'
import { moveToKnownFolder, moveToNewFolder, moveToPrivateStorage } from './workspace-actions'
import { BrowserStorageIcon, FolderIcon } from './workspace-button'
import './dialog-list.css'
import './workspaces-dialog.css'

const ForgetIcon = createIcon(X, 'ForgetIcon')

const log = createLogger('Workspaces')

/**
 * Null for the whole means not read yet; an empty list with zero projects also follows a failed
 * read.
 */
interface Places {
  folders: readonly WorkspaceHandleRecord[]
  privateProjects: number
}

/** Where the projects are kept, and the ways to another place. */
export default function WorkspacesDialog() {
  const translate = useTranslate()
  const open = useStore(SessionConnectionStore, ({ workspace }) => workspace)
  const isMoving = useStore(ProjectMoveStore, ({ share }) => share !== null)
  // The account is taken from the open workspace; without one nothing is read and the dialog stays
  // undrawn.
  const [places, loadPlaces] = usePlaces(open?.state === 'open' ? open.workspace.account : null)
  const [isBringing, setIsBringing] = useState(true)
  const [problem, setProblem] = useState<string | null>(null)
  const choiceId = useId()
  if (open?.state !== 'open' || !places) return null

  const { isPrivate, workspace } = open
  const { folders, privateProjects } = places
  // Projects can come along just from the browser's own storage, when it holds some and a folder
  // can be picked at all.
  const canBring = isPrivate && privateProjects > 0 && canPickFolder()
  // The box is ticked from the start, so its state must be joined with canBring: otherwise a move
  // would ask for projects even where no box is shown.
  const options = { bringsProjects: canBring && isBringing }

  // Clears the last problem before trying, so an old message does not outlive a later success. A
  // rejection of the work ends here, so the click handlers can drop the promise.
  const attempt = async (work: () => Promise<void>) => {
    setProblem(null)
    await work().catch((error: Error) => setProblem(errorText(error)))
  }
  // When either step fails, the list stays as it was and attempt shows why.
  const forget = async ({ workspaceId }: WorkspaceHandleRecord) => {
    await forgetWorkspaceHandle(workspaceId)
    await loadPlaces()
  }
  // Closed first, since the move goes on after the dialog and WorkspaceButton shows its progress.
  const bringHere = () => {
    closeProjectDialog()
    void moveProjectsHere(workspace.workspaceId)
  }

  // With the dialog gone its problem line is gone too, so a failure goes to a notice.
  const copyHere = () => {
    closeProjectDialog()
    void copyProjectsHere().catch((error: Error) => notices.error(errorText(error)))
  }

  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && closeProjectDialog()}>
      <DialogContent>
        <DialogHeading
          title={translate('workspaces.title')}
          description={translate(canPickFolder() ? 'workspaces.text' : 'workspaces.noFolders')}
        />
        <ul className="quobrix-dialog-list">
          {!hasNativeStorage() && (
            <Place
              icon={<BrowserStorageIcon size={16} />}
              name={translate('workspaces.browser')}
              facts={translate(privateProjects > 0 ? 'workspaces.browserFacts' : 'workspaces.browserEmpty', {
                count: privateProjects,
              })}
              isOpen={isPrivate}
              onOpen={() => attempt(moveToPrivateStorage)}
            >
              {!isPrivate && privateProjects > 0 && (
                <Button variant="secondary" size="sm" disabled={isMoving} onClick={bringHere}>
                  {translate('workspaces.bringHere')}
                </Button>
              )}
            </Place>
          )}
          {folders.map((folder) => {
            // The open folder is marked and cannot be forgotten, as the button for it is left out.
            const isOpen = folder.workspaceId === workspace.workspaceId
            return (
              <Place
                key={folder.workspaceId}
                icon={<FolderIcon size={16} />}
                name={folder.name}
                facts={translate('workspaces.chosen', { time: formatRelativeTime(folder.pickedAt) })}
                isOpen={isOpen}
                onOpen={() => attempt(() => moveToKnownFolder(folder, options))}
              >
                {!isOpen && (
                  <Button
                    variant="ghost"
                    size="icon-sm"
                    aria-label={translate('workspaces.forget', { name: folder.name })}
                    data-tooltip={translate('workspaces.forgetHint')}
                    onClick={() => attempt(() => forget(folder))}
                  >
                    <ForgetIcon />
                  </Button>
                )}
              </Place>
            )
          })}
        </ul>
        {canBring && (
          <label className="quobrix-dialog-option" htmlFor={choiceId}>
            <Checkbox
              id={choiceId}
              checked={isBringing}
              onCheckedChange={(checked) => setIsBringing(checked === true)}
            />
            {translate('workspaces.bringAlong', { count: privateProjects })}
          </label>
        )}
        {problem && (
          <p className="quobrix-workspaces-problem" role="alert">
            {problem}
          </p>
        )}
        <DialogFooter>
          <Button variant="ghost" onClick={openStorageUse}>
            {translate('workspaces.storage.open')}
          </Button>
          {hasNativeStorage() && (
            <Button
              variant="secondary"
              disabled={isMoving}
              data-tooltip={translate('workspaces.copyHint')}
              onClick={copyHere}
            >
              {translate('workspaces.copyHere')}
            </Button>
          )}
          {canPickFolder() && (
            <Button onClick={() => attempt(() => moveToNewFolder(options))}>
              {translate('workspaces.choose')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * One row of the list. The open place shows a mark in place of the button; children are the row's
 * further actions and stand before either.
 */
function Place(props: {
  icon: ReactNode
  name: string
  facts: string
  isOpen: boolean
  onOpen(): void
  children?: ReactNode
}) {
  const translate = useTranslate()
  const { icon, name, facts, isOpen, onOpen, children } = props
  // For a place that is not open, aria-current gets undefined and not false, as React would write
  // false out for aria attributes.
  return (
    <li aria-current={isOpen || undefined}>
      {icon}
      <span>
        <strong data-tooltip="">{name}</strong>
        <small>{facts}</small>
      </span>
      {children}
      {isOpen ? (
        <em>{translate('workspaces.isOpen')}</em>
      ) : (
        <Button
          variant="secondary"
          size="sm"
          aria-label={translate('projects.openNamed', { name })}
          onClick={onOpen}
        >
          {translate('projects.open')}
        </Button>
      )}
    </li>
  )
}

/**
 * Gives the places and a way to read them again. The caller handles a failure of a later read; the
 * first is handled here.
 */
function usePlaces(account: Account | null): [Places | null, () => Promise<void>] {
  const [places, setPlaces] = useState<Places | null>(null)
  const load = async () => {
    if (!account) return
    // Read side by side and set at once, so the folders and the count come from the same read.
    const [folders, privateProjects] = await Promise.all([
      listWorkspaceFolders(account),
      countPrivateProjects(account),
    ])
    setPlaces({ folders, privateProjects })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once, as the dialog opens.
  useEffect(() => {
    // A failed first read is logged and replaced by empty places, so the dialog still opens and
    // offers its other ways.
    load().catch((error) => {
      log.error('Could not list the workspaces', error)
      setPlaces({ folders: [], privateProjects: 0 })
    })
  }, [])
  return [places, load]
}
