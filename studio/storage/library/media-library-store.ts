/*
 * Holds the media library of the open project and carries out what people do with it: loading,
 * importing, deleting, relinking and checking files. The state changes here, while the heavier
 * work sits in a service that is loaded on first use. Most actions note the project id, wait for
 * storage, and touch the state afterwards only if that project is still open. List changes pass
 * through `replaceMediaItems`, and findings about files through `markMediaHealth`. Slow follow-up
 * work such as file checks, thumbnails and file deletion is scheduled in the background. Helpers
 * below the store report imports, lend the loaded list to others and let undo restore alpha
 * settings.
 */
import { scheduleBackgroundWork } from '@/base/background-work'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useTimelineStore } from '@/document/core/timeline-store'
import { pendingSaveOf, saveTimeline } from '@/document/load/save-timeline'
import type { MediaAlphaSettings } from '@/document/records'
import { libraryPorts } from '../ports'
import type { AlphaInterpretation, ImportedMedia, MediaMetadata } from '../records'
import { mapWithConcurrency } from '../workspace/map-with-concurrency'
import { getMediaForProject, updateMedia } from '../workspace/media-records'
import { getTranscriptMediaIds } from '../workspace/transcripts'
import { discardDeletedAssetOrganization } from './asset-organization'
import type { RecoveredFile } from './find-lost-files'
import {
  collectBatchImportResults,
  formatBatchImportMessage,
  type ImportOutcome,
  importedRecords,
  importInOrder,
} from './import-batch'
import { EMPTY_LIBRARY, type ImportRun, type MediaLibrary, type TranscriptStatus } from './library-state'
import {
  forgetClipAddresses,
  getOrphanedRelinkTargetIds,
  projectClip,
  relinkClips,
  removeClips,
} from './media-clips'
import { checkMediaHealth } from './media-health'
import { mediaBlobUrls } from './media-urls'
import { proxyKeyOf } from './proxy-key'
import type { RelinkOptions } from './relink-media'
import { clearThumbnailCache } from './thumbnail-urls'

const CHECK_DELAY_MS = 500
const COMPLETION_DELAY_MS = 5_000
/** Their clips go before. */
const DELETION_DELAY_MS = 500
/** Of the time between two changes of the list, as long as it is. */
const MOST_TIME_LISTING = 1 / 20
const RELINKS_AT_ONCE = 32
/** So that the library fills up while thousands of files come back. */
const RELINKS_SHOWN_AT_ONCE = 500

const log = createLogger('MediaLibraryStore')
/** The project whose media the library has read whole. */
let loading: Promise<string | null> = Promise.resolve(null)

