import { useStore } from '@/base/use-store'
import { useProjectList } from '@/storage/workspace/project-list'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectMenu } from './project-card'
import { openProjectDetails } from './project-dialogs'
import { ProjectRow } from './project-row'
import { sortProjects } from './project-sort'
import { formatRelativeTime } from './relative-time'

const MAX_SHOWN = 6

/** The way back to what was last worked on, from the pages that do not show it themselves. */
export default function SidebarProjects() {
  const translate = useTranslate()
  const projects = useStore(useProjectList, (state) => state.projects)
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
                menu={<ProjectMenu project={project} onEdit={openProjectDetails} />}
              />
            </li>
          ))}
      </ul>
    </section>
  )
}
