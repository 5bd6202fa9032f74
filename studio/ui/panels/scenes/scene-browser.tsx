import { ArrowLeft, LayoutGrid, List } from 'lucide'
import { useEffect, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { ensureLocalModelsReady } from '@/local-ai/models/setup'
import type { PaletteCluster } from '@/local-ai/search/palette-clusters'
import { followSceneIndexing, SceneBrowserStore } from '@/local-ai/search/scene-browser'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { SearchField } from '../library/search-field'
import { PaletteSwatches } from './palette-swatch'
import { SceneBanners } from './scene-banners'
import './scene-browser.css'
import { SceneEmpty } from './scene-empty'
import { SceneResults } from './scene-results'
import { SceneScopeMenu } from './scene-scope-menu'
import { useSceneSearch } from './use-scene-search'

const BackIcon = createIcon(ArrowLeft, 'BackIcon')
const ListIcon = createIcon(List, 'ListIcon')
const GridIcon = createIcon(LayoutGrid, 'GridIcon')

type SceneView = 'list' | 'grid'

/** Finds moments in the footage by words, by meaning and by colour. */
export function SceneBrowserPanel() {
  const translate = useTranslate()
  const [query, setQuery] = useState('')
  const [view, setView] = useState<SceneView>('list')
  const [color, setColor] = useState<PaletteCluster | null>(null)
  const { scope: chosen, captionSearchMode, toggleBrowser } = useStore(SceneBrowserStore, (state) => state)
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const mediaWithCaptions = media.filter(({ aiCaptions }) => aiCaptions?.length)
  // The chosen file may be gone, or belong to another project.
  const scope = mediaWithCaptions.some(({ id }) => id === chosen) ? chosen : null
  const matches = useSceneSearch(query, scope, color)
  const panel = useRef<HTMLElement>(null)
  useEffect(followSceneIndexing, [])
  useEffect(() => panel.current?.querySelector('input')?.focus(), [])

  const isSearch = query.trim() !== '' || color !== null
  const setMode = async (mode: typeof captionSearchMode) => {
    SceneBrowserStore.getState().setCaptionSearchMode(mode)
    const isReady = mode === 'keyword' || (await ensureLocalModelsReady())
    // Without the models there is no meaning to search by.
    if (!isReady) SceneBrowserStore.getState().setCaptionSearchMode('keyword')
  }
  const setScope = (next: string | null) => {
    SceneBrowserStore.setState({ scope: next })
    setColor(null)
  }
  return (
    <section ref={panel} className="quobrix-scenes" aria-label={translate('sceneBrowser.open')}>
      <header>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('sceneBrowser.close')}
          data-tooltip={translate('sceneBrowser.close')}
          onClick={toggleBrowser}
        >
          <BackIcon />
        </Button>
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
              { value: 'keyword', label: translate('sceneBrowser.mode.keyword') },
              { value: 'semantic', label: translate('sceneBrowser.mode.semantic') },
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

function ViewSwitch({ value, onChange }: { value: SceneView; onChange(view: SceneView): void }) {
  const translate = useTranslate()
  const views = { list: ListIcon, grid: GridIcon }
  return (Object.keys(views) as SceneView[]).map((view) => {
    const Icon = views[view]
    const label = translate(`sceneBrowser.view.${view}`)
    return (
      <Button
        key={view}
        variant="ghost"
        size="icon-xs"
        aria-label={label}
        aria-pressed={view === value}
        data-tooltip={label}
        onClick={() => onChange(view)}
      >
        <Icon />
      </Button>
    )
  })
}
