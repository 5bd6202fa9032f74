/*
 * Clears caches and proxies for a list of media, or draws their thumbnails again, and turns the
 * outcome into text. Each action gathers the file names that failed, and `summaryOf` derives the
 * counts from them, so one bad medium does not stop the others. Clearing runs several media at a
 * time through `runOnAll`, while thumbnails are made in sequence. The resulting summary then goes
 * to `maintenanceOutcomeMessage` for a message with a tone, or to `showMaintenanceToast` for a
 * notice.
 */
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { type TextIn, translate } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { proxyKeyOf } from '@/storage/library/proxy-key'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata } from '@/storage/records'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'

/**
 * `total` is `succeeded` plus `failed`, and `failed` is the length of `failedItems`. Both message
 * functions choose their wording from these counts, so a summary built by hand must keep them in
 * step.
 */
export interface MaintenanceSummary {
  total: number
  succeeded: number
  failed: number
  /** File names. */
  failedItems: string[]
  /** Those without a file, which count as neither. */
  missingItems?: string[]
}

const THUMBNAIL_SIZE = { width: 320, height: 180 }
const MOST_NAMES = 3
/**
 * Counts media, not removals: `clearMediaCaches` starts five removals for each medium, so 8 media
 * can mean 40 removals under way.
 */
const AT_ONCE = 8

const log = createLogger('MediaMaintenance')

/** What was derived from the files is made anew when it is next needed. */
export async function clearMediaCaches(items: readonly MediaMetadata[]): Promise<MaintenanceSummary> {
  if (items.length === 0) return summaryOf(0, [])
  // The modules load together on demand. If one cannot be loaded, the whole call rejects before
  // anything has been cleared.
  const [records, previewAudio, caches, gifs, filmstrips, waveforms] = await Promise.all([
    import('@/storage/workspace/preview-audio-records'),
    import('@/audio/decode/preview-audio'),
    import('@/audio/decode/media-caches'),
    import('@/media/frames/animated-images'),
    import('@/media/filmstrip/filmstrip-service'),
    import('@/media/waveform/waveform-service'),
  ])
  // This reset takes no id, so it runs once for the whole call and not once per medium.
  caches.resetMediaCaches()
  const failedItems = await runOnAll(items, async (media) => {
    const { id, fileName } = media
    // `allSettled` waits for all five even when one rejects, so the other caches are still cleared
    // and the log can name every reason. `Promise.all` would report only the first.
    const removals = await Promise.allSettled([
      records.deleteDecodedPreviewAudio(id),
      previewAudio.deletePreviewAudioConform(media, { clearMetadata: true }),
      gifs.gifFrameCache.clearMedia(id),
      filmstrips.filmstripService.clearMedia(id),
      waveforms.waveformService.clearMedia(id),
    ])
    const failures = removals.flatMap((removal) =>
      removal.status === 'rejected' ? [String(removal.reason)] : [],
    )
    if (failures.length === 0) return true
    log.warn('Failed to fully clear project cache for media item', { mediaId: id, fileName, failures })
    return false
  })
  return report('Cleared caches for', 'media items', summaryOf(items.length, failedItems))
}

/**
 * An empty list needs no early return here: nothing runs, the summary has a total of 0 and
 * `report` logs nothing.
 */
export async function clearMediaProxies(items: readonly MediaMetadata[]): Promise<MaintenanceSummary> {
  const { proxyService } = libraryPorts
  const failedItems = await runOnAll(items, async (media) => {
    const { id, fileName } = media
    try {
      // The deletion has to succeed first. If it rejects, the status and the key are left as they
      // were, and the medium is listed as failed.
      await proxyService.deleteProxy(id, proxyKeyOf(media))
      MediaLibraryStore.getState().clearProxyStatus(id)
      proxyService.clearProxyKey(id)
      return true
    } catch (error) {
      log.warn('Failed to clear proxy for media item', { mediaId: id, fileName, error })
      return false
    }
  })
  return report('Cleared proxies for', 'media items', summaryOf(items.length, failedItems))
}

