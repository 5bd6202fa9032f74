/*
 * Lists series in a table, one row each, with live episode counts and a menu of actions. The table
 * knows nothing about what the actions do: its owner supplies them per record through entry, and
 * each row hands them to its name button and its menu. Renaming and deleting open dialogs, so the
 * menu holds them back until it has closed.
 */
import { Ellipsis } from 'lucide'
import { useRef } from 'react'
import type { SeriesRecord } from '@/creation/series/series-record'
import { Button } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { aspectRatioLabel } from '../frames'
import { formatRelativeTime } from '../relative-time'
import { useLiveEpisodes } from './live-series'
import './series-table.css'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')

interface SeriesEntry {
  onOpen(): void
  onRename(): void
  onDelete(): void
}

interface SeriesTableProps {
  rows: readonly SeriesRecord[]
  /**
   * Called for every row on each render, so it should only build the callbacks and have no effects
   * of its own.
   */
  entry(record: SeriesRecord): SeriesEntry
}

export function SeriesTable({ rows, entry }: SeriesTableProps) {
  const translate = useTranslate()
  return (
    <table className="quobrix-series-table">
      <thead>
        <tr>
          {(['name', 'episodes', 'drafts', 'latest', 'frame'] as const).map((column) => (
            <th key={column} scope="col">
              {translate(`series.table.${column}`)}
            </th>
          ))}
          <th scope="col">
            <span className="quobrix-hidden-text">{translate('series.table.actions')}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {rows.map((record) => (
          <SeriesRow key={record.id} record={record} {...entry(record)} />
        ))}
      </tbody>
    </table>
  )
}

function SeriesRow({ record, onOpen, onRename, onDelete }: { record: SeriesRecord } & SeriesEntry) {
  const translate = useTranslate()
  // The hook is the reason that a row is a component: called in the table's loop, the number of
  // hooks would change with the number of rows.
  const episodes = useLiveEpisodes(record)
  // A count of zero leaves its cell empty. The cell for the latest episode reads the first entry,
  // so it depends on the order that useLiveEpisodes returns; a series without episodes leaves that
  // cell empty too.
  const drafts = episodes.filter(({ isDraft }) => isDraft).length
  const { name, canvas } = record
  return (
    <tr>
      <th scope="row">
        <button type="button" aria-label={translate('series.table.openNamed', { name })} onClick={onOpen}>
          <bdi>{name}</bdi>
        </button>
      </th>
      <td>{episodes.length}</td>
      <td>{drafts || null}</td>
      <td>{episodes[0] && formatRelativeTime(episodes[0].createdAt)}</td>
      <td>{aspectRatioLabel(canvas.width, canvas.height)}</td>
      <td>
        <SeriesMenu name={name} onOpen={onOpen} onRename={onRename} onDelete={onDelete} />
      </td>
    </tr>
  )
}

function SeriesMenu({ name, onOpen, onRename, onDelete }: { name: string } & SeriesEntry) {
  const translate = useTranslate()
  // A ref, because remembering the choice must not cause a render. It is null unless an item that
  // opens a dialog was chosen.
  const dialog = useRef<(() => void) | null>(null)
  /** A dialog opens once the menu is gone, and then keeps the focus. */
  const openDialog = (event: Event) => {
    // After Escape or the open item nothing is waiting, and the menu handles the focus in its
    // usual way.
    if (!dialog.current) return
    // Keeps the menu from giving the focus back to its button, which would take it from the dialog
    // opened next.
    event.preventDefault()
    dialog.current()
    // Without this reset, closing the menu later without a choice would open the same dialog
    // again.
    dialog.current = null
  }
  // Returns a handler that only stores the callback; openDialog runs it when the menu hands over
  // the focus.
  const later = (open: () => void) => () => {
    dialog.current = open
  }
  return (
    <ButtonMenu
      button={
        <Button variant="ghost" size="icon-xs" aria-label={translate('series.table.actionsOf', { name })}>
          <MoreIcon />
        </Button>
      }
      align="end"
      onCloseAutoFocus={openDialog}
    >
      <DropdownMenuItem onSelect={onOpen}>{translate('series.table.open')}</DropdownMenuItem>
      <DropdownMenuItem onSelect={later(onRename)}>{translate('series.table.rename')}</DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem variant="destructive" onSelect={later(onDelete)}>
        {translate('series.table.delete')}
      </DropdownMenuItem>
    </ButtonMenu>
  )
}
