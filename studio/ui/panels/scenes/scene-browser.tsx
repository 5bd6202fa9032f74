/*
 * Draws the panel for searching described frames and holds the state its parts share: words, view
 * and colour live in the component, the chosen file and the search mode in SceneBrowserStore.
 * Words, scope and colour go into useSceneSearch, and its matches come back as SceneResults or,
 * when there are none, as SceneEmpty. The controls above the results only change that state, so
 * their effect arrives by the same path. The banners read the index and the library stores
 * themselves and take nothing from the panel.
 */
import './scene-browser.css'
import { ArrowLeft, LayoutGrid, List, LoaderCircle, ScanSearch, Sparkles } from 'lucide'
import { useEffect, useRef, useState } from 'react'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { ensureLocalModelsReady } from '@/local-ai/models/setup'
import type { PaletteCluster } from '@/local-ai/search/palette-clusters'
import {
  followSceneIndexing,
  SceneBrowserStore,
  SceneIndexStore,
  type SemanticIndexProgress,
} from '@/local-ai/search/scene-browser'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { SearchField } from '../library/search-field'
import { analyzeLibrary, useHasVisualMedia } from '../media/analysis-actions'
import { PaletteSwatches } from './palette-swatch'
import { SceneResults } from './scene-results'
import { SceneScopeMenu } from './scene-scope-menu'
import { useSceneSearch } from './use-scene-search'

/**
 * Icons are made once for the module. Made inside a component they would be a new type on each
 * drawing, and React would mount them anew.
 */
const SearchModelIcon = createIcon(Sparkles, 'SearchModelIcon')
const SpinnerIcon = createIcon(LoaderCircle, 'SpinnerIcon')
const ScenesIcon = createIcon(ScanSearch, 'ScenesIcon')
const BackIcon = createIcon(ArrowLeft, 'BackIcon')
const ListIcon = createIcon(List, 'ListIcon')
const GridIcon = createIcon(LayoutGrid, 'GridIcon')

/**
 * ViewSwitch uses the same words as keys of its icons and as endings of its translation keys, so a
 * further view needs an entry in both.
 */
type SceneView = 'list' | 'grid'

/** Finds moments in the footage by words, by meaning and by colour. */
export function SceneBrowserPanel() {
  const translate = useTranslate()
  const [query, setQuery] = useState('')
  const [view, setView] = useState<SceneView>('list')
  const [color, setColor] = useState<PaletteCluster | null>(null)
  // The stored scope is only a wish. It is called chosen here to keep it apart from the scope
  // checked below, which is the one to use.
  const { scope: chosen, captionSearchMode, toggleBrowser } = useStore(SceneBrowserStore, (state) => state)
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  // An empty list of captions counts as none, since a length of 0 fails the filter just as a
  // missing list does.
  const mediaWithCaptions = media.filter(({ aiCaptions }) => aiCaptions?.length)
  // The chosen file may be gone, or belong to another project.
  const scope = mediaWithCaptions.some(({ id }) => id === chosen) ? chosen : null
  // It gets the checked scope. With a stale id no file would pass the filter in sceneEntries, and
  // the panel would look empty although there are captions.
  const matches = useSceneSearch(query, scope, color)
  const panel = useRef<HTMLElement>(null)
  // The function is handed over as the effect itself, so React takes what it returns as the
  // cleanup. The empty list binds it to the life of the panel.
  useEffect(followSceneIndexing, [])
  // The focus goes to the first input in document order, which is the search field. Another input
  // placed before it in the header would take the focus instead.
  useEffect(() => panel.current?.querySelector('input')?.focus(), [])

  // Blanks alone are no search: two spaces without a colour give false, while a colour without
  // words gives true.
  const isSearch = query.trim() !== '' || color !== null
  // The mode changes at once and is checked afterwards, so the switch answers while the models are
  // still being made ready. For 'keyword' the check is skipped. Whoever returns to 'keyword'
  // during the wait loses nothing by the late fallback, which sets the same mode again.
  const setMode = async (mode: typeof captionSearchMode) => {
    SceneBrowserStore.getState().setCaptionSearchMode(mode)
    const isReady = mode === 'keyword' || (await ensureLocalModelsReady())
    // Without the models there is no meaning to search by.
    if (!isReady) SceneBrowserStore.getState().setCaptionSearchMode('keyword')
  }
  // The swatches are those of the current scope, so a colour picked from them is dropped with it:
  // the next file may have no such colour. The words stay.
  const setScope = (next: string | null) => {
    SceneBrowserStore.setState({ scope: next })
    setColor(null)
  }
  // The key of the results joins words and scope, so a change of either mounts them anew: a list
  // grown to 180 scenes starts again at 60, scrolled to the top. A new colour or view keeps the
  // grown list. Reasons are shown for a colour or a search by meaning; plain keyword matches
  // already carry their marked words.
  return (
    <section ref={panel} className="quobrix-scenes" aria-label={translate('sceneBrowser.open')}>
      <header>
        <IconButton icon={BackIcon} label={translate('sceneBrowser.close')} onClick={toggleBrowser} />
        <SearchField value={query} onChange={setQuery} label={translate('sceneBrowser.open')} />
        <SceneScopeMenu scope={scope} mediaWithCaptions={mediaWithCaptions} onChange={setScope} />
        <ViewSwitch value={view} onChange={setView} />
      </header>
      {mediaWithCaptions.length > 0 && (
        <div className="quobrix-scene-tools">
          <Segmented
            label={translate('sceneBrowser.mode.label')}
            value={captionSearchMode}
            options={[
              ['keyword', translate('sceneBrowser.mode.keyword')],
              ['semantic', translate('sceneBrowser.mode.semantic')],
            ]}
            onChange={setMode}
          />
          <PaletteSwatches scope={scope} picked={color} onPick={setColor} />
        </div>
      )}
      <SceneBanners />
      {matches.length > 0 ? (
        <SceneResults
          key={`${query} ${scope}`}
          matches={matches}
          view={view}
          isExplained={color !== null || (query.trim() !== '' && captionSearchMode === 'semantic')}
        />
      ) : (
        <SceneEmpty hasAnyCaptions={mediaWithCaptions.length > 0} isFiltered={isSearch || scope !== null} />
      )}
    </section>
  )
}

