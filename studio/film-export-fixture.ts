/*
 * Makes the films and settings that the export tests share, runs the exports and reads the files
 * back as frame numbers and sound samples. A test file calls `storeExportsIn` at its top;
 * `exportFilm` then notes each result, and a hook discards the files after each test. Test videos
 * carry a readable number in each picture, which tells exactly which source frame was shown. Films
 * from `openFilm` are shared between tests, so a test must not change them.
 */
import { ALL_FORMATS, AudioSampleSink, BlobSource, Input, VideoSampleSink } from 'mediabunny'
import { afterEach, beforeAll } from 'vitest'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { sine, soundFileUrl, sumOf } from '@/audio/signals-fixture'
import type { ItemPatch } from '@/document/core/item-patch'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { exportVideoRate } from '@/media/export/codecs'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { discardExportOutput } from '@/media/export/output'
import { exportPorts } from '@/media/export/ports'
import { renderExport } from '@/media/export/render-export'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition, RenderResult, RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { wireStudio } from './wire'

export const SIZE = { width: 160, height: 90 }
export const SOUND_RATE = 48_000

/**
 * Its controller is not kept, so these exports are never cancelled. A test that cancels calls
 * `renderExport` itself.
 */
const { signal } = new AbortController()
const exported: RenderResult[] = []

/** For tests that export films; the files go to storage of this name, and with the end of their test. */
export function storeExportsIn(name: string): void {
  // Registers hooks, so it has to be called while the test file is being collected, not inside a
  // test.
  beforeAll(() => {
    wireStudio()
    bindHeadlessStorage(name)
  })
  afterEach(discardExports)
}

export async function discardExports(): Promise<void> {
  // `splice(0)` empties the list before the files are discarded, so a test may call this itself
  // and the hook afterwards does not discard them again.
  await Promise.all(exported.splice(0).map(discardExportOutput))
}

/**
 * `fields` are spread last and override any default, including the source rate of 30.
 */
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

export function makeClipAlone(src: string, frames: number): ExportComposition {
  return convertTimelineToComposition({
    ...SIZE,
    fps: 30,
    tracks: [],
    transitions: [],
    keyframes: [],
    compositions: [],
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
export function openFilm(fps: number): Promise<Film> {
  // The map keeps the promise, not the finished film, so a second call made while the film is in
  // the making waits for the same one.
  const film = films.get(fps) ?? makeFilm(fps)
  films.set(fps, film)
  return film
}

/** Two clips with beeps at the start of each source second, a crossfade between them and music below. */
async function makeFilm(fps: number): Promise<Film> {
  // At 30 fps each clip has 60 frames from a file of 120, and the second starts at source frame
  // 30. That leaves spare source frames on both sides of the cut for the crossfade: 60 to 65 of
  // the first clip, 24 to 29 of the second.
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
      src,
      trackId: picture,
      from,
      sourceStart,
      durationInFrames: clipFrames,
      sourceFps: fps,
      sourceDuration: clipFrames * 2,
    })
  // The sound lasts 5 s, longer than the 4 s that the two clips take, so it plays up to the end.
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
  // `overlap` is half of the fade's 12 frames, since an alignment of 0.5 centres it on the cut.
  // The two numbers have to change together.
  return { fps, clipFrames, overlap: 6, secondStart, composition }
}

export function makeSettings(container: 'mp4' | 'mov' | 'webm' | 'mkv', fps: number): RenderSettings {
  const isMp4 = container === 'mp4' || container === 'mov'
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

/** The numbers are read after the pictures were turned. */
export async function readPictures(file: Blob, degrees = 0) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const video = (await input.getPrimaryVideoTrack())!
  const frames: { time: number; number: number | null }[] = []
  for await (const sample of new VideoSampleSink(video).samples()) {
    const picture = turn(sample.toCanvasImageSource(), degrees)
    frames.push({ time: sample.timestamp, number: readFrameNumber(picture) })
    // A sample holds memory of the decoder until it is closed. Without a turn the picture is the
    // sample's own image, so its number has to be read before this.
    sample.close()
  }
  const size = { width: await video.getDisplayWidth(), height: await video.getDisplayHeight() }
  input.dispose()
  return { frames, size }
}

function turn(picture: CanvasImageSource, degrees: number): CanvasImageSource {
  if (degrees === 0) return picture
  // Any picture is squeezed into a square of 64 px and turned about its centre. Quarter and half
  // turns then still fill the square, while other angles would cut off corners.
  const context = new OffscreenCanvas(64, 64).getContext('2d')!
  context.translate(32, 32)
  context.rotate((degrees * Math.PI) / 180)
  context.drawImage(picture, -32, -32, 64, 64)
  return context.canvas
}

export async function readSound(file: Blob) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const seconds = await input.computeDuration()
  // Samples are copied without a change of rate, so the file must have `SOUND_RATE`. 4 s make
  // 192,000 values a channel, and stretches without samples stay silent.
  const channels = [0, 1].map(() => new Float32Array(Math.ceil(seconds * SOUND_RATE)))
  for await (const sample of new AudioSampleSink((await input.getPrimaryAudioTrack())!).samples()) {
    const start = Math.round(sample.timestamp * SOUND_RATE)
    // Sound can begin before time 0, and that part is skipped. A block of 1024 that starts at -500
    // has an offset of 500, and its other 524 values land at index 0.
    const frameOffset = Math.max(0, -start)
    // Also cuts what runs past the end: with 100 places left, a block of 1024 gives 100. A block
    // wholly outside gives zero or less and is not copied.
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

export async function exportFilm(
  composition: ExportComposition,
  fields: Partial<RenderSettings> = {},
  onProgress?: (percent: number) => void,
) {
  // The mode is read after the merge, so a test that passes `mode: 'audio'` changes the export
  // mode with it.
  const clientSettings = { ...makeSettings('mp4', composition.fps), ...fields }
  const exportMode = clientSettings.mode
  const film = await renderExport({ clientSettings, exportMode, composition, signal, onProgress })
  // Reached only by exports that succeed; a failed one leaves nothing here to discard.
  exported.push(film.result)
  return film
}

export async function withoutWorker<Result>(run: () => Promise<Result>): Promise<Result> {
  const { createWorker } = exportPorts
  exportPorts.createWorker = () => {
    throw new Error('No worker')
  }
  // The port is put back when the promise settles, not when `run` returns, because the export may
  // ask for a worker later.
  return run().finally(() => {
    exportPorts.createWorker = createWorker
  })
}