/** The library of the open project. */
export const MediaLibraryStore = createStore<MediaLibrary>((set, get) => {
  // Asked again after waiting: a result that belongs to a project closed meanwhile must not reach
  // the state of the next one.
  const isOpen = (projectId: string | null) => get().currentProjectId === projectId

  // Imported, but not in the list yet.
  let arrived: ImportedMedia[] = []
  // On the clock of performance.now(); before it, arrivals are gathered and not listed at once.
  let nextListingAt = 0
  // Set while a timer waits to list arrivals. Imports await it, so that their media are in the
  // list by the time they answer.
  let listing: Promise<void> | undefined

  // Changes nothing about the order, and does not bring back a medium that has left the list.
  const replaceMediaItem = (media: MediaMetadata) =>
    get().replaceMediaItems(get().mediaItems.map((item) => (item.id === media.id ? media : item)))

  const listArrived = () => {
    // A layered picture stands before its layers.
    const records = arrived.flatMap((media) => {
      // The last record moves to the front: [layer 1, layer 2, picture] becomes [picture, layer 1,
      // layer 2]. The splice has to run first, because the second spread takes what it leaves.
      const layers = importedRecords(media)
      return [...layers.splice(-1), ...layers]
    })
    arrived = []
    const startedAt = performance.now()
    const { mediaItems, mediaById } = get()
    // Of two records with the same id the later one wins.
    const recordById = new Map(records.map((record) => [record.id, record]))
    // Media that the list has already are renewed in the next step and not added twice.
    const added = [...recordById.values()].filter(({ id }) => !mediaById[id])
    const present = mediaItems.map((media) => recordById.get(media.id) ?? media)
    // The sort is stable, so among media of the same age the new ones come first, in the order
    // built above.
    get().replaceMediaItems(newestFirst([...added, ...present]))
    // They have just been read, so a mark of a missing file on any of them is outdated.
    get().markMediaHealth(records.map(({ id }) => ({ mediaId: id })))
    restoreProxies(records)
    const endedAt = performance.now()
    // If listing took 10 ms, the next one waits 10 / (1/20) = 200 ms from its end. Long lists
    // thereby space out their own changes.
    nextListingAt = endedAt + (endedAt - startedAt) / MOST_TIME_LISTING
  }

  /**
   * Puts an imported medium into the list, unless another project has opened meanwhile. A change costs as much as the
   * list is long: those that come close together make one.
   */
  const takeIn = (projectId: string, media: ImportedMedia) => {
    if (!isOpen(projectId)) return
    arrived.push(media)
    if (listing) return
    const waitMs = nextListingAt - performance.now()
    if (waitMs <= 0) return listArrived()
    listing = new Promise<void>((resolve) => setTimeout(resolve, waitMs)).then(() => {
      // Cleared before listing, so that later arrivals can be listed at once or start a timer of
      // their own.
      listing = undefined
      if (isOpen(projectId)) listArrived()
    })
  }

  // Imports picked files one after another and answers their media. A file that fails becomes an
  // outcome and does not make the call reject.
  const importBatch = async (
    handles: readonly FileSystemFileHandle[],
    includeDuplicatesInResults: boolean,
    run?: ImportRun,
  ): Promise<ImportedMedia[]> => {
    const projectId = get().currentProjectId
    if (!projectId) throw new Error('No project selected')
    // Without a run from the caller this call is a run by itself, and reports itself further down.
    const current = run ?? startImportRun()
    const { listedIds, batch } = current
    const importAll = async (createdAt: number) => {
      const service = await loadService()
      const outcomes: ImportOutcome[] = []
      for (const { handle, options } of await service.groupPickedFiles(handles)) {
        // Only the first file is given the creation time that importInOrder hands over; the others
        // go without one from here.
        const isFirst = outcomes.length === 0
        const importing = service.importHandle(handle, projectId, {
          ...options,
          batch,
          ...(isFirst && { createdAt }),
        })
        // With allSettled a rejection turns into a value, so the loop goes on to the next file.
        const [result] = await Promise.allSettled([importing])
        if (result.status === 'rejected') log.error(`Failed to import ${handle.name}`, result.reason)
        outcomes.push({ fileName: handle.name, result })
      }
      return outcomes
    }
    // What was imported enters the list from this callback, before the whole call answers.
    const outcomes = await importInOrder(batch, importAll, (imported) => {
      for (const { result } of imported) if (result.status === 'fulfilled') takeIn(projectId, result.value)
    })
    await listing
    current.outcomes.push(...outcomes)
    if (!run) reportImports(current)
    // Asks about the time before the run. The present list would call each new file a duplicate,
    // since it holds them by now.
    const isListed = (id: string) => listedIds.has(id)
    return collectBatchImportResults(outcomes, isListed, { includeDuplicatesInResults }).results
  }

  /** The list changes at once; what could not be deleted comes back. */
  const deleteFromLibrary = async (mediaIds: readonly string[]) => {
    // The selection and the list are remembered as they were, to undo the change if deleting
    // fails.
    const { currentProjectId: projectId, mediaItems, selectedMediaIds } = get()
    const deleted = new Set(mediaIds)
    const removed = mediaItems.filter(({ id }) => deleted.has(id))
    set({ error: null, selectedMediaIds: selectedMediaIds.filter((id) => !deleted.has(id)) })
    get().replaceMediaItems(mediaItems.filter(({ id }) => !deleted.has(id)))
    try {
      const service = await loadService()
      // The files stay for now, because the saved project may still show clips of them;
      // deleteFilesLater sees to them. Without an open project the media are deleted outright.
      if (projectId) await service.deleteMediaBatchFromProject(projectId, mediaIds, { leaveFiles: true })
      else await service.deleteMediaBatch(mediaIds)
    } catch (error) {
      // If another project is open by now there is nothing to put back, but the caller still
      // learns of the failure.
      if (isOpen(projectId)) {
        // The list is read afresh: imports may have changed it during the wait, and putting the
        // old list back would lose them.
        const present = get().mediaItems
        const listed = new Set(present.map(({ id }) => id))
        get().replaceMediaItems(newestFirst([...present, ...removed.filter(({ id }) => !listed.has(id))]))
        set({
          selectedMediaIds: [...get().selectedMediaIds, ...selectedMediaIds.filter((id) => deleted.has(id))],
          error: reasonOf(error),
        })
      }
      throw error
    }
    if (projectId) {
      discardDeletedAssetOrganization(projectId, mediaIds)
      deleteFilesLater(projectId, mediaIds)
    }
    // Nobody misses the file of a medium that is gone.
    get().markMediaHealth(mediaIds.map((mediaId) => ({ mediaId })))
    // Done only after success, so that media which come back after a failure keep their addresses
    // and thumbnails.
    mediaBlobUrls.invalidate(...mediaIds)
    for (const mediaId of mediaIds) clearThumbnailCache(mediaId)
  }

  /** Their files are others now, or lie in another place. */
  const showRelinked = (media: readonly MediaMetadata[]) => {
    const relinked = new Map(media.map((record) => [record.id, record]))
    // Old addresses and thumbnails go before the list and the clips change, so that whoever reacts
    // to those changes does not meet them.
    mediaBlobUrls.invalidate(...relinked.keys())
    for (const mediaId of relinked.keys()) clearThumbnailCache(mediaId)
    get().replaceMediaItems(get().mediaItems.map((item) => relinked.get(item.id) ?? item))
    forgetClipAddresses(new Set(relinked.keys()))
    get().markMediaHealth(media.map(({ id }) => ({ mediaId: id })))
    // A relinked medium need not be in the list of the open project; proxies are restored just for
    // those that are.
    restoreProxies(media.filter(({ id }) => get().mediaById[id]))
  }

  // Leaves failures to its callers: relinkMedia turns them into a notice, relinkSameFile passes
  // them on.
  const relink = async (
    mediaId: string,
    handle: FileSystemFileHandle,
    options?: RelinkOptions,
  ): Promise<MediaMetadata> => {
    const { relinkMediaHandle } = await loadService()
    const media = await relinkMediaHandle(mediaId, handle, options)
    showRelinked([media])
    return media
  }

  const loadTranscriptStatus = async (projectId: string, mediaIds: string[]) => {
    // When this cannot be read, all media count as having no transcript, and loading goes on.
    const withTranscript = await getTranscriptMediaIds(mediaIds).catch((error) => {
      log.warn('[MediaLibraryStore] Failed to load transcript availability:', error)
      return new Set<string>()
    })
    if (!isOpen(projectId)) return
    const statusOf = (id: string): TranscriptStatus => (withTranscript.has(id) ? 'ready' : 'idle')
    set({ transcriptStatus: Object.fromEntries(mediaIds.map((id) => [id, statusOf(id)])) })
  }

  /** Older records lack facts, and older media a copy that the person can find. */
  const completeRecords = (projectId: string) => {
    const complete = async () => {
      if (!isOpen(projectId)) return
      const service = await loadService()
      const { mediaItems, brokenMediaIds } = get()
      // Without its file a medium can be neither copied nor drawn, so those known as broken are
      // left out.
      const healthy = mediaItems.filter(({ id }) => !brokenMediaIds.includes(id))
      await service.mirrorOpfsMediaToWorkspace(healthy)
      await service.probeMissingVideoSourceColors(healthy, (media) => {
        if (isOpen(projectId)) replaceMediaItem(media)
      })
      // One at a time, asking before each whether the project is still open, so that closing it
      // ends the work early.
      for (const media of healthy) {
        if (!isOpen(projectId)) return
        const drawn = media.thumbnailId ? undefined : await service.addThumbnail(media)
        if (drawn && isOpen(projectId)) replaceMediaItem(drawn)
      }
    }
    scheduleBackgroundWork(complete, { priority: 'heavy', delayMs: COMPLETION_DELAY_MS })
  }

  // Answers the project id once the whole list is in the store, and null after a failure or a
  // change of project. mediaOfProject relies on that difference.
  const loadItems = async (
    projectId: string,
    ahead?: Promise<readonly MediaMetadata[]>,
  ): Promise<string | null> => {
    set({ isLoading: true, error: null })
    try {
      // If the records read ahead fail to come, the catch below deals with it like any other
      // failure of loading.
      const items = newestFirst(await getMediaForProject(projectId, await ahead))
      if (!isOpen(projectId)) return null
      get().replaceMediaItems(items)
      restoreProxies(items)
      // Each looks for a file of every medium: the timeline and its first picture come before.
      const checkFiles = async () => {
        if (!isOpen(projectId)) return
        const ids = items.map(({ id }) => id)
        // The person waits for what is missing.
        await get().scanMediaHealth()
        await loadTranscriptStatus(projectId, ids)
        completeRecords(projectId)
      }
      // Opening a project has set the scanning flag already. With media the scan clears it; an
      // empty project gets no scan, so it is cleared here.
      if (items.length > 0) scheduleBackgroundWork(checkFiles, { priority: 'warm', delayMs: CHECK_DELAY_MS })
      else set({ isScanningMediaHealth: false })
      return projectId
    } catch (error) {
      log.error('Could not load the media of the project', error)
      if (isOpen(projectId)) set({ error: reasonOf(error) })
      return null
    } finally {
      // After a change of project the flag belongs to the loading of the other one.
      if (isOpen(projectId)) set({ isLoading: false })
    }
  }

  return {
    ...EMPTY_LIBRARY,
    currentProjectId: null,
    isLoading: false,

    setCurrentProject(projectId) {
      // Setting the same project again cancels no jobs, yet it empties the library all the same.
      if (!isOpen(projectId)) libraryPorts.cancelMediaJobs()
      // Otherwise mediaOfProject could take an earlier reading for that of the list emptied here.
      loading = Promise.resolve(null)
      arrived = []
      // Has to come before the state is emptied, as the old list tells which keys to clear.
      for (const { id } of get().mediaItems) libraryPorts.proxyService.clearProxyKey(id)
      const isOpening = projectId !== null
      // Loading and scanning show as under way from here on, before loadMediaItems is even called,
      // so an empty list is not taken for an empty project.
      set({
        ...EMPTY_LIBRARY,
        currentProjectId: projectId,
        isLoading: isOpening,
        isScanningMediaHealth: isOpening,
      })
    },

    async loadMediaItems(ahead) {
      const projectId = get().currentProjectId
      if (!projectId) return
      // Kept before it is awaited, so that mediaOfProject can wait for the same reading instead of
      // starting another.
      loading = loadItems(projectId, ahead)
      await loading
    },

    prependMediaItem(media) {
      // An older record of the same medium is dropped, so the id stands in the list once.
      get().replaceMediaItems([media, ...get().mediaItems.filter(({ id }) => id !== media.id)])
    },
    replaceMediaItems(mediaItems) {
      // Each call makes a new array, even for equal content. `mediaAlphaSettings.read` notices
      // changes by that.
      set({ mediaItems, mediaById: Object.fromEntries(mediaItems.map((media) => [media.id, media])) })
    },
    clearSelection: () => set({ selectedMediaIds: [], selectedCompositionIds: [] }),

    async importMediaFromFile(file, options) {
      const projectId = get().currentProjectId
      if (!projectId) throw new Error('No project selected')
      const importFile = async (createdAt: number) =>
        (await loadService()).importMediaFile(file, projectId, { ...options, createdAt })
      // Without a shared batch the file gets one of its own and waits for no other import.
      const media = await importInOrder(options?.batch ?? {}, importFile, (imported) =>
        takeIn(projectId, imported),
      )
      await listing
      return [media, ...(media.layerMedia ?? [])]
    },
    importHandles: (handles, run) => importBatch(handles, false, run),
    importHandlesForPlacement: (handles, run) => importBatch(handles, true, run),
    deleteMedia: (mediaId) => deleteFromLibrary([mediaId]),
    deleteMediaBatch: deleteFromLibrary,

    async relinkMedia(mediaId, handle, options) {
      try {
        const { fileName } = await relink(mediaId, handle, options)
        notices.success(translate('media.relink.file', { name: fileName }))
        return true
      } catch (error) {
        log.error('[relinkMedia] error:', error)
        notices.error(errorText(error as Error, translate('errors.relinkFile')))
        return false
      }
    },
    async relinkSameFile(mediaId, handle, guard) {
      // The hash from the import is the only proof here that a file is the same. A medium without
      // one is refused before any file is touched.
      const expectedContentHash = get().mediaById[mediaId]?.contentHash
      if (!expectedContentHash) {
        throw new TextError(newReason('errors.relinkUnknown'))
      }
      return relink(mediaId, handle, { guard, expectedContentHash })
    },
    // Goes through the pairs in parts and shows each part when it is done. With `isSameFile` it
    // first tries to move the links of a part together; the rest are relinked singly.
    async relinkMediaBatch(pairs, options) {
      const { moveLinks, relinkMediaHandle } = await loadService()
      const success: string[] = []
      const failed: string[] = []
      // Notes a failure and answers null, so that one bad file does not end the work on the
      // others.
      const relinkOne = async ({ mediaId, handle }: RecoveredFile) => {
        try {
          return await relinkMediaHandle(mediaId, handle, options)
        } catch (error) {
          log.error(`[relinkMediaBatch] error for ${mediaId}:`, error)
          failed.push(mediaId)
          return null
        }
      }
      // 1200 pairs make parts of 500, 500 and 200.
      for (let start = 0; start < pairs.length; start += RELINKS_SHOWN_AT_ONCE) {
        const part = pairs.slice(start, start + RELINKS_SHOWN_AT_ONCE)
        // Where one fails, each is tried by itself.
        const moved = options?.isSameFile ? await moveLinks(part).catch(() => []) : []
        // Those whose links were moved are done. If moving failed this set is empty, and the whole
        // part goes through relinkOne.
        const movedIds = new Set(moved.map(({ id }) => id))
        const others = part.filter(({ mediaId }) => !movedIds.has(mediaId))
        const relinked = await mapWithConcurrency(others, RELINKS_AT_ONCE, relinkOne)
        const media = [...moved, ...relinked.filter((record) => record !== null)]
        showRelinked(media)
        success.push(...media.map(({ id }) => id))
      }
      const done = translate('media.relink.done', { count: success.length })
      // An empty call shows no notice, since nothing succeeded and nothing failed.
      if (success.length === 0) {
        if (failed.length > 0) notices.error(translate('media.relink.failed', { count: failed.length }))
      } else if (failed.length > 0) {
        notices.warning(translate('media.relink.partly', { done, count: failed.length }))
      } else notices.success(done)
      return { success, failed }
    },

    async scanMediaHealth() {
      const { currentProjectId: projectId, mediaItems } = get()
      if (!projectId || mediaItems.length === 0) {
        set({ isScanningMediaHealth: false })
        return
      }
      set({ isScanningMediaHealth: true })
      try {
        const checks = await checkMediaHealth(mediaItems)
        // The findings speak of the media of a project that has been closed.
        if (!isOpen(projectId)) return
        // checkMediaHealth gives no answer for media it could not judge; these keep the state they
        // had.
        get().markMediaHealth(checks)
      } catch (error) {
        // A failed scan says nothing about the files, so earlier findings stay.
        log.warn('[MediaLibraryStore] Workspace health scan failed:', error)
      } finally {
        if (isOpen(projectId)) set({ isScanningMediaHealth: false })
      }
    },
    // Merges checks into what is known to be broken. The ids, the details, the dismissals and the
    // orphaned clips change together, so they cannot contradict each other.
    markMediaHealth(checks) {
      const { brokenMediaInfo, dismissedMissingMediaIds, orphanedClips } = get()
      const brokenById = new Map(Object.entries(brokenMediaInfo))
      const orphanedIds = new Set(orphanedClips.map(({ mediaId }) => mediaId))
      const healed = new Set<string>()
      let isWorse = false
      for (const { mediaId, broken } of checks) {
        if (!broken) {
          // Healed means that there was something to heal: a broken mark or an orphaned clip. A
          // medium that was fine before counts for nothing.
          if (brokenById.delete(mediaId) || orphanedIds.has(mediaId)) healed.add(mediaId)
        } else if (brokenById.get(mediaId)?.reason !== broken.reason) {
          // Reached for a new loss or another reason, such as `permission_denied` turning into
          // `file_missing`. A repeated finding changes nothing.
          brokenById.set(mediaId, broken)
          isWorse = true
        }
      }
      // Without this return each scan with no news would put new arrays into the state and wake
      // whoever watches them.
      if (healed.size === 0 && !isWorse) return
      set({
        brokenMediaIds: [...brokenById.keys()],
        brokenMediaInfo: Object.fromEntries(brokenById),
        dismissedMissingMediaIds: dismissedMissingMediaIds.filter((id) => !healed.has(id)),
        orphanedClips: orphanedClips.filter(({ mediaId }) => !healed.has(mediaId)),
      })
      // What is on screen was drawn without them.
      if (healed.size > 0) mediaBlobUrls.invalidate(...healed)
    },
    markMediaBroken: (mediaId, broken) => get().markMediaHealth([{ mediaId, broken }]),
    markMediaHealthy: (mediaId) => get().markMediaHealth([{ mediaId }]),
    dismissMissingMediaWarnings(mediaIds) {
      const dismissed = new Set([...get().dismissedMissingMediaIds, ...mediaIds])
      set({ dismissedMissingMediaIds: [...dismissed], showMissingMediaDialog: false })
    },
    openMissingMediaDialog: () => set({ showMissingMediaDialog: true }),
    closeMissingMediaDialog: () => set({ showMissingMediaDialog: false }),

    setOrphanedClips: (orphanedClips) => set({ orphanedClips }),
    clearOrphanedClips: () => set({ orphanedClips: [] }),
    // Points a clip, and the members of its link group that lost the same medium, at the medium
    // given. Answers false with a notice when the medium or the clip no longer exists.
    async relinkOrphanedClip(itemId, mediaId) {
      try {
        const { getMedia } = await loadService()
        const media = await getMedia(mediaId)
        if (!media) {
          log.error(`[relinkOrphanedClip] Media not found: ${mediaId}`)
          notices.error(translate('errors.mediumGone'))
          return false
        }
        const targets = getOrphanedRelinkTargetIds(itemId, mediaId)
        // If the clips point at this medium already, they only leave the list of orphans: no undo
        // step and no notice. A clip that is gone gives undefined here, so it goes on to
        // relinkClips, which then answers an empty list.
        const isLinked = targets.every((id) => projectClip(id)?.clip.mediaId === mediaId)
        const relinked = new Set(isLinked ? targets : relinkClips(targets, media))
        if (relinked.size === 0) {
          notices.error(translate('errors.clipGone'))
          return false
        }
        set({ orphanedClips: get().orphanedClips.filter((clip) => !relinked.has(clip.itemId)) })
        if (isLinked) return true
        log.debug(`[relinkOrphanedClip] Relinked clip ${itemId} to media ${mediaId}`)
        notices.success(translate('media.relink.clip', { name: media.fileName }))
        return true
      } catch (error) {
        log.error('[relinkOrphanedClip] error:', error)
        notices.error(errorText(error as Error, translate('errors.relinkClip')))
        return false
      }
    },
    removeOrphanedClips(itemIds) {
      // Linked clips go as well, so their entries leave the list too. The notice counts only the
      // clips that were asked for.
      const removed = new Set(removeClips(itemIds))
      set({ orphanedClips: get().orphanedClips.filter((clip) => !removed.has(clip.itemId)) })
      notices.info(translate('media.orphans.removed', { count: itemIds.length }))
    },
    openOrphanedClipsDialog: () => set({ showOrphanedClipsDialog: true }),
    closeOrphanedClipsDialog: () => set({ showOrphanedClipsDialog: false }),

    setProxyStatus: (mediaId, status) => set({ proxyStatus: { ...get().proxyStatus, [mediaId]: status } }),
    clearProxyStatus(mediaId) {
      // Taking the id out by destructuring leaves the old objects untouched and yields copies
      // without it.
      const { [mediaId]: _status, ...proxyStatus } = get().proxyStatus
      const { [mediaId]: _progress, ...proxyProgress } = get().proxyProgress
      set({ proxyStatus, proxyProgress })
    },
    setTranscriptStatus: (mediaId, status) =>
      set({ transcriptStatus: { ...get().transcriptStatus, [mediaId]: status } }),
    clearTranscriptProgress(mediaId) {
      const { [mediaId]: _progress, ...transcriptProgress } = get().transcriptProgress
      set({ transcriptProgress })
    },
    beginAnalysisRun: (total) =>
      set({ analysisProgress: { completed: 0, total }, isAnalysisCancelRequested: false }),
    incrementAnalysisCompleted(count) {
      const { analysisProgress: run } = get()
      // With 9 of 10 done, adding 3 gives 10 and not 12. A count that comes in after the run has
      // ended is dropped.
      if (run) set({ analysisProgress: { ...run, completed: Math.min(run.total, run.completed + count) } })
    },
    endAnalysisRun: () => set({ analysisProgress: null, isAnalysisCancelRequested: false }),
    // With no run on this stays false, so a late request cannot cancel the next one.
    requestAnalysisCancel: () => set({ isAnalysisCancelRequested: get().analysisProgress !== null }),
    showNotification: ({ type, message }) => notices[type](message),
  }
})

