/*
 * Hands Photoshop and HDR files to a worker and returns its reading or a refusal. Each call starts
 * a worker of its own, so that decoding doesn't block the page.
 */
import { callReaderWorker } from '@/assets/bounded-reading'
import type { ReadRefusal } from '@/assets/records'
import { newReason } from '@/base/text-error'
import type { LayeredPicture } from './psd-document'

export interface ImageIntakeRequest {
  format: 'psd' | 'hdr'
  bytes: ArrayBuffer
}

export type PlateReading =
  { ok: true; kind: 'plate'; png: Uint8Array<ArrayBuffer> } | { ok: true; kind: 'environment' } | ReadRefusal

const MAX_PSD_BYTES = 512 * 1024 * 1024
const LONGEST_READ_MS = 120_000

export async function readPsdInWorker(file: Blob): Promise<({ ok: true } & LayeredPicture) | ReadRefusal> {
  // Checked on the blob, before its bytes are brought into memory.
  if (file.size > MAX_PSD_BYTES) {
    return { ok: false, code: 'too_large', ...newReason('errors.largePhotoshop') }
  }
  return readInWorker({ format: 'psd', bytes: await file.arrayBuffer() })
}

export async function readPlateInWorker(file: Blob): Promise<PlateReading> {
  return readInWorker({ format: 'hdr', bytes: await file.arrayBuffer() })
}

async function readInWorker<Reading>(request: ImageIntakeRequest): Promise<Reading | ReadRefusal> {
  const worker = new Worker(new URL('./image-intake.worker.ts', import.meta.url), { type: 'module' })
  try {
    const answer = await callReaderWorker(worker, request, [request.bytes], LONGEST_READ_MS)
    // The cast checks nothing: each caller's return type must agree with what the worker answers
    // for its format.
    return answer.ok ? (answer.value as Reading) : answer
  } finally {
    // Also reached when the call throws, so no worker outlives its file.
    worker.terminate()
  }
}
