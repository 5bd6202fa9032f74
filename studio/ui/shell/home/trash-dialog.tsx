/*
 * Lists the trashed projects and lets each be put back or deleted for good. The list is read as
 * the dialog mounts and again after each action, so what is shown comes from storage and not from
 * local edits. Asking to delete first looks up an unpacked folder, then swaps the list for a
 * confirmation; confirming goes back to the list, deletes and reads it again.
 */
import { useEffect, useId, useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { requestPermission } from '@/storage/workspace/handle-permission'
import { listTrashedProjects } from '@/storage/workspace/project-trash'
import { findUnpackedFolder } from '@/storage/workspace/projects'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { bringBack, tryDeleteProject } from './project-actions'
import { closeProjectDialog } from './project-dialogs'
import { formatRelativeTime } from './relative-time'
import './dialog-list.css'

type TrashedProject = Awaited<ReturnType<typeof listTrashedProjects>>[number]

/**
 * Chosen for deletion but not deleted yet; unpacked is null when no such folder was found or the
 * search failed.
 */
interface DoomedProject extends TrashedProject {
  unpacked: FileSystemDirectoryHandle | null
}

/** Projects that were thrown away, to put back or to delete for good. */
export default function TrashDialog() {
  const translate = useTranslate()
  // Null until the first read is done, and nothing is drawn until then; an empty list is drawn
  // with its own text.
  const [projects, setProjects] = useState<readonly TrashedProject[] | null>(null)
  const [doomed, setDoomed] = useState<DoomedProject | null>(null)
  // Failing to read closes the dialog after a notice, as there would be no list to show; this also
  // goes for the reads after an action.
  const load = () =>
    listTrashedProjects().then(setProjects, (error: Error) => {
      notices.error(translate('projects.toasts.listFailed'), { description: errorText(error) })
      closeProjectDialog()
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: read as the dialog opens and after each change.
  useEffect(() => void load(), [])
  if (!projects) return null

  const putBack = async ({ id }: TrashedProject) => {
    await bringBack(id)
    await load()
  }
  const askFirst = async (project: TrashedProject) => {
    // A failed search must not stand in the way of deleting, so it counts as no folder and the
    // confirmation then offers no checkbox.
    const unpacked = await findUnpackedFolder(project.id).catch(() => null)
    setDoomed({ ...project, unpacked })
  }
  const deleteForGood = async ({ id }: TrashedProject, unpacked?: FileSystemDirectoryHandle) => {
    // Cleared first, so the list is back on screen while the deletion runs; the project stays in
    // it until the read at the end.
    setDoomed(null)
    const options = { permanent: true, deleteLocalFiles: true, unpacked }
    const { success, error } = await tryDeleteProject(id, options)
    if (!success)
      notices.error(translate('projects.toasts.deleteFailed'), {
        description: error ? errorText(error) : undefined,
      })
    // Runs after a failure too, so the list shows what is really there.
    await load()
  }
  if (doomed) {
    return <DeleteDialog project={doomed} onDelete={deleteForGood} onClose={() => setDoomed(null)} />
  }
  return (
    <Dialog open onOpenChange={(open) => !open && closeProjectDialog()}>
      <DialogContent>
        <DialogHeading
          title={translate('projects.trash.title')}
          description={translate(projects.length > 0 ? 'projects.trash.text' : 'projects.trash.empty')}
        />
        {projects.length > 0 && (
          <ul className="quobrix-dialog-list">
            {projects.map((project) => (
              <li key={project.id}>
                <span>
                  <strong data-tooltip="">
                    <bdi>{project.marker.originalName}</bdi>
                  </strong>
                  <small>
                    {translate('projects.trash.deleted', {
                      time: formatRelativeTime(project.marker.deletedAt),
                    })}
                  </small>
                </span>
                <Button variant="secondary" size="sm" onClick={() => putBack(project)}>
                  {translate('projects.trash.putBack')}
                </Button>
                <Button variant="danger" size="sm" onClick={() => askFirst(project)}>
                  {translate('projects.trash.deleteForGood')}
                </Button>
              </li>
            ))}
          </ul>
        )}
      </DialogContent>
    </Dialog>
  )
}

function DeleteDialog(props: {
  project: DoomedProject
  onDelete(project: TrashedProject, unpacked?: FileSystemDirectoryHandle): Promise<void>
  onClose(): void
}) {
  const { project, onDelete, onClose } = props
  const { unpacked } = project
  const translate = useTranslate()
  const choiceId = useId()
  // Ticked from the start, but without effect while no unpacked folder was found.
  const [takesUnpacked, setTakesUnpacked] = useState(true)
  const confirm = async () => {
    // Permission is asked for just when there is a folder and its box is ticked. If it is refused,
    // the project is still deleted, and the folder is not handed on.
    const mayDelete =
      unpacked && takesUnpacked && (await requestPermission(unpacked, 'readwrite')) === 'granted'
    await onDelete(project, mayDelete ? unpacked : undefined)
  }
  return (
    <ConfirmDialog
      title={translate('projects.trash.confirm', { name: project.marker.originalName })}
      description={translate('projects.trash.confirmText')}
      action={translate('projects.trash.deleteForGood')}
      onConfirm={confirm}
      onOpenChange={(open) => !open && onClose()}
    >
      {unpacked && (
        <label className="quobrix-dialog-option" htmlFor={choiceId}>
          <Checkbox
            id={choiceId}
            checked={takesUnpacked}
            onCheckedChange={(checked) => setTakesUnpacked(checked === true)}
          />
          {translate('projects.trash.withUnpacked', { folder: unpacked.name })}
        </label>
      )}
    </ConfirmDialog>
  )
}
