import { createReadStream, realpathSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { assertStorageSegment } from '@/storage/workspace/paths'

/** A refusal of the engine's servers and of its workspace store. */
export class HttpError extends Error {
  override name = 'HttpError'
  constructor(
    readonly statusCode: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/** Both ends count. */
export interface ByteRange {
  start: number
  end: number
}

const PLAIN_TEXT = 'text/plain; charset=utf-8'
const MISSING_PATH_CODES = new Set(['ENOENT', 'ENOTDIR'])

export function isSinglePathComponent(value: unknown): value is string {
  try {
    assertStorageSegment(value as string)
    return true
  } catch {
    return false
  }
}

export function assertSinglePathComponent(value: unknown, label = 'id'): string {
  if (isSinglePathComponent(value)) return value
  throw new HttpError(400, 'INVALID_ID', `${label} must be a single path component`)
}

/** Whether the candidate is the root or lies below it; links are not followed. */
export function isContained(root: string, candidate: string): boolean {
  const path = relative(root, candidate)
  return path === '' || !(isAbsolute(path) || path === '..' || path.startsWith(`..${sep}`))
}

/** The real path inside the root, which need not exist yet. A way out, also through a link, is refused. */
export function resolveContained(root: string, relativePath: string): string {
  const base = resolve(root)
  const isRelative = typeof relativePath === 'string' && !isAbsolute(relativePath)
  const candidate = isRelative ? resolve(base, relativePath) : undefined
  if (candidate === undefined || !isContained(base, candidate)) {
    throw new HttpError(403, 'PATH_OUTSIDE_ROOT', 'Path is outside the allowed root')
  }
  const realPath = resolveThroughNearestExistingAncestor(candidate)
  if (!isContained(resolveThroughNearestExistingAncestor(base), realPath)) {
    throw new HttpError(403, 'PATH_OUTSIDE_ROOT', 'Symlink target is outside the allowed root')
  }
  return realPath
}

/** Where the path lies or would lie, every link on the way followed. */
function resolveThroughNearestExistingAncestor(path: string, missing: readonly string[] = []): string {
  try {
    return join(realpathSync(path), ...missing)
  } catch (error) {
    const parent = dirname(path)
    if (!isMissingPath(error) || parent === path) throw error
    return resolveThroughNearestExistingAncestor(parent, [basename(path), ...missing])
  }
}

export function isMissingPath(error: unknown): boolean {
  return MISSING_PATH_CODES.has((error as NodeJS.ErrnoException | null)?.code ?? '')
}

export function decodeRequestPath({ url = '/' }: Pick<IncomingMessage, 'url'>): string {
  try {
    return decodeURIComponent(url.replace(/[?#].*$/s, ''))
  } catch {
    throw new HttpError(400, 'INVALID_URL_ENCODING', 'Malformed URL encoding')
  }
}

/** Answers any other method itself. */
export function requireGetOrHead(request: IncomingMessage, response: ServerResponse): boolean {
  if (request.method === 'GET' || request.method === 'HEAD') return true
  response.writeHead(405, { Allow: 'GET, HEAD', 'Content-Type': PLAIN_TEXT }).end('method not allowed')
  return false
}

/** A page elsewhere can point a name of its own at this machine; such a request names that host. */
export function assertOwnHost({ headers, socket }: IncomingMessage): void {
  const port = socket.localPort
  if (headers.host === `127.0.0.1:${port}` || headers.host === `localhost:${port}`) return
  throw new HttpError(403, 'FOREIGN_HOST', 'This server answers only under its own address')
}

/** For receiving a request; an answer may take longer. */
export function setHttpTimeouts(
  server: Server,
  { headersTimeoutMs = 10_000, requestTimeoutMs = 30_000 } = {},
): void {
  server.headersTimeout = headersTimeoutMs
  server.requestTimeout = requestTimeoutMs
}

/** Undefined when no range is asked for, false for one that can't be served. */
export function parseSingleByteRange(header: unknown, size: number): ByteRange | false | undefined {
  if (header === undefined) return undefined
  const match = typeof header === 'string' ? /^bytes=(\d*)-(\d*)$/.exec(header) : null
  if (!match || size <= 0) return false
  const [first, last] = [match[1], match[2]].map((digits) => (digits ? Number(digits) : undefined))
  if (first === undefined) {
    if (last === undefined || !Number.isSafeInteger(last) || last === 0) return false
    return { start: Math.max(0, size - last), end: size - 1 }
  }
  const end = last ?? size - 1
  if (!Number.isSafeInteger(first) || !Number.isSafeInteger(end) || first >= size || end < first) return false
  return { start: first, end: Math.min(end, size - 1) }
}

export async function serveFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  { contentType, allowRange = false }: { contentType?: string; allowRange?: boolean } = {},
): Promise<void> {
  const stats = await stat(file).catch((error: unknown) => {
    if (!isMissingPath(error)) throw error
  })
  if (!stats?.isFile()) throw new HttpError(404, 'NOT_FOUND', 'not found')
  const { size } = stats
  if (contentType) response.setHeader('Content-Type', contentType)
  if (allowRange) response.setHeader('Accept-Ranges', 'bytes')
  const range = allowRange ? parseSingleByteRange(request.headers.range, size) : undefined
  if (range === false) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}`, 'Content-Length': 0 }).end()
    return
  }
  const length = range ? range.end - range.start + 1 : size
  response.writeHead(range ? 206 : 200, {
    'Content-Length': length,
    ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
  })
  if (request.method === 'HEAD') {
    response.end()
    return
  }
  // A file that can't be read to its end and a client that has gone both end with the connection.
  await pipeline(createReadStream(file, range), response).catch(() => {})
}

/** Tells what was refused, but nothing of a fault. Once the headers are out, only the connection can be dropped. */
export function sendHttpError(response: ServerResponse, error: unknown): void {
  if (response.headersSent || response.destroyed) {
    response.destroy()
    return
  }
  const isRefusal = error instanceof HttpError
  const status = isRefusal ? error.statusCode : 500
  const text = isRefusal ? error.message : 'internal server error'
  response
    .writeHead(status, {
      'Content-Type': PLAIN_TEXT,
      'Content-Length': Buffer.byteLength(text),
      ...((status === 408 || status === 413) && { Connection: 'close' }),
    })
    .end(text)
}
