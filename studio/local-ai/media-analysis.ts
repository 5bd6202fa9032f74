/*
 * Runs the description of videos and images, one medium at a time: singly through
 * mediaAnalysisService.analyzeMedia, or as a batch through analyzeProjectMedia, which calls it for
 * the entries that are not up to date. Two module variables, controller and batchInFlight, turn
 * away a second run. The state of a batch is a job that is written to the project's folder before
 * it is shown in MediaAnalysisStore, so a stopped batch can be resumed. Counts and the marks on
 * media go to MediaLibraryStore. A project guard accompanies each run and is asked again after
 * waits, so that results for a project no longer current are not published.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { EditGuard } from '@/base/abort-guard'
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { FolderIntakeStore } from '@/storage/library/folder-intake'
import { computeContentHash } from '@/storage/library/import-file'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById, getMediaMetadataById, showMediaFields } from '@/storage/library/media-lookup'
import { createProjectGuard } from '@/storage/library/project-guard'
import type { MediaAnalysisEntry, MediaAnalysisJob, MediaMetadata } from '@/storage/records'
import { currentWorkspaceRoot, isScopeError, workspaceFileScope } from '@/storage/session'
import { updateMedia } from '@/storage/workspace/media-records'
import { projectPath } from '@/storage/workspace/paths'
import { ANALYSIS_REVISION } from '@/storage/workspace/visual-captions'
import { readJson, writeJsonAtomic } from '@/storage/workspace/workspace-files'
import { type AnalysisProgress, describeMedia, isCacheCompatible } from './descriptions/describe-media'

interface MediaAnalysisState {
  job: MediaAnalysisJob | null
  error: Reason | null
  /** What is going on, in words; empty when nothing is. */
  progress: string
  /** New files that are too many to be analysed unasked. */
  suggested: {
    projectId: string
    assetIds: string[]
    bytes: number
    durationSeconds: number
    automatic: boolean
  } | null
}

interface AnalyzeOptions {
  guard?: EditGuard
  /** May ask the person to download the models. */
  allowSetup?: boolean
  /** Without it a failure rejects. */
  onError?(error: Error): void
  onProgress?(progress: AnalysisProgress): void
}

/** Of a batch. */
export const MOST_FILES = 256

const log = createLogger('MediaAnalysis')

export const MediaAnalysisStore = createStore<MediaAnalysisState>(() => ({
  job: null,
  error: null,
  progress: '',
  suggested: null,
}))

/** Of the medium that is analysed. */
let controller: AbortController | null = null
/**
 * Stays true between two files of a batch, when controller is null for a moment.
 */
let batchInFlight = false

/** Describes what footage shows, with the models on the device. */
export const mediaAnalysisService = {
  /** False when it did not run: the medium is gone, another one runs, or it was stopped. */
  async analyzeMedia(media: string | MediaMetadata, options: AnalyzeOptions = {}): Promise<boolean> {
    const { guard: outer, allowSetup = true, onError, onProgress } = options
    // Looked up again by id even when the medium itself is passed, so the run works with what the
    // library holds now.
    const found = getMediaMetadataById(typeof media === 'string' ? media : media.id)
    const library = MediaLibraryStore.getState()
    // There is no await between this check and the setting of controller, so two calls made in
    // quick succession cannot both get through.
    if (!found || !library.currentProjectId || controller) return false
    const run = new AbortController()
    const { guard, dispose } = createProjectGuard(library.currentProjectId, run, outer)
    controller = run
    // Within a batch the batch does the counting and clears the text. A single run must then not
    // start or end the library's run, or the count would be reset after the first file.
    const isAlone = !batchInFlight && !library.analysisProgress
    if (isAlone) library.beginAnalysisRun(1)
    markAnalyzed(found.id, true)
    showProgress(translate('media.analysis.analyzing', { name: found.fileName }))
    try {
      const contentHash = await mediaAnalysisService.resolveContentHash(found, guard)
      const isDone = await describeMedia(found, contentHash, guard, {
        allowSetup,
        onProgress(progress) {
          showProgress(progressText(found.fileName, progress))
          onProgress?.(progress)
        },
      })
      if (isDone && isAlone) library.incrementAnalysisCompleted(1)
      return isDone
    } catch (error) {
      // Asked before onError, so a stop gives false and is not reported as a failure.
      if (guard.signal.aborted) return false
      if (!onError) throw error
      onError(error as Error)
      return false
    } finally {
      dispose()
      controller = null
      markAnalyzed(found.id, false)
      if (isAlone) {
        library.endAnalysisRun()
        showProgress('')
      }
    }
  },

  /** The stored hash, or a new one that is then stored. Null when the file cannot be read. */
  async resolveContentHash(media: MediaMetadata, guard?: EditGuard): Promise<string | null> {
    if (media.contentHash) return media.contentHash
    try {
      const file = await getMediaFileById(media.id)
      if (!file) return null
      const contentHash = await computeContentHash(file, guard?.signal)
      guard?.assertCurrent()
      // A hash that cannot be stored is still shown and returned, as it holds for the file that
      // was read. If the guard is no longer current, its error goes on instead of being logged.
      await updateMedia(media.id, { contentHash }, guard).catch((error) => {
        guard?.assertCurrent()
        log.warn('Failed to persist contentHash on media metadata', error)
      })
      showMediaFields(media.id, { contentHash })
      return contentHash
    } catch (error) {
      // A stop and a scope error must end the run. Any other failure gives null, and the
      // description goes on without looking for stored captions by hash.
      guard?.assertCurrent()
      if (isScopeError(error)) throw error
      log.warn('Failed to compute contentHash; skipping caption cache lookup', error)
      return null
    }
  },

  isCacheCompatible,

  // Aborts the medium and not the batch's own controller. In a batch, analyzeMedia then returns
  // false without a failure, and analyzeEntry turns that into an AbortError that ends the batch.
  requestCancel(): void {
    controller?.abort(new DOMException('Analysis stopped', 'AbortError'))
    MediaLibraryStore.getState().requestAnalysisCancel()
  },

  isBatchInFlight: (): boolean => batchInFlight,
}

