/*
 * Delivers the built pages below one folder and the media of a workspace to a browser, over a
 * loopback server or by answering the requests that a browser context intercepts. Both ways share
 * the shape of the addresses, the lookup of pages, the content types and the isolation headers. A
 * path that carries a media id goes to the media resolver, and other paths name a file below the
 * page folder. The routed way has to be attached to the context before a page opens its address,
 * since that address has no listener behind it.
 */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { BrowserContext } from '../records'
import {
  assertSinglePathComponent,
  decodeRequestPath,
  parseSingleByteRange,
  resolveContained,
  serveFile,
} from './http-security'
import { type FileResolver, startLoopbackServer } from './loopback-server'
import { mediaAddress, mediaContentType, mediaIdOf, serveMedia } from './media-server'

/** Where the harness page and the media of a workspace are served. */
export interface HarnessHandle {
  /** Without a slash at the end. */
  base: string
  harnessUrl: string
  mediaUrl(mediaId: string): string
  close(): Promise<void>
  /** Only of one without a server: takes the requests of the browser's context. */
  route?(context: BrowserContext): Promise<void>
}

interface HarnessFiles {
  /** The built pages. */
  distDir: string
  resolveMedia?: FileResolver
}

/** Shared memory needs an isolated page. */
const ISOLATION_HEADERS = {
  'Cross-Origin-Embedder-Policy': 'require-corp',
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Resource-Policy': 'same-origin',
}

const PAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.map', 'application/json; charset=utf-8'],
  ['.wasm', 'application/wasm'],
  ['.svg', 'image/svg+xml'],
  ['.ico', 'image/x-icon'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
  ['.ttf', 'font/ttf'],
])

/** No server listens there: the address only names the origin whose requests the browser hands to us. */
const ROUTED_BASE = 'http://127.0.0.1:9'

/**
 * The extension is compared in lower case, so `INDEX.HTML` counts as a page; what the table lacks
 * is left to the media types.
 */
export function contentType(file: string): string {
  return PAGE_TYPES.get(extname(file).toLowerCase()) ?? mediaContentType(file)
}

export async function createHarnessServer({
  distDir,
  resolveMedia = () => undefined,
  port,
}: HarnessFiles & { port?: number }): Promise<HarnessHandle> {
  const server = await startLoopbackServer(
    ISOLATION_HEADERS,
    async (path, request, response) => {
      // Browsers ask for this icon by themselves; an empty answer spares the lookup below.
      if (path === '/favicon.ico') {
        response.writeHead(204).end()
        return
      }
      const mediaId = mediaIdOf(path)
      // Media are told apart before the page lookup, which would otherwise search for them below
      // `distDir`.
      if (mediaId !== undefined) {
        await serveMedia(mediaId, resolveMedia, contentType, request, response)
        return
      }
      const file = pageFile(distDir, path)
      await serveFile(request, response, file, { contentType: contentType(file) })
    },
    port,
  )
  return { ...handleAt(server.base), close: server.close }
}

/** The same answers without a server, for a process that may not listen: the browser asks us for each request. */
export function routedHarness(files: HarnessFiles): HarnessHandle & {
  route(context: BrowserContext): Promise<void>
} {
  return {
    ...handleAt(ROUTED_BASE),
    async close() {},
    async route(context) {
      if (!context.route) throw new Error('This browser can only open pages that a server delivers.')
      // The pattern covers this one origin; requests to other addresses don't come here.
      await context.route(`${ROUTED_BASE}/**`, async (route) => {
        const request = route.request()
        const answer = await answerRequest(request.url(), request.headers().range, files)
        await route.fulfill(answer).catch(() => {}) // the page may be closed by now
      })
    },
  }
}

async function answerRequest(url: string, rangeHeader: string | undefined, files: HarnessFiles) {
  const wanted = findFile(url, files)
  const stats = wanted && (await stat(wanted.file).catch(() => undefined))
  // A failed `stat` leaves `stats` undefined, so a missing file ends here as a 404, and so does a
  // folder.
  if (!wanted || !stats?.isFile()) return { status: 404, headers: ISOLATION_HEADERS, body: 'not found' }

  const { file, isMedia } = wanted
  const headers = {
    ...ISOLATION_HEADERS,
    'Content-Type': contentType(file),
    ...(isMedia && { 'Accept-Ranges': 'bytes' }),
  }
  // Pages go out whole, whatever range is asked for. For media, `false` stands for a range that
  // can't be met, which must stay distinct from undefined, the whole file.
  const range = isMedia ? parseSingleByteRange(rangeHeader, stats.size) : undefined
  if (range === false) {
    return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${stats.size}` } }
  }
  // Both ends of the range are inclusive, for the stream as for `Content-Range`: 0 to 99 of 1000
  // bytes reads 100 bytes and is told as `bytes 0-99/1000`. The part is held in memory as a whole
  // until the route is fulfilled.
  const body = await buffer(createReadStream(file, range))
  if (!range) return { status: 200, headers, body }
  const sent = `bytes ${range.start}-${range.end}/${stats.size}`
  return { status: 206, headers: { ...headers, 'Content-Range': sent }, body }
}

/** Whatever is refused counts as not there. */
function findFile(
  url: string,
  { distDir, resolveMedia }: HarnessFiles,
): { file: string; isMedia: boolean } | undefined {
  try {
    // Only the path counts here: a query or fragment in the address is dropped before decoding.
    const path = decodeRequestPath({ url: new URL(url).pathname })
    const mediaId = mediaIdOf(path)
    if (mediaId === undefined) return { file: pageFile(distDir, path), isMedia: false }
    const file = resolveMedia?.(assertSinglePathComponent(mediaId, 'media id'))
    return file === undefined ? undefined : { file, isMedia: true }
  } catch {
    return undefined
  }
}

/** Fails unless the development server answers with the harness page. */
export async function ensureHarnessReachable(url: string): Promise<void> {
  // A refused connection and an error status both come out as false, so the caller meets a single
  // kind of failure.
  const isReachable = await fetch(url, { method: 'HEAD' }).then(
    ({ ok }) => ok,
    () => false,
  )
  if (!isReachable) throw new Error(`Dev harness not reachable at ${url}. Start it with: npm run dev`)
}

function handleAt(base: string): Omit<HarnessHandle, 'close'> {
  return {
    base,
    harnessUrl: `${base}/headless.html`,
    mediaUrl: (mediaId) => mediaAddress(base, mediaId),
  }
}

function pageFile(distDir: string, path: string): string {
  // Slashes in front are cut so that the path is relative to `distDir`: `//app.js` becomes
  // `app.js`. The bare root stands for the harness page.
  return resolveContained(distDir, path === '/' ? 'headless.html' : path.replace(/^[/\\]+/, ''))
}
