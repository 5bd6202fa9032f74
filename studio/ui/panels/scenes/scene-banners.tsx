/*
 * Shows up to two status lines: one while captions are indexed for search, one while files that
 * already have captions are analyzed again. Both follow from store state alone, so they come and
 * go with it and nothing here has to dismiss them.
 */
import { LoaderCircle, Sparkles } from 'lucide'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { SceneIndexStore, type SemanticIndexProgress } from '@/local-ai/search/scene-browser'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const SearchModelIcon = createIcon(Sparkles, 'SearchModelIcon')
const SpinnerIcon = createIcon(LoaderCircle, 'SpinnerIcon')

/** What still changes the results. */
export function SceneBanners() {
  const progress = useStore(SceneIndexStore, (state) => state.progress)
  const analyzedIds = useStore(MediaLibraryStore, (state) => state.taggingMediaIds)
  // Used below to look up each analyzed id. An id without a record, or whose record has no
  // captions yet, adds nothing to the list.
  const mediaById = useStore(MediaLibraryStore, (state) => state.mediaById)
  // New descriptions have a bar of their own in the library.
  const again = [...analyzedIds].flatMap((id) => (mediaById[id]?.aiCaptions?.length ? [mediaById[id]] : []))
  return (
    <>
      {progress.indexTotal > 0 && <IndexingBanner progress={progress} />}
      {again.length > 0 && <ReanalysisBanner items={again} />}
    </>
  )
}

function IndexingBanner({ progress }: { progress: SemanticIndexProgress }) {
  const translate = useTranslate()
  // While the model loads, its message takes the place of the counts.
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
  // A single file is called by its name; several are given as a count.
  const label = onlyOf(items)?.fileName ?? translate('sceneBrowser.counts.clip', { count: items.length })
  // Translated without a label, so `{{label}}` is still in the text. 'Again:
  // <strong>{{label}}</strong>.' splits into 'Again: ', '{{label}}' and '.', and React sets the
  // parts as plain text. The label goes in through a function because a replacement string would
  // treat `$&` in a file name as a pattern.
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
