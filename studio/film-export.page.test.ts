import {
  ALL_FORMATS,
  AudioSampleSink,
  BlobSource,
  EncodedPacketSink,
  Input,
  VideoSampleSink,
} from 'mediabunny'
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { loudnessOfChannels } from '@/audio/loudness/loudness-meter'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { levelAt, sine, soundFileUrl, sumOf } from '@/audio/signals-fixture'
import { seededRandom } from '@/base/seeded-random'
import type { ItemPatch } from '@/document/core/item-patch'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { exportVideoRate } from '@/media/export/codecs'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { exportFailure } from '@/media/export/failures'
import { discardExportOutput } from '@/media/export/output'
import { exportPorts } from '@/media/export/ports'
import { renderExport } from '@/media/export/render-export'
import { retimeFilm } from '@/media/frames/retimed-film-fixture'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition, RenderResult, RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { wireStudio } from './wire'

const SIZE = { width: 160, height: 90 }
const SOUND_RATE = 48_000

beforeAll(() => {
  wireStudio()
  bindHeadlessStorage('film-export')
})

function makeClip(id: string, fields: ItemPatch): TimelineItem {
  const place = { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 }
  const source = { sourceStart: 0, sourceFps: 30, sourceWidth: SIZE.width, sourceHeight: SIZE.height }
  return {
    id,
    type: 'video',
    trackId: 'V1',
    from: 0,
    label: id,
    transform: place,
    ...source,
    ...fields,
  } as TimelineItem
}

function makeClipAlone(src: string, frames: number): ExportComposition {
  return convertTimelineToComposition({
    ...{ ...SIZE, fps: 30, tracks: [], transitions: [], keyframes: [], compositions: [] },
    items: [makeClip('clip', { src, durationInFrames: frames, sourceDuration: frames })],
  })
}

interface Film {
  fps: number
  /** Frames of each of its two clips. */
  clipFrames: number
  /** Frames before and after the cut that show both. */
  overlap: number
  /** Source frame that the second clip starts with. */
  secondStart: number
  composition: ExportComposition
}

const films = new Map<number, Promise<Film>>()

/** Made once for each rate. */
function openFilm(fps: number): Promise<Film> {
  const film = films.get(fps) ?? makeFilm(fps)
  films.set(fps, film)
  return film
}

/** Two clips with beeps at the start of each source second, a crossfade between them and music below. */
async function makeFilm(fps: number): Promise<Film> {
  const clipFrames = Math.round(2 * fps)
  const secondStart = Math.round(fps)
  const file = await makeTestVideo({ ...SIZE, fps, frames: clipFrames * 2, format: 'mp4', sound: true })
  const src = URL.createObjectURL(file)
  const tracks = [
    createTrack({ tracks: [], kind: 'video', order: 0 }),
    createTrack({ tracks: [], kind: 'audio', order: 1 }),
  ]
  const [picture, sound] = tracks.map((track) => track.id)
  const clip = (id: string, from: number, sourceStart: number) =>
    makeClip(id, {
      ...{ src, trackId: picture, from, sourceStart },
      ...{ durationInFrames: clipFrames, sourceFps: fps, sourceDuration: clipFrames * 2 },
    })
  const music = {
    id: 'music',
    type: 'audio',
    trackId: sound,
    from: 0,
    durationInFrames: clipFrames * 2,
    label: 'music',
    src: soundFileUrl([sumOf(sine(220, -20, 5), sine(3300, -26, 5))]),
    sourceStart: 0,
    sourceFps: fps,
    sourceDuration: Math.round(5 * fps),
  } as TimelineItem
  const composition = convertTimelineToComposition({
    ...SIZE,
    fps,
    tracks,
    items: [clip('first', 0, 0), clip('second', clipFrames, secondStart), music],
    transitions: [
      {
        id: 'fade',
        leftClipId: 'first',
        rightClipId: 'second',
        trackId: picture!,
        type: 'crossfade',
        presentation: 'dissolve',
        timing: 'linear',
        durationInFrames: 12,
        alignment: 0.5,
      },
    ],
    keyframes: [],
    compositions: [],
    loudness: LOUDNESS_TARGETS.social,
  })
  return { fps, clipFrames, overlap: 6, secondStart, composition }
}

