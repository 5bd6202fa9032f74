/*
 * Starts, resumes and follows the vision work on media, either in this page with local models or
 * at Apple Vision. A request first looks for a stored result, then starts the work, writes its
 * state into the shared vision states and lists it as a background task. Local work streams its
 * chunks into storage and ends as ready or failed. The handlers registered at the end rebuild a
 * job from the task's data, so the list can check, cancel or retry it, also after the page that
 * began it is gone. `running` holds the abort controllers of local work, by the same id that names
 * the task.
 */
import { hasVisionFramework } from '@/base/desktop-bridge'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { BackgroundTaskRegistry, registerTaskKind } from '@/creation/generation/background-tasks'
import type { VisionJob } from '@/document/records'
import { fillOfMatte, readMatteManifest, readStoredMatte, tellNewMatte } from '@/media/frames/stored-mattes'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById } from '@/storage/library/media-lookup'
import { openWorkspaceScope } from '@/storage/session'
import { type ResultPlace, storedResultId, type VisionJobState } from '@/storage/workspace/vision-format'
import {
  APPLE_VISION_MISSING,
  appleVisionJobStatus,
  cancelAppleVisionJob,
  startAppleVisionJob,
} from './apple-vision'
import { runDepthMap } from './depth'
import { runObjectFill } from './object-fill'
import { runObjectMatte } from './segmentation'
import { ResultWriter } from './stored-results'
import { setVisionJobState, visionJobState } from './vision-states'
import type { VisionResult, VisionWorkOptions } from './work-messages'

export { depthModelDownload } from './depth'
export { forgetVisionFailure, subscribeVisionJobs, visionJobState } from './vision-states'

const TASK_KIND = 'vision'

const log = createLogger('VisionJobs')

/** What runs on this page. */
const running = new Map<string, AbortController>()

/** Runs or resumes the work, unless its result is stored, and lists it with the background tasks. */
export async function requestVisionJob(
  job: VisionJob,
  title: string,
  projectId: string,
): Promise<VisionJobState> {
  try {
    const stored = await showResult(job)
    if (stored) return stored
    // The ops that `isLocal` accepts need no framework, so just the others end here, as
    // unavailable and without a task.
    if (!isLocal(job) && !hasVisionFramework()) {
      return setVisionJobState(job, { state: 'unavailable', error: APPLE_VISION_MISSING })
    }
    const state = await startVisionJob(job)
    // The op travels as a JSON string, which `taskWork` parses again when the task list asks about
    // this job.
    const data = { mediaId: job.mediaId, key: job.key, job: JSON.stringify(job.job) }
    listTask(job, title, projectId, data)
    return state
  } catch (error) {
    // A failed start becomes a state as well, so callers read `state` instead of catching. The
    // task isn't listed then, as the throw skips `listTask`.
    return setVisionJobState(job, { state: 'failed', error: reasonOf(error, 'errors.visionStopped') })
  }
}

/** Paints the place of an object that was taken out; asked for again, it goes on where its matte was missing. */
export async function runFillJob(mediaId: string, matteKey: string): Promise<VisionJobState> {
  const fill = fillOfMatte({ mediaId, key: matteKey })
  const stored = await showResult(fill)
  if (stored) return stored
  const matte = await readStoredMatte({ mediaId, key: matteKey })
  const known = visionJobState(fill)
  // Nothing is awaited from this check until `runLocally` enters the id into `running`, so two
  // calls at once can't both start the same fill.
  if (running.has(storedResultId(fill)) && known) return known
  if (!matte) return setVisionJobState(fill, { state: 'waiting' })
  // Counts two steps for a frame of the matte: 120 frames begin at 0 of 240. Reported progress
  // then replaces both numbers.
  setVisionJobState(fill, { state: 'working', done: 0, total: 2 * matte.manifest.frames })
  void runLocally(fill, async (file, options) => {
    const event = log.startEvent('object-fill')
    event.merge({ mediaId, matteKey, frames: matte.manifest.frames })
    try {
      const result = await runObjectFill({ file, matteKey, matte }, options)
      const { width, height } = result.manifest
      // Three decimals are kept: 0.87654 is logged as 0.877, and a missing share as 0.
      event.success({ width, height, filledShare: Math.round((result.filledShare ?? 0) * 1000) / 1000 })
      return result
    } catch (error) {
      event.failure(error)
      // Thrown on because `runLocally` sets the failed state; the event above just logs.
      throw error
    }
  })
  const title = translate('visionTasks.fill')
  const projectId = MediaLibraryStore.getState().currentProjectId
  listTask(fill, title, projectId, { mediaId, matteKey })
  return visionJobState(fill)!
}

