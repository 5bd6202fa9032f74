import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { basename, join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { explainDownloaderError } from './downloader'
import { FetchRefusal } from './errors'
import { fetchMedia, safeFileName } from './fetch-media'
import { startGuardedProxy } from './guarded-proxy'
import { refusalFor } from './link-refusals'
import { isPublicAddress } from './public-addresses'
import type { FetchOptions } from './records'
import { serveSite } from './site-fixture'

afterEach(() => {
  vi.unstubAllEnvs()
})

function fetchHere(url: string, options: Partial<FetchOptions> = {}) {
  return fetchMedia({
    url,
    out: makeFolder(),
    isAllowed: () => true,
    executable: async () => undefined,
    downloaderVersion: async () => '2026.08.19',
    ...options,
  })
}

/** Writes a film, tells about it as the downloader does, and notes what it was given. */
const DOWNLOADER = `#!/usr/bin/env node
const { writeFileSync } = require('node:fs')
const args = process.argv.slice(2)
const file = args[args.indexOf('-o') + 1].replaceAll('%%', '%').replace('%(id).80s.%(ext)s', 'abc.mp4')
writeFileSync(file, 'film')
const about = { title: ' Boats ', uploader: '', channel: 'Harbour', id: 'abc', license: 'CC BY', webpage_url: 'https://v.example/abc' }
writeFileSync(file.replace('.mp4', '.info.json'), JSON.stringify(about))
writeFileSync(__dirname + '/given.json', JSON.stringify({ args, env: process.env }))
console.log('[info] Ready\\n' + file)
`

function makeProgram(source: string): string {
  const program = join(makeFolder(), 'downloader')
  writeFileSync(program, source, { mode: 0o755 })
  return program
}

it.each([
  ['harbour', 'harbour is not a link'],
  ['ftp://a.example/x.mp4', /not ftp:$/],
  ['file:///etc/passwd', /not file:$/],
  ['https://me@a.example/', 'Links with a sign-in'],
  ['https://WWW.netflix.com/title', /^netflix\.com protects/],
  ['https://open.spotify.com./track', /^spotify\.com protects/],
  ['https://music.apple.com/x', /^music\.apple\.com protects/],
  ['https://notnetflix.com/', undefined],
  ['https://apple.com/', undefined],
])('judges the link %s', (link, reason) => {
  if (reason === undefined) expect(refusalFor(link)).toBeUndefined()
  else expect(refusalFor(link)).toMatch(reason)
})

it.each([
  ['93.184.215.14', true],
  ['172.32.0.1', true],
  ['2606:4700::1111', true],
  ['64:ff9b::5db8:d70e', true],
  ['0.0.0.0', false],
  ['10.1.2.3', false],
  ['100.100.1.1', false],
  ['127.9.9.9', false],
  ['169.254.169.254', false],
  ['172.31.255.255', false],
  ['192.168.0.1', false],
  ['::', false],
  ['::1', false],
  ['::ffff:127.0.0.1', false],
  ['::ffff:7f00:1', false],
  ['64:ff9b::a9fe:a9fe', false],
  ['fd00::1', false],
  ['fe80::1', false],
  ['localhost', false],
])('knows whether %s is public: %s', (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic)
})

it.each([
  ['https://a.example/My%20Clip%20(final).MOV', '', 'My-Clip-final.mov'],
  ['https://a.example/', 'video/mp4', 'download.mp4'],
  ['https://a.example/%ZZ', 'image/png', 'download.png'],
  ['https://a.example/..%2F..%2Fetc', 'audio/mpeg', 'download.mp3'],
  ['https://a.example/film.php', 'video/webm', 'film.webm'],
])('names the file of %s', (url, type, name) => {
  expect(safeFileName(url, type)).toBe(name)
})

it('downloads a media file as it is, with what its server states', async () => {
  const site = await serveSite({
    '/go': (_, response) => response.writeHead(307, { Location: '/boat' }).end(),
    '/boat': ({ method }, response) => {
      const headers = { 'Content-Type': 'video/mp4; a=b', Link: '<https://cc.example/by>; rel="license"' }
      response.writeHead(200, headers).end(method === 'HEAD' ? undefined : 'film')
    },
  })
  const { file, provenance } = await fetchHere(`${site.url}/go`)
  expect([basename(file), readFileSync(file, 'utf8')]).toEqual(['boat.mp4', 'film'])
  expect(provenance).toMatchObject({
    sourceUrl: `${site.url}/go`,
    title: 'boat.mp4',
    license: 'https://cc.example/by',
    via: 'HTTP',
  })
})

