/*
 * Draws a project summary as a card, a table row or a details pane, depending on the view. The
 * forms share the picture and the link to the editor, and cards and rows also share the menu.
 * Opening follows the link, except in a table with a selection handler, where a click selects and
 * a double click opens. Editing is handed to the owner through onEdit, while the other menu
 * entries call the project actions and the export directly.
 */
import { Link, useNavigate } from '@tanstack/react-router'
import { Ellipsis, Film } from 'lucide'
import { memo, type ReactNode, useState } from 'react'
import type { ProjectSummary } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { frameRateText } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import { warmUpEditor } from './editor-start'
import { aspectRatioLabel } from './frames'
import { duplicateProject, moveProjectToTrash } from './project-actions'
import { saveProjectBundle } from './project-export'
import { useProjectThumbnail } from './project-thumbnail'
import { formatRelativeTime } from './relative-time'
import './project-card.css'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const ProjectIcon = createIcon(Film, 'ProjectIcon')

/**
 * The selection fields matter only in the 'table' view; the other views ignore them.
 */
export interface ProjectCardProps {
  project: ProjectSummary
  view: 'grid' | 'table' | 'detail' | 'recent'
  onEdit(project: ProjectSummary): void
  /** In a table beside a details pane: choosing a row shows it there. */
  isSelected?: boolean
  onSelect?(projectId: string): void
}

/**
 * The memo compares props shallowly, so it saves a render only while the owner passes the same
 * project object and the same callbacks. 'grid' and 'recent' share one markup and differ in
 * data-view, which leaves their difference to the styles.
 */
export const ProjectCard = memo(function ProjectCard({ view, ...props }: ProjectCardProps) {
  const { project, onEdit } = props
  if (view === 'table') return <ProjectTableRow {...props} />
  if (view === 'detail') return <ProjectDetails project={project} onEdit={onEdit} />
  return (
    <article className="quobrix-project-card" data-view={view}>
      <ProjectLink project={project} className="quobrix-project-open">
        <ProjectPicture project={project} />
        <strong data-tooltip="">
          <bdi>{project.name}</bdi>
        </strong>
      </ProjectLink>
      <small>
        <ProjectFacts project={project} />
      </small>
      <ProjectCardMenu project={project} onEdit={onEdit} />
    </article>
  )
})

/**
 * With onSelect the row is a toggle button and opening takes a double click; without it the whole
 * row is a link. The content is the same in both cases.
 */
function ProjectTableRow({ project, onEdit, isSelected, onSelect }: Omit<ProjectCardProps, 'view'>) {
  // Numbers and times follow the language too.
  useTranslate()
  const navigate = useNavigate()
  const { width, height, fps } = project.metadata
  const content = (
    <>
      <ProjectPicture project={project} />
      <strong data-tooltip="">
        <bdi>{project.name}</bdi>
      </strong>
      <span>
        {width} × {height}
      </span>
      <span>{frameRateText(fps)}</span>
      <span>{formatRelativeTime(project.updatedAt)}</span>
    </>
  )
  // False becomes undefined, which makes React leave the attribute out. A style can then test for
  // its mere presence, which data-selected="false" would also satisfy.
  return (
    <article className="quobrix-project-row" data-selected={isSelected || undefined}>
      {onSelect ? (
        <button
          type="button"
          className="quobrix-project-open"
          aria-pressed={isSelected}
          onClick={() => onSelect(project.id)}
          onDoubleClick={() => navigate({ to: '/editor/$projectId', params: { projectId: project.id } })}
        >
          {content}
        </button>
      ) : (
        <ProjectLink project={project} className="quobrix-project-open" isNamedByContent>
          {content}
        </ProjectLink>
      )}
      <ProjectCardMenu project={project} onEdit={onEdit} />
    </article>
  )
}

/**
 * Unlike the card and the row, the pane has no menu and offers opening and editing as buttons. The
 * open button is a span with the data attributes of a button, because a real button may not stand
 * inside a link.
 */
