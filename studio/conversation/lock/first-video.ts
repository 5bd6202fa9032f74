import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { PendingRequestStore } from '../requests/pending-request'
import { agentEditingLock } from '../session/editing-lock'

/**
 * Offers to match the project's settings to the first video that the person brings into it, until the answer is
 * called. What the agent brings in never asks, nor does what comes with a request for it.
 */
export function offerMatchToFirstVideo(projectId: string): () => void {
  const { markProjectMediaMatchHandled, hasHandledProjectMediaMatch, requestProjectMediaMatch } =
    ProjectMediaMatchStore.getState()
  /** Null until the project's library is loaded. */
  let knownIds: ReadonlySet<string> | null = null

  const check = () => {
    const { currentProjectId, isLoading, mediaItems } = MediaLibraryStore.getState()
    if (currentProjectId !== projectId || isLoading) return
    const videos = mediaItems.filter(isVideo)
    if (!knownIds) {
      knownIds = new Set(videos.map(({ id }) => id))
      if (videos.length > 0) markProjectMediaMatchHandled(projectId)
      return
    }
    const added = videos.find(({ id }) => !knownIds?.has(id))
    if (!added || ProjectMediaMatchStore.getState().isOpen || hasHandledProjectMediaMatch(projectId)) return
    if (agentEditingLock.locked || isComingFromHome(projectId)) {
      markProjectMediaMatchHandled(projectId)
      return
    }
    const { fileName, width, height, fps } = added
    requestProjectMediaMatch(projectId, { fileName, width, height, fps })
  }
  check()
  return MediaLibraryStore.subscribe(check)
}

function isComingFromHome(projectId: string): boolean {
  const { pending, phase } = PendingRequestStore.getState()
  return pending?.projectId === projectId && pending.request !== null && phase !== 'idle'
}

function isVideo({ mimeType, width, height, fps }: MediaMetadata): boolean {
  return mimeType.startsWith('video/') && width > 0 && height > 0 && fps > 0
}
