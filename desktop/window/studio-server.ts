import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { API_PROXY_PREFIX } from '@quobrix/desktop-bridge/bridge'
import { BRIDGE_PATH } from '@quobrix/desktop-bridge/bridge-message'
import {
  decodeRequestPath,
  HttpError,
  requireGetOrHead,
  resolveContained,
  sendHttpError,
  serveFile,
} from '@/headless/lib/http-security'
import { sameToken } from '@/headless/lib/same-token'
import { contentType } from '@/headless/lib/server'
import type { PageBridge } from './page-bridge'
import { inlineScriptHashes, policyOfPage } from './security-policy'

type Answer = (request: Request) => Promise<Response>

export interface StudioServerOptions {
  /** The built pages. */
  pages: string
  /** A development server that serves them in their place. */
  developmentOrigin?: string | null
  bridge: PageBridge
  /** Answers what lies below `FILES_ADDRESS`. */
  readFile?: Answer
  /** Answers what the page asks of the hosted service; the path begins with `/`. */
  callService?(path: string, request: Request): Promise<Response>
}

export interface StudioServer {
  port: number
  /** The shell's window has to send them. */
  cookies: Readonly<Record<string, string>>
  close(): Promise<void>
}

const HOST = 'quobrix.localhost'
export const STUDIO_ADDRESS = `http://${HOST}`
const FILES_PATH = '/__quobrix-desktop/files/'
export const FILES_ADDRESS = STUDIO_ADDRESS + FILES_PATH

/** The built `bridge-client.ts`. */
const CLIENT_PATH = '/desktop-bridge.js'

const SECRET = 'quobrix-window'

/** Shared memory needs an isolated page; pictures from elsewhere come without credentials. */
const HEADERS = {
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'credentialless',
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Referrer-Policy': 'same-origin',
  'X-Content-Type-Options': 'nosniff',
}

/** What the studio's own page may do of what people are asked about, the pages that it frames may not. */
const NOTHING_FOR_FRAMES = 'microphone=(), fullscreen=(), clipboard-write=()'

/**
 * Serves the studio to its window alone. Other programs and users lack the cookie, which no script can read; other
 * pages and sandboxed frames send no cookie or another origin.
 */
export async function serveStudio(options: StudioServerOptions): Promise<StudioServer> {
  const { pages, developmentOrigin = null, bridge, callService } = options
  const secret = randomBytes(32).toString('base64url')
  const hashes = await inlineScriptHashes(pages)

  const server = createServer(async (request, response) => {
    try {
      for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value)
      assertOwnWindow(request, secret)
      await answer(request, response)
    } catch (error) {
      sendHttpError(response, error)
    }
  })
  server.requestTimeout = 0 // a film on its way to the hosted service takes its time
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => {}) // whoever asked has gone
    try {
      assertOwnWindow(request, secret)
      const { pathname, searchParams } = new URL(request.url ?? '/', STUDIO_ADDRESS)
      if (pathname !== BRIDGE_PATH || !request.headers.origin)
        throw new HttpError(404, 'NOT_FOUND', 'not found')
      bridge.connect(request, socket, head, searchParams.get('ticket'))
    } catch {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    }
  })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(0, '127.0.0.1', listening)
  })

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = decodeRequestPath(request)
    if (path.startsWith(FILES_PATH) && options.readFile) return relay(request, response, options.readFile)
    if (path.startsWith(`${API_PROXY_PREFIX}/`) && callService) {
      return relay(request, response, (call) =>
        callService(new URL(call.url).pathname.slice(API_PROXY_PREFIX.length), call),
      )
    }
    if (!requireGetOrHead(request, response)) return
    const isPage = extname(path) === '' && !path.startsWith('/@')
    response.setHeader(
      'Content-Security-Policy',
      policyOfPage(path, hashes, STUDIO_ADDRESS, developmentOrigin),
    )
    if (isPage) return sendStudioPage(request, response)
    if (developmentOrigin && path !== CLIENT_PATH) {
      return relay(request, response, (call) =>
        fetch(developmentOrigin + request.url, { headers: { accept: call.headers.get('accept') ?? '' } }),
      )
    }
    await serveRendererFile(pages, request, response, path)
  }

  /** Only the window's own document, not a script or frame that asks for it, gets the way to the host. */
  async function sendStudioPage(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const page = developmentOrigin
      ? await (await fetch(developmentOrigin, { headers: { accept: 'text/html' } })).text()
      : await readFile(join(pages, 'index.html'), 'utf8')
    const isDocument = request.headers['sec-fetch-dest'] === 'document'
    const query = new URLSearchParams({
      calls: bridge.offered.join(),
      ticket: isDocument ? bridge.nextTicket() : '',
    })
    const client = `<script type="module" src="${CLIENT_PATH}?${query}"></script>`
    response.setHeader('Content-Type', 'text/html; charset=utf-8')
    response.setHeader('Cache-Control', 'no-store')
    response.end(isDocument ? page.replace('<script', () => `${client}<script`) : page)
  }

  return {
    port: (server.address() as AddressInfo).port,
    cookies: { [SECRET]: secret },
    close: () =>
      new Promise((closed) => {
        bridge.close()
        server.close(() => closed())
        server.closeAllConnections()
      }),
  }
}

/** What isn't a file of the folder, or leads out of it, is not there. */
async function serveRendererFile(
  rendererFolder: string,
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
): Promise<void> {
  const isForGood = path.startsWith('/assets/') // their names change with what is in them
  response.setHeader('Cache-Control', isForGood ? 'max-age=31536000, immutable' : 'no-cache')
  if (extname(path) === '.html') response.setHeader('Permissions-Policy', NOTHING_FOR_FRAMES)
  try {
    const file = resolveContained(rendererFolder, path.slice(1))
    await serveFile(request, response, file, { contentType: contentType(file), allowRange: true })
  } catch (error) {
    if (!(error instanceof HttpError)) throw error
    response.writeHead(404, { 'Cache-Control': 'no-store' }).end()
  }
}

function assertOwnWindow({ headers }: IncomingMessage, secret: string): void {
  const cookies = (headers.cookie ?? '').split('; ').map((cookie) => cookie.split('='))
  const given = cookies.find(([name]) => name === SECRET)?.[1]
  const isOwnPage = headers.origin === undefined || headers.origin === STUDIO_ADDRESS
  if (headers.host === HOST && isOwnPage && sameToken(given, secret)) return
  throw new HttpError(403, 'FOREIGN_CLIENT', 'This address belongs to the window of Quobrix Studio')
}

async function relay(request: IncomingMessage, response: ServerResponse, answer: Answer): Promise<void> {
  const gone = new AbortController()
  response.once('close', () => gone.abort())
  const hasBody = request.method !== 'GET' && request.method !== 'HEAD'
  const init = {
    method: request.method,
    headers: Object.entries(request.headers).map(([name, value]) => [name, String(value)]) as [
      string,
      string,
    ][],
    body: hasBody ? (Readable.toWeb(request) as ReadableStream) : undefined,
    signal: gone.signal,
    duplex: 'half',
  }
  const { status, headers, body } = await answer(
    new Request(new URL(request.url ?? '/', STUDIO_ADDRESS), init),
  )
  response.writeHead(status, Object.fromEntries(headers))
  if (body) await pipeline(Readable.fromWeb(body as never), response).catch(() => {})
  else response.end()
}
