/*
 * Runs texture decoding through one shared loader and makes sure that a stuck or broken worker
 * ends the wait. Each decode races against a promise of its own that fail can reject, as the
 * loader itself may never settle then. A failure throws the loader away, and the next decode
 * creates another.
 */
import transcoderUrl from 'three/addons/libs/basis/basis_transcoder.wasm?url'
import { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import type { WebGPURenderer } from 'three/webgpu'
import { ReaderError } from '@/assets/records'

const MOST_WORKERS = 2
const LONGEST_DECODE_MS = 30_000

/** Turns compressed textures into what the graphics card reads, in workers that all models share. */
export class TextureTranscoder {
  private loader: WorkerFileLoader | null = null
  /**
   * One entry for each decode under way, taken out again however it ends.
   */
  private readonly waiting = new Set<(error: ReaderError) => void>()

  constructor(private readonly engine: WebGPURenderer) {}

  /** Ends with a `ReaderError` when a worker fails or takes too long. */
  async decode<Result>(parse: (loader: KTX2Loader) => Promise<Result>): Promise<Result> {
    let reject!: (error: ReaderError) => void
    const failure = new Promise<never>((_, refuse) => {
      reject = refuse
    })
    this.waiting.add(reject)
    // Each decode has its own timer, but when one runs out, fail ends all that are waiting, as
    // they share the workers.
    const timer = setTimeout(
      () => this.fail(new ReaderError('too_large', 'The model’s textures took too long to decode.')),
      LONGEST_DECODE_MS,
    )
    this.loader ??= this.createLoader()
    try {
      return await Promise.race([parse(this.loader), failure])
    } finally {
      clearTimeout(timer)
      this.waiting.delete(reject)
    }
  }

  private createLoader(): WorkerFileLoader {
    const loader = new WorkerFileLoader(() =>
      this.fail(new ReaderError('malformed', 'A texture decoder stopped unexpectedly.')),
    )
    return loader.setWorkerLimit(MOST_WORKERS).detectSupport(this.engine)
  }

  private fail(error: ReaderError): void {
    this.loader?.dispose()
    // Cleared so that the next decode doesn't get the disposed loader.
    this.loader = null
    for (const reject of this.waiting) reject(error)
  }
}

/** The engine makes its worker from text, which the pages' policy forbids; this one has a file of its own. */
class WorkerFileLoader extends KTX2Loader {
  constructor(private readonly onFailure: () => void) {
    super()
  }

  override init(): Promise<void> {
    // Keeping the promise means that repeated calls share a single fetch of the decoder.
    this.transcoderPending ??= this.loadTranscoder()
    return this.transcoderPending
  }

  private async loadTranscoder(): Promise<void> {
    const response = await fetch(transcoderUrl)
    const transcoderBinary = await response.arrayBuffer()
    this.workerPool.setWorkerCreator(() => {
      const worker = new Worker(new URL('./texture-transcoder.worker.ts', import.meta.url), {
        type: 'module',
      })
      worker.addEventListener('error', this.onFailure)
      worker.addEventListener('messageerror', this.onFailure)
      // Sent without a transfer list, so the binary is copied and remains available for the next
      // worker.
      worker.postMessage({ type: 'init', config: this.workerConfig, transcoderBinary })
      return worker
    })
  }
}
