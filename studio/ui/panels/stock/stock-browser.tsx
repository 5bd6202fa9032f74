/*
 * Searches stock videos and photos and brings a chosen one into the project. `StockBrowser` holds
 * the kind and the search text; `StockResults` loads pages for that pair and gathers them into one
 * list. A press on a tile runs `importStock` and hands its result to `placeAtPlayhead`, while a
 * drag passes `fetchMedia` to `startRemoteDrag`. Both ways go through the same `adding` status,
 * which disables the tiles while one is being added.
 */
import { errorText } from '@/base/text-error'
import './stock-browser.css'
import { LoaderCircle, Plus } from 'lucide'
import { useEffect, useRef, useState } from 'react'
import { notices } from '@/base/notices'
import { downloadStock, type StockKind, type StockResult, searchStock } from '@/creation/generation/stock'
import { formatDurationText } from '@/document/values/timecode'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { aspectRatioLabel } from '@/ui/shell/home/frames'
import { SearchField } from '../library/search-field'
import { startRemoteDrag } from '../media/media-drag-out'
import { placeAtPlayhead, toDroppedMedia } from '../media/place-at-playhead'
import { type AddingStatus, AddingStatusBar, useAddingStatus } from './adding-status'

const AddIcon = createIcon(Plus, 'AddIcon')

const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

interface StockResultTileProps extends Pick<AddingStatus, 'addingId' | 'justAddedId'> {
  result: StockResult
  onAdd(): void
  /**
   * Used by a drag; resolves to an empty list when the import fails or the project has changed.
   */
  fetchMedia(): Promise<DroppedMedia[]>
}

const PAGE_LENGTH = 24
const TYPING_PAUSE_MS = 350

/** Stock videos and photos that a press puts at the playhead. */
export function StockBrowser() {
  const translate = useTranslate()
  const [kind, setKind] = useState<StockKind>('video')
  const [query, setQuery] = useState('')
  // The key gives `StockResults` a fresh state for each kind and trimmed query, so pages of two
  // searches cannot mix. 'sea' and 'sea ' share a key, so a trailing blank does not search again.
  return (
    <section className="quobrix-stock" aria-label={translate('editor.libraryCategories.stock')}>
      <SearchField value={query} onChange={setQuery} label={translate('stockBrowser.search')} />
      <Segmented
        label={translate('stockBrowser.kind')}
        value={kind}
        options={[
          ['video', translate('stockBrowser.videos')],
          ['image', translate('stockBrowser.photos')],
        ]}
        onChange={(next) => setKind(next)}
      />
      <StockResults key={`${kind}:${query.trim()}`} kind={kind} query={query.trim()} />
    </section>
  )
}

