import { runReaderWorkerOnce } from '@/assets/bounded-reading'
import type { LeftOut } from './left-out'
import type { LottieInfo } from './lottie-info'

export const MAX_LOTTIE_BYTES = 50 * 1024 * 1024
export type LottieReading = LottieInfo & { leftOut: LeftOut[] }

const LONGEST_READ_MS = 20_000

/** What a Lottie file or dotLottie archive tells of its animation, read off the page and within limits. */
export async function readLottieInWorker(bytes: ArrayBuffer): Promise<LottieReading | null> {
  if (bytes.byteLength > MAX_LOTTIE_BYTES) return null
  const answer = await runReaderWorkerOnce(
    () => new Worker(new URL('./lottie-reader.worker.ts', import.meta.url), { type: 'module' }),
    new Uint8Array(bytes),
    LONGEST_READ_MS,
  )
  return answer.ok ? (answer.value as LottieReading | null) : null
}
