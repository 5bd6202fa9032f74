import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import type { ImageItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '../property-rows'
import { SteppedChoiceRow } from '../stepped-rows'

/** Which picture of the library the layers show, and when. */
export function ImageSourceSection({ items }: { items: readonly ImageItem[] }) {
  const translate = useTranslate()
  const itemIds = useMemo(() => items.map(({ id }) => id), [items])
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const pictures = media.filter(({ mimeType }) => mimeType.startsWith('image/'))
  if (pictures.length === 0) return null
  return (
    <PropertySection title={translate('editor.imageSource.title')} defaultOpen={false}>
      <SteppedChoiceRow
        itemIds={itemIds}
        property="imageAssetId"
        label={translate('editor.imageSource.image')}
        fallback=""
        options={pictures.map(({ id, fileName }) => [id, fileName || id])}
      />
    </PropertySection>
  )
}
