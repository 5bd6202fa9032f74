/*
 * Makes and deletes the proxies and transcripts of the cards a user has chosen. Each function
 * takes the whole selection and filters out what does not apply, so callers may pass mixed
 * targets. Results go back into MediaLibraryStore as a status per media id, and one file that
 * fails does not keep the others from being handled.
 */
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { proxyKeyOf } from '@/storage/library/proxy-key'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata } from '@/storage/records'
import { deleteTranscript } from '@/storage/workspace/transcripts'

const log = createLogger('MediaCard')

export function canMakeProxy({ id, mimeType }: MediaMetadata): boolean {
  // Read once from the store, not subscribed to. A proxy whose status is 'error' passes, so it can
  // be tried again.
  const status = MediaLibraryStore.getState().proxyStatus[id]
  return libraryPorts.proxyService.canGenerateProxy(mimeType) && status !== 'ready' && status !== 'generating'
}

export function makeProxies(targets: readonly MediaMetadata[]): void {
  const { proxyService } = libraryPorts
  proxyService.beginTogether(() => {
    for (const media of targets.filter(canMakeProxy)) {
      const { id, width, height } = media
      const key = proxyKeyOf(media)
      // The key is registered before the generation that uses it.
      proxyService.setProxyKey(id, key)
      try {
        proxyService.generateProxy(id, proxySourceOf(media), width, height, key, { priority: 'user' })
      } catch (error) {
        // Catches only what generateProxy throws while it is being called, since its result is not
        // awaited. The loop then goes on with the next file.
        log.error(`No proxy could be started for ${id}`, error)
        MediaLibraryStore.getState().setProxyStatus(id, 'error')
      }
    }
  })
}

/** Media of equal content share a proxy, which goes once for all of them. */
export async function deleteProxies(targets: readonly MediaMetadata[]): Promise<void> {
  const { proxyStatus, setProxyStatus, clearProxyStatus } = MediaLibraryStore.getState()
  const { proxyService } = libraryPorts
  // Keeps the first target for each key. If A and B share one key and C has another, two proxies
  // are deleted, through the ids of A and C.
  const targetByKey = new Map<string, MediaMetadata>()
  for (const media of targets.filter(({ id }) => proxyStatus[id] === 'ready')) {
    const key = proxyKeyOf(media)
    if (!targetByKey.has(key)) targetByKey.set(key, media)
  }
  for (const [key, { id }] of targetByKey) {
    // Read anew in each round, because the library may have changed while the previous deletion
    // was awaited.
    const { mediaItems } = MediaLibraryStore.getState()
    // Includes media outside the selection: they lose the same proxy, so their status must change
    // as well.
    const sharing = mediaItems.filter(
      (media) => media.mimeType.startsWith('video/') && proxyKeyOf(media) === key,
    )
    try {
      // The statuses are cleared only once the deletion has succeeded; if it fails, all that share
      // the proxy are marked 'error'.
      await proxyService.deleteProxy(id, key)
      for (const media of sharing) {
        clearProxyStatus(media.id)
        proxyService.clearProxyKey(media.id)
      }
    } catch (error) {
      log.error(`The proxy ${key} could not be deleted`, error)
      for (const media of sharing) setProxyStatus(media.id, 'error')
    }
  }
}

export async function deleteTranscripts(targets: readonly MediaMetadata[]): Promise<void> {
  const { transcriptStatus, setTranscriptStatus, clearTranscriptProgress } = MediaLibraryStore.getState()
  const transcribed = targets.filter(({ id }) => transcriptStatus[id] === 'ready')
  let failed = 0
  for (const { id } of transcribed) {
    // A transcript that cannot be deleted keeps its status 'ready', so it can be chosen for
    // deletion again.
    try {
      await deleteTranscript(id)
      setTranscriptStatus(id, 'idle')
      clearTranscriptProgress(id)
    } catch (error) {
      log.error(`The transcript of ${id} could not be deleted`, error)
      failed++
    }
  }
  // Counts only targets that had a transcript. With 3 of them and 1 failure the notice says 1 of
  // 3; with none there is no notice.
  const total = transcribed.length
  if (total === 0) return
  if (failed === total) notices.error(translate('media.card.transcriptDeleteFailed'))
  else if (failed > 0) notices.error(translate('media.card.transcriptDeleteFailedFor', { failed, total }))
  else if (total > 1) notices.success(translate('media.card.transcriptsDeleted', { count: total }))
  else notices.success(translate('media.card.transcriptDeletedFor', { name: firstOf(transcribed).fileName }))
}

/**
 * Media in OPFS are named by their path. For others a function is returned that fetches the file,
 * and loads the library service, only when it is called.
 */
function proxySourceOf({ id, storageType, opfsPath, mimeType }: MediaMetadata) {
  if (storageType === 'opfs' && opfsPath) return { kind: 'opfs', path: opfsPath, mimeType } as const
  return async () => {
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    return (await mediaLibraryService.getMediaFile(id)) as File | null
  }
}
