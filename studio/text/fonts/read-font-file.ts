import { runReaderWorkerOnce } from '@/assets/bounded-reading'
import type { FontReading } from '@/storage/ports'

const LONGEST_READ_MS = 30_000

/** Reads a foreign font in a worker of its own; never rejects. */
export async function readFontFile(bytes: ArrayBuffer): Promise<FontReading> {
  const answer = await runReaderWorkerOnce(
    () => new Worker(new URL('./font-reader.worker.ts', import.meta.url), { type: 'module' }),
    new Uint8Array(bytes),
    LONGEST_READ_MS,
  )
  return answer.ok ? (answer.value as FontReading) : { ...answer, code: 'malformed' }
}
