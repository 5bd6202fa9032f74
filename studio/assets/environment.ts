import { callReaderWorker } from './bounded-reading'
import { type EnvironmentReading, readEnvironmentFile } from './read-environment'

export { ENVIRONMENT_LIMITS } from './environment-limits'
export { halfToFloat } from './half-float'

/** What the reader worker is asked. */
export interface EnvironmentRequest {
  bytes: Uint8Array
  thumbnail: boolean
}

const LONGEST_READ_MS = 30_000

/** Reads a panorama off the page; takes the bytes along when they fill their buffer. Never rejects. */
export async function readEnvironmentFileInWorker(
  bytes: Uint8Array,
  { thumbnail = false }: { thumbnail?: boolean } = {},
): Promise<EnvironmentReading> {
  if (typeof Worker === 'undefined') return readEnvironmentFile(bytes, { thumbnail })
  const worker = new Worker(new URL('./environment-reader.worker.ts', import.meta.url), { type: 'module' })
  const isWhole = bytes.buffer instanceof ArrayBuffer && bytes.length === bytes.buffer.byteLength
  const sent = isWhole ? bytes : bytes.slice()
  const request: EnvironmentRequest = { bytes: sent, thumbnail }
  const answer = await callReaderWorker(worker, request, [sent.buffer as ArrayBuffer], LONGEST_READ_MS)
  worker.terminate()
  return answer.ok ? (answer.value as EnvironmentReading) : answer
}
