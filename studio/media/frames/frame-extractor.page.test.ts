/*
 * Reads films through `VideoFrameExtractor` and compares the number painted into each picture with
 * the one expected at that time. The films cover steady and varying rates, late starts, rotation,
 * odd sizes, hanging decoders and damaged data. `open` notes every extractor so that the hook
 * after each test can dispose of it and then wait until no decoded frame is left open. A test
 * therefore also fails when the extractor leaks frames.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import bFrames from '../fixtures/b-frames.mp4?url'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { watchDecodedFrames } from './decoded-frames-fixture'
import { VideoFrameExtractor } from './frame-extractor'
import { retimeFilm } from './retimed-film-fixture'

const SIZE = { width: 64, height: 36 }

const decoded = watchDecodedFrames()
const opened: { extractor: VideoFrameExtractor; url: string }[] = []

beforeEach(() => {
  // Keeps expected complaints out of the output; the test of damaged files reads the calls of this
  // spy.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

afterEach(async () => {
  // `splice` empties the list while it is walked, so the next test starts without old extractors.
  for (const { extractor, url } of opened.splice(0)) {
    extractor.dispose()
    ObjectUrlRegistry.unregister(url)
  }
  await vi.waitFor(() => expect(decoded.countOpen()).toBe(0))
})

/**
 * The result of `init` is not checked, so that files which cannot be opened get through as well.
 */
async function open(film: Blob): Promise<VideoFrameExtractor> {
  const url = URL.createObjectURL(film)
  ObjectUrlRegistry.register(url, film)
  const extractor = new VideoFrameExtractor('clip', url)
  opened.push({ extractor, url })
  await extractor.init()
  return extractor
}

const context = new OffscreenCanvas(32, 32).getContext('2d', { willReadFrequently: true })!

/** The number of the frame on screen; null when none was drawn. */
async function frameAt(extractor: VideoFrameExtractor, seconds: number): Promise<number | null> {
  // Otherwise the number of an earlier picture could be read when nothing is drawn.
  context.clearRect(0, 0, 32, 32)
  if (!(await extractor.drawFrame(context, seconds, 0, 0, 32, 32))) return null
  return readFrameNumber(context.canvas)
}

const rates = [30, 25, 24_000 / 1001]
const films = rates.flatMap((fps) => (['mp4', 'webm'] as const).map((format) => [fps, format] as const))

describe.each(films)('a film of %d frames a second as %s', (fps, format) => {
  it('reads every frame forward, backward and at random', async () => {
    const frames = 32
    const extractor = await open(await makeTestVideo({ ...SIZE, fps, frames, format }))
    const all = Array.from({ length: frames }, (_, frame) => frame)
    // The seed makes the order the same on every run. Frames may occur twice in it.
    const random = seededRandom(fps)
    const shuffled = Array.from({ length: 12 }, () => Math.floor(random() * frames))
    // One extractor reads all three orders, so each starts from the state that the one before has
    // left.
    for (const order of [all, all.toReversed().slice(0, 12), shuffled]) {
      const read: (number | null)[] = []
      for (const frame of order) read.push(await frameAt(extractor, frame / fps))
      expect(read).toEqual(order)
    }
    // Far behind the end the last frame stays.
    expect(await frameAt(extractor, 1000)).toBe(frames - 1)
  })
})

it('reads films whose frames refer to later ones, without decoding all on the way', async () => {
  const extractor = await open(await (await fetch(bFrames)).blob())
  // The spy is set after opening, so it counts only the decoding for the frame asked for.
  const decode = vi.spyOn(VideoDecoder.prototype, 'decode')
  expect(await frameAt(extractor, (57 * 1001) / 30_000)).toBe(57)
  // Decoding from the very start would take 58 calls for frame 57, so the extractor must have
  // begun later in the film.
  expect(decode.mock.calls.length).toBeLessThan(40)
  // Neighbours, long jumps forward and steps backward follow each other on the same extractor.
  const order = [0, 1, 2, 3, 4, 5, 58, 59, 60, 61, 89, 12, 11, 10, 47]
  const read: (number | null)[] = []
  for (const frame of order) read.push(await frameAt(extractor, (frame * 1001) / 30_000))
  expect(read).toEqual(order)
})

it('finds every frame on the way to one that nobody wanted any more', async () => {
  // `drawFrame` is told after 2 to 11 questions that its frame is no longer wanted, so it gives up
  // at another point of the way each time. What it leaves behind must not hide frame 13 or put
  // another in its place.
  for (let looks = 2; looks < 12; looks++) {
    const extractor = await open(await (await fetch(bFrames)).blob())
    let rest = looks
    await extractor.drawFrame(context, 1.5, 0, 0, 32, 32, () => rest-- > 0)
    expect(await frameAt(extractor, (13 * 1001) / 30_000)).toBe(13)
  }
})