/** In the place of one that has ended. */
function listTask(
  place: ResultPlace,
  title: string,
  projectId: string | null,
  data: Record<string, unknown>,
): void {
  // The task shares its key with the stored result, so asking again for the same place replaces
  // its task instead of adding a second one.
  const key = storedResultId(place)
  BackgroundTaskRegistry.dismiss(key)
  BackgroundTaskRegistry.register({ key, kind: TASK_KIND, title, projectId, data })
}

export function fillJobState(mediaId: string, matteKey: string): VisionJobState | undefined {
  return visionJobState(fillOfMatte({ mediaId, key: matteKey }))
}

/** A clip's matte in the words of a tool's answer; the work starts if nobody asked for it yet. */
export async function matteJobStatus(
  matte: VisionJob,
  label: string,
  projectId: string,
): Promise<{ state: VisionJobState['state']; progress?: number; fps?: number; error?: string }> {
  // Any known state is answered as it is, a failed one too; it has to be forgotten before this
  // call starts the work again.
  const status = visionJobState(matte) ?? (await requestVisionJob(matte, label, projectId))
  const { state, fps, error } = status
  return {
    state,
    ...(state === 'working' && { progress: percentOf(status) }),
    ...(fps !== undefined && { fps: Math.round(fps * 10) / 10 }),
    ...(error && { error: error.message }),
  }
}

function percentOf({ done = 0, total = 0 }: VisionJobState): number {
  // Without a total this gives 0 instead of dividing by zero; 30 of 240 gives 12.5 and so 13.
  return total > 0 ? Math.round((100 * done) / total) : 0
}

function isLocal({ job }: VisionJob): boolean {
  return job.op === 'sam' || job.op === 'depth'
}

/** Undefined while nothing is stored. Readings of faces are asked for at Apple Vision, which knows its own. */
async function showResult(place: ResultPlace & Partial<VisionJob>): Promise<VisionJobState | undefined> {
  // A fill has no `job`, so its op is undefined and its manifest is looked up like that of a
  // matte.
  const op = place.job?.op
  if (op === 'landmarks' || op === 'still') return undefined
  const manifest = await readMatteManifest(place)
  if (!manifest) return undefined
  tellNewMatte()
  return setVisionJobState(place, { state: 'ready', manifest })
}

/**
 * Local work answers at once and goes on in the background, while Apple Vision is awaited for its
 * first answer. Stored results aren't looked for here; callers that want them ask `showResult`
 * before.
 */
async function startVisionJob(job: VisionJob): Promise<VisionJobState> {
  if (isLocal(job)) {
    const known = visionJobState(job)
    if (running.has(storedResultId(job)) && known) return known
    setVisionJobState(job, { state: 'working', done: 0 })
    void runLocally(job, (file, options) => runLocalWork(job.job, file, options))
    return visionJobState(job)!
  }
  return followAppleVision(job, await startAppleVisionJob(job))
}

function runLocalWork(work: VisionJob['job'], file: Blob, options: VisionWorkOptions): Promise<VisionResult> {
  if (work.op === 'depth') return runDepthMap(file, work, options)
  if (work.op === 'sam') return runObjectMatte(file, work, options)
  // Reached only if `isLocal` accepts an op that has no branch above.
  throw new Error(`Apple Vision does this: ${work.op}`)
}

