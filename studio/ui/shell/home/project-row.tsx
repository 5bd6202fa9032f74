/*
 * Draws one project as a narrow line whose link opens the editor, its tooltip holding the full
 * name and the time of the last change. The name stands in a bdi, so a right-to-left name does not
 * reorder what is around it.
 */
import { Link } from '@tanstack/react-router'
import { Film } from 'lucide'
import type { ReactNode } from 'react'
import type { ProjectSummary } from '@/storage/records'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './project-row.css'

const ProjectIcon = createIcon(Film, 'ProjectIcon')

interface ProjectRowProps {
  project: ProjectSummary
  /** In words, for the tooltip. */
  lastModified: string
  /**
   * Placed beside the link, not inside it, so using the menu does not follow the link.
   */
  menu: ReactNode
}

/** A project on one line, where there is room for no more. */
export function ProjectRow({ project: { id, name }, lastModified, menu }: ProjectRowProps) {
  const translate = useTranslate()
  return (
    <div className="quobrix-project-line">
      <Link
        to="/editor/$projectId"
        params={{ projectId: id }}
        aria-label={translate('projects.openNamed', { name })}
        data-tooltip={`${name} - ${lastModified}`}
        draggable={false}
      >
        <ProjectIcon size={14} />
        <bdi>{name}</bdi>
      </Link>
      {menu}
    </div>
  )
}
