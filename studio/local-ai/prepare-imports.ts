/*
 * Collects the ids of media that appear in the open project and, once the stores have been quiet
 * for a while, hands them on as one batch. Changes of the library, the folder intake and the
 * analysis all lead to the same timer, which does nothing while other work is going on. A batch is
 * then analysed, offered as a suggestion or dropped, depending on the setting, the models and its
 * size. Leaving the project aborts the work, ends the subscriptions and empties the analysis
 * state.
 */
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { StudioSettingsStore } from '@/base/settings'
import { analysisBatchOf, FolderIntakeStore, readFolderIntake } from '@/storage/library/folder-intake'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { createProjectGuard } from '@/storage/library/project-guard'
import {
  analyzeProjectMedia,
  MediaAnalysisStore,
  mediaAnalysisService,
  readAnalysisJob,
} from './media-analysis'
import { probeLocalModels } from './models/setup'

const SETTLED_MS = 1_000

const log = createLogger('PrepareImports')

/** Watches for finished imports: few and short ones are analysed unasked, others are offered. Answers the end. */
export function prepareImportedMedia(projectId: string): () => void {
  const controller = new AbortController()
  const { guard, dispose } = createProjectGuard(projectId, controller)
  const pending = new Set<string>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isRunning = false

  // While this holds, the ids stay pending. The end of a run, or the next change in one of the
  // watched stores, starts the timer for another try.
  const isBusy = () =>
    isRunning ||
    MediaAnalysisStore.getState().job?.phase === 'analyzing' ||
    MediaLibraryStore.getState().analysisProgress !== null ||
    FolderIntakeStore.getState().job?.phase === 'importing'
  const prepareSoon = () => {
    // Every call starts the wait again: files added at 0, 400 and 900 ms are taken together at
    // 1900 ms.
    clearTimeout(timer)
    if (pending.size > 0) timer = setTimeout(prepare, SETTLED_MS)
  }
  const prepare = async () => {
    if (guard.signal.aborted || isBusy()) return
    const mediaIds = [...pending]
    // Emptied before the first await, so files that arrive during the run form the next batch.
    // Those of a failed run are not tried again.
    pending.clear()
    isRunning = true
    try {
      await analyzeNewMedia(projectId, mediaIds, controller)
    } catch (error) {
      if (!isAbortError(error)) log.warn('Background preparation paused', error)
    } finally {
      isRunning = false
      prepareSoon()
    }
  }

  const ends = [
    MediaLibraryStore.subscribe((state, before) => {
      // The change that ends loading is skipped too, or the items a project already had would
      // count as new.
      if (state.currentProjectId !== projectId || state.isLoading || before.isLoading) return
      if (state.mediaItems !== before.mediaItems) {
        for (const { id } of state.mediaItems) if (!before.mediaById[id]) pending.add(id)
      }
      prepareSoon()
    }),
    FolderIntakeStore.subscribe(prepareSoon),
    MediaAnalysisStore.subscribe(prepareSoon),
    StudioSettingsStore.subscribe(({ autoAnalyzeImports }) => {
      if (!autoAnalyzeImports) pending.clear()
    }),
  ]
  void showSavedJobs(projectId, guard.signal)
  return () => {
    controller.abort(new DOMException('The project was left', 'AbortError'))
    clearTimeout(timer)
    for (const end of ends) end()
    dispose()
    // Comes after the subscriptions have ended, so this change cannot start the timer again.
    MediaAnalysisStore.setState({ job: null, error: null, suggested: null })
  }
}

async function analyzeNewMedia(
  projectId: string,
  mediaIds: readonly string[],
  controller: AbortController,
): Promise<void> {
  const isPaused = MediaAnalysisStore.getState().job?.phase === 'paused'
  if (!StudioSettingsStore.getState().autoAnalyzeImports || isPaused) return
  const { mediaById } = MediaLibraryStore.getState()
  const batch = analysisBatchOf(mediaIds.flatMap((id) => mediaById[id] ?? []))
  if (batch.assetIds.length === 0) return
  if (!(await probeLocalModels())) return
  // The project may have been left during the probe; going on would put back a suggestion that the
  // end has just cleared.
  controller.signal.throwIfAborted()
  if (!batch.automatic) MediaAnalysisStore.setState({ suggested: { projectId, ...batch } })
  else if (!mediaAnalysisService.isBatchInFlight()) {
    await analyzeProjectMedia(projectId, controller, batch.assetIds, undefined, false)
  }
}

/** What an earlier visit left undone can be taken up again. */
async function showSavedJobs(projectId: string, signal: AbortSignal): Promise<void> {
  // Caught for each read alone, so one damaged record does not hide the other.
  const ignoreDamage = (error: unknown) => {
    log.warn('What was left undone could not be read', error)
    return null
  }
  const [analysis, intake] = await Promise.all([
    readAnalysisJob(projectId).catch(ignoreDamage),
    readFolderIntake(projectId).catch(ignoreDamage),
  ])
  if (signal.aborted) return
  // A job that began during the reading stays; the saved one only fills an empty place.
  if (analysis?.phase === 'paused') MediaAnalysisStore.setState(({ job }) => ({ job: job ?? analysis }))
  if (intake?.phase === 'paused') FolderIntakeStore.setState(({ job }) => ({ job: job ?? intake }))
}
