import { workerScope } from '@/base/worker-scope'
import { LOCAL_MODELS, modelFileAddress, modelSize } from './catalogue'
import type { ModelDownloadProgress, ModelDownloadReport, ModelDownloadRequest } from './download-messages'
import { downloadModel } from './download-model'
import { modelStatus, openVerifiedModels } from './verified-cache'

const REPORT_EVERY_MS = 100

let running: AbortController | null = null

workerScope.addEventListener('message', async ({ data }: MessageEvent<ModelDownloadRequest>) => {
  if (data.type === 'cancel') {
    running?.abort(new DOMException('The download was stopped.', 'AbortError'))
    return
  }
  if (running) return
  running = new AbortController()
  const { signal } = running
  try {
    const cache = await openVerifiedModels()
    if (data.type === 'remove') await removeModels(cache)
    if (data.type === 'download') await downloadModels(cache, signal)
    signal.throwIfAborted()
    const models = await Promise.all(LOCAL_MODELS.map((model) => modelStatus(cache, model)))
    post({ type: 'done', models })
  } catch (error) {
    const message =
      (error instanceof Error && error.message) || 'Model preparation failed. Retry the download.'
    post({ type: signal.aborted ? 'cancelled' : 'error', message })
  } finally {
    running = null
  }
})

async function downloadModels(cache: Cache, signal: AbortSignal): Promise<void> {
  for (const model of LOCAL_MODELS) {
    await downloadModel(cache, model, signal, throttledReport(modelSize(model)))
    post({ type: 'model-ready', id: model.id })
  }
}

async function removeModels(cache: Cache): Promise<void> {
  const addresses = LOCAL_MODELS.flatMap((model) =>
    model.files.map(({ path }) => modelFileAddress(model, path)),
  )
  await Promise.all(addresses.map((address) => cache.delete(address)))
}

/** The last report of a model always comes through. */
function throttledReport(total: number): (progress: ModelDownloadProgress) => void {
  let reportedAt = 0
  return (progress) => {
    const now = performance.timeOrigin + performance.now()
    if (now - reportedAt < REPORT_EVERY_MS && progress.loaded < total) return
    reportedAt = now
    post({ type: 'progress', ...progress })
  }
}

function post(report: ModelDownloadReport): void {
  workerScope.postMessage(report)
}