function makeSettings(container: 'mp4' | 'webm', fps: number): RenderSettings {
  const isMp4 = container === 'mp4'
  const choice = { codec: isMp4 ? 'avc' : 'vp9', quality: 'high', resolution: SIZE, fps } as const
  return {
    ...choice,
    ...exportVideoRate(choice),
    mode: 'video',
    container,
    audioCodec: isMp4 ? 'aac' : 'opus',
    audioBitrate: 192_000,
    subtitleMode: 'burn',
    colorSpace: 'srgb',
  }
}

async function readFilm(file: Blob) {
  return { ...(await readPictures(file)), ...(await readSound(file)) }
}

/** The numbers are read after the pictures were turned. */
async function readPictures(file: Blob, degrees = 0) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const video = (await input.getPrimaryVideoTrack())!
  const frames: { time: number; number: number | null }[] = []
  for await (const sample of new VideoSampleSink(video).samples()) {
    const picture = turn(sample.toCanvasImageSource(), degrees)
    frames.push({ time: sample.timestamp, number: readFrameNumber(picture) })
    sample.close()
  }
  const size = { width: await video.getDisplayWidth(), height: await video.getDisplayHeight() }
  input.dispose()
  return { frames, size }
}

function turn(picture: CanvasImageSource, degrees: number): CanvasImageSource {
  if (degrees === 0) return picture
  const context = new OffscreenCanvas(64, 64).getContext('2d')!
  context.translate(32, 32)
  context.rotate((degrees * Math.PI) / 180)
  context.drawImage(picture, -32, -32, 64, 64)
  return context.canvas
}

async function readSound(file: Blob) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const seconds = await input.computeDuration()
  const channels = [0, 1].map(() => new Float32Array(Math.ceil(seconds * SOUND_RATE)))
  for await (const sample of new AudioSampleSink((await input.getPrimaryAudioTrack())!).samples()) {
    const start = Math.round(sample.timestamp * SOUND_RATE)
    const frameOffset = Math.max(0, -start)
    const frameCount = Math.min(sample.numberOfFrames, channels[0]!.length - start) - frameOffset
    channels.forEach((channel, planeIndex) => {
      const plane = channel.subarray(start + frameOffset, start + frameOffset + frameCount)
      if (frameCount > 0) sample.copyTo(plane, { planeIndex, format: 'f32-planar', frameOffset, frameCount })
    })
    sample.close()
  }
  input.dispose()
  return { channels, seconds }
}

const { signal } = new AbortController()

const exported: RenderResult[] = []
afterEach(discardAll)

async function discardAll(): Promise<void> {
  await Promise.all(exported.splice(0).map(discardExportOutput))
}

async function exportFilm(composition: ExportComposition, fields: Partial<RenderSettings> = {}) {
  const clientSettings = { ...makeSettings('mp4', composition.fps), ...fields }
  const film = await renderExport({ clientSettings, exportMode: clientSettings.mode, composition, signal })
  exported.push(film.result)
  return film
}

async function withoutWorker<Result>(run: () => Promise<Result>): Promise<Result> {
  const { createWorker } = exportPorts
  exportPorts.createWorker = () => {
    throw new Error('No worker')
  }
  return run().finally(() => {
    exportPorts.createWorker = createWorker
  })
}

/** Files that an export left behind. */
async function leftovers(): Promise<string[]> {
  let folder = await navigator.storage.getDirectory()
  for (const name of ['quobrix-studio-headless', 'film-export', 'export-output']) {
    folder = await folder.getDirectoryHandle(name, { create: true })
  }
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  return names
}

it.each([
  ['mp4', 30],
  ['webm', 30],
  ['mp4', 23.976],
  ['webm', 23.976],
] as const)(
  'exports %s at %f frames a second, every frame once and in step with its sound',
  async (container, fps) => {
    const { composition, clipFrames, overlap, secondStart } = await openFilm(fps)
    const { result, renderPath } = await exportFilm(composition, makeSettings(container, fps))
    const film = await readFilm(result.blob)
    await discardAll()

    expect(renderPath).toBe('worker')
    expect(result.leftOut).toEqual([])
    expect(film.size).toEqual(SIZE)
    const frameSeconds = 1 / fps
    expect(Math.abs(film.seconds - clipFrames * 2 * frameSeconds)).toBeLessThan(frameSeconds)
    const isMixed = (frame: number) => Math.abs(frame + 0.5 - clipFrames) < overlap
    const expected = Array.from({ length: clipFrames * 2 }, (_, frame) =>
      frame < clipFrames ? frame : frame - clipFrames + secondStart,
    )
    expect(film.frames.map(({ number }, frame) => (isMixed(frame) ? expected[frame] : number))).toEqual(
      expected,
    )

    // The second clip beeps where its source begins another second.
    const second = film.frames.find(
      ({ number }, frame) => frame > clipFrames + overlap && number! >= 2 * fps - 0.01,
    )!
    const toneFrom = (time: number) => levelAt(film.channels[0]!, 1000, time, time + frameSeconds)
    expect(toneFrom(second.time + frameSeconds)).toBeGreaterThan(
      toneFrom(second.time - 2 * frameSeconds) + 20,
    )
    const { integratedLufs } = loudnessOfChannels(film.channels, SOUND_RATE)
    expect(Math.abs(integratedLufs! + 14)).toBeLessThan(0.1)
  },
)

