import { LayoutGrid, List, Search, Trash2 } from 'lucide'
import { useDeferredValue, useState, useSyncExternalStore } from 'react'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { useSeen } from '@/ui/kit/near-view'
import { Segmented } from '@/ui/kit/segmented'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { DashboardNav } from './dashboard-nav'
import { DashboardTabs } from './dashboard-tabs'
import { FRAME_FORMATS, type FrameFormat, hasFormat } from './frames'
import { ProjectCard, type ProjectCardProps } from './project-card'
import { openNewProject, openProjectDetails, openTrash } from './project-dialogs'
import { SORT_OPTIONS, sortProjects } from './project-sort'
import { useStoredChoice } from './stored-choice'
import './projects-page.css'

const SearchIcon = createIcon(Search, 'SearchIcon')
const GridIcon = createIcon(LayoutGrid, 'GridIcon')
const TableIcon = createIcon(List, 'TableIcon')
const TrashIcon = createIcon(Trash2, 'TrashIcon')

const SORT_VALUES = SORT_OPTIONS.map(({ value }) => value)
const VIEWS = ['grid', 'table'] as const
const DETAILS_FIT = matchMedia('(min-width: 1100px)')

interface ProjectsPageProps {
  format?: FrameFormat
  onCreateProject(): void
  onEditProject(project: ProjectSummary): void
}

export function AllProjectsRoute() {
  const [format, setFormat] = useState<FrameFormat>('all')
  return (
    <section className="quobrix-projects" aria-labelledby="projects-title">
      <ProjectsHeading format={format} onFormatChange={setFormat} />
      <ProjectsPage format={format} onCreateProject={openNewProject} onEditProject={openProjectDetails} />
    </section>
  )
}

/** The workspace's projects, to find, sort and open. */
export function ProjectsPage({ format = 'all', onCreateProject, onEditProject }: ProjectsPageProps) {
  const translate = useTranslate()
  const { projects, isLoading } = useStore(useProjectList, (state) => state)
  const [search, setSearch] = useState('')
  const [sort, setSort] = useStoredChoice('quobrix:projects:sort', SORT_VALUES, 'updated')
  const [view, setView] = useStoredChoice('quobrix:projects:view', VIEWS, 'grid')
  const query = useDeferredValue(search).trim().toLowerCase()

  const { field, direction } = SORT_OPTIONS.find((option) => option.value === sort)!
  const kept = projects.filter((project) => hasFormat(project.metadata, format) && matches(project, query))
  const shown = sortProjects(kept, field, direction)

  if (isLoading && projects.length === 0) return null
  return (
    <>
      {projects.length > 0 && (
        <div className="quobrix-projects-toolbar" role="toolbar" aria-label={translate('projects.toolbar')}>
          <div className="quobrix-projects-search">
            <SearchIcon size={14} />
            <Input
              type="search"
              value={search}
              placeholder={translate('projects.search')}
              aria-label={translate('projects.search')}
              onChange={(event) => setSearch(event.currentTarget.value)}
            />
          </div>
          <Select value={sort} onValueChange={(value) => setSort(value as typeof sort)}>
            <SelectTrigger aria-label={translate('projects.sort.label')} />
            <SelectContent>
              {SORT_VALUES.map((value) => (
                <SelectItem key={value} value={value}>
                  {translate(`projects.sort.${value}`)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
          <Segmented
            label={translate('projects.view.label')}
            value={view}
            onChange={setView}
            options={[
              { value: 'grid', label: <GridIcon size={14} />, name: translate('projects.view.grid') },
              { value: 'table', label: <TableIcon size={14} />, name: translate('projects.view.table') },
            ]}
          />
        </div>
      )}
      {shown.length === 0 ? (
        <NoProjects isSearch={query !== ''} format={format} onCreateProject={onCreateProject} />
      ) : view === 'table' ? (
        <ProjectsTable projects={shown} onEditProject={onEditProject} />
      ) : (
        <ul className="quobrix-projects-grid" aria-label={translate('projects.title')}>
          {shown.map((project) => (
            <ProjectItem key={project.id} view="grid" project={project} onEdit={onEditProject} />
          ))}
        </ul>
      )}
    </>
  )
}

/** The page's name, and at its far end the frame shapes to filter by and the trash. */
export function ProjectsHeading(props: { format: FrameFormat; onFormatChange(format: FrameFormat): void }) {
  const translate = useTranslate()
  const projects = useStore(useProjectList, (state) => state.projects)
  return (
    <header className="quobrix-projects-heading">
      <h1 id="projects-title" className="quobrix-hidden-text">
        {translate('projects.title')}
      </h1>
      <DashboardNav current="projects" />
      <DashboardTabs
        label={translate('projects.formats.label')}
        value={props.format}
        onChange={props.onFormatChange}
        options={FRAME_FORMATS.map((value) => ({
          value,
          label: translate(`projects.formats.${value}`),
          count: projects.filter(({ metadata }) => hasFormat(metadata, value)).length,
        }))}
      />
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={translate('projects.trash.title')}
        data-tooltip={translate('projects.trash.title')}
        onClick={openTrash}
      >
        <TrashIcon />
      </Button>
    </header>
  )
}

function ProjectsTable(props: {
  projects: readonly ProjectSummary[]
  onEditProject(project: ProjectSummary): void
}) {
  const { projects, onEditProject } = props
  const translate = useTranslate()
  const hasDetails = useSyncExternalStore(subscribeWidth, () => DETAILS_FIT.matches)
  const [selectedId, setSelectedId] = useState<string>()
  const selected = projects.find(({ id }) => id === selectedId) ?? projects[0]!
  return (
    <div className="quobrix-projects-table" data-details={hasDetails || undefined}>
      <ul aria-label={translate('projects.title')}>
        {projects.map((project) => (
          <ProjectItem
            key={project.id}
            view="table"
            project={project}
            onEdit={onEditProject}
            isSelected={hasDetails && project === selected}
            onSelect={hasDetails ? setSelectedId : undefined}
          />
        ))}
      </ul>
      {hasDetails && <ProjectCard view="detail" project={selected} onEdit={onEditProject} />}
    </div>
  )
}

/** Among a thousand projects a card is made, and its picture read, when it comes near the view. */
function ProjectItem(props: ProjectCardProps) {
  const [item, isSeen] = useSeen()
  return <li ref={item}>{isSeen && <ProjectCard {...props} />}</li>
}

function NoProjects(props: { isSearch: boolean; format: FrameFormat; onCreateProject(): void }) {
  const translate = useTranslate()
  const { isSearch, format, onCreateProject } = props
  const reason = isSearch ? 'noMatch' : format === 'all' ? 'none' : 'noneOfFormat'
  const name = format === 'all' ? '' : translate(`projects.empty.formats.${format}`)
  return (
    <div className="quobrix-projects-empty" role="status">
      <h2>{translate(`projects.empty.${reason}.title`, { format: name })}</h2>
      <p>{translate(`projects.empty.${reason}.text`, { format: name })}</p>
      {!isSearch && (
        <Button variant="secondary" size="sm" onClick={onCreateProject}>
          {translate('projects.empty.create')}
        </Button>
      )}
    </div>
  )
}

function matches({ name, description }: ProjectSummary, query: string): boolean {
  return name.toLowerCase().includes(query) || (description ?? '').toLowerCase().includes(query)
}

function subscribeWidth(listener: () => void): () => void {
  DETAILS_FIT.addEventListener('change', listener)
  return () => DETAILS_FIT.removeEventListener('change', listener)
}
