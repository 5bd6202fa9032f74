/*
 * Tells the person about two kinds of gaps once a project is open: clips whose media is gone from
 * the library, and media whose files are broken. The two searches run independently, and the
 * second waits for a running health scan to end.
 */
import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { compositionIndex } from '@/document/compositions/compositions'
import { findMissingMedia } from '@/document/load/load-project'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryReaches, tellBrokenMedia } from '@/ui/panels/media/relink'

const log = createLogger('MissingMedia')

/** A project that opened with gaps says so, and leads to where they are mended. */
export function useMissingMediaNotices(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    tellOrphanedClips(projectId).catch((error) => log.warn('Could not look for clips without media', error))
    if (!MediaLibraryStore.getState().isScanningMediaHealth) return tellMissingFiles()
    // Until the scan ends, the list of broken media may be incomplete. The subscription ends with
    // the first finished scan, so later scans do not tell it again, and leaving the project
    // earlier cancels it.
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
  // An id without an entry in mediaById is dropped.
  tellBrokenMedia(brokenMediaIds.flatMap((id) => mediaById[id] ?? []))
}

async function tellOrphanedClips(projectId: string): Promise<void> {
  // Takes the layers of all compositions, not only those of the open one.
  const clips = [...compositionIndex().byId.values()].flatMap(({ layers }) => layers)
  const orphans = await findMissingMedia(clips, projectId)
  // Read after the wait, because another project may be current by then; its library must not
  // receive these orphans.
  const { currentProjectId, setOrphanedClips, openOrphanedClipsDialog } = MediaLibraryStore.getState()
  if (orphans.length === 0 || currentProjectId !== projectId) return
  setOrphanedClips(orphans)
  notices.warning(translate('media.orphans.notice', { count: orphans.length }), {
    description: orphans.map(({ fileName }) => fileName).join(', '),
    action: { label: translate('media.orphans.show'), onClick: openOrphanedClipsDialog },
    until: libraryReaches(({ orphanedClips }) => orphanedClips.length === 0),
  })
}
