/*
 * Makes an enlarged copy of a film or picture of the library in a worker of its own. The worker
 * writes to a scratch file, which is read back, imported under a new name and put at the front of
 * the list; the scratch file is removed however the job ends. One abort controller for each
 * running job links the cancel functions to the worker. Status, progress and remaining time go to
 * the library store, from where they can be shown.
 */
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, TextError } from '@/base/text-error'
import { registerMediaJobQueue, ScratchOutputFile } from '@/media/workers/media-jobs'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById, getMediaMetadataById } from '@/storage/library/media-lookup'
import type { StorageScope } from '@/storage/records'
import { RequestWorker } from '@/storage/workers/request-worker'
import { splitFileName } from '@/storage/workspace/paths'
import {
  currentWorkspaceScope,
  readScopedFile,
  removeScopedFile,
  resolveStorageFile,
} from '@/storage/workspace/storage-scope'
import { upscaleNetworks } from './published-networks'
import type { UpscaleAnswer, UpscaleRequest } from './upscale.worker'
import type { UpscaleWeights } from './upscale-network'

const REMOVE_AGAIN_MS = 100
const MOST_REMOVALS = 20

const log = createLogger('UpscaleMedia')
/**
 * By media id. An entry means that a job is running, which is also what keeps a second one for the
 * same medium from starting.
 */
const endings = new Map<string, AbortController>()

registerMediaJobQueue({
  cancelAll() {
    // Only asks the jobs to stop; each one removes its own entry when it has ended.
    for (const ending of endings.values()) ending.abort()
  },
})

/** A copy with twice the width and height, beside the original. What goes wrong is told in a notice. */
export async function upscaleMedia(mediaId: string, variant: string): Promise<void> {
  const { currentProjectId: projectId } = MediaLibraryStore.getState()
  const load = upscaleNetworks[variant]
  // Nothing is shown for these: no open project, an unknown variant, or a medium that is already
  // being worked on.
  if (!projectId || !load || endings.has(mediaId)) return
  const ending = new AbortController()
  endings.set(mediaId, ending)
  const show = (status: string, progress = 0, etaSeconds: number | null = null) => {
    // A job can outlast its project. Its reports are then dropped, so that they do not land in the
    // state of another one.
    if (MediaLibraryStore.getState().currentProjectId === projectId) {
      showUpscale(mediaId, { status, progress, etaSeconds })
    }
  }
  show('generating')
  try {
    await makeCopy(mediaId, projectId, await load(), ending.signal, (progress, etaSeconds) =>
      show('generating', progress, etaSeconds),
    )
    show('ready', 1)
  } catch (error) {
    // After a stop, whatever error comes out of the interrupted work counts as the stop, even if
    // it is not an abort error. No notice is given then.
    const isStopped = ending.signal.aborted || isAbortError(error)
    show(isStopped ? 'idle' : 'error')
    if (isStopped) return
    log.warn(`Could not upscale ${mediaId}`, error)
    notices.error(errorText(error as Error))
  } finally {
    endings.delete(mediaId)
  }
}

export function cancelUpscale(mediaId: string): void {
  // Does nothing without a running job. The status changes to idle later, when upscaleMedia
  // catches the abort.
  endings.get(mediaId)?.abort()
}

async function makeCopy(
  mediaId: string,
  projectId: string,
  weights: UpscaleWeights,
  signal: AbortSignal,
  onProgress: (progress: number, etaSeconds: number | null) => void,
): Promise<void> {
  const media = getMediaMetadataById(mediaId)
  const source = await getMediaFileById(mediaId)
  if (!media || !source) throw new TextError(newReason('errors.unreadable'))
  const isFilm = media.mimeType.startsWith('video/')
  // Kept for the whole job, so that the file is made, read and removed in the same workspace.
  const scope = currentWorkspaceScope()
  const path = ScratchOutputFile.pathOf(newId())
  const worker = new RequestWorker<UpscaleRequest, UpscaleAnswer>(
    () => new Worker(new URL('./upscale.worker.ts', import.meta.url), { type: 'module' }),
  )
  try {
    const file = await resolveStorageFile(scope, path, { create: true })
    const sourceFps = isFilm ? media.fps : null
    await worker.request({ source, sourceFps, weights, file }, signal, (answer) => {
      // Progress answers give undefined and only the last one gives a value, which is the result
      // of the request.
      if (answer === 'complete') return true
      onProgress(answer.progress, answer.etaSeconds)
      return undefined
    })
    const result = await readScopedFile(scope, path)
    // A stop can also come after the worker has finished; it is caught here, before anything is
    // imported.
    signal.throwIfAborted()
    if (!result) throw new TextError(newReason('errors.notStored'))
    // A film test.mp4 of 640 × 36 becomes "test (1280 × 72)"; the ending is added below, because
    // the copy can have another type than its source.
    const name = `${splitFileName(media.fileName).stem} (${2 * media.width} × ${2 * media.height})`
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    const copy = isFilm
      ? await mediaLibraryService.importGeneratedVideo(
          new File([result], `${name}.mp4`, { type: 'video/mp4' }),
          projectId,
          { fps: media.fps },
        )
      : await mediaLibraryService.importGeneratedImage(
          new File([result], `${name}.png`, { type: 'image/png' }),
          projectId,
        )
    if (!signal.aborted) MediaLibraryStore.getState().prependMediaItem(copy)
  } finally {
    // The worker has to end first, since it may still hold the file that is removed next.
    worker.terminate()
    await removeReleasedFile(scope, path)
  }
}

/** A worker that was ended keeps its file locked for a moment. */
async function removeReleasedFile(scope: StorageScope, path: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await removeScopedFile(scope, path)
    } catch (error) {
      // 20 tries with 19 waits of 100 ms between them, so about 2 s before the error is passed on.
      if (tries === MOST_REMOVALS) throw error
      await new Promise((resolve) => setTimeout(resolve, REMOVE_AGAIN_MS))
    }
  }
}

function showUpscale(
  mediaId: string,
  { status, progress, etaSeconds }: { status: string; progress: number; etaSeconds: number | null },
): void {
  MediaLibraryStore.setState(({ upscaleStatus, upscaleProgress, upscaleEtaSeconds }) => {
    // Takes the old estimate out, so that a medium without one has no entry at all instead of a
    // null.
    const { [mediaId]: _known, ...otherEtas } = upscaleEtaSeconds
    return {
      upscaleStatus: { ...upscaleStatus, [mediaId]: status },
      upscaleProgress: { ...upscaleProgress, [mediaId]: progress },
      upscaleEtaSeconds: etaSeconds === null ? otherEtas : { ...otherEtas, [mediaId]: etaSeconds },
    }
  })
}