/** Works in a worker, stores what comes of it, and keeps the state. Never rejects. */
async function runLocally(
  place: ResultPlace & Partial<VisionJob>,
  work: (file: Blob, options: VisionWorkOptions) => Promise<VisionResult>,
): Promise<void> {
  const id = storedResultId(place)
  const ending = new AbortController()
  // Entered before the first await, because the callers' checks for running work rely on it.
  running.set(id, ending)
  try {
    const scope = openWorkspaceScope(ending.signal)
    const file = await getMediaFileById(place.mediaId)
    if (!file) throw new TextError(newReason('errors.clipFileMissing'))
    const writer = new ResultWriter(place, scope)
    const result = await work(file, {
      signal: scope.signal,
      onChunk: (chunk, bytes) => writer.addChunk(chunk, bytes),
      onProgress: (progress) => {
        // Progress that still arrives after a cancellation is dropped, or it could turn the failed
        // state back into a working one.
        if (!ending.signal.aborted) setVisionJobState(place, { state: 'working', ...progress })
      },
    })
    // Has to end before `showResult`, which reads the manifest back from storage.
    await writer.finish(result.manifest)
    await showResult(place)
    // Written over the state from `showResult`, which knows just the manifest; this one also
    // carries the `filledShare` of a fill.
    setVisionJobState(place, { state: 'ready', ...result })
  } catch (error) {
    const reason = reasonOf(error, 'errors.visionStopped')
    setVisionJobState(place, { state: 'failed', error: reason })
    // A cancellation ends as failed too, but isn't worth a warning.
    if (!ending.signal.aborted) log.warn('vision work failed', { key: place.key, message: reason.message })
  } finally {
    running.delete(id)
  }
}

async function followAppleVision(
  job: VisionJob,
  { state, error }: Awaited<ReturnType<typeof appleVisionJobStatus>>,
): Promise<VisionJobState> {
  // Thrown instead of stored: `requestVisionJob` and the task's check each turn it into a failed
  // state of their own.
  if (state === 'failed') throw new TextError(reasonOf(new Error(error), 'errors.visionFailed'))
  if (state === 'running') return setVisionJobState(job, { state: 'working' })
  // Face readings have no manifest here, so they become ready without one.
  return (await showResult(job)) ?? setVisionJobState(job, { state: 'ready' })
}

registerTaskKind(TASK_KIND, {
  async check({ key, projectId, data }) {
    const work = taskWork(data)
    // The page that began it may be gone: what is stored counts, and the rest is done again.
    if (!visionJobState(work.place) && projectId !== MediaLibraryStore.getState().currentProjectId)
      return 'running'
    // Looking can also begin the work anew, when a local job has neither a state on this page nor
    // a stored result.
    const status = await work
      .look()
      .catch((error) => ({ state: 'failed', error: reasonOf(error, 'errors.visionStopped') }) as const)
    if (status.state === 'working' || status.state === 'waiting') {
      BackgroundTaskRegistry.update(key, { detail: `${percentOf(status)}%` })
      return 'running'
    }
    if (status.state !== 'ready') return { status: 'failed', error: status.error }
    BackgroundTaskRegistry.update(key, { delivered: true })
    return { status: 'completed' }
  },
  async cancel({ data }) {
    const { place, isOurs } = taskWork(data)
    // Aborting is all that happens here; the `catch` and `finally` of `runLocally` then set the
    // state and free the id. Work that doesn't run on this page is left alone.
    if (isOurs) running.get(storedResultId(place))?.abort(new DOMException('Cancelled.', 'AbortError'))
    else await cancelAppleVisionJob(place.key)
  },
  async retry({ data }) {
    await taskWork(data).start()
  },
})

/** What a task of the list stands for, also one of an earlier visit. */
function taskWork({ mediaId, matteKey, key, job }: Record<string, unknown>) {
  // Only tasks of fills carry a `matteKey`, which tells them from the other jobs.
  if (typeof matteKey === 'string') {
    const place = fillOfMatte({ mediaId: String(mediaId), key: matteKey })
    const start = () => runFillJob(place.mediaId, matteKey)
    return { place, isOurs: true, start, look: async () => visionJobState(place) ?? start() }
  }
  const place: VisionJob = { mediaId: String(mediaId), key: String(key), job: JSON.parse(String(job)) }
  const start = () => startVisionJob(place)
  if (!isLocal(place)) {
    // Asks Apple Vision every time, since its work goes on without reporting to this page.
    const look = async () => followAppleVision(place, await appleVisionJobStatus(place.key))
    return { place, isOurs: false, start, look }
  }
  // From cheapest to dearest: the state in memory, the stored result, and only then the work
  // itself.
  const look = async () => visionJobState(place) ?? (await showResult(place)) ?? start()
  return { place, isOurs: true, start, look }
}
