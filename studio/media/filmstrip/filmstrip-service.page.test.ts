/*
 * Runs the filmstrip service in a browser, against a test workspace and a generated film of 50
 * seconds at 4 frames a second. The film's frames carry readable numbers, so the tests can compare
 * the second a picture really shows with its index. The service is one shared object whose memory
 * is emptied before each test, whereas stored pictures last, so a test must not reuse the media id
 * of another.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import type { Filmstrip } from '../records'
import { filmstripService } from './filmstrip-service'
import { readStoredStrip } from './stored-strips'
import { makeFrame, StripMemory } from './strip-memory'
import { extractFramesFromVideoElement } from './video-element-frames'

const FPS = 4
const SECONDS = 50

let film: File

beforeAll(async () => {
  await openTestWorkspace()
  film = await makeTestVideo({ width: 160, height: 90, fps: FPS, frames: SECONDS * FPS, format: 'mp4' })
})

beforeEach(() => {
  filmstripService.dispose()
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})

function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  return url
}

/** The second that each frame really shows. */
function shownSeconds(strip: Filmstrip): Promise<number[]> {
  return Promise.all(
    strip.frames.map(async (frame) => {
      const bitmap = await filmstripService.createFrameBitmap(frame)
      // Frame 12 at 4 frames a second is second 3; a fraction would mean that a neighbouring frame
      // was taken.
      const seconds = readFrameNumber(bitmap)! / FPS
      bitmap.close()
      return seconds
    }),
  )
}

const indicesOf = (strip: Filmstrip) => strip.frames.map(({ index }) => index)
const allSeconds = Array.from({ length: SECONDS }, (_, second) => second)

it('shows the moment of each second, and later finds it in storage', async () => {
  const states: Filmstrip[] = []
  filmstripService.subscribe('film', (strip) => states.push(strip))
  const strip = await filmstripService.getFilmstrip('film', addressOf(film), SECONDS)
  expect(strip).toMatchObject({ isComplete: true, isExtracting: false, progress: 100 })
  expect(await shownSeconds(strip)).toEqual(allSeconds)
  expect(states.at(-1)).toBe(strip)
  expect(states[0]).toMatchObject({ isExtracting: true, progress: 0 })
  // The totals live as long as the module and `dispose` leaves them, so these exact counts need
  // this test to run first.
  expect(filmstripService.getMetrics().totals).toMatchObject({ started: 1, completed: 1 })

  // The strip resolves before its completion is stored, hence the wait. Afterwards nothing but
  // storage can supply the frames, as the next address leads nowhere.
  await vi.waitFor(async () => expect((await readStoredStrip('film'))?.isComplete).toBe(true))
  filmstripService.dispose()
  const stored = await filmstripService.getFilmstrip('film', 'blob:gone', SECONDS)
  expect(stored.isComplete).toBe(true)
  expect(await shownSeconds(stored)).toEqual(allSeconds)
})

it('takes more wanted frames in while it runs, and later adds what is missing', async () => {
  const src = addressOf(film)
  const ask = (...targetFrameIndices: number[]) =>
    filmstripService.getFilmstrip('clips', src, SECONDS, undefined, null, { targetFrameIndices })
  // Both calls share one load from storage. The first then starts with 3 and 9; the second finds
  // it running and adds 30, so both get one strip.
  const [first, second] = await Promise.all([ask(3, 9), ask(30, 9)])
  expect(indicesOf(first)).toEqual([3, 9, 30])
  expect(second).toBe(first)
  // The strip is complete for what was asked earlier, so it comes back at once and 48 follows.
  const growing = await ask(48)
  expect(growing).toMatchObject({ isExtracting: true, frames: first.frames })
  await vi.waitFor(() => {
    const strip = filmstripService.getFromCacheSync('clips')!
    expect([strip.isExtracting, indicesOf(strip)]).toEqual([false, [3, 9, 30, 48]])
  })
  const priority = { startIndex: 20, endIndex: 22 }
  // The call for 49 starts an extraction; the default request, resumed right after, takes it over
  // with its targets and frames.
  const [more, whole] = await Promise.all([
    ask(49),
    filmstripService.getFilmstrip('clips', src, SECONDS, undefined, priority),
  ])
  expect(more.isExtracting).toBe(true)
  expect(indicesOf(whole)).toEqual(allSeconds)
})

it('has a stretch ready before it is looked at', async () => {
  // Floor and ceiling turn this window into 4 to 7, with the end left out.
  await filmstripService.prewarmPriorityWindow('proxy', film, SECONDS, { startTime: 4.2, endTime: 6.5 })
  const strip = filmstripService.getFromCacheSync('proxy')!
  expect(await shownSeconds(strip)).toEqual([4, 5, 6])
})