/** One after the other, so that `onProgress` counts them; media without a file keep what they have. */
export async function regenerateThumbnails(
  items: readonly MediaMetadata[],
  onProgress?: (done: number, total: number) => void,
): Promise<MaintenanceSummary> {
  if (items.length === 0) return summaryOf(0, [])
  const [{ mediaLibraryService }, { storeThumbnail }, { updateMedia }] = await Promise.all([
    import('@/storage/library/media-library-service'),
    import('@/storage/library/store-media'),
    import('@/storage/workspace/media-records'),
  ])
  const failedItems: string[] = []
  const missingItems: string[] = []
  // Counts media that were tried, whether they succeeded or failed. Those without a file are left
  // out.
  let done = 0
  for (const media of items) {
    const { id, fileName, mimeType } = media
    try {
      // An empty answer means the file is missing, while a rejection lands in the catch and counts
      // as a failure.
      const source = await mediaLibraryService.getMediaFile(media)
      if (!source) {
        missingItems.push(fileName)
        continue
      }
      const blob = await libraryPorts.generateThumbnail(new File([source], fileName, { type: mimeType }))
      // When no picture comes back, `thumbnailId` stays falsy and the throw below sends the medium
      // down the same path as any other error.
      const thumbnailId = blob && (await storeThumbnail(id, { blob, ...THUMBNAIL_SIZE }, 1))
      if (!thumbnailId) throw new Error('No thumbnail could be made')
      // The record is pointed at the new thumbnail only once that is stored, so a failed attempt
      // leaves the old id in place. The cached picture is dropped last.
      await updateMedia(id, { thumbnailId })
      mediaLibraryService.clearThumbnailCache(id)
    } catch (error) {
      log.warn(`Failed to regenerate thumbnail for ${fileName}:`, error)
      failedItems.push(fileName)
    }
    // The total shrinks as missing files are found. Of three media with the last one missing, the
    // calls are (1, 3) and (2, 3); with the first one missing, they are (1, 2) and (2, 2).
    onProgress?.(++done, items.length - missingItems.length)
  }
  // One reload after the loop serves all changed records. If it rejects, the call rejects too,
  // although the thumbnails are already saved.
  await MediaLibraryStore.getState().loadMediaItems()
  const summary = summaryOf(items.length - missingItems.length, failedItems)
  return report('Regenerated', 'thumbnails', { ...summary, missingItems })
}

/**
 * With 2 media and 1 failure the partial text is chosen, with 1 medium and 1 failure the text for
 * a complete failure. Missing files are appended in each case but do not change the tone.
 */
export function maintenanceOutcomeMessage(
  action: string,
  summary: MaintenanceSummary,
): { tone: 'success' | 'error'; message: string } {
  const { total, succeeded, failed, failedItems } = summary
  const say = (key: TextIn<'settings.feedback'>, values: object) =>
    withMissing(translate(`settings.feedback.${key}`, { ...values, action }), summary)
  const names = listNames(failedItems)
  if (total === 0) return { tone: 'success', message: say('noMediaNeededUpdating', {}) }
  if (failed === 0) return { tone: 'success', message: say('completedForItems', { count: succeeded }) }
  const message =
    succeeded === 0
      ? say('couldntProcessItems', { count: failed, detail: names ? `: ${names}` : '.' })
      : say('partialOutcome', { succeeded, total, failed: names })
  return { tone: 'error', message }
}

/** For somebody who has gone on to other things. */
export function showMaintenanceToast(
  texts: { success: string; failure: string; partial: string },
  summary: MaintenanceSummary,
): void {
  const { total, succeeded, failed, failedItems } = summary
  const names = listNames(failedItems)
  // Also true for an empty total, which is why the description tells the two cases apart.
  if (failed === 0) {
    const description =
      total === 0
        ? translate('settings.feedback.noMediaNeededUpdating')
        : translate('settings.toasts.itemsUpdated', { count: succeeded })
    notices.success(texts.success, { description: withMissing(description, summary) })
  } else if (succeeded === 0) {
    notices.error(texts.failure, { description: withMissing(names, summary) })
  } else {
    const description = translate('settings.toasts.itemsUpdatedFailed', { count: succeeded, failed: names })
    notices.error(texts.partial, { description: withMissing(description, summary) })
  }
}

function withMissing(message: string, { missingItems = [] }: MaintenanceSummary): string {
  if (missingItems.length === 0) return message
  return `${message} ${translate('settings.feedback.filesMissing', { names: listNames(missingItems) })}`
}

/** Answers the names of those that failed. Thousands at once would hold the page. */
async function runOnAll(
  items: readonly MediaMetadata[],
  run: (media: MediaMetadata) => Promise<boolean>,
): Promise<string[]> {
  // Results are matched to items by position, so `results[at]` must belong to `items[at]`. `run`
  // answers false for a failure.
  const results = await mapWithConcurrency(items, AT_ONCE, run)
  return items.filter((_, at) => !results[at]).map(({ fileName }) => fileName)
}

function summaryOf(total: number, failedItems: string[]): MaintenanceSummary {
  const failed = failedItems.length
  return { total, succeeded: total - failed, failed, failedItems }
}

function report(what: string, of: string, summary: MaintenanceSummary): MaintenanceSummary {
  if (summary.total > 0) log.info(`${what} ${summary.succeeded}/${summary.total} ${of}`)
  return summary
}

/**
 * Five names a to e become "a, b, c +2"; three or fewer are shown in full, and an empty list gives
 * an empty string.
 */
function listNames(names: readonly string[]): string {
  const shown = names.slice(0, MOST_NAMES).join(', ')
  return names.length > MOST_NAMES ? `${shown} +${names.length - MOST_NAMES}` : shown
}