/**
 * Gives one button for each key of views, in the order they are written. Object.keys returns plain
 * strings, so the cast holds only while views has no key outside SceneView.
 */
function ViewSwitch({ value, onChange }: { value: SceneView; onChange(view: SceneView): void }) {
  const translate = useTranslate()
  const views = { list: ListIcon, grid: GridIcon }
  return (Object.keys(views) as SceneView[]).map((view) => {
    const Icon = views[view]
    return (
      <IconButton
        icon={Icon}
        key={view}
        label={translate(`sceneBrowser.view.${view}`)}
        aria-pressed={view === value}
        onClick={() => onChange(view)}
      />
    )
  })
}

interface SceneEmptyProps {
  /**
   * Speaks of the whole library, not of the chosen file.
   */
  hasAnyCaptions: boolean
  /** By words, a colour or one file. */
  isFiltered: boolean
}

/**
 * Missing captions are asked about first, so a library without any leads to the invitation to
 * analyse even when words have been typed.
 */
function SceneEmpty({ hasAnyCaptions, isFiltered }: SceneEmptyProps) {
  const translate = useTranslate()
  // Stands before the early returns because React needs the same hooks in the same order on each
  // drawing.
  const hasVisualMedia = useHasVisualMedia()
  if (!hasAnyCaptions) {
    return (
      <div className="quobrix-scene-empty">
        <ScenesIcon size={24} />
        <h3>{translate('sceneBrowser.empty.noCaptionsTitle')}</h3>
        <p>
          {translate('sceneBrowser.empty.noCaptionsPrefix')}{' '}
          <strong>{translate('sceneBrowser.analyze.title')}</strong>{' '}
          {translate('sceneBrowser.empty.noCaptionsSuffix')}
        </p>
        {hasVisualMedia && (
          <Button variant="secondary" size="xs" onClick={analyzeLibrary}>
            {translate('media.analysis.menu')}
          </Button>
        )}
      </div>
    )
  }
  // Without words, colour or file there is no filter to blame for an empty list, so nothing is
  // said.
  if (!isFiltered) return null
  return (
    <div className="quobrix-scene-empty">
      <h3>{translate('sceneBrowser.empty.noMatchesTitle')}</h3>
      <p>
        {translate('sceneBrowser.empty.noMatchesPrefix')}{' '}
        <strong>{translate('sceneBrowser.scope.allMedia')}</strong>.
      </p>
    </div>
  )
}

/** What still changes the results. */
function SceneBanners() {
  const progress = useStore(SceneIndexStore, (state) => state.progress)
  const analyzedIds = useStore(MediaLibraryStore, (state) => state.taggingMediaIds)
  // Ids are matched with their records here, and those without a record or without captions drop
  // out. Of a with captions, b without and c no longer in the library, only a reaches the banner.
  const mediaById = useStore(MediaLibraryStore, (state) => state.mediaById)
  // New descriptions have a bar of their own in the library.
  const again = [...analyzedIds].flatMap((id) => (mediaById[id]?.aiCaptions?.length ? [mediaById[id]] : []))
  // Both banners can stand together. The first depends on indexTotal alone: a model that is
  // loading while the total is 0 brings up no banner.
  return (
    <>
      {progress.indexTotal > 0 && <IndexingBanner progress={progress} />}
      {again.length > 0 && <ReanalysisBanner items={again} />}
    </>
  )
}

/**
 * The loading of the model takes precedence over the count. Afterwards an indexing of 3 and an
 * indexTotal of 12 fill the text as current and total.
 */
function IndexingBanner({ progress }: { progress: SemanticIndexProgress }) {
  const translate = useTranslate()
  const { loadingModel, indexing, indexTotal } = progress
  return (
    <p className="quobrix-scene-banner" role="status">
      <SearchModelIcon size={14} className="quobrix-pulsing" />
      {loadingModel
        ? translate('sceneBrowser.banners.downloadingSemanticModel')
        : translate('sceneBrowser.banners.indexingCaptions', { current: indexing, total: indexTotal })}
    </p>
  )
}

function ReanalysisBanner({ items }: { items: readonly MediaMetadata[] }) {
  const translate = useTranslate()
  const label = onlyOf(items)?.fileName ?? translate('sceneBrowser.counts.clip', { count: items.length })
  // The text is taken with its placeholder unfilled and cut at the tags: 'A
  // <strong>{{label}}</strong> B' gives 'A ', '{{label}}' and ' B'. React then draws the strong
  // element itself, and a file name with < in it stays plain text. The label is put in by a
  // function because a replacement string would treat signs such as $& in a file name as patterns.
  const [before, emphasized, after] = translate('sceneBrowser.banners.reanalyzing').split(/<\/?strong>/)
  return (
    <p className="quobrix-scene-banner" role="status">
      <SpinnerIcon size={14} className="quobrix-spinning" />
      <span>
        {before}
        <strong>{emphasized?.replace('{{label}}', () => label)}</strong>
        {after}
      </span>
    </p>
  )
}
