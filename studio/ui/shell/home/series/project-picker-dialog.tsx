/*
 * Lets the user pick one project from a list, or shows a text in place of an empty list. Choosing
 * a row only reports the project to the caller. The dialog holds no open state of its own and
 * stays until the parent stops rendering it.
 */
import { Film } from 'lucide'
import type { ProjectSummary } from '@/storage/records'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useProjectThumbnail } from '../project-thumbnail'
import { formatRelativeTime } from '../relative-time'
import './project-picker-dialog.css'

const ProjectIcon = createIcon(Film, 'ProjectIcon')

interface ProjectPickerDialogProps {
  title: string
  description: string
  /**
   * Shown in the order given; sorting and filtering are left to the caller.
   */
  projects: readonly ProjectSummary[]
  /** Shown without projects. */
  emptyText: string
  /**
   * `onClose` doesn't follow a choice, so a caller that wants the dialog gone has to see to it
   * here.
   */
  onChoose(project: ProjectSummary): void
  onClose(): void
}

export function ProjectPickerDialog(props: ProjectPickerDialogProps) {
  const { title, description, projects, emptyText, onChoose, onClose } = props
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent>
        <DialogHeading title={title} description={description} />
        {projects.length === 0 ? (
          <p role="status">{emptyText}</p>
        ) : (
          <ul className="quobrix-project-choices">
            {projects.map((project) => (
              <li key={project.id}>
                <ProjectChoiceRow project={project} onChoose={() => onChoose(project)} />
              </li>
            ))}
          </ul>
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * A component of its own because the thumbnail hook has to run for each project, and hooks can't
 * be called in the callback of the list's `map`.
 */
function ProjectChoiceRow({ project, onChoose }: { project: ProjectSummary; onChoose(): void }) {
  const translate = useTranslate()
  const picture = useProjectThumbnail(project)
  return (
    <button type="button" onClick={onChoose}>
      <span>{picture ? <img src={picture} alt="" draggable={false} /> : <ProjectIcon size={16} />}</span>
      <strong>
        <bdi>{project.name}</bdi>
      </strong>
      <small>{translate('series.page.edited', { time: formatRelativeTime(project.updatedAt) })}</small>
    </button>
  )
}