it('shows each frame as long as it lasts when the rate varies', async () => {
  const times = [0, 0.1, 0.15, 5, 5.02, 9]
  const film = await makeTestVideo({ ...SIZE, fps: 10, frames: times.length, format: 'mp4' })
  const extractor = await open(await retimeFilm(film, { times }))
  // A frame shows until the next one begins: at 4.9 that is still the third, which began at 0.15.
  // The millisecond allows for rounding.
  const expected = [0, 0.099, 0.12, 4.9, 5, 5.019, 5.03, 8.9, 9, 0.2].map((seconds) =>
    times.findLastIndex((time) => time <= seconds + 0.001),
  )
  const read: (number | null)[] = []
  for (const seconds of [0, 0.099, 0.12, 4.9, 5, 5.019, 5.03, 8.9, 9, 0.2]) {
    read.push(await frameAt(extractor, seconds))
  }
  expect(read).toEqual(expected)
})

it('holds the first frame until a picture that begins after its sound has begun', async () => {
  const film = await makeTestVideo({ ...SIZE, fps: 10, frames: 4, format: 'mp4', sound: true })
  const extractor = await open(await retimeFilm(film, { times: [0.5, 0.6, 0.7, 0.8] }))
  const read: (number | null)[] = []
  for (const seconds of [0, 0.3, 0.5, 0.65, 0.1]) read.push(await frameAt(extractor, seconds))
  // The first picture begins at 0.5 but is drawn for 0 and 0.3 too, and again for 0.1 after going
  // back.
  expect(read).toEqual([0, 0, 0, 1, 0])
  // Capturing is stricter than drawing: before the first picture there is nothing to hand out.
  expect(await extractor.captureFrame(0.47)).toMatchObject({ success: false, frame: null })
  expect(extractor.getLastFailureKind()).toBe('no-sample')
})

// In both films the times count from the first picture and not from zero: a delay of 0.023 s
// beside sound is too short to be held, and without sound even an hour is left out.
it.each([
  ['whose picture waits for the lead of its sound', 0.023, true],
  ['that was cut from a stream', 3600, false],
])('misses no frame of a film %s', async (_, start, sound) => {
  const film = await makeTestVideo({ ...SIZE, fps: 10, frames: 4, format: 'mp4', sound })
  const times = [0, 1, 2, 3].map((frame) => start + frame / 10)
  const extractor = await open(await retimeFilm(film, { times }))
  const read: (number | null)[] = []
  for (const seconds of [0, 0.1, 0.2, 0.3, 0.1]) read.push(await frameAt(extractor, seconds))
  // Without that shift the second film would show its first picture at all of these times, and in
  // the first one 0.1 would still fall on frame 0, as frame 1 begins at 0.123.
  expect(read).toEqual([0, 1, 2, 3, 1])
  const { frame, sourceTime } = await extractor.captureFrame(0.2)
  frame?.close()
  expect(sourceTime).toBeCloseTo(0.2, 5)
})

it('turns pictures upright and takes odd sizes', async () => {
  const film = await makeTestVideo({ ...SIZE, fps: 10, frames: 2, format: 'mp4' })
  const turned = await open(await retimeFilm(film, { rotation: 90 }))
  // A quarter turn swaps width and height.
  expect(turned.getDimensions()).toEqual({ width: 36, height: 64 })
  await turned.drawFrame(context, 0, 0, 0, 32, 32)
  // The light block of the first corner lies at the top right.
  const [left, right] = [4, 28].map((x) => context.getImageData(x, 4, 1, 1).data[0]!)
  expect(left).toBeLessThan(60)
  expect(right).toBeGreaterThan(200)

  // With odd sides the halved colour planes do not come out even, yet the size must be reported
  // unrounded.
  const odd = await open(await makeTestVideo({ width: 63, height: 35, fps: 10, frames: 3, format: 'webm' }))
  expect(odd.getDimensions()).toEqual({ width: 63, height: 35 })
  expect(await frameAt(odd, 0.1)).toBe(1)
  const captured = await odd.captureFrame(0.2)
  expect(captured).toMatchObject({ success: true, frame: { width: 63, height: 35 } })
  expect(captured.sourceTime).toBeCloseTo(0.2)
  expect(readFrameNumber(captured.frame as ImageBitmap)).toBe(2)
  captured.frame?.close()
})

