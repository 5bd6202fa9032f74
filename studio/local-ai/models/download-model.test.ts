/*
 * Runs real downloads against a small server on this machine that plays the hub, with a cache in
 * memory. Each test starts with an empty cache, an empty log of requests and a model of two files:
 * `config.json` with 2 bytes and no digest, and 18 bytes of weights with one. The tests change
 * what is served or already cached, then read the outcome from the model's status, the cache's
 * entries and the paths the server was asked for.
 */
import { createHash } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { LocalModelEntry } from '../records'
import { memoryCache } from './memory-cache-fixture'

const WEIGHTS = 'weights of a model'
const address = (path: string, revision = 'r1') => `${origin}/maker/model/resolve/${revision}/${path}`

const served = new Map<string, string>()
const requested: string[] = []
/**
 * The owner whose files are served; a test that changes it must set it back, as `beforeEach`
 * doesn't.
 */
let currentOwner = 'maker'
let server: Server
let origin = ''
let downloadModel: typeof import('./download-model').downloadModel
let modelStatus: typeof import('./verified-cache').modelStatus
let cache: Cache
let model: LocalModelEntry

beforeAll(async () => {
  server = createServer(({ url }, answer) => {
    const [, owner, path = ''] = /^\/(\w+)\/model\/resolve\/r1\/(.*)/.exec(url!) ?? []
    // Any other owner is redirected to the same path under the current one. It returns before the
    // log, so a followed request counts once.
    if (owner !== currentOwner) {
      answer.writeHead(307, { location: url!.replace(owner!, currentOwner) }).end()
      return
    }
    requested.push(path)
    const body = served.get(path)
    answer.writeHead(body === undefined ? 404 : 200).end(body)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // The catalogue reads this origin when it is first evaluated, so the modules are imported only
  // now that the port is known. It also drops the slash at the end.
  vi.stubEnv('VITE_MODEL_HUB_ORIGIN', `${origin}/`)
  downloadModel = (await import('./download-model')).downloadModel
  modelStatus = (await import('./verified-cache')).modelStatus
})

afterAll(() => server.close())

beforeEach(() => {
  cache = memoryCache()
  requested.length = 0
  served.clear()
  served.set('config.json', '{}').set('onnx/model.onnx', WEIGHTS)
  const sha256 = createHash('sha256').update(WEIGHTS).digest('hex')
  model = {
    id: 'clip',
    label: '',
    purpose: '',
    repository: 'maker/model',
    revision: 'r1',
    files: [
      { path: 'config.json', bytes: 2 },
      { path: 'onnx/model.onnx', bytes: WEIGHTS.length, sha256 },
    ],
  }
})

function download(report = (_loaded: number, _source: string) => {}, signal = new AbortController().signal) {
  return downloadModel(cache, model, signal, ({ loaded, source }) => report(loaded, source))
}

test('a model is downloaded once, and its files stand under their addresses', async () => {
  const reports: string[] = []
  const report = (loaded: number, source: string) => reports.push(`${loaded} ${source}`)
  await download(report)
  // 2 bytes of the config, then 2 + 18 with the weights. The second comes through however soon it
  // follows, because it reaches the full size.
  expect(reports).toEqual(['2 network', '20 network'])
  expect(await modelStatus(cache, model)).toEqual({ ready: true, cachedBytes: 20 })
  expect(await (await cache.match(address('onnx/model.onnx')))!.text()).toBe(WEIGHTS)
  await download(report)
  expect(reports.slice(2)).toEqual(['2 cache', '20 cache'])
  expect(requested).toEqual(['config.json', 'onnx/model.onnx'])
})

test('a repository that moved to another owner is followed', async () => {
  currentOwner = 'heir'
  onTestFinished(() => {
    currentOwner = 'maker'
  })
  await download()
  expect(await modelStatus(cache, model)).toMatchObject({ ready: true })
  expect(await (await cache.match(address('onnx/model.onnx')))!.text()).toBe(WEIGHTS)
})

test('a full disk is told as such', async () => {
  const put = cache.put
  // Fails at the first file already, before any of the model is kept.
  cache.put = async () => {
    throw new DOMException('Quota exceeded.', 'QuotaExceededError')
  }
  await expect(download()).rejects.toThrow('There is not enough local storage')
  cache.put = put
  await download()
  expect(await modelStatus(cache, model)).toMatchObject({ ready: true })
})

// The first has the right 18 bytes, so only the digest gives it away; the second ends after 7 of
// 18. Both fail at the end of the body, the third as soon as the count passes 18, and the 404
// before any byte is read.
test.each([
  ['another content', 'weights of a MODEL', 'did not pass verification'],
  ['too little', 'weights', 'was incomplete'],
  ['too much', `${WEIGHTS}, and more`, 'did not match its expected size'],
  ['nothing', undefined, 'Download failed (404)'],
])('%s is refused, and the next try goes on from there', async (_case, content, message) => {
  if (content === undefined) served.delete('onnx/model.onnx')
  else served.set('onnx/model.onnx', content)
  await expect(download()).rejects.toThrow(message)
  // The 2 bytes are the config, which was stored before the weights failed.
  expect(await modelStatus(cache, model)).toEqual({ ready: false, cachedBytes: 2 })
  expect(await cache.match(address('onnx/model.onnx'))).toBeUndefined()
  served.set('onnx/model.onnx', WEIGHTS)
  requested.length = 0
  await download()
  expect(requested).toEqual(['onnx/model.onnx'])
})

test('an older copy is checked instead of downloaded again', async () => {
  await cache.put(address('config.json'), new Response('{}'))
  // Stands under `main`, where only files with a digest are looked for; the config above has none
  // and is found under its own address.
  await cache.put(address('onnx/model.onnx', 'main'), new Response(WEIGHTS))
  await download()
  expect(requested).toEqual([])
  expect(await modelStatus(cache, model)).toMatchObject({ ready: true })
})

test('a copy that is no good gives way to the published file in the same run', async () => {
  // 6 bytes where 2 are expected, and below 15 where 18 are: both copies fail on their size, so
  // both files are requested.
  await cache.put(address('config.json'), new Response('<html>'))
  await cache.put(address('onnx/model.onnx', 'main'), new Response('another version'))
  await download()
  expect(requested).toEqual(['config.json', 'onnx/model.onnx'])
  expect(await modelStatus(cache, model)).toMatchObject({ ready: true })
  expect(await cache.match(address('onnx/model.onnx', 'main'))).toBeUndefined()
})

test('a stopped download leaves no part of a file', async () => {
  const ending = new AbortController()
  // Called by the first progress report, while the config is still passing through the check, so
  // not even that file is kept.
  const stop = () => ending.abort(new Error('stopped'))
  await expect(download(stop, ending.signal)).rejects.toThrow('stopped')
  expect(await modelStatus(cache, model)).toEqual({ ready: false, cachedBytes: 0 })
})
