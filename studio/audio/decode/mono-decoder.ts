/*
 * Starts a worker that decodes a file to mono; the sound goes straight to the port, and only
 * failures come back here.
 */
import type { MonoDecoderRequest } from './mono-decoder.worker'
import type { SoundRange } from './mono-samples'

/** Sends a sound as `MonoChunk`s to the port until its owner ends the worker. */
export function startMonoDecoder(
  file: Blob,
  port: MessagePort,
  { range, onFailure }: { range?: SoundRange; onFailure(message: string): void },
): Worker {
  const worker = new Worker(new URL('./mono-decoder.worker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data }: MessageEvent<{ type: 'error'; message: string }>) => onFailure(data.message)
  worker.onerror = ({ message }) => onFailure(message || 'The sound could not be decoded.')
  // Transferring the port takes it from the caller. It goes ahead of the file so that the first
  // chunk has somewhere to go.
  worker.postMessage({ type: 'port', port } satisfies MonoDecoderRequest, [port])
  worker.postMessage({ type: 'init', file, range } satisfies MonoDecoderRequest)
  return worker
}