function ProjectDetails({ project, onEdit }: Pick<ProjectCardProps, 'project' | 'onEdit'>) {
  const translate = useTranslate()
  const { width, height, fps } = project.metadata
  // Pairs of a fact's key and its text. The const assertion keeps the keys as literals, so the
  // translation keys built from them below can be checked by type. A frame of 1920 by 1080 gives
  // '1920 × 1080 · ' followed by its ratio label.
  const facts = [
    ['frame', `${width} × ${height} · ${aspectRatioLabel(width, height)}`],
    ['fps', frameRateText(fps)],
    ['modified', formatRelativeTime(project.updatedAt)],
    ['created', formatRelativeTime(project.createdAt)],
  ] as const
  return (
    <article className="quobrix-project-details">
      <ProjectPicture project={project} />
      <h2>
        <bdi>{project.name}</bdi>
      </h2>
      {project.description && <p>{project.description}</p>}
      <dl>
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{translate(`projects.facts.${name}`)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <div>
        <ProjectLink project={project}>
          <span data-slot="button" data-variant="default" data-size="default">
            {translate('projects.open')}
          </span>
        </ProjectLink>
        <Button variant="secondary" onClick={() => onEdit(project)}>
          {translate('projects.edit')}
        </Button>
      </div>
    </article>
  )
}

function ProjectFacts({ project }: { project: ProjectSummary }) {
  // Called without using its result, for the same reason as in the table row: the relative time
  // has to follow the language.
  useTranslate()
  const { width, height } = project.metadata
  return (
    <>
      <span>{aspectRatioLabel(width, height)}</span>
      <span>{formatRelativeTime(project.updatedAt)}</span>
    </>
  )
}

/**
 * Link to the editor of a project. By default a label with the project's name replaces the content
 * for screen readers. A table row sets isNamedByContent, as such a label would hide its size, rate
 * and time from them. Warming up the editor begins when the pointer enters, ahead of the click.
 */
function ProjectLink({
  project,
  className,
  isNamedByContent,
  children,
}: {
  project: ProjectSummary
  className?: string
  isNamedByContent?: boolean
  children: ReactNode
}) {
  const translate = useTranslate()
  return (
    <Link
      to="/editor/$projectId"
      params={{ projectId: project.id }}
      className={className}
      aria-label={isNamedByContent ? undefined : translate('projects.openNamed', { name: project.name })}
      draggable={false}
      onPointerEnter={warmUpEditor}
    >
      {children}
    </Link>
  )
}

/** The cover in the project's own proportions; a film strip until there is one. */
function ProjectPicture({ project }: { project: ProjectSummary }) {
  // The icon stands in as long as there is no address.
  const address = useProjectThumbnail(project)
  // Remembers which address failed, not merely that one did. If A fails, the icon shows; once the
  // address becomes B, it differs from A and the image gets a new try without any reset.
  const [failedAddress, setFailedAddress] = useState<string>()
  return (
    <span className="quobrix-project-picture">
      {address && address !== failedAddress ? (
        <img src={address} alt="" draggable={false} onError={() => setFailedAddress(address)} />
      ) : (
        <ProjectIcon />
      )}
    </span>
  )
}

/**
 * Card and row place this beside their link or button, not inside it, so using the menu neither
 * opens nor selects the project. The export takes the whole summary because it needs the name for
 * the file; duplicating and deleting need just the id.
 */
export function ProjectCardMenu({ project, onEdit }: Pick<ProjectCardProps, 'project' | 'onEdit'>) {
  const translate = useTranslate()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          className="quobrix-project-menu"
          variant="secondary"
          size="icon-xs"
          aria-label={translate('projects.menu', { name: project.name })}
        >
          <MoreIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => onEdit(project)}>{translate('projects.edit')}</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => duplicateProject(project.id)}>
          {translate('projects.duplicate')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => saveProjectBundle(project)}>
          {translate('projects.export.action')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onSelect={() => moveProjectToTrash(project.id)}>
          {translate('projects.delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
