/*
 * Runs the real studio server, page bridge and service call against a temporary folder and a small
 * local HTTP server in the service's place. Requests go out over real sockets with hand-set
 * headers, so each test can play the window or a stranger. The tests share one server, and a
 * ticket fetched with a document is what opens the bridge.
 */
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http'
import { type AddressInfo, connect as connectTo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { decodeMessage, encodeMessage } from '@quobrix/desktop-bridge/bridge-message'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { callHostedService } from './hosted-service'
import { PageBridge } from './page-bridge'
import { type StudioServer, serveStudio } from './studio-server'

const ORIGIN = 'http://quobrix.localhost'

let folder: string
let server: StudioServer
/** Stands where the account service would. */
let service: ReturnType<typeof createServer>
const asked: IncomingMessage[] = []

// The order matters: `serveStudio` hashes the scripts of `index.html` as it starts, so the pages
// must be there first, and the service must be listening before its port can go into `apiOrigin`.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quobrix-pages-'))
  await writeFile(join(folder, 'index.html'), '<title>Studio</title><script>theme()</script>')
  await writeFile(join(folder, 'code-layer.html'), 'scene')
  await writeFile(join(folder, 'film.mp4'), '0123456789')
  service = createServer((call, response) => {
    asked.push(call)
    if (call.url === '/api/moved') response.writeHead(302, { Location: 'http://elsewhere.example/' })
    else response.writeHead(201, { 'Set-Cookie': 'session=1' })
    // Sends the body back, so a test can tell from the answer that its upload arrived whole.
    call.pipe(response)
  }).listen(0, '127.0.0.1')
  await once(service, 'listening')
  const apiOrigin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  server = await serveStudio({
    pages: folder,
    bridge: new PageBridge({
      storage: async (call) => {
        if (call.op !== 'write-chunk') throw new DOMException('Not open.', 'NotAllowedError')
        // Changes each byte, so that an answer can't be mistaken for an echo of the call.
        return call.data.map((byte) => byte + 1)
      },
    }),
    callService: (path, call) =>
      callHostedService(path, call, { apiOrigin, authorization: () => ({ authorization: 'Bearer me' }) }),
  })
})
afterAll(async () => {
  await server.close()
  service.close()
  await rm(folder, { recursive: true })
})

/**
 * A function, because `server` is not set until `beforeAll` has run. It gives the one pair as
 * `quobrix-window=<secret>`.
 */
const cookie = () => Object.entries(server.cookies).map((pair) => pair.join('='))[0]!

/**
 * Asks as the studio's window unless `headers` says otherwise: they are spread last, so `{ cookie:
 * '' }` takes the right cookie away.
 */
async function ask(path: string, headers: OutgoingHttpHeaders = {}, method = 'GET', body = '') {
  const own = { host: 'quobrix.localhost', cookie: cookie(), ...headers }
  const call = request({ port: server.port, path, method, headers: own }).end(body)
  const [response] = (await once(call, 'response')) as [IncomingMessage]
  return { status: response.statusCode, headers: response.headers, body: await text(response) }
}

it.each<[string, OutgoingHttpHeaders]>([
  ['another program or user', { cookie: '' }],
  ['a guessed cookie', { cookie: 'quobrix-window=guess' }],
  ['a page elsewhere whose name leads here', { host: 'evil.example' }],
  ['a page elsewhere', { origin: 'http://evil.example' }],
  ['a sandboxed frame', { origin: 'null' }],
])('refuses %s', async (_, headers) => {
  // The check of the window comes before any routing, so a page, a file and a service call must
  // all be refused alike.
  for (const path of ['/', '/film.mp4', '/__quobrix-desktop/service/api/me']) {
    expect((await ask(path, headers)).status).toBe(403)
  }
})

// A reset raises `error` on the upgraded socket. Without the server's empty listener for it, that
// would be an uncaught exception and end the process, and the last request would get no answer.
it('goes on when a refused program breaks the connection off', async () => {
  const stranger = connectTo(server.port, '127.0.0.1')
  stranger.write('GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n')
  expect(String(await once(stranger, 'data'))).toContain('403')
  stranger.resetAndDestroy()
  expect((await ask('/')).status).toBe(200)
})

