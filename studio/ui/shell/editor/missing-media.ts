import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { compositionIndex } from '@/document/compositions/compositions'
import { findMissingMedia } from '@/document/load/load-project'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { allowAccess, needsPermission } from '@/ui/panels/media/relink'
import { EditorLayoutStore } from './layout-store'

const log = createLogger('MissingMedia')

/** A project that opened with gaps says so, and leads to where they are mended. */
export function useMissingMediaNotices(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    tellOrphanedClips(projectId).catch((error) => log.warn('Could not look for clips without media', error))
    if (!MediaLibraryStore.getState().isScanningMediaHealth) return tellMissingFiles()
    const unsubscribe = MediaLibraryStore.subscribe(({ isScanningMediaHealth }) => {
      if (isScanningMediaHealth) return
      unsubscribe()
      tellMissingFiles()
    })
    return unsubscribe
  }, [projectId, isOpen])
}

function tellMissingFiles(): void {
  const { brokenMediaIds, mediaById } = MediaLibraryStore.getState()
  const broken = brokenMediaIds.flatMap((id) => mediaById[id] ?? [])
  const namesOf = (media: typeof broken) => media.map(({ fileName }) => fileName).join(', ')
  const locked = broken.filter(needsPermission)
  if (locked.length > 0) {
    notices.warning(translate('media.relink.locked', { count: locked.length }), {
      description: namesOf(locked),
      action: { label: translate('media.relink.allowAll'), onClick: () => allowAccess(locked) },
    })
  }
  const missing = broken.filter((media) => !needsPermission(media))
  if (missing.length === 0) return
  notices.warning(translate('media.relink.missing', { count: missing.length }), {
    description: namesOf(missing),
    action: {
      label: translate('media.relink.locateAll'),
      onClick: () => EditorLayoutStore.getState().showPanelTab('media'),
    },
  })
}

async function tellOrphanedClips(projectId: string): Promise<void> {
  const clips = [...compositionIndex().byId.values()].flatMap(({ layers }) => layers)
  const orphans = await findMissingMedia(clips, projectId)
  const { currentProjectId, setOrphanedClips, openOrphanedClipsDialog } = MediaLibraryStore.getState()
  if (orphans.length === 0 || currentProjectId !== projectId) return
  setOrphanedClips(orphans)
  notices.warning(translate('media.orphans.notice', { count: orphans.length }), {
    description: orphans.map(({ fileName }) => fileName).join(', '),
    action: { label: translate('media.orphans.show'), onClick: openOrphanedClipsDialog },
  })
}