it('writes the same file in the worker and on the page, and copies an untouched one', async () => {
  const file = await makeTestVideo({ ...SIZE, fps: 30, frames: 30, format: 'mp4', sound: true })
  const composition = makeClipAlone(URL.createObjectURL(file), 30)
  const inWorker = await exportFilm(composition)
  const onPage = await withoutWorker(() => exportFilm(composition))
  expect([inWorker.renderPath, onPage.renderPath]).toEqual(['worker', 'main-thread'])
  const [first, second] = await Promise.all(
    [inWorker, onPage].map(async ({ result }) => new Uint8Array(await result.blob.arrayBuffer())),
  )
  expect(first).toEqual(second)

  const copied = await exportFilm(composition, { smartCopy: true })
  const packetsOf = async (film: Blob) => {
    const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS })
    const sizes: number[] = []
    for await (const packet of new EncodedPacketSink((await input.getPrimaryVideoTrack())!).packets()) {
      sizes.push(packet.byteLength)
    }
    return sizes
  }
  expect(await packetsOf(copied.result.blob)).toEqual(await packetsOf(file))
})

it('shows each frame once from films of other rates, starts, directions and sizes', async () => {
  const count = 12
  const frames = Array.from({ length: count }, (_, frame) => frame)
  const film = await makeTestVideo({ ...SIZE, fps: 30, frames: count, format: 'mp4' })
  // Phones hold a picture longer in the dark, and some cameras begin late.
  const varying = frames.map((frame) => (frame + (frame % 3 === 1 ? 0.4 : 0)) / 30)
  const late = frames.map((frame) => (frame + 3) / 30)
  const onScreen = (times: readonly number[]) =>
    frames.map((frame) =>
      Math.max(
        0,
        times.findLastIndex((time) => time <= frame / 30 + 0.001),
      ),
    )
  const sources = [
    [await retimeFilm(film, { times: varying }), onScreen(varying)],
    [await retimeFilm(film, { times: late }), onScreen(late)],
    [await makeTestVideo({ width: 161, height: 91, fps: 30, frames: count, format: 'webm' }), frames],
  ] as const
  for (const [source, expected] of sources) {
    const { result } = await exportFilm(makeClipAlone(URL.createObjectURL(source), count))
    expect((await readPictures(result.blob)).frames.map(({ number }) => number)).toEqual(expected)
  }

  const upright = makeClipAlone(URL.createObjectURL(await retimeFilm(film, { rotation: 90 })), count)
  const size = { width: SIZE.height, height: SIZE.width }
  const clip = upright.tracks[0]!.items[0]!
  Object.assign(clip, { transform: { ...clip.transform, ...size } })
  const { result } = await exportFilm({ ...upright, ...size }, { resolution: size })
  const turned = await readPictures(result.blob, -90)
  expect(turned).toMatchObject({ size, frames: frames.map((number) => ({ number })) })
})

it('draws the shaders of the project in the worker', async () => {
  const source = 'fn shade() -> vec4f { return source(1.0 - fx.uv); }'
  const shader = normalizeCustomShader({ id: 'upside-down', kind: 'effect', source })!
  const film = await makeTestVideo({ ...SIZE, fps: 30, frames: 5, format: 'mp4' })
  const composition = { ...makeClipAlone(URL.createObjectURL(film), 5), shaders: [shader] }
  const effect = { type: 'gpu-effect', gpuEffectType: 'shader-upside-down', params: {} } as const
  Object.assign(composition.tracks[0]!.items[0]!, { effects: [{ id: 'turn', enabled: true, effect }] })
  const { result, renderPath } = await exportFilm(composition)
  expect(renderPath).toBe('worker')
  expect((await readPictures(result.blob, 180)).frames.map(({ number }) => number)).toEqual([0, 1, 2, 3, 4])
})