/** Analyses videos and images one after the other; without ids it goes on with what the project has saved. */
export async function analyzeProjectMedia(
  projectId: string,
  batch: AbortController,
  mediaIds?: readonly string[],
  outer?: EditGuard,
  allowSetup = true,
): Promise<MediaAnalysisJob> {
  // Checked and claimed without an await in between, like controller in analyzeMedia.
  if (controller || batchInFlight) throw new TextError(newReason('errors.analysisRunning'))
  const { guard, dispose, canPublish } = createProjectGuard(projectId, batch, outer)
  const library = MediaLibraryStore.getState()
  batchInFlight = true
  let job: MediaAnalysisJob | null = null
  const update = async (change: Partial<MediaAnalysisJob>) => {
    // Builds on the latest job, so calls have to be awaited one after the other. The store is set
    // after the write and the guard's check: if either throws, it keeps showing the state before.
    job = { ...job!, ...change, updatedAt: Date.now() }
    const root = currentWorkspaceRoot()
    await writeJsonAtomic(root, jobPath(projectId), job, workspaceFileScope(root, guard))
    guard.assertCurrent()
    MediaAnalysisStore.setState({ job })
    return job
  }
  const setEntry = (entry: MediaAnalysisEntry) =>
    update({ entries: job!.entries.map((other) => (other.assetId === entry.assetId ? entry : other)) })
  try {
    job = await prepareJob(projectId, mediaIds)
    guard.assertCurrent()
    MediaAnalysisStore.setState({
      error: null,
      progress: translate('media.analysis.preparing'),
    })
    library.beginAnalysisRun(job.entries.length)
    await update({ phase: 'analyzing' })
    // setEntry puts a new array into job, but the loop keeps to the one it began with. Each entry
    // is thus judged by the status it had at the start.
    for (const entry of job.entries) {
      // Entries that are ready and still valid are passed over but counted as completed. Failed
      // ones are tried again when a saved job is resumed.
      if (!isUpToDate(entry)) {
        await setEntry({ assetId: entry.assetId, status: 'analyzing' })
        await setEntry(await analyzeEntry(entry.assetId, guard, allowSetup))
      }
      library.incrementAnalysisCompleted(1)
    }
    // Reads the entries from the latest job, with the results of the loop. One failure leaves the
    // job paused, so that it can be taken up again.
    const hasFailed = job.entries.some(({ status }) => status === 'failed')
    return await update({ phase: hasFailed ? 'paused' : 'complete' })
  } catch (error) {
    // The paused state goes to the store alone. The saved job may still say analyzing, which
    // readAnalysisJob puts right when it is read. A stop leaves no error, and job is null if
    // preparing it already failed.
    if (canPublish()) {
      MediaAnalysisStore.setState({
        ...(job && { job: pausedJob(job) }),
        error: guard.signal.aborted || isAbortError(error) ? null : reasonOf(error, 'errors.analysisPaused'),
      })
    }
    throw error
  } finally {
    dispose()
    batchInFlight = false
    library.endAnalysisRun()
    showProgress('')
  }
}

/** One that was left in the middle counts as paused. */
export async function readAnalysisJob(projectId: string): Promise<MediaAnalysisJob | null> {
  // A job with another version or without a list of entries counts as no job.
  const job = (await readJson(currentWorkspaceRoot(), jobPath(projectId))) as MediaAnalysisJob | null
  return job?.version === 1 && Array.isArray(job.entries) ? pausedJob(job) : null
}

