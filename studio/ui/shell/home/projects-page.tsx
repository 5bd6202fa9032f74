/*
 * Shows the workspace's projects as a grid or a table, with search, sorting, a filter by frame
 * shape and a notice when nothing is left to show. The project list comes from a shared store; the
 * route holds the shape filter, the page holds search, sort and view. From these the page derives
 * one filtered and sorted list and hands it to the chosen view. The views render that list in
 * growing portions, and an item builds its card after it has come near the visible area.
 */
import { LayoutGrid, List, Search, Trash2 } from 'lucide'
import {
  memo,
  startTransition,
  useDeferredValue,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { firstOf } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import { foldText } from '@/base/names'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { useSeen } from '@/ui/kit/near-view'
import { Segmented } from '@/ui/kit/segmented'
import { Choice } from '@/ui/kit/select'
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
/**
 * One query object for the module, read for its present answer and listened to for changes, so
 * both refer to the same width.
 */
const DETAILS_FIT = matchMedia('(min-width: 1100px)')
/** More than fit on a screen, few enough for one frame. */
const PLACES_AT_ONCE = 100

interface ProjectsPageProps {
  format?: FrameFormat
  onCreateProject(): void
  onEditProject(project: ProjectSummary): void
}

/**
 * The shape filter lives here because the heading sets it and the page reads it. It is plain
 * state, so it starts at all whenever the route is mounted again.
 */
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
  // The field shows typed text at once while the filter follows in a deferred render, so typing
  // stays quick with a long list. Trimming and folding come before the memo below: a query that
  // differs just by an outer space gives the same string and no new list.
  const query = foldText(useDeferredValue(search).trim())

  // Must keep its identity while its inputs stay the same, since the memoized views compare it by
  // reference; a new array per render would redraw them with each typed letter.
  const shown = useMemo(() => {
    const { field, direction } = entryWhere(SORT_OPTIONS, (option) => option.value === sort)
    const kept = projects.filter((project) => hasFormat(project.metadata, format) && matches(project, query))
    return sortProjects(kept, field, direction)
  }, [projects, format, query, sort])

  // Until a first list has come, nothing is shown, as the notice for an empty workspace would be
  // premature. A reload with projects already at hand keeps them on the screen.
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
          <Choice
            aria-label={translate('projects.sort.label')}
            value={sort}
            options={SORT_VALUES.map((value) => [value, translate(`projects.sort.${value}`)])}
            onChange={setSort}
          />
          <Segmented
            label={translate('projects.view.label')}
            value={view}
            onChange={setView}
            options={[
              ['grid', GridIcon, translate('projects.view.grid')],
              ['table', TableIcon, translate('projects.view.table')],
            ]}
          />
        </div>
      )}
      {shown.length === 0 ? (
        <NoProjects isSearch={query !== ''} format={format} onCreateProject={onCreateProject} />
      ) : view === 'table' ? (
        <ProjectsTable projects={shown} onEditProject={onEditProject} />
      ) : (
        <ProjectsGrid projects={shown} onEditProject={onEditProject} />
      )}
    </>
  )
}

/** The page's name, and at its far end the frame shapes to filter by and the trash. */
export function ProjectsHeading(props: { format: FrameFormat; onFormatChange(format: FrameFormat): void }) {
  const translate = useTranslate()
  // The counts on the tabs are taken from the whole list, so neither the search nor the chosen
  // shape changes them.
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
      <IconButton
        icon={TrashIcon}
        size="icon-sm"
        label={translate('projects.trash.title')}
        onClick={openTrash}
      />
    </header>
  )
}

interface ProjectsViewProps {
  projects: readonly ProjectSummary[]
  onEditProject(project: ProjectSummary): void
}

/**
 * The memo lets the page redraw for a typed letter without touching the list. That also needs a
 * stable onEditProject; the route passes a module function.
 */
const ProjectsGrid = memo(function ProjectsGrid({ projects, onEditProject }: ProjectsViewProps) {
  const translate = useTranslate()
  return (
    <ul className="quobrix-projects-grid" aria-label={translate('projects.title')}>
      {useGrowingList(projects).map((project) => (
        <ProjectItem key={project.id} view="grid" project={project} onEdit={onEditProject} />
      ))}
    </ul>
  )
})

/**
 * A list with a detail card beside it when the window is wide enough. It expects at least one
 * project, which the page ensures by showing the notice for an empty list.
 */
const ProjectsTable = memo(function ProjectsTable(props: ProjectsViewProps) {
  const { projects, onEditProject } = props
  const translate = useTranslate()
  const hasDetails = useSyncExternalStore(subscribeWidth, () => DETAILS_FIT.matches)
  const [selectedId, setSelectedId] = useState<string>()
  // Falls back to the first project when nothing was picked or the picked one is filtered out. The
  // picked id itself is kept, so the selection returns once the search lets that project through
  // again.
  const selected = projects.find(({ id }) => id === selectedId) ?? firstOf(projects)
  return (
    <div className="quobrix-projects-table" data-details={hasDetails || undefined}>
      <ul aria-label={translate('projects.title')}>
        {useGrowingList(projects).map((project) => (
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
})

/** Makes room for the whole list step by step, so that neither opening it nor a search holds the page. */
function useGrowingList<Item>(items: readonly Item[]): readonly Item[] {
  // With 350 items the limit goes 100, 200, 300, 400, 450 and stays there, because setting the
  // same number again ends the rounds.
  const [limit, setLimit] = useState(PLACES_AT_ONCE)
  // Taking the smaller of limit and length brings the limit back down after a search: with 20
  // matches 450 becomes 120, so clearing the search starts with 120 items instead of rendering all
  // 350 at once. As a transition, a round gives way to more urgent updates.
  useEffect(() => {
    startTransition(() => setLimit(Math.min(limit, items.length) + PLACES_AT_ONCE))
  }, [limit, items])
  return items.slice(0, limit)
}

/** Among a thousand projects a card is made, and its picture read, when it comes near the view. */
const ProjectItem = memo(function ProjectItem(props: ProjectCardProps) {
  // The list item is there before its card, as the ref needs an element whose nearness can be
  // observed.
  const [item, isSeen] = useSeen()
  return <li ref={item}>{isSeen && <ProjectCard {...props} />}</li>
})

function NoProjects(props: { isSearch: boolean; format: FrameFormat; onCreateProject(): void }) {
  const translate = useTranslate()
  const { isSearch, format, onCreateProject } = props
  // A search outranks the shape: with a query the reason is noMatch, whatever the format. Without
  // one, all gives none and a particular shape gives noneOfFormat.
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

/**
 * The query must already be folded, as just the project's texts are folded here. An empty query is
 * contained in any text, so without a search all projects match.
 */
function matches({ name, description }: ProjectSummary, query: string): boolean {
  return foldText(name).includes(query) || foldText(description ?? '').includes(query)
}

/**
 * Stands outside the component to keep one identity; a function made during render would have
 * React unsubscribe and subscribe again after each render.
 */
function subscribeWidth(listener: () => void): () => void {
  DETAILS_FIT.addEventListener('change', listener)
  return () => DETAILS_FIT.removeEventListener('change', listener)
}
