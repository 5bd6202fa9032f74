/*
 * Lets the person browse or search animations, import them into the media library and put them on
 * the timeline. LottieBrowser holds the category and the search text, and the list they describe
 * is the key of LottiePages, which therefore begins again at its first page for another list.
 * LottiePages turns page numbers into the catalogue's cursors, which become known one page at a
 * time. A tile imports its animation on the first click or through a drag, and once the library
 * has it, a click places it at the playhead.
 */
import { ChevronLeft, ChevronRight, LoaderCircle, Plus } from 'lucide'
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { CompactInput } from '@/ui/kit/input'
import { parseNumber } from '@/ui/kit/number-text'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { SearchField } from '../library/search-field'
import { startRemoteDrag } from '../media/media-drag-out'
import { placeAtPlayhead, toDroppedMedia } from '../media/place-at-playhead'
import { TaggedText } from '../voices/tagged-text'
import {
  fetchLottieBrowsePage,
  type LottieAnimation,
  type LottieBrowsePage,
  type LottieCategory,
} from './lottie-catalogue'
import './stock-browser.css'

const PreviousIcon = createIcon(ChevronLeft, 'PreviousIcon')
const NextIcon = createIcon(ChevronRight, 'NextIcon')
const AddIcon = createIcon(Plus, 'AddIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

const CATEGORIES: readonly LottieCategory[] = ['featured', 'popular', 'recent']
const PAGE_LENGTH = 30
/**
 * The wait before a search is sent, so that quick typing doesn't ask once for each letter.
 */
const TYPING_PAUSE_MS = 350
const LICENSE_URL = 'https://lottiefiles.com/page/license'

/** Free animations, page by page. */
export function LottieBrowser() {
  const translate = useTranslate()
  const [category, setCategory] = useState<LottieCategory>('featured')
  const [query, setQuery] = useState('')
  // Spaces alone count as no search and leave the categories in view. A space typed after "cat"
  // keeps the key, so the pages stay as they are.
  const search = query.trim()
  return (
    <section className="quobrix-stock" aria-label={translate('lottieBrowser.tabLabel')}>
      <SearchField value={query} onChange={setQuery} label={translate('lottieBrowser.searchPlaceholder')} />
      {!search && (
        <Segmented
          label={translate('lottieBrowser.tabLabel')}
          value={category}
          options={CATEGORIES.map((value) => [value, translate(`lottieBrowser.categories.${value}`)])}
          onChange={(next) => setCategory(next)}
        />
      )}
      <LottiePages key={search || category} category={category} query={search} />
    </section>
  )
}

/** Mounted anew for each list. */
function LottiePages({ category, query }: { category: LottieCategory; query: string }) {
  const translate = useTranslate()
  /** Where each page begins, as far as the person has come. */
  const starts = useRef<(string | undefined)[]>([undefined])
  // Counted from 0, while the page field shows it from 1.
  const [number, setNumber] = useState(0)
  // Raised by the retry button, which runs the effect again for the same list and page.
  const [attempt, setAttempt] = useState(0)
  const [page, setPage] = useState<LottieBrowsePage | null>(null)
  const [hasFailed, setFailed] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    // One controller for each run of the effect; it covers all requests of load as well as the
    // handling of their answer.
    const end = new AbortController()
    setPage(null)
    setFailed(false)
    const load = async () => {
      // A page far ahead is found through those before it.
      for (let at = starts.current.length - 1; ; at++) {
        // Starts from the last known cursor. On a fresh list, number 3 fetches pages 0, 1, 2 and 3
        // in turn, each giving the start of the next. Going back to number 1 then takes one
        // request: at is 4, and the minimum picks starts[1].
        const after = starts.current[Math.min(at, number)]
        const next = await fetchLottieBrowsePage({
          category,
          query,
          first: PAGE_LENGTH,
          after,
          signal: end.signal,
        })
        if (next.endCursor) starts.current[Math.min(at, number) + 1] = next.endCursor
        // Ends at the wanted page, or sooner at a page without an end cursor, since nothing leads
        // on from there.
        if (at >= number || !next.endCursor) return next
      }
    }
    // Each changed search mounts this list anew, and the cleanup of the old one drops its timer
    // before a request goes out. Turning to a later page doesn't wait. The check of the signal
    // keeps an abandoned request from showing its page, or its rejection as an error.
    const timer = setTimeout(
      () =>
        load().then(
          (next) => !end.signal.aborted && setPage(next),
          () => !end.signal.aborted && setFailed(true),
        ),
      query && number === 0 ? TYPING_PAUSE_MS : 0,
    )
    return () => {
      clearTimeout(timer)
      end.abort()
    }
  }, [category, query, number, attempt])

  // 61 animations at 30 a page make 3 pages; an empty list still counts as 1.
  const pageCount = page ? Math.max(1, Math.ceil(page.totalCount / PAGE_LENGTH)) : 1
  return (
    <>
      <div className="quobrix-stock-results">
        {hasFailed && (
          <div role="alert">
            <p>{translate('lottieBrowser.error')}</p>
            <Button variant="secondary" size="xs" onClick={() => setAttempt(attempt + 1)}>
              {translate('lottieBrowser.retry')}
            </Button>
          </div>
        )}
        {!page && !hasFailed && <p role="status">{translate('stockBrowser.loading')}</p>}
        {page?.items.length === 0 && <p>{translate('lottieBrowser.empty')}</p>}
        <div className="quobrix-lottie-grid">
          {page?.items.map((animation) => (
            <LottieTile key={animation.id} animation={animation} />
          ))}
        </div>
        <p>
          <TaggedText text={translate('lottieBrowser.attributionNote')} href={LICENSE_URL} />
        </p>
      </div>
      {page && (number > 0 || page.hasNextPage) && (
        <nav className="quobrix-lottie-pages">
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={translate('lottieBrowser.previous')}
            disabled={number === 0}
            onClick={() => setNumber(number - 1)}
          >
            <PreviousIcon />
          </Button>
          <PageField key={number} number={number + 1} last={pageCount} onGo={(to) => setNumber(to - 1)} />
          {translate('lottieBrowser.ofTotal', { total: pageCount })}
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={translate('lottieBrowser.next')}
            disabled={!page.hasNextPage}
            onClick={() => setNumber(number + 1)}
          >
            <NextIcon />
          </Button>
        </nav>
      )}
    </>
  )
}

