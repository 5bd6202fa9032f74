import { useEffect, useState } from 'react'
import { notices } from '@/base/notices'
import { listTrashedProjects } from '@/storage/workspace/project-trash'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { bringBack, tryDeleteProject } from './project-actions'
import { closeProjectDialog } from './project-dialogs'
import { formatRelativeTime } from './relative-time'
import './dialog-list.css'

type TrashedProject = Awaited<ReturnType<typeof listTrashedProjects>>[number]

/** Projects that were thrown away, to put back or to delete for good. */
export default function TrashDialog() {
  const translate = useTranslate()
  const [projects, setProjects] = useState<readonly TrashedProject[] | null>(null)
  const [doomed, setDoomed] = useState<TrashedProject | null>(null)
  const load = () =>
    listTrashedProjects().then(setProjects, (error: Error) => {
      notices.error(translate('projects.toasts.listFailed'), { description: error.message })
      closeProjectDialog()
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: read as the dialog opens and after each change.
  useEffect(() => void load(), [])
  if (!projects) return null

  const putBack = async ({ id }: TrashedProject) => {
    await bringBack(id)
    await load()
  }
  const deleteForGood = async ({ id }: TrashedProject) => {
    setDoomed(null)
    const { success, error } = await tryDeleteProject(id, { permanent: true, deleteLocalFiles: true })
    if (!success)
      notices.error(translate('projects.toasts.deleteFailed'), { description: error ?? undefined })
    await load()
  }
  if (doomed) {
    return (
      <ConfirmDialog
        title={translate('projects.trash.confirm', { name: doomed.marker.originalName })}
        description={translate('projects.trash.confirmText')}
        action={translate('projects.trash.deleteForGood')}
        onConfirm={() => deleteForGood(doomed)}
        onOpenChange={(open) => !open && setDoomed(null)}
      />
    )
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
                <Button variant="danger" size="sm" onClick={() => setDoomed(project)}>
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