/** Mounted anew for each search. */
function StockResults({ kind, query }: { kind: StockKind; query: string }) {
  const translate = useTranslate()
  const adding = useAddingStatus()
  // Raising it runs the effect below, which appends the next page to those already shown.
  const [page, setPage] = useState(1)
  // Changes only to run the effect again for the same page. A page that failed was not appended,
  // so a retry adds it once.
  const [attempt, setAttempt] = useState(0)
  // Null until the first answer, which shows the loading text; an answer with an empty list shows
  // the empty text instead.
  const [found, setFound] = useState<{ results: readonly StockResult[]; total: number } | null>(null)
  const [error, setError] = useState<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    const end = new AbortController()
    const search = async () => {
      const next = await searchStock({ kind, query, page, limit: PAGE_LENGTH }, end.signal)
      setError(null)
      // The updater form appends to the list as it stands when the answer arrives, and `total` is
      // taken from the newest page.
      setFound((shown) => ({ ...next, results: [...(shown?.results ?? []), ...next.results] }))
    }
    // Each edit of the trimmed query mounts this component anew, and the cleanup of the old one
    // clears its timer. So a typed search is sent only after 350 ms without a change. Browsing
    // without a query and later pages start with no added delay.
    const timer = setTimeout(
      () =>
        search().catch((failure) => {
          // A request that the cleanup aborted may reject too; that is no error to show.
          if (!end.signal.aborted) setError(errorText(failure as Error, translate('stockBrowser.error')))
        }),
      page === 1 && query ? TYPING_PAUSE_MS : 0,
    )
    // Both are needed: the timer may not have fired yet, or its request may already be under way.
    return () => {
      clearTimeout(timer)
      end.abort()
    }
  }, [kind, query, page, attempt, translate])

  // Returns an empty list so that a caller waiting for media gets a value instead of a rejection,
  // after the notice has told the user.
  const tellFailure = (failure: Error) => {
    notices.error(errorText(failure, translate('common.tryAgain')))
    return []
  }
  // `placeAtPlayhead` gets the promise of the import, not finished media, so it is called before
  // the download ends.
  const add = (result: StockResult) =>
    adding.run(result.id, result.label, () => placeAtPlayhead(importStock(result))).catch(tellFailure)
  const fetchMedia = (result: StockResult) =>
    adding.run(result.id, null, () => importStock(result)).catch(tellFailure)
  // An error leaves the loaded tiles in place. The button for more stays while fewer are shown
  // than exist: with a total of 60 it is there at 24 and 48 and gone at 60.
  return (
    <>
      <div className="quobrix-stock-results">
        {error && (
          <div role="alert">
            <p>{error}</p>
            <Button variant="secondary" size="xs" onClick={() => setAttempt(attempt + 1)}>
              {translate('common.retry')}
            </Button>
          </div>
        )}
        {!found && !error && <p role="status">{translate('stockBrowser.loading')}</p>}
        {found?.results.length === 0 && <p>{translate('stockBrowser.empty')}</p>}
        <div className="quobrix-stock-columns">
          {found?.results.map((result) => (
            <StockResultTile
              key={result.id}
              result={result}
              {...adding}
              onAdd={() => void add(result)}
              fetchMedia={() => fetchMedia(result)}
            />
          ))}
        </div>
        {found && found.results.length < found.total && (
          <Button variant="ghost" size="sm" onClick={() => setPage(page + 1)}>
            {translate('stockBrowser.more')}
          </Button>
        )}
        <p>{translate('stockBrowser.credit')}</p>
      </div>
      <AddingStatusBar status={adding.status} />
    </>
  )
}

/** Into Assets, unless another project was opened meanwhile. */
async function importStock(result: StockResult): Promise<DroppedMedia[]> {
  // Noted before the download, which may outlast the project that it was started in.
  const projectId = MediaLibraryStore.getState().currentProjectId
  const file = await downloadStock(result)
  // The state is read again, since the one from before the wait would still name the old project.
  const { currentProjectId, importMediaFromFile } = MediaLibraryStore.getState()
  // An empty list means that nothing was imported; the downloaded file is dropped rather than put
  // into the wrong project.
  if (currentProjectId !== projectId) return []
  const media = await importMediaFromFile(file, { attribution: result.attribution })
  return toDroppedMedia(media, result.label)
}

/** A press puts it onto the timeline at the playhead, a drag anywhere. */
function StockResultTile({ result, addingId, justAddedId, onAdd, fetchMedia }: StockResultTileProps) {
  const translate = useTranslate()
  // Holds the function that `startRemoteDrag` returns, so the end of a drag calls the one that
  // belongs to it. It does nothing until a first drag. A ref is enough, as nothing drawn depends
  // on it.
  const endDrag = useRef(() => {})
  const { id, kind, width, height, thumbnail, duration, label, attribution } = result
  // With an unknown size, given as zero, the tile falls back to 4 / 3 and shows no ratio label.
  const hasSize = width > 0 && height > 0
  return (
    <button
      type="button"
      className="quobrix-stock-tile"
      style={{ aspectRatio: hasSize ? `${width} / ${height}` : '4 / 3' }}
      aria-label={translate('stockBrowser.addToTimeline', {
        kind: translate(`stockBrowser.kinds.${kind}`),
        id: attribution.sourceId,
      })}
      data-tooltip={`${translate('media.card.place')} · ${label} · ${attribution.author}`}
      disabled={addingId !== null}
      draggable
      onClick={onAdd}
      onDragStart={(event) => {
        endDrag.current = startRemoteDrag(event, result, fetchMedia)
      }}
      onDragEnd={() => endDrag.current()}
    >
      <img src={thumbnail} alt="" crossOrigin="anonymous" loading="lazy" draggable={false} />
      {hasSize && <span data-at="start">{aspectRatioLabel(width, height)}</span>}
      <span data-at="end">
        {addingId === id ? (
          <BusyIcon size={12} className="quobrix-spinning" />
        ) : justAddedId === id ? (
          <CheckIcon size={12} />
        ) : (
          <AddIcon size={12} />
        )}
      </span>
      {duration !== undefined && <span data-at="bottom">{formatDurationText(duration)}</span>}
    </button>
  )
}
