import type { MatteManifest } from '@/storage/workspace/vision-format'

interface VisionProgress {
  done: number
  total: number
  /** Frames worked in a second. */
  fps?: number
}

export interface VisionResult {
  manifest: MatteManifest
  /** Of a fill: how much of the hole other frames could show. */
  filledShare?: number
}

/** What the workers answer whose results are stored with the medium. */
export type VisionWorkAnswer =
  | ({ type: 'progress' } & VisionProgress)
  | { type: 'chunk'; chunk: number; bytes: Uint8Array<ArrayBuffer> }
  | ({ type: 'result' } & VisionResult)

/** The worker's side of one job. */
export interface VisionTask {
  isWanted(): boolean
  answer(answer: VisionWorkAnswer, transfer?: Transferable[]): void
}

/** The page's side of one job. */
export interface VisionWorkOptions {
  signal: AbortSignal
  onChunk(chunk: number, bytes: Uint8Array<ArrayBuffer>): void
  onProgress(progress: VisionProgress): void
}

const REPORT_EVERY_FRAMES = 5

/** To be called after each frame; it also ends a job that nobody wants any more. */
export function frameReport(task: VisionTask, total: number): () => void {
  const startedAt = performance.now()
  let done = 0
  return () => {
    done++
    if (done % REPORT_EVERY_FRAMES === 0 || done === total) {
      const fps = (done * 1000) / Math.max(1, performance.now() - startedAt)
      task.answer({ type: 'progress', done, total, fps })
    }
    assertWanted(task)
  }
}

export function assertWanted({ isWanted }: Pick<VisionTask, 'isWanted'>): void {
  if (!isWanted()) throw new Error('Cancelled.')
}

export function sendChunk({ answer }: VisionTask): (chunk: number, bytes: Uint8Array<ArrayBuffer>) => void {
  return (chunk, bytes) => answer({ type: 'chunk', chunk, bytes }, [bytes.buffer])
}

/** Undefined until the result comes. */
export function takeVisionAnswer(
  answer: VisionWorkAnswer,
  { onChunk, onProgress }: VisionWorkOptions,
): VisionResult | undefined {
  if (answer.type === 'result') return answer
  if (answer.type === 'chunk') onChunk(answer.chunk, answer.bytes)
  else onProgress(answer)
  return undefined
}
