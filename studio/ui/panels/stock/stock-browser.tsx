import { useEffect, useState } from 'react'
import { apiErrorMessage } from '@/base/hosted-api'
import { notices } from '@/base/notices'
import { downloadStock, type StockKind, type StockResult, searchStock } from '@/creation/generation/stock'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { insertRemoteMediaAtPlayhead } from '@/storage/library/place-media'
import { Button } from '@/ui/kit/button'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { SearchField } from '../library/search-field'
import { AddingStatusBar, useAddingStatus } from './adding-status'
import './stock-browser.css'
import { StockResultTile } from './stock-result-tile'

const PAGE_LENGTH = 24
const TYPING_PAUSE_MS = 350

/** Stock videos and photos that a press puts at the playhead. */
export function StockBrowser() {
  const translate = useTranslate()
  const [kind, setKind] = useState<StockKind>('video')
  const [query, setQuery] = useState('')
  return (
    <section className="quobrix-stock" aria-label={translate('editor.libraryCategories.stock')}>
      <SearchField value={query} onChange={setQuery} label={translate('stockBrowser.search')} />
      <Segmented
        label={translate('stockBrowser.kind')}
        value={kind}
        options={[
          { value: 'video', label: translate('stockBrowser.videos') },
          { value: 'image', label: translate('stockBrowser.photos') },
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
  const [page, setPage] = useState(1)
  const [attempt, setAttempt] = useState(0)
  const [found, setFound] = useState<{ results: readonly StockResult[]; total: number } | null>(null)
  const [error, setError] = useState<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    const end = new AbortController()
    const search = async () => {
      const next = await searchStock({ kind, query, page, limit: PAGE_LENGTH }, end.signal)
      setError(null)
      setFound((shown) => ({ ...next, results: [...(shown?.results ?? []), ...next.results] }))
    }
    const timer = setTimeout(
      () =>
        search().catch((failure) => {
          if (!end.signal.aborted) setError(apiErrorMessage(failure, translate('stockBrowser.error')))
        }),
      page === 1 && query ? TYPING_PAUSE_MS : 0,
    )
    return () => {
      clearTimeout(timer)
      end.abort()
    }
  }, [kind, query, page, attempt, translate])

  const add = (result: StockResult) =>
    adding
      .run(result.id, result.label, () => addStock(result))
      .catch((failure) => notices.error(apiErrorMessage(failure, translate('common.tryAgain'))))
  return (
    <>
      <AddingStatusBar status={adding.status} />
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
            <StockResultTile key={result.id} result={result} {...adding} onAdd={() => void add(result)} />
          ))}
        </div>
        {found && found.results.length < found.total && (
          <Button variant="ghost" size="sm" onClick={() => setPage(page + 1)}>
            {translate('stockBrowser.more')}
          </Button>
        )}
        <p>{translate('stockBrowser.credit')}</p>
      </div>
    </>
  )
}

async function addStock(result: StockResult): Promise<void> {
  const projectId = MediaLibraryStore.getState().currentProjectId
  const file = await downloadStock(result)
  const { currentProjectId, importMediaFromFile } = MediaLibraryStore.getState()
  if (currentProjectId !== projectId) return
  const [media] = await importMediaFromFile(file, { attribution: result.attribution })
  if (media) await insertRemoteMediaAtPlayhead(media, result.kind, result.label)
}
