/*
 * Checks what the harness serves and what it refuses, over real local ports and through a
 * browser's routing. The tests share one set of files: a built page, a media file beside it and a
 * text file that must not get out. Requests to the servers are sent by hand, so that odd paths and
 * headers arrive unchanged.
 */
import { symlinkSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { describe, expect, it, onTestFinished } from 'vitest'
import type { BrowserContext, Route } from '../records'
import { createMediaServer } from './media-server'
import { createHarnessServer, routedHarness } from './server'
import { makeFolder } from './workspace-fixture'

const PAGE = '<p>page</p>'

function makeFiles() {
  // The upper-case extension is deliberate: the type still has to come out as video/mp4.
  const folder = makeFolder({
    'dist/headless.html': PAGE,
    'dist/assets/page.js': 'run()',
    'clip.MP4': '0123456789',
    'secret.txt': 'secret',
  })
  // The link lies inside the served folder while its target lies outside, so a check of the path
  // alone wouldn't notice it.
  symlinkSync(join(folder, 'secret.txt'), join(folder, 'dist/link.txt'))
  const resolveMedia = (id: string) => (id === 'clip' ? join(folder, 'clip.MP4') : undefined)
  return { distDir: join(folder, 'dist'), resolveMedia }
}

/** Sends the path as it is written; a client of higher level would tidy it up. */
async function get(
  base: string,
  path: string,
  { method = 'GET', headers = {} }: { method?: string; headers?: Record<string, string> } = {},
) {
  // Only the port is taken from the base, so a test can send any Host header it likes.
  const { port } = new URL(base)
  return new Promise<{ status?: number; headers: NodeJS.Dict<string | string[]>; body: string }>(
    (resolve, reject) => {
      request({ host: '127.0.0.1', port, path, method, headers }, async (response) => {
        resolve({ status: response.statusCode, headers: response.headers, body: await text(response) })
      })
        .on('error', reject)
        .end()
    },
  )
}

describe('the harness server', () => {
  async function start() {
    const server = await createHarnessServer(makeFiles())
    // Each call starts a server of its own, which is closed even when the test fails.
    onTestFinished(server.close)
    return server.base
  }

  it.each([
    ['/', 200, PAGE],
    ['/headless.html?a=1#b', 200, PAGE],
    ['/media/clip', 200, '0123456789'],
    ['/media/other', 404, 'media not found'],
    ['/media/a%2Fb', 400, 'media id must be a single path component'],
    ['/media/..', 400, 'media id must be a single path component'],
    ['/assets/', 404, 'not found'],
    ['/%2e%2e/secret.txt', 403, 'Path is outside the allowed root'],
    ['/assets/../../secret.txt', 403, 'Path is outside the allowed root'],
    ['/link.txt', 403, 'Symlink target is outside the allowed root'],
    ['/%zz', 400, 'Malformed URL encoding'],
    ['/favicon.ico', 204, ''],
  ])('answers %s with %i', async (path, status, body) => {
    const answer = await get(await start(), path)
    expect(answer).toMatchObject({ status, body })
    // Refusals and the empty favicon answer carry the header as well, not just the pages.
    expect(answer.headers['cross-origin-embedder-policy']).toBe('require-corp')
  })

  it('gives media in ranges and pages whole', async () => {
    const base = await start()
    const headers = { range: 'bytes=2-4' }
    // Both ends of a range are included, so 2-4 is three bytes.
    expect(await get(base, '/media/clip', { headers })).toMatchObject({
      status: 206,
      body: '234',
      headers: { 'content-range': 'bytes 2-4/10', 'content-type': 'video/mp4' },
    })
    expect(await get(base, '/media/clip', { headers, method: 'HEAD' })).toMatchObject({
      status: 206,
      body: '',
      headers: { 'content-length': '3' },
    })
    // Ten bytes end at offset 9, so a range from 10 on can't be met, and the answer tells the real
    // size.
    expect(await get(base, '/media/clip', { headers: { range: 'bytes=10-' } })).toMatchObject({
      status: 416,
      headers: { 'content-range': 'bytes */10' },
    })
    // The same header has no effect on a page.
    expect(await get(base, '/', { headers })).toMatchObject({ status: 200, body: PAGE })
  })

  it('refuses names that point at this machine, and writes', async () => {
    const base = await start()
    // The connection does reach this machine, but the Host header names another one, and that is
    // what decides.
    const foreign = await get(base, '/media/clip', { headers: { host: 'attacker.example' } })
    expect(foreign.status).toBe(403)
    expect(await get(base, '/', { method: 'POST' })).toMatchObject({
      status: 405,
      headers: { allow: 'GET, HEAD' },
    })
  })
})

it('opens the media of a development page to that page alone', async () => {
  const { resolveMedia } = makeFiles()
  const origin = 'http://localhost:5173'
  const server = await createMediaServer(resolveMedia, { allowedOrigin: origin })
  onTestFinished(server.close)
  // The address holds more than the id, as the 404 for a plain /clip below shows, so it has to
  // come from the server.
  const path = new URL(server.url('clip')).pathname
  expect(await get(server.base, path, { headers: { origin } })).toMatchObject({
    status: 200,
    headers: { 'access-control-allow-origin': origin },
  })
  expect((await get(server.base, path, { headers: { origin: 'https://attacker.example' } })).status).toBe(403)
  expect((await get(server.base, '/clip')).status).toBe(404)
})

it('answers the same through the browser where no port may be opened', async () => {
  const { route, harnessUrl, mediaUrl } = routedHarness(makeFiles())
  let answerRoute: ((route: Route) => Promise<void>) | undefined
  // This context does nothing but keep the handler, which `ask` then calls as a browser would.
  await route({
    async route(_, answer) {
      answerRoute = answer
    },
  } as BrowserContext)
  const ask = async (url: string, headers: Record<string, string> = {}) => {
    let answer: unknown
    // The body is turned into text, so that buffers and strings compare alike.
    await answerRoute?.({
      request: () => ({ url: () => url, headers: () => headers }),
      async fulfill(given) {
        answer = { ...given, body: String(given.body ?? '') }
      },
    })
    return answer
  }
  expect(await ask(harnessUrl)).toMatchObject({ status: 200, body: PAGE })
  // A range without a start counts from the end: the last two of the ten bytes.
  expect(await ask(mediaUrl('clip'), { range: 'bytes=-2' })).toMatchObject({ status: 206, body: '89' })
  // Here each of these paths gets a plain 404, where the server tells 400 and 403 apart. The
  // encoded slash keeps the URL class from resolving the dots, so the handler gets them as
  // written.
  for (const path of ['%2e%2e%2fsecret.txt', 'link.txt', 'assets', 'media/a%2Fb', '%zz']) {
    expect(await ask(new URL(path, harnessUrl).href), path).toMatchObject({ status: 404 })
  }
})