/** From 1. */
function PageField({ number, last, onGo }: { number: number; last: number; onGo(page: number): void }) {
  const translate = useTranslate()
  const go = (text: string) => {
    // Text that gives no number becomes 0 and fails the range check below, as does a page past the
    // last. The present page is ignored too, so leaving the field unchanged asks for nothing.
    const page = Math.round(parseNumber(text) ?? 0)
    if (page >= 1 && page <= last && page !== number) onGo(page)
  }
  // Uncontrolled, so typing turns no page until Enter or blur. The key given by LottiePages mounts
  // the field anew with the number of another page.
  return (
    <CompactInput
      inputMode="numeric"
      aria-label={translate('lottieBrowser.goToPage')}
      defaultValue={number}
      onBlur={({ target }) => go(target.value)}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && go(currentTarget.value)}
    />
  )
}

function LottieTile({ animation }: { animation: LottieAnimation }) {
  const translate = useTranslate()
  const [state, setState] = useState<'idle' | 'adding' | 'failed'>('idle')
  const [addedId, setAddedId] = useState('')
  // Looked up in the library rather than remembered as a flag, so once the item is removed there,
  // the tile offers to add it again.
  const added = useStore(MediaLibraryStore, ({ mediaById }) => mediaById[addedId])
  // Holds what startRemoteDrag returned for the present drag, to be called when the drag ends.
  const endDrag = useRef(() => {})
  const { id, name, author, pictureUrl } = animation
  // After adding, the label also names what the next click does, which is to place the animation.
  const label = added
    ? `${translate('lottieBrowser.added')} · ${translate('media.card.place')}`
    : translate(`lottieBrowser.${state === 'failed' ? 'importFailed' : 'addToMedia'}`)
  // Serves both click and drag. Media already in the library is handed over without a second
  // import. A failed import is told in a notice and gives an empty list, so callers get no
  // rejection from it.
  const fetchMedia = async () => {
    if (added) return toDroppedMedia([added], name)
    setState('adding')
    try {
      const media = await importAnimation(animation)
      setState('idle')
      // No media comes back when no project is open or another one was opened during the import;
      // the tile then looks idle again and the list is empty.
      setAddedId(media?.id ?? '')
      return toDroppedMedia(media ? [media] : [], name)
    } catch (error) {
      setState('failed')
      notices.error(translate('lottieBrowser.importFailed'), { description: errorText(error as Error) })
      return []
    }
  }
  const startDrag = (event: DragEvent<HTMLElement>) => {
    // Known once the animation is in the library; before that, the drag starts without a duration.
    const { duration } = added ?? {}
    endDrag.current = startRemoteDrag(event, { id, kind: 'lottie', label: name, duration }, fetchMedia)
  }
  return (
    <div className="quobrix-lottie-tile">
      <button
        type="button"
        className="quobrix-stock-tile"
        aria-label={`${label}: ${name}`}
        data-tooltip={label}
        disabled={state === 'adding'}
        draggable
        onClick={() => void (added ? placeAtPlayhead(fetchMedia()) : fetchMedia())}
        onDragStart={startDrag}
        onDragEnd={() => endDrag.current()}
      >
        {pictureUrl && (
          <img src={pictureUrl} alt="" crossOrigin="anonymous" loading="lazy" draggable={false} />
        )}
        <span data-at="end">
          {state === 'adding' ? (
            <BusyIcon size={12} className="quobrix-spinning" />
          ) : added ? (
            <CheckIcon size={12} />
          ) : (
            <AddIcon size={12} />
          )}
        </span>
      </button>
      <strong data-tooltip="">{name}</strong>
      {author && <small>{translate('lottieBrowser.by', { author })}</small>}
    </div>
  )
}

async function importAnimation({
  id,
  name,
  author,
  url,
  pageUrl,
}: LottieAnimation): Promise<MediaMetadata | undefined> {
  // Remembered before the waits below, to be compared with the project that is open after them.
  const { currentProjectId: projectId } = MediaLibraryStore.getState()
  if (projectId === null) return undefined
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const media = await mediaLibraryService.importLottieFromUrl(url, projectId, {
    fileName: name,
    attribution: {
      provider: 'LottieFiles',
      sourceId: id,
      license: 'Lottie Simple License',
      ...(author && { author }),
      ...(pageUrl && { sourceUrl: pageUrl }),
    },
  })
  const { currentProjectId, prependMediaItem } = MediaLibraryStore.getState()
  // The media list in the store now belongs to another project, so the imported item must not be
  // put into it.
  if (currentProjectId !== projectId) return undefined
  prependMediaItem(media)
  return media
}
