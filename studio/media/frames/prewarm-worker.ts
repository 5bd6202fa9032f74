/*
 * Wraps one decode worker and turns its messages into promises. A request opens the worker if need
 * be, hands over the source's blob ahead of its first use, and waits under its id until the
 * matching answer arrives. Other answers go to the `onNews` callback. When the worker ends, the
 * requests still waiting settle with no pictures, so callers don't hang.
 */
import { createLogger } from '@/base/logger'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { createSessionScopedWorker } from '@/storage/workers/session-worker'
import type { DecodedEntry, PrewarmAnswer, PrewarmRequest } from './decode-messages'

type DecodeRequest = Omit<Extract<PrewarmRequest, { type: 'preseek' }>, 'id' | 'type'>

const log = createLogger('DecoderPrewarm')

/**
 * Shared by all instances, so an id is not used twice even across workers.
 */
let lastId = 0

/** One worker that decodes ahead. It starts with its first request and ends with the session. */
export class PrewarmWorker {
  private readonly waiting = new Map<number, (entries: DecodedEntry[]) => void>()
  /**
   * Sources that the present worker has been told about; a new worker knows none, so `settleAll`
   * starts a new set.
   */
  private registered = new Set<string>()

  private readonly session = createSessionScopedWorker({
    createWorker: createPrewarmWorker,
    setupWorker: (worker) => {
      worker.onmessage = ({ data }: MessageEvent<PrewarmAnswer>) => this.take(data)
      worker.onerror = ({ message, filename, lineno }) => {
        log.error('Decoder prewarm worker error', { message, filename, lineno })
        this.terminate()
      }
      worker.onmessageerror = () => {
        log.error('Decoder prewarm worker message error')
        this.terminate()
      }
      return () => this.settleAll()
    },
  })

  constructor(private readonly onNews: (answer: PrewarmAnswer) => void) {}

  /**
   * Cancelled decodes count until the worker answers them; key frame requests don't count.
   */
  get inflightCount(): number {
    return this.waiting.size
  }

  /** Never rejects: what can't be decoded is missing. The caller owns the pictures. */
  decode(request: DecodeRequest, signal?: AbortSignal): Promise<DecodedEntry[]> {
    const id = ++lastId
    const worker = this.open(request.src)
    if (!worker || signal?.aborted) return Promise.resolve([])
    return new Promise((resolve) => {
      // Cancelling only tells the worker. The promise stays open until its answer comes or the
      // worker ends.
      const cancel = () => this.post(worker, { type: 'cancel', id, src: request.src })
      signal?.addEventListener('abort', cancel, { once: true })
      this.waiting.set(id, (entries) => {
        signal?.removeEventListener('abort', cancel)
        resolve(entries)
      })
      this.post(worker, { ...request, type: 'preseek', id })
    })
  }

  /** The answer comes as news. */
  extractKeyframes(src: string): void {
    const worker = this.open(src)
    if (worker) this.post(worker, { type: 'extract_keyframes', id: ++lastId, src })
  }

  terminate(): void {
    this.session.terminate()
  }

  private open(src: string): Worker | null {
    try {
      const worker = this.session.getWorker()
      // The blob is posted before the caller's own message, and messages arrive in order, so the
      // worker has it in time.
      const blob = this.registered.has(src) ? null : ObjectUrlRegistry.blobOf(src)
      this.registered.add(src)
      if (blob) this.post(worker, { type: 'register', id: ++lastId, src, blob })
      return worker
    } catch (error) {
      log.warn('Failed to create decoder prewarm worker', error)
      return null
    }
  }

  private post(worker: Worker, request: PrewarmRequest): void {
    worker.postMessage(request)
  }

  private take(answer: PrewarmAnswer): void {
    if (answer.type !== 'preseek_done') {
      this.onNews(answer)
      return
    }
    const { id, entries } = answer
    const resolve = this.waiting.get(id)
    this.waiting.delete(id)
    // Nobody waits for this id any more, so the pictures have no owner and are closed here to free
    // their memory.
    if (resolve) resolve(entries)
    else for (const { bitmap } of entries) bitmap.close()
  }

  private settleAll(): void {
    this.registered = new Set()
    // Copied and cleared before resolving, so that the map is already empty when callers go on.
    const resolvers = [...this.waiting.values()]
    this.waiting.clear()
    for (const resolve of resolvers) resolve([])
  }
}

function createPrewarmWorker(): Worker {
  const worker = new Worker(new URL('./decoder-prewarm.worker.ts', import.meta.url), {
    type: 'module',
    name: 'decoder-prewarm',
  })
  const warmup: PrewarmRequest = { type: 'warmup' }
  worker.postMessage(warmup)
  return worker
}
