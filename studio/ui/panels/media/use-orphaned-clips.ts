import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { projectClips } from '@/storage/library/media-clips'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** The clips whose media the library no longer holds. */
export function useOrphanedClips(): TimelineItem[] {
  const orphans = useStore(MediaLibraryStore, (state) => state.orphanedClips)
  // A clip may have gone meanwhile, or come back.
  useStore(ItemsStore, (state) => orphans.length > 0 && state.items)
  useStore(CompositionsStore, (state) => orphans.length > 0 && state.compositions)
  return projectClips(orphans.map(({ itemId }) => itemId)).map(({ clip }) => clip)
}
