/*
 * Runs an export from the page: it prepares the composition, renders it in a worker and falls back
 * to rendering on the page if that fails. A worker may be started ahead and is then taken by the
 * next export; none is used for two renders. Worker and page get the same prepared composition and
 * report progress through the same callback. Talk with the worker goes by request id, and ending
 * the render removes the listeners, the port for graphics and the worker together. A result counts
 * only if its file isn't empty.
 */
import { isAbortError, MAIN_THREAD_REFUSAL } from '@/base/failures'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { wholePercents } from '@/base/whole-percents'
import { shaderQuarantine } from '@/gpu/shaders/shader-quarantine'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { StorageScope } from '@/storage/records'
import { storageClosedError } from '@/storage/session'
import { CANCEL_TIMEOUT_MS, createSessionScopedWorker } from '@/storage/workers/session-worker'
import { currentWorkspaceScope, jobScope } from '@/storage/workspace/storage-scope'
import { initializeWorkerStorage } from '@/storage/workspace/worker-storage'
import type { ExportComposition, RenderResult, RenderSettings } from '../records'
import type { ExportReply, ExportRequest } from './export-worker'
import { endedOnFullDisk } from './failures'
import { serveGraphicFrames } from './graphic-frame-port'
import { discardExportOutput, holdExportOutputLock } from './output'
import { playedAddresses, playedTimelines } from './played-timelines'
import { exportPorts } from './ports'
import { prepareExportComposition } from './prepare-composition'
import { renderComposition } from './render-composition'
import { renderAudioOnly } from './render-sound-file'
import { drawVectorPictures } from './vector-pictures'

export { renderComposition }

const log = createLogger('Export')

interface ExportJob {
  clientSettings: RenderSettings
  exportMode: 'video' | 'audio'
  composition: ExportComposition
  signal: AbortSignal
  /** That of the open workspace when left out. */
  scope?: StorageScope
  /** Percent. */
  onProgress?(value: number): void
}

export interface RenderedExport {
  result: RenderResult
  renderPath: 'worker' | 'main-thread'
  /** Why the page had to render. */
  fallbackReason?: string
}

/**
 * At most one worker waits here, and whoever takes it must clear the field.
 */
let ahead: Worker | null = null

/** The next export finds its worker and the place of its file ready, which take a while. */
export function startExportWorker(): void {
  // A second call keeps the worker that already waits.
  ahead ??= exportPorts.createWorker()
  void holdExportOutputLock(currentWorkspaceScope())
}

function takeWorker(): Worker {
  const worker = ahead ?? exportPorts.createWorker()
  // Cleared at once, since the worker is terminated after its render and couldn't serve again.
  ahead = null
  return worker
}

/** Renders in the worker; what fails there is tried again on the page, unless it was cancelled or the disk is full. */
export async function renderExport(job: ExportJob): Promise<RenderedExport> {
  const { exportMode, signal, scope: owner = currentWorkspaceScope() } = job
  const scope = jobScope(owner, signal)
  scope.assertCurrent()
  const { colorSpace, resolution } = job.clientSettings
  const composition = await prepareExportComposition(job.composition, colorSpace)
  // Set on the prepared copy, so the caller's composition stays as it was. Sound alone needs no
  // pictures.
  if (exportMode === 'video') composition.vectorPictures = await drawVectorPictures(composition, resolution)
  // Checked again because the workspace may have changed during the preparation.
  scope.assertCurrent()
  const onProgress = wholePercents((value) => {
    // Progress that still arrives after cancelling is dropped.
    if (!signal.aborted) job.onProgress?.(value)
  })
  const request = { settings: job.clientSettings, composition, onProgress, signal, scope: owner }
  try {
    // The mode is written into the settings for the worker, whereas the page picks its render
    // function by `exportMode` below.
    const result = await renderInWorker({ ...request, settings: { ...request.settings, mode: exportMode } })
    // Checked inside the `try`, so an empty file from the worker also leads to a second attempt on
    // the page.
    return { result: await checkResult(result), renderPath: 'worker' }
  } catch (error) {
    // Cancelling must not start the page's render, whatever error it caused in the worker.
    if (signal.aborted) throw isAbortError(error) ? error : new DOMException('Render cancelled', 'AbortError')
    scope.assertCurrent()
    // The page would write to the same full disk.
    if (endedOnFullDisk(error)) throw error
    // The marker is cut out, so the reason reads as plain text.
    const fallbackReason = reasonOf(error).message.replace(MAIN_THREAD_REFUSAL, '')
    log.warn('The export continues on the page', { fallbackReason })
    const render = exportMode === 'audio' ? renderAudioOnly : renderComposition
    return { result: await checkResult(await render(request)), renderPath: 'main-thread', fallbackReason }
  }
}