describe('an export that cannot go on', () => {
  it('names what could not be decoded, or fails when everything must be shown', async () => {
    const broken = URL.createObjectURL(new Blob([new Uint8Array(5000)], { type: 'video/mp4' }))
    const composition = makeClipAlone(broken, 5)
    const { result, renderPath } = await exportFilm(composition)
    expect(renderPath).toBe('main-thread')
    expect(result.leftOut.map(({ itemId }) => itemId)).toEqual(['clip'])
    await discardAll()
    await expect(exportFilm(composition, { strictMedia: true })).rejects.toThrow()
    expect(await leftovers()).toEqual([])
  })

  it('tells which format this browser lacks', async () => {
    const { composition } = await openFilm(30)
    await expect(exportFilm(composition, { codec: 'hevc' })).rejects.toThrow(
      'This browser cannot write H.265 video of 160 × 90. Choose another format or size.',
    )
    expect(await leftovers()).toEqual([])
  })

  it('tells of a full disk and leaves no half file', async () => {
    const { composition } = await openFilm(30)
    const write = vi
      .spyOn(FileSystemWritableFileStream.prototype, 'write')
      .mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
    await expect(withoutWorker(() => exportFilm(composition))).rejects.toThrow(
      'There is not enough free space',
    )
    write.mockRestore()
    expect(await leftovers()).toEqual([])
  })

  it('does not draw the film anew when the disk was full for the worker', async () => {
    const { composition } = await openFilm(30)
    const { createWorker } = exportPorts
    exportPorts.createWorker = () => {
      throw exportFailure(new DOMException('Full', 'QuotaExceededError'))
    }
    await expect(exportFilm(composition)).rejects.toThrow('There is not enough free space')
    exportPorts.createWorker = createWorker
  })

  it('ends with its worker and its file when it is cancelled', async () => {
    const { composition } = await openFilm(30)
    const terminate = vi.spyOn(Worker.prototype, 'terminate')
    const ending = new AbortController()
    const exporting = renderExport({
      clientSettings: makeSettings('mp4', 30),
      exportMode: 'video',
      composition,
      signal: ending.signal,
      onProgress: () => ending.abort(),
    })
    await expect(exporting).rejects.toMatchObject({ name: 'AbortError' })
    expect(terminate).toHaveBeenCalled()
    expect(await leftovers()).toEqual([])
  })
})

it('exports sound alone', async () => {
  const { composition } = await openFilm(30)
  const { result, renderPath } = await exportFilm(composition, {
    mode: 'audio',
    container: 'mp3',
    audioCodec: 'mp3',
  })
  const { channels, seconds } = await readSound(result.blob)
  expect(renderPath).toBe('worker')
  expect(Math.abs(seconds - 4)).toBeLessThan(0.05)
  const toneFrom = (time: number) => levelAt(channels[0]!, 1000, time, time + 0.02)
  expect(toneFrom(3.005)).toBeGreaterThan(toneFrom(2.97) + 20)
})

/** Short noise, 4 a second: encoders make its peaks higher. */
function makeHits(seconds: number): Float32Array {
  const random = seededRandom(4)
  return Float32Array.from({ length: seconds * SOUND_RATE }, (_, index) => {
    const at = index % (SOUND_RATE / 4)
    const edge = Math.sin((2 * Math.PI * 3100 * index) / SOUND_RATE) > 0 ? 0.6 : -0.6
    return 0.5 * Math.exp(-at / 400) * (0.8 * (2 * random() - 1) + edge)
  })
}

it.each([
  ['webm', 'opus'],
  ['mp3', 'mp3'],
] as const)('keeps sharp hits below the true peak of the master in %s', async (container, audioCodec) => {
  const hits = makeHits(4)
  const item = { id: 'hits', type: 'audio', trackId: 'A1', from: 0, durationInFrames: 120, label: 'hits' }
  const composition = convertTimelineToComposition({
    ...{ ...SIZE, fps: 30, tracks: [], transitions: [], keyframes: [], compositions: [] },
    items: [{ ...item, src: soundFileUrl([hits, hits]), sourceStart: 0, sourceFps: 30 } as TimelineItem],
    loudness: LOUDNESS_TARGETS.social,
  })
  const choices = container === 'mp3' ? { mode: 'audio' as const } : makeSettings(container, 30)
  const { result } = await exportFilm(composition, { ...choices, container, audioCodec })
  const { channels } = await readSound(result.blob)
  expect(loudnessOfChannels(channels, SOUND_RATE).truePeakDbtp).toBeLessThan(-0.9)
})
