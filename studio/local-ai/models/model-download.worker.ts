/*
 * Handles one request at a time for the page: it inspects, removes or downloads models and then
 * answers with the status of all local ones. `running` is both the lock and the handle by which a
 * cancel reaches the work. Progress is posted along the way, and one closing report tells how the
 * run ended.
 */
import { reasonOf } from '@/base/text-error'
import { workerScope } from '@/base/worker-scope'
import type { LocalModelId, LocalModelStatus } from '../records'
import { LOCAL_MODELS, MODEL_HUB_ORIGIN } from './catalogue'
import type { ModelDownloadReport, ModelDownloadRequest } from './download-messages'
import { downloadModel } from './download-model'
import { modelStatus, openVerifiedModels } from './verified-cache'

let running: AbortController | null = null

workerScope.addEventListener('message', async ({ data }: MessageEvent<ModelDownloadRequest>) => {
  if (data.type === 'cancel') {
    running?.abort(new DOMException('The download was stopped.', 'AbortError'))
    return
  }
  // Any request but a cancel is dropped without an answer during a run. The lock is taken before
  // the first `await`, so two messages can't both pass.
  if (running) return
  running = new AbortController()
  const { signal } = running
  let failure: unknown
  let models: LocalModelStatus[] | undefined
  try {
    const cache = await openVerifiedModels()
    if (data.type === 'remove') await removeModels(cache)
    // The failure is returned, not thrown, so the statuses below are still read and go out with
    // the error.
    if (data.type === 'download') failure = await downloadModels(cache, data.ids, signal)
    models = await Promise.all(LOCAL_MODELS.map((model) => modelStatus(cache, model)))
  } catch (error) {
    failure = error
  }
  running = null
  if (models && !failure && !signal.aborted) {
    post({ type: 'done', models })
    return
  }
  // Asked first, because a stopped download also leaves a failure behind.
  if (signal.aborted) post({ type: 'cancelled', models })
  else post({ type: 'error', error: reasonOf(failure, 'errors.modelFailed'), models })
})

/** One that fails leaves the others to come. Answers the first failure. */
async function downloadModels(
  cache: Cache,
  ids: readonly LocalModelId[],
  signal: AbortSignal,
): Promise<unknown> {
  const failures: unknown[] = []
  // Goes by the catalogue's order, not that of `ids`; an id given twice is downloaded once.
  for (const model of LOCAL_MODELS.filter(({ id }) => ids.includes(id))) {
    if (signal.aborted) break
    try {
      const { id } = model
      await downloadModel(cache, model, signal, (progress) => post({ type: 'progress', id, ...progress }))
      post({ type: 'model-ready', id })
    } catch (error) {
      failures.push(error)
    }
  }
  return failures[0]
}

/** Also those of earlier revisions. */
async function removeModels(cache: Cache): Promise<void> {
  // The slash at the end keeps out a repository whose name merely begins the same.
  const folders = LOCAL_MODELS.map(({ repository }) => `${MODEL_HUB_ORIGIN}/${repository}/`)
  const kept = (await cache.keys()).filter(({ url }) => folders.some((folder) => url.startsWith(folder)))
  await Promise.all(kept.map((request) => cache.delete(request)))
}

function post(report: ModelDownloadReport): void {
  workerScope.postMessage(report)
}
