import { Link } from '@tanstack/react-router'
import { ArrowRight, Plus } from 'lucide'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectFrameArtwork } from './frame-artwork'
import { FRAME_PRESETS, type FramePreset } from './frames'
import { ProjectCard } from './project-card'
import { sortProjects } from './project-sort'
import './home-page.css'

const AllIcon = createIcon(ArrowRight, 'AllIcon')
const NewIcon = createIcon(Plus, 'NewIcon')

const MAX_RECENT = 6

interface HomePageProps {
  onCreateProject(frame?: FramePreset): void
  onEditProject(project: ProjectSummary): void
}

/** Where the studio opens: begin something, or go on with what was last worked on. */
export function HomePage({ onCreateProject, onEditProject }: HomePageProps) {
  const translate = useTranslate()
  return (
    <div className="quobrix-home">
      <header>
        <h1>{translate('creation.title')}</h1>
        <Button onClick={() => onCreateProject()}>
          <NewIcon />
          {translate('projectTabs.newProject')}
        </Button>
      </header>
      <ul className="quobrix-home-frames" aria-label={translate('projects.frames.label')}>
        {FRAME_PRESETS.map((frame) => (
          <li key={frame.id}>
            <button type="button" onClick={() => onCreateProject(frame)}>
              <span className="quobrix-home-frame">
                <ProjectFrameArtwork template={frame} compact />
              </span>
              <strong>{translate(`projects.frames.${frame.id}`)}</strong>
              <small>
                {frame.width} × {frame.height}
              </small>
            </button>
          </li>
        ))}
      </ul>
      <RecentProjects onEditProject={onEditProject} />
    </div>
  )
}

export function RecentProjects({ onEditProject }: Pick<HomePageProps, 'onEditProject'>) {
  const translate = useTranslate()
  const { projects, isLoading } = useStore(useProjectList, (state) => state)
  const recent = sortProjects(projects, 'updatedAt').slice(0, MAX_RECENT)
  return (
    <section className="quobrix-recent" aria-labelledby="recent-projects">
      <header>
        <h2 id="recent-projects">{translate('projects.recent.title')}</h2>
        <Link
          to="/projects/all"
          data-slot="button"
          data-variant="ghost"
          data-size="icon-xs"
          aria-label={translate('projects.recent.all')}
          data-tooltip={translate('projects.recent.all')}
        >
          <AllIcon />
        </Link>
      </header>
      {recent.length > 0 ? (
        <ul className="quobrix-projects-grid" aria-label={translate('projects.recent.title')}>
          {recent.map((project) => (
            <li key={project.id}>
              <ProjectCard view="recent" project={project} onEdit={onEditProject} />
            </li>
          ))}
        </ul>
      ) : (
        !isLoading && <p role="status">{translate('projects.recent.none')}</p>
      )}
    </section>
  )
}