/** For files that are picked together and imported one by one: report them once, when the last has come. */
export function startImportRun(): ImportRun {
  // Take the run before the first import: a file counts as a duplicate if its medium is listed at
  // this moment.
  const { mediaItems } = MediaLibraryStore.getState()
  return { listedIds: new Set(mediaItems.map(({ id }) => id)), batch: {}, outcomes: [] }
}

/** Tells what the person should know of them. */
export function reportImports({ listedIds, outcomes }: ImportRun): void {
  const isListed = (id: string) => listedIds.has(id)
  const report = collectBatchImportResults(outcomes, isListed, { includeDuplicatesInResults: false })
  const message = formatBatchImportMessage(report)
  const isPartlyReadable = report.unsupportedCodecs.length + report.blackFileNames.length > 0
  // A failure outweighs files that can be read only in part, and these outweigh plain information.
  const kind = report.failedCount > 0 ? 'error' : isPartlyReadable ? 'warning' : 'info'
  const failures = report.failures.map((reason) => errorText(reason))
  // No message means there is nothing to tell. Without failures the joined text is empty and
  // becomes undefined, which leaves the description out.
  if (message) notices[kind](message, { description: failures.join('\n') || undefined })
}

/** Of the open project as the library has read them, so that opening reads each record once. */
export async function mediaOfProject(projectId: string): Promise<MediaMetadata[]> {
  // Waits only if the project is open. `loading` yields its id only when the list was read whole,
  // so a failed reading leads to storage instead.
  const isRead = MediaLibraryStore.getState().currentProjectId === projectId && (await loading) === projectId
  // Read again, because another project may have opened during the wait.
  const { currentProjectId, mediaItems } = MediaLibraryStore.getState()
  return isRead && currentProjectId === projectId ? mediaItems : getMediaForProject(projectId)
}