it('gives the way to the host to the document of the window alone', async () => {
  const document = await ask('/editor/7', { 'sec-fetch-dest': 'document' })
  // A path without an extension gets the index page. The client's script has to stand before the
  // page's first one, and 24 random bytes make the 32 characters of the ticket.
  expect(document.body).toMatch(/calls=storage&ticket=[\w-]{32}"><\/script><script>theme/)
  expect(document.headers['content-security-policy']).toMatch(/script-src 'self' 'wasm-unsafe-eval' 'sha256-/)
  // `empty` is what a script's `fetch` sends. Both get the page, but no ticket, and so don't
  // replace the one that the window's document holds.
  for (const destination of ['empty', 'iframe']) {
    expect((await ask('/', { 'sec-fetch-dest': destination })).body).not.toContain('ticket')
  }
})

it('serves files in ranges, and nothing outside its folder', async () => {
  // Both ends of a range count: bytes 2 to 4 of `0123456789` are `234`.
  expect(await ask('/film.mp4', { range: 'bytes=2-4' })).toMatchObject({ status: 206, body: '234' })
  expect((await ask('/film.mp4', {}, 'POST')).status).toBe(405)
  expect((await ask('/code-layer.html')).headers['permissions-policy']).toContain('microphone=()')
  // The extensions matter, since a path without one would be answered with the studio page.
  // `no-store` has to replace the year-long caching that paths below `/assets/` are given first,
  // or a missing file would stay missing.
  for (const path of ['/assets/missing.js', '/..%2f..%2fetc/hosts.txt']) {
    expect(await ask(path)).toMatchObject({ status: 404, headers: { 'cache-control': 'no-store' } })
  }
})

it('connects a document once, and carries binary data both ways', async () => {
  const { body } = await ask('/', { 'sec-fetch-dest': 'document' })
  const ticket = /ticket=([\w-]+)/.exec(body)![1]
  const connect = (given: string | undefined, headers = { cookie: cookie() }) => {
    const address = `ws://127.0.0.1:${server.port}/__quobrix-desktop/bridge?ticket=${given}`
    return new WebSocket(address, { origin: ORIGIN, headers: { host: 'quobrix.localhost', ...headers } })
  }
  // Neither attempt may use the ticket up: the first fails at the cookie before it reaches the
  // bridge, the second at the comparison. The right connection below still depends on that ticket.
  const refused = [connect(ticket, { cookie: '' }), connect('guess')]
  for (const socket of refused) expect(String(await once(socket, 'error'))).toContain('403')

  const page = connect(ticket)
  page.binaryType = 'arraybuffer'
  await once(page, 'open')
  // The same ticket again, with the right cookie: it was spent when `page` connected.
  expect(String(await once(connect(ticket), 'error'))).toContain('403')

  const call = async (content: unknown) => {
    page.send(encodeMessage({ id: 1, name: 'storage', content }))
    const [data, isBinary] = await once(page, 'message')
    return decodeMessage(isBinary ? data : String(data))
  }
  const data = new Uint8Array([1, 2, 254])
  expect(await call({ op: 'write-chunk', data })).toEqual({
    id: 1,
    name: 'done',
    content: new Uint8Array([2, 3, 255]),
  })
  // The handler throws for any other `op`; the error's name and message have to reach the page,
  // not just the fact that it failed.
  expect(await call({ op: 'list' })).toMatchObject({
    name: 'failed',
    content: { name: 'NotAllowedError', message: 'Not open.' },
  })
  page.terminate()
})

it("passes calls on with the person's sign-in, and never to another address", async () => {
  const prefix = '/__quobrix-desktop/service'
  const answer = await ask(`${prefix}/api/captions?language=de`, { origin: ORIGIN }, 'POST', 'sound')
  expect(answer).toMatchObject({ status: 201, body: 'sound' })
  expect(answer.headers['set-cookie']).toBeUndefined()
  expect(asked.at(-1)).toMatchObject({ method: 'POST', url: '/api/captions?language=de' })
  expect(asked.at(-1)!.headers).toMatchObject({ authorization: 'Bearer me' })
  expect(asked.at(-1)!.headers.cookie).toBeUndefined()
  // The service answers this path with a 302. `fetch` rejects it instead of following, which comes
  // out as the 502 for an unreachable server.
  expect((await ask(`${prefix}/api/moved`)).status).toBe(502)
  // Resolved against the service's origin, a path that begins with `//` would name another host,
  // and `/api/../admin` shortens to `/admin`. Neither begins with `/api/`, so nothing is sent.
  expect((await ask(`${prefix}//elsewhere.example/api/me`)).status).toBe(404)
  expect((await ask(`${prefix}/api/../admin`)).status).toBe(404)
})
