/*
 * Runs the proxy service against a real test workspace with small generated films, and checks both
 * the status told to the library and the pictures in the finished copies. Films carry a readable
 * frame number, so a test can ask which frame the proxy shows at a given time. The workspace and
 * the service's state last through the whole file, which is why each test uses media ids and keys
 * of its own.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  CanvasSource,
  Input,
  Output,
  QUALITY_HIGH,
  WebMOutputFormat,
} from 'mediabunny'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import {
  createCacheFileAccess,
  currentWorkspaceScope,
  readScopedFile,
} from '@/storage/workspace/storage-scope'
import { VideoFrameExtractor } from '../frames/frame-extractor'
import { retimeFilm } from '../frames/retimed-film-fixture'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { proxyService, resolveProxyUrl } from './proxy-manager'
import { proxyPath } from './stored-proxies'

const stateOf = (mediaId: string) => MediaLibraryStore.getState().proxyStatus[mediaId]
/**
 * Encoding takes real time, so the status is polled every 20 ms for up to 20 seconds.
 */
const settled = (mediaId: string, status: string) =>
  vi.waitFor(() => expect(stateOf(mediaId)).toBe(status), { timeout: 20_000, interval: 20 })

beforeAll(async () => {
  await openTestWorkspace()
})
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})
// A test that fails while playing would otherwise hold back background jobs in the next one.
afterEach(() => PlaybackStore.getState().pause())

/** The frame that the proxy shows at a moment of its source. */
async function frameAt(mediaId: string, seconds: number): Promise<number | null> {
  const extractor = new VideoFrameExtractor('clip', resolveProxyUrl(mediaId)!)
  await extractor.init()
  const context = new OffscreenCanvas(160, 160).getContext('2d')!
  await extractor.drawFrame(context, seconds, 0, 0, 160, 160)
  extractor.dispose()
  return readFrameNumber(context.canvas)
}

async function sizeOf(mediaId: string): Promise<number[]> {
  const video = ObjectUrlRegistry.blobOf(resolveProxyUrl(mediaId)!)!
  const input = new Input({ source: new BlobSource(video), formats: ALL_FORMATS })
  const track = (await input.getPrimaryVideoTrack())!
  const size = [await track.getDisplayWidth(), await track.getDisplayHeight()]
  input.dispose()
  return size
}

it('makes one small copy for media of equal content and keeps it in the workspace too', async () => {
  const film = await makeTestVideo({ width: 1280, height: 720, fps: 10, frames: 6, format: 'mp4' })
  // Only the key ties the twin to the film; no proxy is ever asked for under its own id.
  proxyService.setProxyKey('twin', 'content')
  proxyService.generateProxy('film', async () => film, 1280, 720, 'content')
  // Read without waiting: the status has to be set before generateProxy returns.
  expect([stateOf('film'), stateOf('twin'), resolveProxyUrl('film')]).toEqual([
    'generating',
    'generating',
    null,
  ])
  await settled('film', 'ready')

  expect(resolveProxyUrl('twin')).toBe(resolveProxyUrl('film'))
  // Both sides shrink by the same factor: 1280 × 0.75 is 960 and 720 × 0.75 is 540.
  expect(await sizeOf('film')).toEqual([960, 540])
  // At 10 frames a second, frame 4 stands from 0.4 to 0.5, so it is the one shown at 0.45.
  expect([await frameAt('film', 0), await frameAt('film', 0.45)]).toEqual([0, 4])

  const workspace = createCacheFileAccess(currentWorkspaceScope())
  const copy = async (name: string) => (await workspace.read(['proxies', 'content', name]))!
  // The copy in the workspace is written after the status turns ready, so reading it is tried
  // until it succeeds.
  const meta = await vi.waitFor(async () => JSON.parse(await (await copy('meta.json')).text()))
  // Both keys exist in the workspace alone, so loading has to bring them over from there. They
  // differ in the version of their meta.json, and the one with version 3 has to be refused.
  await workspace.write(['proxies', 'moved', 'proxy.mp4'], await copy('proxy.mp4'))
  await workspace.writeJson(['proxies', 'moved', 'meta.json'], meta)
  await workspace.write(['proxies', 'old', 'proxy.mp4'], await copy('proxy.mp4'))
  await workspace.writeJson(['proxies', 'old', 'meta.json'], { ...meta, version: 3 })
  proxyService.setProxyKey('moved', 'moved')
  proxyService.setProxyKey('old', 'old')
  await proxyService.loadExistingProxies(['moved', 'old'])
  // The refused one has no status at all, since setting a first key without a proxy or a job tells
  // the library nothing.
  expect([stateOf('moved'), stateOf('old')]).toEqual(['ready', undefined])
  expect(await frameAt('moved', 0.45)).toBe(4)
  expect(await readScopedFile(currentWorkspaceScope(), proxyPath('old', 'proxy.mp4'))).toBeNull()

  const earlier = resolveProxyUrl('film')
  // Addresses are counted by key: film and twin share one, and moved has the other.
  expect(await proxyService.refreshAllBlobUrls()).toBe(2)
  expect(resolveProxyUrl('film')).not.toBe(earlier)

  await proxyService.deleteProxy('film')
  expect([stateOf('twin'), resolveProxyUrl('twin')]).toEqual(['idle', null])
  expect(await workspace.read(['proxies', 'content', 'proxy.mp4'])).toBeNull()
  // Loading again shows that no stored copy is left to bring the proxy back.
  await proxyService.loadExistingProxies(['film'])
  expect(stateOf('film')).toBe('idle')
})

