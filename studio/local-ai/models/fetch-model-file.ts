import { createSHA256 } from 'hash-wasm'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { LocalModelFile } from '../records'
import { publishedFile } from './catalogue'

/** As `fetch`; the body fails instead of ending when it is not the file that was published, or not all of it. */
export async function fetchModelFile(address: string | URL, init?: RequestInit): Promise<Response> {
  const published = publishedFile(String(address))
  if (published === null) return new Response(null, { status: 404, statusText: 'Not Found' })
  // The library looks for a file before it loads it, also for one that it has kept.
  if (published && new Headers(init?.headers).get('range') === 'bytes=0-0') {
    return new Response(null, { headers: { 'content-length': String(published.bytes) } })
  }
  const response = await fetchFromHub(address, init)
  if (response.status !== 200 || !response.body) return response
  const { status, statusText, headers } = response
  const least = Number(headers.get('content-length')) || 0
  const { writable, readable } = await checkModelFile(published ?? {}, least)
  response.body
    .pipeTo(writable, { preventAbort: true })
    .catch((error) => writable.abort(connectionFailure(error)))
    .catch(() => {}) // whoever reads hears of it
  return new Response(readable, { status, statusText, headers })
}

export async function fetchFromHub(address: string | URL, init?: RequestInit): Promise<Response> {
  try {
    return await fetch(address, { credentials: 'omit', ...init })
  } catch (error) {
    throw connectionFailure(error)
  }
}

/** Browsers tell of a lost connection by a `TypeError`, each in other words. */
export function connectionFailure(error: unknown): unknown {
  return error instanceof TypeError
    ? new TextError(newReason('errors.modelStalled'), { cause: error })
    : error
}

/** Passes the bytes on as they come. */
export async function checkModelFile(
  { bytes, sha256 }: Partial<LocalModelFile>,
  /** Of a file whose size nobody knows; it may have been packed on its way. */
  leastBytes = 0,
  onBytes?: (count: number) => void,
): Promise<TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>> {
  const hash = sha256 ? await createSHA256() : null
  let count = 0
  return new TransformStream({
    transform(piece, controller) {
      count += piece.byteLength
      if (bytes && count > bytes)
        throw new TextError(
          reasonOf('The model download did not match its expected size.', 'errors.modelDamaged'),
        )
      hash?.update(piece)
      onBytes?.(count)
      controller.enqueue(piece)
    },
    flush() {
      const isWhole = bytes ? count === bytes : count >= leastBytes
      if (!isWhole || (hash && hash.digest('hex') !== sha256)) {
        throw new TextError(newReason('errors.modelDamaged'))
      }
    },
  })
}
