import { newId } from '@/base/ids'
import type { Transcript } from '@/storage/records'
import type { TranscriptionProgress } from './ports'

export interface TranscriptionListener {
  onProgress?(event: TranscriptionProgress): void
  onQueueStatusChange?(status: 'queued' | 'running'): void
}

/** What the work is given: it stops with the signal and tells everyone who waits for it. */
interface JobContext {
  signal: AbortSignal
  onProgress(event: TranscriptionProgress): void
}

interface Job {
  key: string
  listeners: TranscriptionListener[]
  stop: AbortController
  work(context: JobContext): Promise<Transcript>
  /** Settles what everyone waits for. */
  settle(result: Promise<Transcript>): void
  result: Promise<Transcript>
}

const waiting: Job[] = []
let active: Job | null = null

/**
 * One job runs at a time, in order of arrival. Equal requests share a job; one that can be stopped has its own, so that
 * stopping it takes nothing from others.
 */
export function queueTranscription(
  key: string,
  work: Job['work'],
  { signal, ...listener }: TranscriptionListener & { signal?: AbortSignal },
): Promise<Transcript> {
  signal?.throwIfAborted()
  const jobKey = signal ? `${key}:${newId()}` : key
  const known = active?.key === jobKey ? active : waiting.find((job) => job.key === jobKey)
  if (known) {
    known.listeners.push(listener)
    listener.onQueueStatusChange?.(known === active ? 'running' : 'queued')
    return known.result
  }
  const job = createJob(jobKey, work, listener)
  if (signal) {
    const cancel = () => cancelJob(job, signal.reason)
    signal.addEventListener('abort', cancel, { once: true })
    job.result.catch(() => {}).finally(() => signal.removeEventListener('abort', cancel))
  }
  if (active) {
    waiting.push(job)
    listener.onQueueStatusChange?.('queued')
  } else start(job)
  return job.result
}

function createJob(key: string, work: Job['work'], listener: TranscriptionListener): Job {
  let settle: Job['settle'] = () => {}
  const result = new Promise<Transcript>((resolve) => {
    settle = resolve
  })
  return { key, work, settle, result, listeners: [listener], stop: new AbortController() }
}

function start(job: Job): void {
  active = job
  for (const { onQueueStatusChange } of job.listeners) onQueueStatusChange?.('running')
  const { signal } = job.stop
  const onProgress = (event: TranscriptionProgress) => {
    for (const listener of job.listeners) listener.onProgress?.(event)
  }
  const run = job.work({ signal, onProgress })
  job.settle(run)
  run
    .catch(() => {})
    .finally(() => {
      active = null
      const next = waiting.shift()
      if (next) start(next)
    })
}

/** A running job ends at its next step. */
function cancelJob(job: Job, reason: unknown): void {
  job.stop.abort(reason)
  const place = waiting.indexOf(job)
  if (place < 0) return
  waiting.splice(place, 1)
  job.settle(Promise.reject(reason))
}