it('leaves closed, endless and too large files alone', async () => {
  const site = await serveSite({
    '/closed.mp4': (_, response) => response.writeHead(403).end(),
    '/large.mp4': ({ method }, response) => {
      response.writeHead(200, { 'Content-Type': 'video/mp4', 'Content-Length': 3 * 1024 ** 3 })
      if (method === 'HEAD') response.end()
      else response.write('film')
    },
    '/endless.mp4': ({ method }, response) => {
      response.writeHead(200, { 'Content-Type': 'video/mp4' }).write('film')
      if (method === 'HEAD') response.end()
    },
    '/round': (_, response) => response.writeHead(302, { Location: '/round' }).end(),
  })
  await expect(fetchHere(`${site.url}/closed.mp4`)).rejects.toBeInstanceOf(FetchRefusal)
  expect(site.asked).toEqual(['HEAD /closed.mp4'])
  await expect(fetchHere(`${site.url}/large.mp4`)).rejects.toThrow('The file is larger than 2 GiB.')
  const out = makeFolder()
  const stopped = fetchHere(`${site.url}/endless.mp4`, { out, signal: AbortSignal.timeout(300) })
  await expect(stopped).rejects.toThrow('The fetch was stopped.')
  expect(readdirSync(out)).toEqual([])
  await expect(fetchHere(`${site.url}/round`)).rejects.toThrow('yt-dlp is not available')
})

it('opens no address of this computer or its network, however it is led there', async () => {
  const site = await serveSite({
    '/inward.mp4': (_, response) => response.writeHead(302, { Location: 'http://[::1]/x.mp4' }).end(),
    '/protected.mp4': (_, response) => response.writeHead(302, { Location: 'https://netflix.com/x' }).end(),
  })
  const { port } = new URL(site.url)
  for (const host of ['127.0.0.1', 'localhost', '0x7f.1', '[::ffff:127.0.0.1]']) {
    const link = fetchHere(`http://${host}:${port}/inward.mp4`, { isAllowed: undefined })
    await expect(link).rejects.toThrow('is an address of this computer')
  }
  expect(site.asked).toEqual([])
  const isAllowed = (address: string) => address === '127.0.0.1'
  await expect(fetchHere(`${site.url}/inward.mp4`, { isAllowed })).rejects.toThrow('::1 is an address')
  await expect(fetchHere(`${site.url}/protected.mp4`)).rejects.toThrow('netflix.com protects')
})

it('lets the downloader find the media of a page, without secrets and past no check', async () => {
  vi.stubEnv('QUOBRIX_SESSION_COOKIE', 'secret')
  vi.stubEnv('NO_PROXY', '*')
  const site = await serveSite({ '/watch?v=-x': '<video></video>' })
  const program = makeProgram(DOWNLOADER)
  const out = join(makeFolder({ '50%(id)s/a': '' }), '50%(id)s')
  const url = `${site.url}/watch?v=-x`
  const executable = async (name: string) => (name === 'yt-dlp' ? program : undefined)
  const { file, provenance } = await fetchHere(url, { out, executable, maxHeight: 720 })
  expect(file).toBe(join(out, 'abc.mp4'))
  expect(readdirSync(out)).toEqual(['a', 'abc.mp4'])
  expect(provenance).toMatchObject({
    sourceUrl: 'https://v.example/abc',
    site: 'v.example',
    title: 'Boats',
    sourceId: 'abc',
    license: 'CC BY',
    via: 'yt-dlp 2026.08.19',
  })
  expect(provenance.author).toBeUndefined()
  const { args, env } = JSON.parse(readFileSync(join(program, '..', 'given.json'), 'utf8'))
  expect(args.slice(-2)).toEqual(['--', url])
  expect(args).toContain('b[height<=720][ext=mp4]/b[ext=mp4]/b')
  expect([env.QUOBRIX_SESSION_COOKIE, env.NO_PROXY]).toEqual([undefined, undefined])

  const lost = makeProgram('#!/bin/sh\necho /etc/passwd\n')
  await expect(fetchHere(url, { executable: async () => lost })).rejects.toThrow('without saying where')
  const large = makeProgram(
    '#!/bin/sh\necho "[download] File is larger than max-filesize (3 > 2). Aborting."\n',
  )
  await expect(fetchHere(url, { executable: async () => large })).rejects.toThrow('larger than 2 GiB')
})

it.each([
  [
    'WARNING: x\nERROR: [a] 1: Sign in to confirm you’re not a bot',
    /bot check for this media \(\[a\] 1: Sign in/,
    true,
  ],
  ['ERROR: This video is DRM protected', /DRM-protected/, true],
  ['ERROR: Members-only content', /wants a sign-in/, true],
  ['ERROR: Unsupported URL: https://a.example', /use quobrix capture/, false],
  ['Traceback\nKeyError: 1', /could not fetch it: KeyError: 1$/, false],
])('explains %j', (output, message, isRefusal) => {
  const error = explainDownloaderError(output)
  expect(error.message).toMatch(message)
  expect(error instanceof FetchRefusal).toBe(isRefusal)
})

it('answers programs that ask for an inner address with nothing, and remembers it', async () => {
  const site = await serveSite({ '/': 'secret' })
  const { host, port } = new URL(site.url)
  const proxy = await startGuardedProxy(isPublicAddress)
  const ask = (options: object) =>
    new Promise((ended) => {
      const asked = request(proxy.url, options)
      asked.on('response', () => ended('answered')).on('connect', () => ended('connected'))
      asked.on('error', () => ended('cut off')).end()
    })
  expect(await ask({ path: `${site.url}/`, headers: { host } })).toBe('cut off')
  expect(await ask({ method: 'CONNECT', path: `localhost:${port}` })).toBe('cut off')
  expect(proxy.failureFor('localhost')).toBeInstanceOf(FetchRefusal)
  expect(site.asked).toEqual([])
  await proxy.close()
})
