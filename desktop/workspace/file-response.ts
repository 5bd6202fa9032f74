import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { Readable } from 'node:stream'
import type { NativeStorageFailure } from '@quobrix/desktop-bridge/native-storage'
import { reasonOf } from '@/base/text-error'
import { type ByteRange, parseSingleByteRange } from '@/headless/lib/http-security'
import { refusal, storageErrorOf } from './storage-refusal'

const READ_BYTES = 256 * 1024
/** A pipe would keep the host waiting for somebody who writes. Windows has neither of the last two. */
const READ_FLAGS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)
const STATUS: Partial<Record<string, number>> = { NotAllowedError: 403, NotFoundError: 404 }

/** Both ends count. Null when the range can't be met; without a header the whole file, which may be empty. */
export function parseByteRange(header: string | null, size: number): ByteRange | null {
  const range = parseSingleByteRange(header ?? undefined, size)
  return range === undefined ? { start: 0, end: size - 1 } : range || null
}

/** Streams what the request asks of the file. The signal ends the stream; a link in place of the file is refused. */
export async function respondWithFile(
  request: Request,
  path: string,
  { signal, assertCurrent }: { signal: AbortSignal; assertCurrent(): void },
): Promise<Response> {
  const file = await open(path, READ_FLAGS).catch((error) => {
    throw error.code === 'ELOOP' ? refusal() : error
  })
  try {
    const stats = await file.stat()
    if (!stats.isFile()) throw refusal()
    const asked = request.headers.get('range')
    const range = parseByteRange(asked, stats.size)
    if (!range) {
      await file.close()
      return new Response(null, { status: 416, headers: { 'content-range': `bytes */${stats.size}` } })
    }
    const length = Math.max(0, range.end - range.start + 1)
    const headers = {
      'content-type': 'application/octet-stream',
      'content-length': String(length),
      'accept-ranges': 'bytes',
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
      ...(asked !== null && { 'content-range': `bytes ${range.start}-${range.end}/${stats.size}` }),
    }
    const status = asked === null ? 200 : 206
    if (request.method === 'HEAD' || length === 0) {
      await file.close()
      return new Response(null, { status, headers })
    }
    assertCurrent()
    const reader = AbortSignal.any([request.signal, signal])
    // A stream that begins with its end fails before anybody can listen, and takes the host with it.
    reader.throwIfAborted()
    return new Response(streamOf(file, range, reader), { status, headers })
  } catch (error) {
    await file.close().catch(() => {})
    throw error
  }
}

/** A failure as the page's handles read it. */
export function respondWithFailure(error: unknown): Response {
  const failure = storageErrorOf(error)
  const { name } = failure
  const answer: NativeStorageFailure = { name, ...reasonOf(failure) }
  return Response.json(answer, { status: STATUS[name] ?? 500 })
}

/** Closes the file at its end. */
function streamOf(file: FileHandle, range: ByteRange, signal: AbortSignal): ReadableStream<Uint8Array> {
  const stream = file.createReadStream({ ...range, highWaterMark: READ_BYTES, signal })
  return Readable.toWeb(stream) as ReadableStream<Uint8Array>
}
