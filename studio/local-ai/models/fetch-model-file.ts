import { createSHA256 } from 'hash-wasm'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { LocalModelFile } from '../records'
import { publishedFile } from './catalogue'
import { hasRoomFor } from './free-space'

/** Of files that are still coming, and take their room once they are whole. */
let bytesUnderWay = 0

/**
 * As `fetch`, for files that are then kept; the body fails instead of ending when it is not the file that was published,
 * or not all of it.
 */
export async function fetchModelFile(address: string | URL, init?: RequestInit): Promise<Response> {
  const published = publishedFile(String(address))
  if (published === null) return new Response(null, { status: 404, statusText: 'Not Found' })
  // The library looks for a file before it loads it, also for one that it has kept.
  if (published && new Headers(init?.headers).get('range') === 'bytes=0-0') {
    return new Response(null, { headers: { 'content-length': String(published.bytes) } })
  }
  const response = await fetchFromHub(address, init)
  const { status, statusText, headers } = response
  if (published && !response.ok) throw new TextError(newReason('errors.downloadFailed', { status }))
  if (status !== 200 || !response.body) return response
  const least = Number(headers.get('content-length')) || 0
  const size = published?.bytes ?? least
  bytesUnderWay += size
  if (!(await hasRoomFor(bytesUnderWay))) {
    bytesUnderWay -= size
    await response.body.cancel()
    throw new TextError(newReason('errors.modelSpace'))
  }
  const { writable, readable } = await checkModelFile(published ?? {}, least)
  response.body
    .pipeTo(writable, { preventAbort: true })
    .catch((error) => writable.abort(connectionFailure(error)))
    .catch(() => {}) // whoever reads hears of it
    .finally(() => {
      bytesUnderWay -= size
    })
  return new Response(readable, { status, statusText, headers })
}

export async function fetchFromHub(address: string | URL, init?: RequestInit): Promise<Response> {
  const response = await fetch(address, { credentials: 'omit', ...init }).catch((error) => {
    throw connectionFailure(error)
  })
  // A network that wants a sign-in answers every address with its page, and many servers a missing file.
  const isPage = response.headers.get('content-type')?.startsWith('text/html')
  if (isPage) throw new TextError(newReason('errors.modelStalled'))
  return response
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