it('ends its work for a medium that is cleared, and keeps nothing', async () => {
  const made = filmstripService.getFilmstrip('deleted', addressOf(film), SECONDS)
  const seen = vi.fn<(strip: Filmstrip) => void>()
  filmstripService.subscribe('deleted', seen)
  // The clearing has to hit an extraction that has already brought frames, not one still waiting.
  await vi.waitFor(() => expect(seen.mock.lastCall?.[0].frames.length).toBeGreaterThan(0))
  const cleared = filmstripService.clearMedia('deleted')
  await expect(made).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }))
  await cleared
  // Gives a late frame or write time to turn up, if one slipped past the clearing.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(seen.mock.lastCall?.[0].frames).toEqual([])
  expect(filmstripService.getFromCacheSync('deleted')).toBeNull()
  expect(await readStoredStrip('deleted')).toBeNull()
})

it('keeps what somebody asks for while the medium is still being cleared', async () => {
  const src = addressOf(film)
  const ask = () =>
    filmstripService.getFilmstrip('cleared', src, SECONDS, undefined, null, { targetFrameIndices: [3] })
  const storedIndices = async () => (await readStoredStrip('cleared'))?.pictures.map(({ index }) => index)
  await ask()
  await vi.waitFor(async () => expect(await storedIndices()).toEqual([3]))
  // `clearMedia` runs up to its first wait before `ask` begins, so the new request meets a fresh
  // medium and waits for the deletion. Otherwise the deletion could take the new picture with it.
  const [, anew] = await Promise.all([filmstripService.clearMedia('cleared'), ask()])
  expect(indicesOf(anew)).toEqual([3])
  await vi.waitFor(async () => expect(await storedIndices()).toEqual([3]))
})

it('settles without frames when nothing can read the file, and goes on with the next', async () => {
  const broken = filmstripService.getFilmstrip('broken', addressOf(new Blob(['no film'])), 10)
  const next = filmstripService.getFilmstrip('next', addressOf(film), SECONDS, undefined, null, {
    targetFrameIndices: [7],
  })
  // The failure of the last way settles the strip with progress 0 instead of rejecting, and frees
  // the place for the next one.
  expect(await broken).toEqual({ frames: [], isComplete: false, isExtracting: false, progress: 0 })
  expect(await shownSeconds(await next)).toEqual([7])
})

it('gets the same frames from the player of the browser', async () => {
  const seconds: number[] = []
  const src = addressOf(film)
  await extractFramesFromVideoElement(src, [12, 0, 49], new AbortController().signal, ({ bitmap }) => {
    seconds.push(readFrameNumber(bitmap)! / FPS)
  })
  expect(seconds).toEqual([12, 0, 49])
})

it('stays within its memory: what nobody looks at loses its pictures first', async () => {
  const memory = new StripMemory()
  const bitmap = () => createImageBitmap(new ImageData(1, 1))
  const seen = vi.fn<(strip: Filmstrip) => void>()
  memory.subscribe('watched', seen)
  for (const mediaId of ['watched', 'old', 'new']) {
    const frames = [
      makeFrame(0, new Blob(['jpeg']), await bitmap()),
      makeFrame(1, new Blob(['jpeg']), await bitmap()),
    ]
    memory.put(mediaId, { frames, isComplete: true, isExtracting: false, progress: 100 })
  }
  const hasBitmaps = () =>
    ['watched', 'old', 'new'].map((mediaId) => memory.get(mediaId)!.frames.every(({ bitmap }) => bitmap))
  // Six decoded frames count 57,600 bytes each, however small the bitmap: 345,600 together.
  expect(memory.bytes).toBe(6 * 57_600)
  memory.shrinkTo(6 * 57_600)
  expect(hasBitmaps()).toEqual([true, true, true])
  // This budget of 288,000 is one frame short. `old` gives up its bitmaps; `watched` was put in
  // earlier still, but has a listener.
  memory.shrinkTo(5 * 57_600)
  expect(hasBitmaps()).toEqual([true, false, true])
  memory.shrinkTo(100)
  expect(hasBitmaps()).toEqual([false, false, false])
  // What remains is the encoded pictures, 4 bytes for each `jpeg`.
  expect(memory.bytes).toBe(6 * 4)
  expect(seen.mock.lastCall?.[0]).toBe(memory.get('watched'))
  memory.clear()
  expect(memory.bytes).toBe(0)
})
