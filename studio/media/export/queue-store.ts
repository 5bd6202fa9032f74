/*
 * Holds the queue of export jobs and whether it is paused. It changes records only; rendering
 * happens elsewhere and is stopped through the controllers in `jobEndings`, which lie outside the
 * store's state. A job that waits can be ended here at once, while one that renders is told to
 * stop and marked through another call. A pause ends by itself when a cancelled or removed job was
 * the last one that it held back.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createStore } from '@/base/store'
import type { RenderQueueJob } from '../records'

type JobPatch = Partial<RenderQueueJob>

interface RenderQueueState {
  /** In the order in which they run; finished ones stay until they are removed. */
  jobs: RenderQueueJob[]
  /**
   * Holds back waiting jobs that don't run while paused; a job that already renders isn't touched.
   */
  isPaused: boolean
  setPaused(isPaused: boolean): void
  enqueue(job: RenderQueueJob): void
  updateJob(id: string, patch: JobPatch): void
  /** A job that waits or renders. */
  cancelJob(id: string): void
  removeJob(id: string): void
  markCompleted(id: string, result: Required<Pick<RenderQueueJob, 'savedPath' | 'fileSize' | 'output'>>): void
  markCancelled(id: string): void
  markFailed(id: string, error: Reason): void
}

/** What ends a job that renders, by its id. */
export const jobEndings = new Map<string, AbortController>()

/** Waits until the person resumes the queue. */
export function waitsForResume({ status, runsWhilePaused }: RenderQueueJob, isPaused: boolean): boolean {
  return status === 'queued' && isPaused && !runsWhilePaused
}

export const RenderQueueStore = createStore<RenderQueueState>((set, get) => {
  // An unknown id changes no job, so a late update for a removed job does no harm.
  const updateJob = (id: string, patch: JobPatch) =>
    set(({ jobs }) => ({ jobs: jobs.map((job) => (job.id === id ? { ...job, ...patch } : job)) }))
  // The time of ending is set for completed, cancelled and failed jobs alike.
  const finish = (id: string, patch: JobPatch) => updateJob(id, { ...patch, finishedAt: Date.now() })
  /** Nothing is left to resume. */
  const endIdlePause = () => {
    // Reads the state afresh, so it has to run after the change to the jobs.
    const { jobs, isPaused } = get()
    if (isPaused && !jobs.some((job) => waitsForResume(job, isPaused))) set({ isPaused: false })
  }
  return {
    jobs: [],
    isPaused: false,
    setPaused: (isPaused) => set({ isPaused }),
    // A job that isn't the assistant's is marked to run during a pause, so a pause holds back the
    // assistant's jobs.
    enqueue: (job) =>
      set(({ jobs }) => ({ jobs: [...jobs, job.assistant ? job : { ...job, runsWhilePaused: true }] })),
    updateJob,
    cancelJob(id) {
      // Just a waiting job is marked here. A rendering one keeps its status until its render has
      // ended, and a finished one keeps its outcome.
      const isWaiting = get().jobs.some((job) => job.id === id && job.status === 'queued')
      if (isWaiting) finish(id, { status: 'cancelled' })
      endIdlePause()
      jobEndings.get(id)?.abort()
    },
    removeJob(id) {
      set(({ jobs }) => ({ jobs: jobs.filter((job) => job.id !== id) }))
      endIdlePause()
      // The job is already gone from the list when its render is told to stop.
      jobEndings.get(id)?.abort()
    },
    // The snapshot is dropped, so a finished job that stays in the list doesn't keep the
    // composition in memory.
    markCompleted: (id, result) =>
      finish(id, { ...result, status: 'completed', progress: 100, snapshot: undefined }),
    markCancelled: (id) => finish(id, { status: 'cancelled' }),
    markFailed: (id, error) => finish(id, { status: 'failed', error }),
  }
})