/**
 * Holds the last answer with the list it was made from. While the list is the same array, `read`
 * gives the very same object.
 */
let lastAlphaSettings: { items: MediaMetadata[]; settings: Record<string, MediaAlphaSettings> } | null = null

/** How each medium's alpha is read; undo puts it back, in the library and on disk. */
export const mediaAlphaSettings = {
  read(): Record<string, MediaAlphaSettings> {
    const { mediaItems: items } = MediaLibraryStore.getState()
    if (lastAlphaSettings?.items !== items) {
      // Media without any alpha setting are left out; `restore` takes their absence to mean that
      // nothing is set.
      const entries = items
        .filter(({ alphaInterpretation, alphaMatteColor }) => alphaInterpretation ?? alphaMatteColor)
        .map((media) => [media.id, alphaSettingsOf(media)])
      lastAlphaSettings = { items, settings: Object.fromEntries(entries) }
    }
    return lastAlphaSettings.settings
  },
  restore(settings: Record<string, MediaAlphaSettings>): void {
    const { mediaItems, replaceMediaItems } = MediaLibraryStore.getState()
    const restored = mediaItems.map((media) => {
      // A medium without an entry gets undefined for both, which clears settings made since.
      const { interpretation, matteColor } = settings[media.id] ?? {}
      // Unchanged records stay the same objects, which the comparison at the end depends on.
      if (media.alphaInterpretation === interpretation && media.alphaMatteColor === matteColor) return media
      const fields = {
        alphaInterpretation: interpretation as AlphaInterpretation | undefined,
        alphaMatteColor: matteColor,
      }
      // Not awaited, so undo takes effect at once. If saving fails, the library shows the restored
      // value and the disk keeps the other one.
      updateMedia(media.id, fields).catch((error) => log.warn('Could not save how alpha is read', error))
      return { ...media, ...fields }
    })
    // If no record changed, the list stays as it is and the remembered settings remain valid.
    if (restored.some((media, index) => media !== mediaItems[index])) replaceMediaItems(restored)
  },
}

