/*
 * Shows the series, the last changed first, or an introduction when there are none. A single
 * `dialog` state decides which dialog is open, so there is at most one at a time. The table rows
 * set it to rename or delete, while the header button and the introduction set it to the choice of
 * a project. A chosen project goes to the function that useStyleSource returns.
 */
import { useNavigate } from '@tanstack/react-router'
import { Plus } from 'lucide'
import { type ReactNode, useState } from 'react'
import { useStore } from '@/base/use-store'
import type { SeriesRecord } from '@/creation/series/series-record'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { DashboardNav } from '../dashboard-nav'
import { sortProjects } from '../project-sort'
import { DeleteSeriesDialog } from './delete-series-dialog'
import { ProjectPickerDialog } from './project-picker-dialog'
import { RenameSeriesDialog } from './series-edits'
import { useStyleSource } from './series-page'
import { SeriesTable } from './series-table'
import { useSeries } from './use-series'
import './series-list.css'

const NewIcon = createIcon(Plus, 'NewIcon')

/**
 * Parts of translation keys, in the order shown: 'make' stands for `series.empty.make` and
 * `series.empty.makeText`.
 */
const STEPS = ['make', 'save', 'topic'] as const

/**
 * Rename and delete carry their series, so the type rules out opening either without one.
 */
type ListDialog = { kind: 'choose' } | { kind: 'rename' | 'delete'; series: SeriesRecord }

export function SeriesListRoute() {
  const translate = useTranslate()
  const navigate = useNavigate()
  const { series, loaded } = useSeries()
  const [dialog, setDialog] = useState<ListDialog | null>(null)
  const choose = () => setDialog({ kind: 'choose' })
  // `toSorted` copies, so the array from useSeries isn't reordered. Saving an edit renews
  // `updatedAt`, which moves that series to the top.
  const rows = series.toSorted((a, b) => b.updatedAt - a.updatedAt)
  // Without rows the introduction waits for `loaded`, or it would flash up before the stored
  // series arrive. The header button needs rows because the introduction brings its own button for
  // the same choice.
  return (
    <section className="quobrix-series-list" aria-labelledby="series-title">
      <header>
        <h1 id="series-title" className="quobrix-hidden-text">
          {translate('series.title')}
        </h1>
        <DashboardNav current="series" />
        {rows.length > 0 && (
          <Button variant="secondary" size="sm" onClick={choose}>
            <NewIcon />
            {translate('series.empty.choose')}
          </Button>
        )}
      </header>
      {rows.length > 0 ? (
        <SeriesTable
          rows={rows}
          entry={(record) => ({
            onOpen: () =>
              void navigate({ to: '/projects/series/$seriesId', params: { seriesId: record.id } }),
            // The dialog keeps the record as it was when opened; later changes of the list don't
            // reach it through this state.
            onRename: () => setDialog({ kind: 'rename', series: record }),
            onDelete: () => setDialog({ kind: 'delete', series: record }),
          })}
        />
      ) : (
        loaded && <SeriesEmptyState onChoose={choose} />
      )}
      <SeriesListDialog dialog={dialog} onClose={() => setDialog(null)} />
    </section>
  )
}

/**
 * Stays mounted while no dialog is open and then renders nothing. Its hooks stand above the switch
 * because they have to run in the same order on each render, whatever the kind.
 */
function SeriesListDialog({ dialog, onClose }: { dialog: ListDialog | null; onClose(): void }): ReactNode {
  const translate = useTranslate()
  const projects = useStore(useProjectList, (state) => state.projects)
  const readStyleFrom = useStyleSource()
  switch (dialog?.kind) {
    case 'rename':
      return <RenameSeriesDialog series={dialog.series} onClose={onClose} />
    case 'delete':
      // `onDeleted` is left out because the list stays the current page after a deletion.
      return <DeleteSeriesDialog series={dialog.series} onClose={onClose} />
    case 'choose':
      return (
        <ProjectPickerDialog
          title={translate('series.empty.pickTitle')}
          description={translate('series.empty.pickText')}
          projects={sortProjects(projects, 'updatedAt')}
          emptyText={translate('series.empty.none')}
          onChoose={readStyleFrom}
          onClose={onClose}
        />
      )
    // Reached when `dialog` is null, since `dialog?.kind` is then undefined.
    default:
      return null
  }
}

/** What a series is good for, and the way to the first one. */
function SeriesEmptyState({ onChoose }: { onChoose(): void }) {
  // Each step takes two texts, a short heading and an explanation, so a new entry in STEPS needs
  // both keys in the translations.
  const translate = useTranslate()
  return (
    <div className="quobrix-series-empty">
      <h2>{translate('series.empty.title')}</h2>
      <ol>
        {STEPS.map((step) => (
          <li key={step}>
            <strong>{translate(`series.empty.${step}`)}</strong>
            <span>{translate(`series.empty.${step}Text`)}</span>
          </li>
        ))}
      </ol>
      <Button onClick={onChoose}>{translate('series.empty.choose')}</Button>
    </div>
  )
}
