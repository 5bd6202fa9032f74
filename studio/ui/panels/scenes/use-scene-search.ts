/*
 * Turns library, words, scope and colour into the ordered scenes of the panel. The captions are
 * flattened into entries, ranked by keyword and by meaning, merged, and at last narrowed by
 * colour. The keyword side is worked out while drawing, whereas the meaning side waits for vectors
 * from an effect, so its matches join the list later.
 */
import { useEffect, useMemo, useState } from 'react'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import type { QueryVectors } from '@/executor/core/ports'
import { captionKey, captionVectors } from '@/local-ai/search/caption-vectors'
import { queryEmbeddings } from '@/local-ai/search/embeddings'
import type { PaletteCluster } from '@/local-ai/search/palette-clusters'
import { SceneBrowserStore, SceneIndexStore } from '@/local-ai/search/scene-browser'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import {
  mergeMatches,
  rankKeywordMatches,
  rankSemanticMatches,
  type SceneSearchEntry,
  type SemanticMatch,
} from '@/storage/library/scene-search'
import type { MediaMetadata } from '@/storage/records'

/** A described frame. */
export interface SceneEntry extends SceneSearchEntry {
  /**
   * The place within the captions of its own file, which forms the id together with the media id.
   */
  captionIndex: number
  thumbRelPath?: string
}

export type SceneMatch = SceneEntry & SemanticMatch

const TYPING_PAUSE_MS = 200

const log = createLogger('SceneSearch')

/** The described frames that fit the words and the colour, the best first; all of them without either. */
export function useSceneSearch(
  query: string,
  scope: string | null,
  color: PaletteCluster | null,
): SceneMatch[] {
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const mode = useStore(SceneBrowserStore, (state) => state.captionSearchMode)
  // Kept between drawings because both rankings depend on this very array; a new one each time
  // would rank everything again.
  const entries = useMemo(() => sceneEntries(media, scope), [media, scope])
  // Outside the semantic mode no words are passed on, which turns this search off while the hook
  // still runs in its place.
  const byMeaning = useMatchesByMeaning(mode === 'semantic' ? query.trim() : '', entries)
  return useMemo(() => {
    const found = mergeMatches(rankKeywordMatches(query, entries), byMeaning)
    // Without words the frames stay in the order of their media.
    const matches = query.trim() ? found : rankKeywordMatches('', entries)
    // Colour works on what the words have found, so it can only narrow the list. If no frame has
    // the colour the empty list stays, since only a missing colour falls back to all matches. The
    // cast relies on the rankings handing on the fields of the entries.
    const inColor = color && colorMatches(matches, color)
    return (inColor ?? matches) as SceneMatch[]
  }, [query, entries, byMeaning, color])
}

/**
 * Files without captions add nothing. The index starts anew in each file: two captions and then
 * one give 0, 1 and 0.
 */
function sceneEntries(media: readonly MediaMetadata[], scope: string | null): SceneEntry[] {
  return media
    .filter(({ id }) => scope === null || id === scope)
    .flatMap(({ id, fileName, aiCaptions = [] }) =>
      aiCaptions.map(({ timeSec, text, palette, thumbRelPath }, captionIndex) => ({
        id: captionKey(id, captionIndex),
        mediaId: id,
        mediaFileName: fileName,
        timeSec,
        text,
        palette,
        thumbRelPath,
        captionIndex,
      })),
    )
}

/** What the last search found stays until the next one has. */
function useMatchesByMeaning(query: string, entries: readonly SceneEntry[]): SemanticMatch[] {
  // The vectors are kept with the words they were made from, so the ranking never pairs old
  // vectors with newer words.
  const [found, setFound] = useState<{ query: string; vectors: QueryVectors | null } | null>(null)
  // A new time of completion asks again with the same words. The fresh result then lets the memo
  // below rank anew, which it could not do by itself, as captionVectors is not among its
  // dependencies.
  const { lastCompletedAt } = useStore(SceneIndexStore, ({ progress }) => progress)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is indexed meanwhile can be found, too.
  useEffect(() => {
    if (!query) {
      setFound(null)
      return
    }
    const ending = new AbortController()
    const search = async () => {
      const vectors = await queryEmbeddings('auto', query, ending.signal)
      if (!ending.signal.aborted) setFound({ query, vectors })
    }
    const timer = setTimeout(() => {
      search().catch((error) => {
        if (!ending.signal.aborted) log.warn('The search by meaning failed', error)
      })
    }, TYPING_PAUSE_MS)
    // A letter typed within the pause stops the timer before anything is asked. Later the abort
    // keeps an outdated answer from replacing a newer one.
    return () => {
      clearTimeout(timer)
      ending.abort()
    }
  }, [query, lastCompletedAt])
  return useMemo(() => {
    if (!found?.vectors) return []
    const { text, image: imageEmbeddings, palettes } = captionVectors
    const options = {
      query: found.query,
      queryImageEmbedding: found.vectors.image,
      imageEmbeddings,
      palettes,
    }
    return rankSemanticMatches(found.vectors.text, entries, text, options)
  }, [found, entries])
}

/**
 * Uses the ranking by meaning with an empty query vector and no text vectors, which leaves the
 * palette as the only thing given to compare.
 */
function colorMatches(matches: readonly SemanticMatch[], color: PaletteCluster): SemanticMatch[] {
  const options = { referencePalette: [color] }
  return rankSemanticMatches(new Float32Array(), matches, new Map(), options)
}
