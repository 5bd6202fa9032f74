/*
 * Makes a copy of a library film with more frames and keeps the library's status, progress and
 * remaining time up to date. Jobs form a queue; each gets an abort controller that serves
 * cancelling by film and cancelling altogether. When its turn comes, a job renders in a worker of
 * its own into a scratch file, which is then imported as a new film and removed. Errors end in the
 * status and a notice instead of reaching the caller.
 */
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById, getMediaMetadataById } from '@/storage/library/media-lookup'
import { CANCEL_TIMEOUT_MS, createSessionScopedWorker } from '@/storage/workers/session-worker'
import { splitFileName } from '@/storage/workspace/paths'
import { currentWorkspaceScope, readScopedFile, removeScopedFile } from '@/storage/workspace/storage-scope'
import { initializeWorkerStorage } from '@/storage/workspace/worker-storage'
import { registerMediaJobQueue, ScratchOutputFile } from '../workers/media-jobs'
import type { InterpolateRequest, InterpolationAnswer, InterpolationRequest } from './interpolation-messages'

const log = createLogger('InterpolateMedia')
/**
 * Holds films that are waiting or running. An entry both blocks a second job for the same film and
 * is the handle to cancel the first.
 */
const endings = new Map<string, AbortController>()
/** One film at a time: a second one would only share the graphics card. */
let lastJob: Promise<unknown> = Promise.resolve()

registerMediaJobQueue({
  cancelAll() {
    for (const ending of endings.values()) ending.abort()
  },
})

/** A copy with `factor` times the frames, beside the original. What goes wrong is told in a notice. */
export async function interpolateMedia(mediaId: string, factor: number): Promise<void> {
  const { currentProjectId: projectId } = MediaLibraryStore.getState()
  if (!projectId || endings.has(mediaId)) return
  const ending = new AbortController()
  endings.set(mediaId, ending)
  const show = (status: string, progress = 0, etaSeconds?: number | null) => {
    // A job may outlive its project; the store then belongs to another one and must not receive
    // this status.
    if (MediaLibraryStore.getState().currentProjectId === projectId) {
      showInterpolation(mediaId, status, progress, etaSeconds)
    }
  }
  show('generating')
  const job = lastJob.then(() => makeCopy(mediaId, projectId, factor, ending.signal, show))
  // The next job waits for this promise, which never rejects, so a failed film does not block
  // those behind it.
  lastJob = job.catch(() => {})
  try {
    await job
    show('ready', 1)
  } catch (error) {
    // The worker reports a cancel as an ordinary error, so the signal is asked first, whatever the
    // error looks like.
    if (ending.signal.aborted || isAbortError(error)) {
      show('idle')
      return
    }
    log.warn(`Could not interpolate ${mediaId}`, error)
    show('error')
    notices.error(errorText(reasonOf(error, 'errors.unforeseen')))
  } finally {
    endings.delete(mediaId)
  }
}

export function cancelInterpolation(mediaId: string): void {
  endings.get(mediaId)?.abort()
}

async function makeCopy(
  mediaId: string,
  projectId: string,
  factor: number,
  signal: AbortSignal,
  show: (status: string, progress: number, etaSeconds: number | null) => void,
): Promise<void> {
  // A film cancelled while it waited ends here, before a worker is started.
  signal.throwIfAborted()
  const media = getMediaMetadataById(mediaId)
  const source = await getMediaFileById(mediaId)
  if (!media || !source) throw new TextError(newReason('errors.unreadable'))
  const scope = currentWorkspaceScope()
  const jobId = newId()
  const path = ScratchOutputFile.pathOf(jobId)
  const request = { jobId, scopeId: scope.id, source, sourceFps: media.fps, factor }
  await renderInWorker({ type: 'interpolate', ...request }, signal, (progress, etaSeconds) =>
    show('generating', progress, etaSeconds),
  )
  try {
    const film = await readScopedFile(scope, path)
    signal.throwIfAborted()
    if (!film) throw new TextError(newReason('errors.notStored'))
    const fps = media.fps * factor
    // Rounded to two decimals: 23.976 fps doubled is 47.952 and gives "47.95 fps", while 20 stays
    // "20 fps".
    const name = `${splitFileName(media.fileName).stem} (${Math.round(fps * 100) / 100} fps).mp4`
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    const file = new File([film], name, { type: 'video/mp4' })
    const copy = await mediaLibraryService.importGeneratedVideo(file, projectId, { fps })
    if (!signal.aborted) MediaLibraryStore.getState().prependMediaItem(copy)
  } finally {
    // The import works on the file's contents, so the scratch file goes whether the import
    // succeeded or not.
    await removeScopedFile(scope, path)
  }
}

/** The worker lives as long as its one film. */
async function renderInWorker(
  request: InterpolateRequest,
  signal: AbortSignal,
  onProgress: (progress: number, etaSeconds: number | null) => void,
): Promise<void> {
  const { getWorker, terminate } = createSessionScopedWorker({
    createWorker: () =>
      new Worker(new URL('./frame-interpolation.worker.ts', import.meta.url), { type: 'module' }),
  })
  // Aborting this one signal takes off the three listeners below, however the job ends.
  const watching = new AbortController()
  try {
    const worker = getWorker()
    // Has to come before the request, because the worker looks up its storage scope first.
    await initializeWorkerStorage(worker, currentWorkspaceScope())
    await new Promise<void>((resolve, reject) => {
      const options = { signal: watching.signal }
      const send = (message: InterpolationRequest) => worker.postMessage(message)
      const { jobId, scopeId } = request
      worker.addEventListener(
        'error',
        ({ message }) => reject(new TextError(reasonOf(new Error(message), 'errors.unforeseen'))),
        options,
      )
      worker.addEventListener(
        'message',
        ({ data }: MessageEvent<InterpolationAnswer>) => {
          if (data.type === 'progress') onProgress(data.progress, data.etaSeconds)
          else if (data.type === 'complete') resolve()
          else reject(new TextError(data.error))
        },
        options,
      )
      // Asks the worker to stop, so that it can remove its file, and gives it limited time to
      // answer. If it answers sooner, the promise is settled and the late rejection does nothing.
      const cancel = () => {
        send({ type: 'cancel', jobId, scopeId })
        setTimeout(() => reject(signal.reason), CANCEL_TIMEOUT_MS)
      }
      signal.addEventListener('abort', cancel, options)
      send(request)
      // A signal that was aborted during the setup fires no event any more, so the listener alone
      // would miss it.
      if (signal.aborted) cancel()
    })
  } finally {
    watching.abort()
    terminate()
  }
}

function showInterpolation(
  mediaId: string,
  status: string,
  progress: number,
  etaSeconds: number | null = null,
): void {
  const { interpolationStatus, interpolationProgress, interpolationEtaSeconds } = MediaLibraryStore.getState()
  // The old remaining time is taken out first. With null it stays out, so a film that went from 12
  // seconds to ready has no entry left.
  const { [mediaId]: _eta, ...otherEtas } = interpolationEtaSeconds
  MediaLibraryStore.setState({
    interpolationStatus: { ...interpolationStatus, [mediaId]: status },
    interpolationProgress: { ...interpolationProgress, [mediaId]: progress },
    interpolationEtaSeconds: etaSeconds === null ? otherEtas : { ...otherEtas, [mediaId]: etaSeconds },
  })
}
