/*
 * Shows the opening page: buttons for a new or an existing project, a request composer where the
 * desktop bridge offers agents, the quick tools and the recent projects. `HomePage` takes the
 * projects from `useProjectList`, sorts and cuts them, and hands the same few to the tools and to
 * the recent list. Creating and editing are left to the caller's callbacks, while opening leads to
 * the page with all projects.
 */
import { Link, useNavigate } from '@tanstack/react-router'
import { ArrowRight, FolderOpen, Plus } from 'lucide'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectCard } from './project-card'
import { sortProjects } from './project-sort'
import { QuickToolsPanel } from './quick-tools/quick-tools-panel'
import './home-page.css'

const AllIcon = createIcon(ArrowRight, 'AllIcon')
const NewIcon = createIcon(Plus, 'NewIcon')
const OpenIcon = createIcon(FolderOpen, 'OpenIcon')

/**
 * The second function draws an empty block that holds the composer's place until its code has come
 * in.
 */
const RequestComposer = lazyPart(
  async () => (await import('./composer/request-composer')).default,
  () => <div className="quobrix-composer-coming" />,
)

const MAX_RECENT = 6

interface HomePageProps {
  onCreateProject(): void
  onEditProject(project: ProjectSummary): void
}

/** Where the studio opens: begin something, or go on with what was last worked on. */
export function HomePage({ onCreateProject, onEditProject }: HomePageProps) {
  const translate = useTranslate()
  const navigate = useNavigate()
  const projects = useStore(useProjectList, (state) => state.projects)
  // The sort has to come before the cut, or the six would be taken from the store's order and
  // could miss the latest work.
  const recent = sortProjects(projects, 'updatedAt').slice(0, MAX_RECENT)
  // False without a desktop bridge, and also with a bridge that has no `agents`. Then no composer
  // is mounted, and the tools panel is told that the agent is missing.
  const hasAgents = getDesktopBridge()?.agents !== undefined
  return (
    <div className="quobrix-home">
      <header>
        <h1>{translate('creation.title')}</h1>
        <ProjectButtons
          onCreateProject={onCreateProject}
          onOpenProject={() => navigate({ to: '/projects/all' })}
        />
      </header>
      {hasAgents && <RequestComposer onUseQuickTools={focusQuickTools} />}
      <QuickToolsPanel recent={recent} agentMissing={!hasAgents} />
      <RecentProjects recent={recent} onEditProject={onEditProject} />
    </div>
  )
}

/**
 * The composer and the panel are siblings without a shared reference, so the tool is looked up in
 * the document. The first element with `data-quick-tool` gets the focus, and without one nothing
 * happens.
 */
function focusQuickTools(): void {
  document.querySelector<HTMLElement>('[data-quick-tool]')?.focus()
}

/** On small screens only their icons show. */
function ProjectButtons(props: { onCreateProject(): void; onOpenProject(): void }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-home-buttons">
      <Button variant="ghost" onClick={props.onOpenProject}>
        <OpenIcon />
        <span>{translate('projects.openProject')}</span>
      </Button>
      <Button variant="secondary" onClick={props.onCreateProject}>
        <NewIcon />
        <span>{translate('projectTabs.newProject')}</span>
      </Button>
    </div>
  )
}

function RecentProjects(props: {
  recent: readonly ProjectSummary[]
  onEditProject(project: ProjectSummary): void
}) {
  const { recent, onEditProject } = props
  const translate = useTranslate()
  // Keeps an empty list apart from one that has not been read yet: while it loads, only the
  // heading shows, and the text that there are no projects waits until loading is over.
  const isLoading = useStore(useProjectList, (state) => state.isLoading)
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