async function prepareJob(projectId: string, mediaIds?: readonly string[]): Promise<MediaAnalysisJob> {
  if (FolderIntakeStore.getState().job?.phase === 'importing') {
    throw new TextError(newReason('errors.analysisImport'))
  }
  // An empty list is truthy, so it does not lead to the saved job but to the error for nothing to
  // analyze.
  const saved = mediaIds ? null : await readAnalysisJob(projectId)
  const job: MediaAnalysisJob = saved ?? {
    version: 1,
    id: newId(),
    projectId,
    phase: 'paused',
    updatedAt: Date.now(),
    entries: [...new Set(mediaIds)].map((assetId) => ({ assetId, status: 'pending' })),
  }
  if (job.entries.length === 0) throw new TextError(newReason('errors.analysisNothing'))
  if (job.entries.length > MOST_FILES)
    throw new TextError(newReason('errors.analysisFiles', { count: MOST_FILES }))
  return job
}

/**
 * Turns a failure into a failed entry, so the batch goes on with the next file. A stop is thrown
 * instead and ends the batch.
 */
async function analyzeEntry(
  assetId: string,
  guard: EditGuard,
  allowSetup: boolean,
): Promise<MediaAnalysisEntry> {
  const failed = (reason: Reason): MediaAnalysisEntry => ({ assetId, status: 'failed', ...reason })
  const media = getMediaMetadataById(assetId)
  if (!media) return failed(reasonOf('This asset is no longer in the project.', 'errors.assetGone'))
  // 'video/mp4' passes, while 'audio/mpeg' has no frames to describe and fails without starting a
  // model.
  if (!/^(video|image)\//.test(media.mimeType)) {
    return failed(newReason('errors.analysisBlind'))
  }
  // The cast is needed because TypeScript does not follow the assignment inside the callback and
  // would take the variable for null further down.
  let failure = null as Error | null
  const isDone = await mediaAnalysisService.analyzeMedia(media, {
    guard,
    allowSetup,
    onError(error) {
      failure = error
    },
  })
  guard.assertCurrent()
  // Read from the library again, since analyzeMedia may have worked out the hash just now.
  const sourceHash = getMediaMetadataById(assetId)?.contentHash
  const entry = { assetId, ...(sourceHash && { sourceHash }) }
  if (isDone) return { ...entry, status: 'ready', analysisRevision: ANALYSIS_REVISION }
  // Neither done nor failed: the run was stopped, so the entry must not be saved as failed.
  if (!failure) throw new DOMException('Analysis stopped', 'AbortError')
  return { ...entry, status: 'failed', ...reasonOf(failure, 'errors.analysisPaused') }
}

/**
 * A ready entry is done again if the descriptions have a new revision, if the content hash has
 * changed, or if the medium has lost its captions.
 */
function isUpToDate({ assetId, status, sourceHash, analysisRevision }: MediaAnalysisEntry): boolean {
  const media = getMediaMetadataById(assetId)
  return (
    status === 'ready' &&
    analysisRevision === ANALYSIS_REVISION &&
    sourceHash === media?.contentHash &&
    Boolean(media?.aiCaptions?.length)
  )
}

/**
 * An entry caught in the middle goes back to pending and is analyzed from its start; ready and
 * failed ones keep their status. A job in any other phase is returned as it is.
 */
function pausedJob(job: MediaAnalysisJob): MediaAnalysisJob {
  if (job.phase !== 'analyzing') return job
  const entries = job.entries.map((entry) =>
    entry.status === 'analyzing' ? { ...entry, status: 'pending' as const } : entry,
  )
  return { ...job, phase: 'paused', entries }
}

function markAnalyzed(mediaId: string, isAnalyzed: boolean): void {
  MediaLibraryStore.setState(({ taggingMediaIds }) => {
    // Copied before the change, because the set in the store belongs to the earlier state and has
    // to stay as it was.
    const ids = new Set(taggingMediaIds)
    if (isAnalyzed) ids.add(mediaId)
    else ids.delete(mediaId)
    return { taggingMediaIds: ids }
  })
}

function progressText(name: string, { stage, framesAnalyzed, totalFrames }: AnalysisProgress): string {
  if (stage === 'loading-model') {
    return translate('media.analysis.loadingModel', { name })
  }
  // For the first of 2 frames still under way this gives 'one.mp4: 0 / 2 sampled frames' in
  // English.
  const counts = { name, done: framesAnalyzed, total: totalFrames }
  return translate('media.analysis.frames', counts)
}

function showProgress(progress: string): void {
  MediaAnalysisStore.setState({ progress })
}

function jobPath(projectId: string): string[] {
  return projectPath(projectId, 'media-analysis.json')
}
