/*
 * Runs interpolation jobs in a worker and answers with progress, completion or an error, marked
 * with the ids of the request. Storage has to be bound by the first message, since a job resolves
 * its scope before anything else. Requests are not awaited by the listener, so a cancel can reach
 * a film in progress.
 */
import { reasonOf } from '@/base/text-error'
import { workerScope } from '@/base/worker-scope'
import { assertStorageSegment } from '@/storage/workspace/storage-scope'
import { bindWorkerStorage, boundWorkerScope } from '@/storage/workspace/worker-storage'
import { JobCancelRegistry, ScratchOutputFile } from '../workers/media-jobs'
import { interpolateFilm } from './interpolate-film'
import type { InterpolateRequest, InterpolationReply, InterpolationRequest } from './interpolation-messages'

const jobs = new JobCancelRegistry()

workerScope.addEventListener('message', (event) => {
  if (event.data.type === 'initialize-storage') bindWorkerStorage(event)
  else void handleRequest(event.data)
})

async function handleRequest(request: InterpolationRequest): Promise<void> {
  const { jobId, scopeId } = request
  const answer = (reply: InterpolationReply) => workerScope.postMessage({ jobId, scopeId, ...reply })
  try {
    assertStorageSegment(jobId)
    await boundWorkerScope(scopeId).getRoot()
    // A successful cancel sends no answer itself; the aborted job throws and reports an error.
    if (request.type === 'cancel') jobs.cancel(jobId)
    else await interpolate(request, answer)
  } catch (error) {
    answer({ type: 'error', error: reasonOf(error) })
  }
}

async function interpolate(
  { jobId, scopeId, ...job }: InterpolateRequest,
  answer: (reply: InterpolationReply) => void,
): Promise<void> {
  const signal = jobs.begin(jobId)
  const file = new ScratchOutputFile(boundWorkerScope(scopeId, signal))
  try {
    await interpolateFilm({
      ...job,
      signal,
      openFile: () => file.createWritable(jobId),
      onProgress: ({ fraction, etaSeconds }) => answer({ type: 'progress', progress: fraction, etaSeconds }),
    })
    answer({ type: 'complete' })
  } catch (error) {
    // The job's signal may be aborted by now, so the half-written file is removed through a scope
    // without it.
    await file.remove(jobId, boundWorkerScope(scopeId))
    throw error
  } finally {
    jobs.clear(jobId)
  }
}
