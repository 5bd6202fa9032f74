/*
 * Offers the pictures of the media library as the source of the chosen image layers, and shows
 * nothing when the library has none. A choice goes through showPicture, which stores the new
 * picture and renames the clips that still bear the name of their old one, both within one history
 * group.
 */
import { useStore } from '@/base/use-store'
import { HistoryStore } from '@/document/core/history'
import type { ImageItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { idsOf } from '../clip-ids'
import { commitPatch, commitStepped } from '../property-edits'
import { PropertySection } from '../property-rows'
import { SteppedChoiceRow } from '../stepped-rows'

/** Which picture of the library the layers show, and when. */
export function ImageSourceSection({ items }: { items: readonly ImageItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const pictures = media.filter(({ mimeType }) => mimeType.startsWith('image/'))
  if (pictures.length === 0) return null
  const nameOf = (mediaId: string | undefined) => pictures.find(({ id }) => id === mediaId)?.fileName
  /** Clips that bear the name of their picture take that of the new one. */
  const showPicture = (mediaId: string) =>
    HistoryStore.getState().group({ type: 'SET_PROPERTY' }, () => {
      // A clip labelled with its picture's file name, say sky.png, follows to sea.png, while one
      // renamed to Intro keeps its label. The comparison uses the items as drawn, with their old
      // pictures.
      const named = items.filter((item) => item.label === nameOf(item.mediaId))
      commitStepped(itemIds, 'imageAssetId', mediaId)
      commitPatch(idsOf(named), () => ({ label: nameOf(mediaId) }))
    })
  // A picture without a file name is listed by its id.
  return (
    <PropertySection title={translate('editor.imageSource.title')} defaultOpen={false}>
      <SteppedChoiceRow
        itemIds={itemIds}
        property="imageAssetId"
        label={translate('editor.imageSource.image')}
        fallback=""
        onStore={showPicture}
        options={pictures.map(({ id, fileName }) => [id, fileName || id])}
      />
    </PropertySection>
  )
}
