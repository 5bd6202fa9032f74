/*
 * Ties one queued export to all that may end it, and writes the outcome back into the render
 * queue. An agent's authority is kept by job id and read when the scope is created, so it has to
 * be registered before that. The scope joins the aborts of caller, session and agent into one
 * signal and adds a watch on the open project. Success is recorded only after the scope's check;
 * failure looks first at whether the queue still has the job as rendering. Disposing the scope
 * also drops the authority.
 */
import type { EditGuard } from '@/base/abort-guard'
import { isAbortError } from '@/base/failures'
import { createLogger, type TimedEvent } from '@/base/logger'
import { reasonOf } from '@/base/text-error'
import { CurrentProjectStore } from '@/document/core/project-store'
import { writeExportFile } from '@/storage/workspace/exports'
import { currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import type { RenderableJob, RenderQueueJob, RenderResult } from '../records'
import { exportFailure } from './failures'
import { withLabels } from './played-timelines'
import { RenderQueueStore } from './queue-store'
import type { RenderedExport } from './render-export'

const log = createLogger('RenderQueue')

/** By job: what the agent queued it under. */
const authorities = new Map<string, EditGuard>()

export interface ExportJobScope extends EditGuard {
  dispose(): void
}

export function registerJobAuthority(jobId: string, authority: EditGuard): void {
  authorities.set(jobId, authority)
}

/** A film takes its media and its place in the exports from the open project. */
export function isProjectOpen({ projectId }: RenderQueueJob): boolean {
  return !projectId || projectId === CurrentProjectStore.getState().currentProject?.id
}

/** Ends with the session and the project, with the permission of the agent's run, and when `ending` aborts. */
export function createExportJobScope(job: RenderQueueJob, ending: AbortController): ExportJobScope {
  const authority = authorities.get(job.id)
  // An AbortError, so that recordExportFailure counts the job as cancelled and not as failed.
  if (job.assistant && !authority) {
    throw new DOMException('Export session permission expired', 'AbortError')
  }
  const session = currentWorkspaceScope()
  const signal = AbortSignal.any([ending.signal, session.signal, ...(authority ? [authority.signal] : [])])
  // `ending` is itself one of the sources of `signal`. Aborting it on a project change therefore
  // aborts the scope, and the end of the session or of the agent's run reaches whatever the caller
  // has hung on `ending`.
  const stop = () => ending.abort()
  signal.addEventListener('abort', stop, { once: true })
  // Runs on any change of the store, so it compares the projects again. A job without a project id
  // is not ended by this.
  const leaveProject = CurrentProjectStore.subscribe(() => {
    if (!isProjectOpen(job)) stop()
  })
  return {
    signal,
    assertCurrent() {
      signal.throwIfAborted()
      session.assertCurrent()
      // The signal alone does not tell that the queue has dropped the job or given it another
      // status.
      if (!isRendering(job) || !isProjectOpen(job))
        throw new DOMException('Export job context changed', 'AbortError')
      authority?.assertCurrent()
    },
    dispose() {
      signal.removeEventListener('abort', stop)
      leaveProject()
      authorities.delete(job.id)
    },
  }
}

/** Puts the file among the project's exports and tells it in the queue. */
export async function recordExportCompletion(
  job: RenderableJob,
  { blob, mimeType, duration, leftOut }: RenderResult,
  scope: ExportJobScope,
  renderPath: RenderedExport['renderPath'],
  fallback = false,
  audioExpected = job.exportMode === 'audio',
): Promise<{ fileName: string; relPath: string }> {
  scope.assertCurrent()
  const file = await writeExportFile(job.projectId || null, job.fileName, blob, scope)
  // Writing takes time, in which the job may have been cancelled or the project left. The queue
  // must not show such a job as completed.
  scope.assertCurrent()
  const { fileName, relPath } = file
  RenderQueueStore.getState().markCompleted(job.id, {
    savedPath: relPath,
    fileSize: blob.size,
    output: {
      fileName,
      mimeType,
      durationSeconds: duration,
      renderPath,
      fallback,
      audioExpected,
      leftOut: withLabels(leftOut, job.snapshot),
    },
  })
  return file
}

/** A job that is no longer rendering stays as it is. */
export function recordExportFailure(
  job: RenderQueueJob,
  scope: Pick<ExportJobScope, 'signal'>,
  failure: unknown,
  event: TimedEvent,
  operationId: string,
): void {
  const { markCancelled, markFailed } = RenderQueueStore.getState()
  // Comes first, so that a late failure does not overwrite the status that the job has got
  // meanwhile.
  if (!isRendering(job)) {
    event.failure(failure, { outcome: 'superseded' })
  } else if (scope.signal.aborted || isAbortError(failure)) {
    markCancelled(job.id)
    event.set('outcome', 'cancelled')
    log.event('render-queue-job', { opId: operationId, jobId: job.id, outcome: 'cancelled' })
  } else {
    markFailed(job.id, reasonOf(exportFailure(failure), 'errors.exportFailed'))
    event.failure(failure)
  }
}

function isRendering(job: RenderQueueJob): boolean {
  // Asks the queue by id, as the job object at hand may carry an older status. A job that was
  // removed counts as not rendering.
  return RenderQueueStore.getState().jobs.some(({ id, status }) => id === job.id && status === 'rendering')
}