interface WorkerJob {
  settings: RenderSettings
  composition: ExportComposition
  onProgress(value: number): void
  signal: AbortSignal
  scope: StorageScope
}

/** The worker lives as long as its one render. */
async function renderInWorker(job: WorkerJob): Promise<RenderResult> {
  const { scope, composition } = job
  // Taken before the worker starts to write its output.
  await holdExportOutputLock(scope)
  const { getWorker, terminate } = createSessionScopedWorker({ createWorker: takeWorker })
  const ending = new AbortController()
  try {
    const worker = getWorker()
    // Storage has to be ready in the worker before the render request is sent.
    await initializeWorkerStorage(worker, scope)
    // Nested timelines are searched as well, since a graphic inside one also needs frames from the
    // page.
    const hasScenes = playedTimelines(composition).some(({ items }) =>
      items.some((item) => item.type === 'graphic'),
    )
    let scenePort: MessagePort | undefined
    if (hasScenes) {
      const channel = new MessageChannel()
      serveGraphicFrames(channel.port1, ending.signal)
      scenePort = channel.port2
    }
    // The `await` is essential: without it `finally` would run at once and terminate the worker in
    // the middle of its render.
    return await filmFromWorker(worker, job, scenePort, ending.signal)
  } finally {
    // Ends the graphics port and removes the listeners registered with this signal.
    ending.abort()
    terminate()
  }
}

function filmFromWorker(
  worker: Worker,
  { settings, composition, onProgress, signal, scope }: WorkerJob,
  scenePort: MessagePort | undefined,
  ended: AbortSignal,
): Promise<RenderResult> {
  // Sent with both messages, so that cancelling names the same render.
  const identity = { requestId: newId(), scopeId: scope.id }
  const send = (request: ExportRequest, transfer: Transferable[] = []) =>
    worker.postMessage(request, transfer)
  return new Promise((resolve, reject) => {
    const options = { signal: ended }
    const cancel = () => {
      send({ type: 'cancel', ...identity })
      // Gives the worker time to clean up and answer by itself. If it has settled the promise by
      // then, this rejection has no effect.
      setTimeout(() => reject(new DOMException('Render cancelled', 'AbortError')), CANCEL_TIMEOUT_MS)
    }
    const fail = (event: Event) =>
      reject(new Error((event as ErrorEvent).message || 'The export worker failed'))
    worker.addEventListener('error', fail, options)
    worker.addEventListener('messageerror', fail, options)
    // A worker that outlives its workspace might not answer any more, so closing the storage
    // rejects directly.
    scope.signal.addEventListener('abort', () => reject(storageClosedError()), options)
    worker.addEventListener(
      'message',
      ({ data }: MessageEvent<ExportReply>) => {
        // Replies to another request are ignored.
        if (data.requestId !== identity.requestId) return
        if (data.type === 'progress') onProgress(data.progress)
        else if (data.type === 'complete') resolve(data.result)
        else if (data.type === 'cancelled') reject(new DOMException('Render cancelled', 'AbortError'))
        else {
          // Before the page tries the same film.
          shaderQuarantine.merge(data.shaderVerdicts)
          // Rejecting starts the attempt on the page, which is why the shader verdicts are merged
          // before it.
          reject(new TextError(data.error))
        }
      },
      options,
    )
    const shaderVerdicts = shaderQuarantine.entries()
    const files = ObjectUrlRegistry.filesOf(playedAddresses(composition))
    // The port is transferred and not copied, so the page can't use its end afterwards.
    send(
      { type: 'render', ...identity, settings, composition, files, scenePort, shaderVerdicts },
      scenePort && [scenePort],
    )
    // An aborted signal fires no further event, so that case is handled by hand, after the render
    // request to which the cancel refers.
    if (signal.aborted) cancel()
    else signal.addEventListener('abort', cancel, options)
  })
}

async function checkResult(result: RenderResult): Promise<RenderResult> {
  if (result.blob.size > 0) return result
  // The empty output is discarded before the error is thrown, so no useless file stays behind.
  await discardExportOutput(result)
  throw new TextError(newReason('errors.exportEmpty'))
}
