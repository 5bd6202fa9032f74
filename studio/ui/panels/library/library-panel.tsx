/*
 * Shows one page of the library with a search field above its tiles. The saved presets come from
 * their stores, the shaders from a library that is asked for when needed, and from these the
 * entries are built and then grouped by `searchLibrary`. Once something is typed, the entries of
 * every page are gathered, and `inPage` marks their groups with the page they come from. The grid
 * receives the finished groups and does the rest.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { focusedPlace } from '@/base/focused-place'
import type { Translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ShaderLibraryTools } from '../color/shader-library-tools'
import { EffectPresetStore } from '../presets/effect-preset-store'
import { SavedPresetStore } from '../presets/saved-preset-store'
import { TransitionPresetStore } from '../presets/transition-preset-store'
import { animationEntries, type ShownSlot } from './animation-entries'
import { AnimationTools } from './animation-tools'
import { effectEntries } from './effect-entries'
import { shapeEntries, textEntries } from './layer-entries'
import { type LibraryEntry, searchLibrary } from './library-entry'
import { LibraryGrid } from './library-grid'
import './library-panel.css'
import { SearchField } from './search-field'
import { shaderEntries, useShaderLibrary } from './shader-entries'
import { transitionEntries } from './transition-entries'

type LibraryPage = 'text' | 'shapes' | 'effects' | 'transitions' | 'animations' | 'shaders'

const PAGES: readonly LibraryPage[] = ['text', 'shapes', 'effects', 'transitions', 'animations', 'shaders']

/** What a person adds by a press or drags onto the timeline. A search looks through all pages. */
export function LibraryPanel({ page }: { page: LibraryPage }) {
  const translate = useTranslate()
  const [query, setQuery] = useState('')
  const [slot, setSlot] = useState<ShownSlot>('in')
  // Blanks alone don't count as a search, so the page stays as it is.
  const isSearching = query.trim() !== ''
  const saved = useStore(SavedPresetStore, (state) => state.presets)
  const savedEffects = useStore(EffectPresetStore, (state) => state.presets)
  const savedTransitions = useStore(TransitionPresetStore, (state) => state.presets)
  // The shaders are asked for on their own page or during a search, which covers all pages; other
  // pages do without them.
  const shaders = useShaderLibrary(isSearching || page === 'shaders')

  // Entries are rebuilt when one of the listed values changes. A store or setting that feeds
  // another page's entries has to join the dependencies, or the tiles go stale.
  const groups = useMemo(() => {
    const entriesOf = (name: LibraryPage): LibraryEntry[] => {
      // A search passes no slot, so the one chosen in `AnimationTools`, which is hidden meanwhile,
      // doesn't limit the matches.
      if (name === 'animations') return animationEntries(translate, saved, isSearching ? undefined : slot)
      if (name === 'shaders') return shaderEntries(translate, shaders.entries ?? [])
      if (name === 'effects') return effectEntries(translate, savedEffects)
      if (name === 'transitions') return transitionEntries(translate, savedTransitions)
      return ENTRIES[name](translate)
    }
    // This also does the grouping when nothing is searched: a blank query becomes one empty word,
    // which stands in every text, so no entry is dropped.
    return searchLibrary(
      query,
      isSearching ? PAGES.flatMap((name) => inPage(translate, name, entriesOf(name))) : entriesOf(page),
    )
  }, [translate, query, isSearching, page, slot, saved, savedEffects, savedTransitions, shaders.entries])

  const search = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // What is typed next would run as shortcuts.
    const place = focusedPlace()
    // The focus moves once, at mounting, and just when the keyboard brought it to an element that
    // leads here. Someone who used the pointer keeps the focus where it was.
    if (place?.isReachedByKeyboard && place.element.matches('[data-leads-to="library"]')) {
      search.current?.focus()
    }
  }, [])

  return (
    <section className="quobrix-library" aria-label={translate(`editor.libraryCategories.${page}`)}>
      <SearchField ref={search} value={query} onChange={setQuery} />
      {page === 'animations' && !isSearching && <AnimationTools slot={slot} onChooseSlot={setSlot} />}
      {page === 'shaders' && !isSearching && <ShaderLibraryTools />}
      {shaders.failed && (
        <div className="quobrix-library-failure" role="alert">
          {translate('shaderLibrary.loadFailed')}
          <Button variant="secondary" size="xs" onClick={shaders.retry}>
            {translate('shaderLibrary.retry')}
          </Button>
        </div>
      )}
      <LibraryGrid groups={groups} />
      {isSearching && groups.length === 0 && (
        <p className="quobrix-library-empty">{translate('library.none', { query: query.trim() })}</p>
      )}
    </section>
  )
}

/**
 * Holds the pages that need nothing but the translation. Those with stores, a slot or loaded
 * shaders are handled one by one in `entriesOf`, and its early returns narrow the name to these
 * two keys.
 */
const ENTRIES: Record<'text' | 'shapes', (translate: Translate) => LibraryEntry[]> = {
  text: textEntries,
  shapes: shapeEntries,
}

/** Beside those of other pages, a group tells whose it is. */
function inPage(translate: Translate, page: LibraryPage, entries: readonly LibraryEntry[]): LibraryEntry[] {
  // Plain shapes already have the page's name as their group and stay as they are. With a page
  // named "Shapes", a group "Fills" becomes "Shapes · Fills". The entry is copied, not changed.
  // Because the search reads the group as well, the page's name then finds these entries, too.
  const name = translate(`editor.libraryCategories.${page}`)
  return entries.map((entry) =>
    entry.group.startsWith(name) ? entry : { ...entry, group: `${name} · ${entry.group}` },
  )
}
