import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { createLogger } from '@/base/logger'

export type FileProgress = (received: number, total: number, fromCache: boolean) => void

const CACHE_NAME = 'quobrix-model-files'

const log = createLogger('ModelFiles')

/** A file of a model that loads with its first use: from the network once, then from this device. */
export async function fetchModelCached(
  url: string,
  onProgress?: FileProgress,
  sha256?: string,
): Promise<Uint8Array<ArrayBuffer>> {
  const cache = await globalThis.caches?.open(CACHE_NAME).catch(() => null)
  const stored = await cache?.match(url)
  if (stored) return readBodyWithProgress(stored, onProgress, true)
  const response = await fetch(url, { credentials: 'omit' })
  // Many servers answer a missing file with their start page.
  const isPage = response.headers.get('content-type')?.startsWith('text/html')
  if (!response.ok || !response.body || isPage) {
    throw new Error(`Failed to fetch ${url} (${response.status} ${response.statusText})`)
  }
  const bytes = await readBodyWithProgress(response, onProgress, false)
  if (sha256 && sha256 !== (await hashBytes(bytes))) {
    throw new Error('A model file was incomplete or did not pass verification. Retry the download.')
  }
  const headers = {
    'content-type': response.headers.get('content-type') ?? 'application/octet-stream',
    'content-length': String(bytes.length),
  }
  await cache
    ?.put(url, new Response(bytes, { headers }))
    .catch((error) => log.warn('A model file could not be kept', error))
  return bytes
}

/** Tells after every piece how much has come; a body may be shorter or longer than its header says. */
export async function readBodyWithProgress(
  response: Response,
  onProgress: FileProgress | undefined,
  fromCache: boolean,
): Promise<Uint8Array<ArrayBuffer>> {
  if (!response.body || !onProgress) return new Uint8Array(await response.arrayBuffer())
  const announced = Math.max(0, Number(response.headers.get('content-length')) || 0)
  const buffer = new Uint8Array(announced)
  const surplus: Uint8Array[] = []
  let filled = 0
  let received = 0
  for await (const piece of response.body as unknown as AsyncIterable<Uint8Array>) {
    if (surplus.length === 0 && filled + piece.length <= announced) {
      buffer.set(piece, filled)
      filled += piece.length
    } else surplus.push(piece)
    received += piece.length
    onProgress(received, announced, fromCache)
  }
  if (surplus.length === 0) return filled === announced ? buffer : buffer.slice(0, filled)
  const pieces = [buffer.subarray(0, filled), ...surplus] as BlobPart[]
  return new Uint8Array(await new Blob(pieces).arrayBuffer())
}
