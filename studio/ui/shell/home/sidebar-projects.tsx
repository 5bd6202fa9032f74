/*
 * Lists a few projects in the sidebar as one-line links to the editor, each with its card menu.
 * The projects come from the shared list store, so the section follows changes to it, and it
 * vanishes entirely when there are none. The section prepares the relative time and the menu, and
 * the row only lays them out.
 */
import './project-row.css'
import { Link } from '@tanstack/react-router'
import { Film } from 'lucide'
import type { ReactNode } from 'react'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectCardMenu } from './project-card'
import { openProjectDetails } from './project-dialogs'
import { sortProjects } from './project-sort'
import { formatRelativeTime } from './relative-time'

const ProjectIcon = createIcon(Film, 'ProjectIcon')

interface ProjectRowProps {
  project: ProjectSummary
  /** In words, for the tooltip. */
  lastModified: string
  /**
   * Rendered beside the link, not inside it, so that using the menu does not also follow the link.
   */
  menu: ReactNode
}

/**
 * The cut comes after sorting by updatedAt: of 9 projects, the 6 that sort first are shown.
 * Cutting first would pick them by the order of the store.
 */
const MAX_SHOWN = 6

/** The way back to what was last worked on, from the pages that do not show it themselves. */
export default function SidebarProjects() {
  const translate = useTranslate()
  const projects = useStore(useProjectList, (state) => state.projects)
  // Leaves out the heading as well, so no empty section is announced or drawn.
  if (projects.length === 0) return null
  return (
    <section className="quobrix-sidebar-projects" aria-labelledby="sidebar-projects">
      <h2 id="sidebar-projects">{translate('projects.recent.title')}</h2>
      <ul>
        {sortProjects(projects, 'updatedAt')
          .slice(0, MAX_SHOWN)
          .map((project) => (
            <li key={project.id}>
              <ProjectRow
                project={project}
                lastModified={formatRelativeTime(project.updatedAt)}
                menu={<ProjectCardMenu project={project} onEdit={openProjectDetails} />}
              />
            </li>
          ))}
      </ul>
    </section>
  )
}

/** A project on one line, where there is room for no more. */
function ProjectRow({ project: { id, name }, lastModified, menu }: ProjectRowProps) {
  // The line has no room for the time of the last change, so it goes into the tooltip after the
  // name.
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
