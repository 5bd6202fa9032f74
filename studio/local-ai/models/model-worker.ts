/*
 * Runs requests through one worker and keeps that worker's record in the runtime registry in step
 * with them. Creating the worker registers the record, load reports and job counts update it, and
 * terminating removes it. All requests share the job count and the ready flag, which together
 * decide the state on display and whether an aborted load is given up.
 */
import { reasonOf } from '@/base/text-error'
import { currentWorkspace } from '@/storage/session'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { LocalRuntimeRecord } from '../records'
import { assertModelAvailable } from './available-models'
import type { PublishedModelId } from './catalogue'
import { RuntimeRegistry } from './runtimes'

/** What a worker tells while its model loads. */
export type ModelLoadReport =
  | { type: 'model-download'; received: number; total: number; fromCache: boolean }
  | { type: 'model-ready'; backend: 'webgpu' | 'wasm' }

type ModelLabels = Pick<LocalRuntimeRecord, 'id' | 'feature' | 'featureLabel' | 'modelKey' | 'modelLabel'>

/** A worker with one model, listed among the loaded models from its first request until it ends. */
export class ModelWorker<Request, Answer extends { type: string }> {
  private readonly worker: RequestWorker<Request, Answer | ModelLoadReport>
  private activeJobs = 0
  private isReady = false

  constructor(
    private readonly labels: ModelLabels,
    createWorker: () => Worker,
    /** What is downloaded for it, and only runs once it was checked. */
    private readonly published?: PublishedModelId,
  ) {
    // Whenever a worker is created the record is registered anew, so a start after `terminate`
    // lists the model again as loading.
    this.worker = new RequestWorker(() => {
      this.register()
      return createWorker()
    })
  }

  async request<Result>(
    request: Request,
    signal: AbortSignal,
    read: (answer: Answer) => Result | undefined,
    /** How much of the model is there, 0 to 1. */
    onLoading?: (share: number) => void,
  ): Promise<Result> {
    // Stands before the count and the `try`, so a refusal here leaves both the job count and the
    // registry untouched.
    if (this.published) assertModelAvailable(this.published, this.labels.modelLabel)
    this.activeJobs++
    try {
      // Load reports arrive among the answers; they update the record and yield no result, so
      // `read` sees only the model's own answers.
      const answering = this.worker.request(request, signal, (answer) => {
        if (!isLoadReport(answer)) return read(answer)
        this.noteLoading(answer)
        if (answer.type === 'model-download') onLoading?.(loadedShare(answer))
        return undefined
      })
      this.noteJobs()
      return await answering
    } catch (error) {
      // Only a failure before the model was ready marks the runtime as failed. A later one
      // concerns this request alone, and an abort is no error of the model.
      if (!this.isReady && !signal.aborted) {
        RuntimeRegistry.updateRuntime(this.labels.id, {
          state: 'error',
          error: reasonOf(error, 'errors.modelFailed'),
        })
      }
      throw error
    } finally {
      // Lowered before the check below, so that the last request sees 0: with two waiting, the
      // first abort leaves 1 and the load goes on, the second leaves 0 and ends it.
      this.activeJobs--
      // Files that are whole stay for the next try.
      if (signal.aborted && this.published && !this.isReady && this.activeJobs === 0) this.terminate()
      // After `terminate` the record is gone and this update changes nothing.
      this.noteJobs()
    }
  }

  terminate(): void {
    this.worker.terminate()
    this.forget()
  }

  private register(): void {
    const now = Date.now()
    this.isReady = false
    RuntimeRegistry.registerRuntime(
      {
        ...this.labels,
        backend: 'unknown',
        state: 'loading',
        loadingPhase: 'preparing',
        activeJobs: this.activeJobs,
        loadedAt: now,
        lastUsedAt: now,
        unloadable: true,
      },
      { unload: async () => this.terminate() },
    )
    currentWorkspace()?.signal.addEventListener('abort', () => this.forget(), { once: true })
  }

  private forget(): void {
    RuntimeRegistry.unregisterRuntime(this.labels.id)
  }

  private noteLoading(report: ModelLoadReport): void {
    const { id } = this.labels
    if (report.type === 'model-ready') {
      // Set before `noteJobs`, which reads it to turn the state from loading into running or
      // ready.
      this.isReady = true
      const { backend } = report
      RuntimeRegistry.updateRuntime(id, { backend, loadingPhase: undefined, error: undefined })
      this.noteJobs()
      return
    }
    const { received, total, fromCache } = report
    // With 50 of 200 bytes the phase is downloading, with 200 of 200 preparing. An unknown total
    // of 0 stays at downloading.
    RuntimeRegistry.updateRuntime(id, {
      state: 'loading',
      loadingPhase: total > 0 && received >= total ? 'preparing' : 'downloading',
      loadingFromCache: fromCache,
      loadedBytes: received,
      estimatedBytes: total,
    })
  }

  /**
   * Until the model is ready the state is left out of the patch, so that loading or error is not
   * overwritten by a change in the job count.
   */
  private noteJobs(): void {
    const { activeJobs } = this
    RuntimeRegistry.updateRuntime(this.labels.id, {
      activeJobs,
      lastUsedAt: Date.now(),
      ...(this.isReady && { state: activeJobs > 0 ? 'running' : 'ready' }),
    })
  }
}

/** 0 while nobody knows how much there is. */
function loadedShare({ received, total }: { received: number; total: number }): number {
  // A body can be longer than announced, so 120 of 100 bytes still gives 1.
  return total > 0 ? Math.min(1, received / total) : 0
}

function isLoadReport(answer: { type: string }): answer is ModelLoadReport {
  return answer.type === 'model-download' || answer.type === 'model-ready'
}
