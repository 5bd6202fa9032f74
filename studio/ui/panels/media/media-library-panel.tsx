import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

export function MediaLibraryPanel() {
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  return (
    <ul>
      {mediaItems.map(({ id, fileName }) => (
        <li key={id}>{fileName}</li>
      ))}
    </ul>
  )
}