it('hands out a copy of what it drew and decodes rows of times ahead', async () => {
  const extractor = await open(await makeTestVideo({ ...SIZE, fps: 10, frames: 10, format: 'mp4' }))
  const drawn = await extractor.drawFrameWithCapture(context, 0.35, 0, 0, 32, 32)
  // The time handed back is the start of the frame and not the time asked for: 0.35 lies in the
  // frame that begins at 0.3.
  expect(drawn.capturedSourceTime).toBeCloseTo(0.3)
  expect(readFrameNumber(drawn.capturedFrame as ImageBitmap)).toBe(3)
  drawn.capturedFrame?.close()
  // Shows that the watcher does count frames and that the extractor holds some between calls, so
  // the check for 0 after each test means something.
  expect(decoded.countOpen()).toBeGreaterThan(0)
  expect(await extractor.prewarmBatch(context, [0, 0.2, 0.4], 0, 0, 32, 32)).toBe(3)
  let asked = 0
  // The question is answered with yes twice and then with no, so two of the three times are done.
  expect(await extractor.prewarmBatch(context, [0, 0.2, 0.4], 0, 0, 32, 32, () => ++asked < 3)).toBe(2)
  expect(await extractor.drawFrame(context, 0.9, 0, 0, 32, 32, () => false)).toBe(false)
  // Being no longer wanted does not count as a failure.
  expect(extractor.getLastFailureKind()).toBe('none')
})

it.each(['mp4', 'webm'] as const)('goes on with a new decoder when one hangs: %s', async (format) => {
  const extractor = await open(await makeTestVideo({ ...SIZE, fps: 10, frames: 12, format }))
  // Only timeouts are faked; `setInterval` stays real and can drive them on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const Decoder = globalThis.VideoDecoder
  // The first decoder made from here on swallows its input and never finishes a flush. On being
  // made it puts a working class in its place, which the next one is made from.
  globalThis.VideoDecoder = class extends Decoder {
    constructor(init: VideoDecoderInit) {
      super(init)
      // The next one gets the time that it needs.
      globalThis.VideoDecoder = class extends Decoder {
        constructor(init: VideoDecoderInit) {
          super(init)
          // Stops the hurried clock, or the working decoder would run out of time as well. `hurry`
          // is declared further down but is set before any decoder is made here.
          clearInterval(hurry)
        }
      }
    }
    override decode() {}
    override flush = () => new Promise<void>(() => {})
  }
  // Every 50 ms of real time let 10 s of the faked time pass, so the wait for the hanging decoder
  // is soon over.
  const hurry = setInterval(() => vi.advanceTimersByTime(10_000), 50)
  // Runs also when the test fails, so that later tests get the real decoder and timers back.
  onTestFinished(() => {
    clearInterval(hurry)
    globalThis.VideoDecoder = Decoder
    vi.useRealTimers()
  })
  expect(await frameAt(extractor, 0.5)).toBe(5)
})

describe('damaged files', () => {
  it('end with a reason', async () => {
    const noise = new Blob([new Uint8Array(2_000).fill(7)], { type: 'video/mp4' })
    const extractor = await open(noise)
    // `open` has already tried once; asking again must still give false and not throw.
    expect(await extractor.init()).toBe(false)
    expect(await frameAt(extractor, 0)).toBeNull()
    expect(console.error).toHaveBeenCalledWith(
      expect.stringContaining('Failed to initialize'),
      { itemId: 'clip' },
      expect.any(Error),
    )
  })

  it('play as far as they are whole', async () => {
    const film = await makeTestVideo({ ...SIZE, fps: 10, frames: 30, format: 'mp4' })
    const bytes = new Uint8Array(await film.arrayBuffer())
    const extractor = await open(new Blob([bytes]))
    expect(await frameAt(extractor, 0.5)).toBe(5)
    // Everything in the second half of the pictures' data is lost.
    const damaged = bytes.slice()
    // Everything from halfway between the text `mdat` and the end of the file is overwritten, in a
    // copy.
    const start = findText(bytes, 'mdat')
    damaged.fill(0xff, start + Math.round((bytes.length - start) / 2))
    const broken = await open(new Blob([damaged]))
    expect(await frameAt(broken, 0.5)).toBe(5)
    const late = await frameAt(broken, 2.5)
    // Either outcome will do for the lost part, a picture or none, but none must come with its
    // reason.
    if (late === null) expect(broken.getLastFailureKind()).toBe('decode-error')
    // Going back after the damage must work: the failure may not spoil the whole part.
    expect(await frameAt(broken, 0.2)).toBe(2)
  })
})

/**
 * Gives the first place where all letters match, or -1. Past the end the bytes are undefined and
 * match nothing.
 */
function findText(bytes: Uint8Array, text: string): number {
  const codes = [...text].map((letter) => letter.charCodeAt(0))
  return bytes.findIndex((_, at) => codes.every((code, index) => bytes[at + index] === code))
}
