/*
 * Shows one series with its episodes, style and topic box, or a notice with a link back to the
 * list when no series has the given id. The page holds a single piece of state, the name of the
 * open dialog; the header and the style section set it, and one component turns it into the
 * matching dialog. Choosing a video as the new source of the style leaves the page for the editor,
 * where a shared store already knows which project to read. While the agent talks about a project
 * being staged, its panel takes the place of the page, which stays mounted underneath.
 */
import { Link, useNavigate } from '@tanstack/react-router'
import { Ellipsis } from 'lucide'
import { useState } from 'react'
import { useStore } from '@/base/use-store'
import { MakeSeriesDialogStore } from '@/creation/series/make-series-dialog-store'
import type { SeriesRecord } from '@/creation/series/series-record'
import { withEditorTexts } from '@/locales/runtime'
import type { ProjectSummary } from '@/storage/records'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { useEditorAgentSession } from '../../editor/agent-session-provider'
import { EditorStage } from '../project-launch'
import { DeleteSeriesDialog } from './delete-series-dialog'
import { type LiveEpisode, useLiveEpisodes } from './live-series'
import { ProjectPickerDialog } from './project-picker-dialog'
import { RenameSeriesDialog, SeriesLookDialog, SeriesRulesDialog, SeriesSoundDialog } from './series-edits'
import { SeriesEpisodes } from './series-episodes'
import { SeriesStyleSection } from './series-style-section'
import { TopicComposer } from './topic-composer'
import { useSeries } from './use-series'
import './series-page.css'

/**
 * The dynamic import keeps the panel out of the code that home loads at first. The import goes
 * through withEditorTexts, and the component is taken from the module it resolves to.
 */
const AgentPanel = lazyPart(
  async () => (await withEditorTexts(import('@/ui/panels/agent/agent-panel'))).AgentPanel,
)

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')

/**
 * One value for all dialogs means that two can never be open together. The header menu opens
 * 'style-video', 'rename' and 'delete'; the style section opens 'look', 'sound' and 'rules'.
 */
type SeriesDialog = 'look' | 'sound' | 'rules' | 'rename' | 'delete' | 'style-video'

/** The page of one series. */
export function SeriesPageOf({ seriesId }: { seriesId: string }) {
  const translate = useTranslate()
  const { series, loaded } = useSeries()
  const record = series.find(({ id }) => id === seriesId)
  // The key remounts the page when the id changes, so an open dialog or a half-typed topic of one
  // series does not carry over to the next.
  if (record) return <SeriesPage key={seriesId} series={record} />
  // Until the list has loaded, the container stays empty. Otherwise a series that exists would be
  // announced as gone for a moment.
  return (
    <div className="quobrix-series-page">
      {loaded && (
        <div className="quobrix-series-gone" role="status">
          <p>{translate('series.gone')}</p>
          <Link to="/projects/series" data-slot="button" data-variant="secondary" data-size="sm">
            {translate('series.all')}
          </Link>
        </div>
      )}
    </div>
  )
}

function SeriesPage({ series }: { series: SeriesRecord }) {
  const [dialog, setDialog] = useState<SeriesDialog | null>(null)
  const episodes = useLiveEpisodes(series)
  // During a conversation the page is hidden and not unmounted, so the topic composer and the
  // episode list keep their state and are back as they were when it ends.
  const isConversing = useConversationOnHome()
  return (
    <>
      {isConversing && (
        <div className="quobrix-series-conversation">
          <AgentPanel surface="home" />
        </div>
      )}
      <div className="quobrix-series-page" hidden={isConversing}>
        <SeriesHeader name={series.name} onOpen={setDialog} />
        <TopicComposer series={series} />
        <SeriesEpisodes series={series} episodes={episodes} />
        <SeriesStyleSection series={series} onEdit={setDialog} />
        <SeriesPageDialog
          series={series}
          episodes={episodes}
          dialog={dialog}
          onClose={() => setDialog(null)}
        />
      </div>
    </>
  )
}

/** The agent has the request, while the editor of its project is still made ready behind home. */
function useConversationOnHome(): boolean {
  const { session } = useEditorAgentSession()
  const stagedId = useStore(EditorStage, (state) => state.projectId)
  // Both sides have to name the same project: with project A staged and a session on project B the
  // page stays visible. Without a staged project the answer is false, whatever the session holds.
  return stagedId !== null && session?.executor.scope.projectId === stagedId
}

function SeriesHeader({ name, onOpen }: { name: string; onOpen(dialog: SeriesDialog): void }) {
  const translate = useTranslate()
  return (
    <header className="quobrix-series-header">
      <nav aria-label={translate('series.title')}>
        <Link to="/projects/series">{translate('series.title')}</Link>
        <span aria-hidden="true">/</span>
        <h1>
          <bdi>{name}</bdi>
        </h1>
      </nav>
      <ButtonMenu
        button={<IconButton icon={MoreIcon} size="icon-sm" label={translate('series.page.more')} />}
        align="end"
      >
        <DropdownMenuItem onSelect={() => onOpen('style-video')}>
          {translate('series.page.updateStyle')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onOpen('rename')}>
          {translate('series.table.rename')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onSelect={() => onOpen('delete')}>
          {translate('series.table.delete')}
        </DropdownMenuItem>
      </ButtonMenu>
    </header>
  )
}

interface SeriesPageDialogProps {
  series: SeriesRecord
  episodes: readonly LiveEpisode[]
  dialog: SeriesDialog | null
  onClose(): void
}

function SeriesPageDialog({ series, episodes, dialog, onClose }: SeriesPageDialogProps) {
  const translate = useTranslate()
  const navigate = useNavigate()
  // The hooks run before the switch because React needs them in the same order on every render,
  // also while no dialog is open.
  const readStyleFrom = useStyleSource()
  switch (dialog) {
    case 'look':
      return <SeriesLookDialog series={series} onClose={onClose} />
    case 'sound':
      return <SeriesSoundDialog series={series} onClose={onClose} />
    case 'rules':
      return <SeriesRulesDialog series={series} onClose={onClose} />
    case 'rename':
      return <RenameSeriesDialog series={series} onClose={onClose} />
    // Leaves for the list once the series is deleted, since this address would then show only the
    // notice that it is gone.
    case 'delete':
      return (
        <DeleteSeriesDialog
          series={series}
          onClose={onClose}
          onDeleted={() => void navigate({ to: '/projects/series' })}
        />
      )
    // Offers just the live episodes of this series; with none, the picker gets the empty text to
    // show.
    case 'style-video':
      return (
        <ProjectPickerDialog
          title={translate('series.page.updateStyle')}
          description={translate('series.page.pickText')}
          projects={episodes.map(({ project }) => project)}
          emptyText={translate('series.page.pickNone')}
          onChoose={readStyleFrom}
          onClose={onClose}
        />
      )
    default:
      return null
  }
}

/** Opens a video in the editor, where the person confirms that its style is taken. */
export function useStyleSource(): (project: ProjectSummary) => void {
  const navigate = useNavigate()
  return ({ id: projectId }) => {
    // The dialog store receives the project id before the navigation starts, so the request is
    // already there when the editor mounts.
    MakeSeriesDialogStore.getState().open(projectId)
    void navigate({ to: '/editor/$projectId', params: { projectId } })
  }
}