it('shows a turned film that begins late as its source does', async () => {
  const film = await makeTestVideo({
    width: 320,
    height: 160,
    fps: 10,
    frames: 6,
    format: 'mp4',
    sound: true,
  })
  // Frame 1 stands from 0.4 and frame 4 from 0.7, which gives the 1 and 4 expected at 0.45 and
  // 0.75. A proxy moved to begin at 0 would show later frames there.
  const times = [0.3, 0.4, 0.5, 0.6, 0.7, 0.8]
  const late = await retimeFilm(film, { times })
  const turned = await retimeFilm(film, { rotation: 90 })
  proxyService.generateProxy('late', async () => late, 320, 160, 'late')
  // The size 0 × 0 makes the proxy take the film's own, which after a quarter turn is 160 × 320.
  proxyService.generateProxy('turned', async () => turned, 0, 0, 'turned')
  await settled('turned', 'ready')
  expect([await frameAt('late', 0.45), await frameAt('late', 0.75)]).toEqual([1, 4])
  expect(await sizeOf('turned')).toEqual([160, 320])
})

it('works on two films at once, for the person first, and in the background only while nothing plays', async () => {
  const begun: string[] = []
  // Each source stays pending until the test answers it, so the test decides how long a job holds
  // its place.
  const answers = new Map<string, (file: null) => void>()
  const ask = (key: string, priority: 'user' | 'background') =>
    proxyService.generateProxy(
      key,
      () => {
        begun.push(key)
        return new Promise((resolve) => answers.set(key, resolve))
      },
      10,
      10,
      key,
      { priority },
    )
  const finish = async (key: string) => {
    // Null means that the source can't be had, so the job ends in an error before any film is
    // encoded.
    answers.get(key)!(null)
    await settled(key, 'error')
  }
  PlaybackStore.getState().play()
  ask('later', 'background')
  ask('wished', 'background')
  ask('first', 'user')
  ask('second', 'user')
  ask('dropped', 'user')
  // The two places go to first and second. The background jobs were asked for earlier but wait for
  // playback to stop, and dropped waits for a place.
  expect(begun).toEqual(['first', 'second'])
  // Asking again as a person moves wished behind dropped. With dropped cancelled, it is next when
  // second gives up its place.
  ask('wished', 'user')
  proxyService.cancelProxy('dropped')
  expect(stateOf('dropped')).toBe('idle')
  proxyService.cancelProxy('second')
  await vi.waitFor(() => expect(begun).toEqual(['first', 'second', 'wished']))
  await finish('first')
  await finish('wished')
  // Both places are free by now, so only the playback holds it back.
  expect(begun).not.toContain('later')
  PlaybackStore.getState().pause()
  await vi.waitFor(() => expect(begun.at(-1)).toBe('later'))
  await finish('later')
  // Ending a cancelled job must not turn its status into an error afterwards.
  expect([stateOf('second'), stateOf('dropped')]).toEqual(['idle', 'idle'])
})

it('tells the library at once of all that are begun together', async () => {
  const ids = Array.from({ length: 60 }, (_, at) => `one of many ${at}`)
  const heard = vi.fn()
  const stopListening = MediaLibraryStore.subscribe(heard)
  proxyService.beginTogether(() => {
    // These sources never answer, so two jobs stay running and the other 58 stay waiting.
    for (const id of ids) proxyService.generateProxy(id, () => new Promise(() => {}), 10, 10, id)
  })
  expect(heard).toHaveBeenCalledOnce()
  expect(ids.map(stateOf)).toEqual(ids.map(() => 'generating'))
  stopListening()
  // Frees both places again for the next test.
  for (const id of ids) proxyService.cancelProxy(id)
  expect(ids.map(stateOf)).toEqual(ids.map(() => 'idle'))
})

it('keeps what is transparent', async () => {
  const canvas = new OffscreenCanvas(64, 64)
  const context = canvas.getContext('2d')!
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() })
  const pictures = new CanvasSource(canvas, { codec: 'vp9', quality: QUALITY_HIGH, alpha: 'keep' })
  output.addVideoTrack(pictures)
  await output.start()
  // The first picture fills the left half, the second the right half, each for 0.1 seconds.
  for (const [frame, x] of [0, 32].entries()) {
    context.clearRect(0, 0, 64, 64)
    context.fillRect(x, 0, 32, 64)
    await pictures.add(frame / 10, 0.1)
  }
  await output.finalize()
  const film = new File([(output.target as BufferTarget).buffer!], 'clear.webm', { type: 'video/webm' })
  proxyService.generateProxy('clear', async () => film, 64, 64, 'clear')
  await settled('clear', 'ready')

  const extractor = new VideoFrameExtractor('clip', resolveProxyUrl('clear')!)
  await extractor.init()
  const target = new OffscreenCanvas(64, 64).getContext('2d')!
  // 0.15 lies in the second picture, where the left half is clear again. A proxy that failed to
  // clear its canvas would still show the first picture there.
  await extractor.drawFrame(target, 0.15, 0, 0, 64, 64)
  extractor.dispose()
  const alphaAt = (x: number) => target.getImageData(x, 32, 1, 1).data[3]!
  // Lossy encoding shifts alpha a little, so the limits leave some room around 0 and 255.
  expect(alphaAt(8)).toBeLessThan(12)
  expect(alphaAt(56)).toBeGreaterThan(243)
})