function alphaSettingsOf({ alphaInterpretation, alphaMatteColor }: MediaMetadata): MediaAlphaSettings {
  return {
    ...(alphaInterpretation && { interpretation: alphaInterpretation }),
    ...(alphaMatteColor && { matteColor: alphaMatteColor }),
  }
}

/** As it is stored the project may still show clips of them: it is saved first, so that it never lacks their files. */
function deleteFilesLater(projectId: string, mediaIds: readonly string[]): void {
  const deleteFiles = async () => {
    // Asked when the job runs, not when the media were deleted, as the project may have closed in
    // between.
    const isOpen = MediaLibraryStore.getState().currentProjectId === projectId
    // For a closed or unchanged project it is enough to wait for a save under way. If saving
    // rejects, the job ends here and the files stay.
    if (isOpen && useTimelineStore.getState().isDirty) await saveTimeline(projectId, { skipThumbnail: true })
    else await pendingSaveOf(projectId)
    await (await loadService()).deleteUnusedFiles(mediaIds)
  }
  scheduleBackgroundWork(deleteFiles, { priority: 'heavy', delayMs: DELETION_DELAY_MS })
}

/**
 * The import is dynamic, so the service and all it pulls in load with the first call; later calls
 * get the same module.
 */
async function loadService() {
  const { mediaLibraryService } = await import('./media-library-service')
  return mediaLibraryService
}

function restoreProxies(items: readonly MediaMetadata[]): void {
  const { proxyService } = libraryPorts
  const heavy = items.filter(({ mimeType }) => proxyService.canGenerateProxy(mimeType))
  // Each key is set before existing proxies are asked for. Nobody waits for that search, and its
  // failure is only logged.
  for (const media of heavy) proxyService.setProxyKey(media.id, proxyKeyOf(media))
  proxyService
    .loadExistingProxies(heavy.map(({ id }) => id))
    .catch((error) => log.warn('Could not load existing proxies', error))
}

/**
 * Sorts a copy, so a list from the state can be passed in. Records with equal times keep the order
 * in which they came.
 */
function newestFirst(items: readonly MediaMetadata[]): MediaMetadata[] {
  return items.toSorted((one, other) => other.createdAt - one.createdAt)
}
