/*
 * Times the export of a ten-second 720p film as a whole, and its parts apart: drawing, encoding
 * the picture, and mixing and encoding the sound. The setup runs once as the module loads, in
 * order: wiring, the GPU device, a storage scope, then the film that these four benchmarks share.
 * Two more exports, of one and three minutes with tiny frames, look at the memory held instead of
 * the time. Their figures go to the console, as do the seconds that each stage of the whole export
 * was at work.
 */
import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  Mp4OutputFormat,
  Output,
  Quality,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { bench } from 'vitest'
import { cdp } from 'vitest/browser'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import { encodeCompositionAudio } from '@/media/export/audio-track'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { discardExportOutput } from '@/media/export/output'
import { renderComposition } from '@/media/export/render-export'
import { makeTestSound, makeTestVideo } from '@/media/media-fixture'
import type { ExportComposition, RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { makeTransition } from '@/render/frame/frame-fixture'
import { createCompositionRenderer } from '@/render/frame/orchestrator'
import { wireStudio } from '@/wire'
import { traceStages } from './stage-trace'

const FPS = 30
const SIZE = { width: 1280, height: 720 }
/**
 * Length of one clip. The seconds given to `makeFilm` should be a multiple of it: 10 s make 2
 * clips and 60 s make 12, but 7 s would make one clip under 7 s of music.
 */
const SECONDS = 5
/**
 * It shows from frame 15 up to frame 90, so it is gone before the first cut at frame 150.
 */
const TITLE = {
  id: 'title',
  type: 'text',
  trackId: 'titles',
  label: 'title',
  text: 'Harbour at dawn',
  fontSize: 60,
  fontFamily: 'Inter',
  color: '#ffffff',
  from: 15,
  durationInFrames: 75,
  transform: { x: 0, y: 0, width: 900, height: 120, rotation: 0, opacity: 1 },
}
/**
 * With no time to fill, the iterations alone decide how often a benchmark runs: twice, with no
 * warm-up.
 */
const ONCE = { iterations: 2, time: 0, warmupIterations: 0, warmupTime: 0 }

wireStudio()
// Pages and workers ask for their GPU device as they start.
await requestCachedDevice()
const scope = bindHeadlessStorage('export-bench')
/**
 * Nothing keeps the controller, so this signal is never aborted; it only fills the place that the
 * export asks for.
 */
const { signal } = new AbortController()

const settings: RenderSettings = {
  mode: 'video',
  codec: 'avc',
  audioCodec: 'aac',
  container: 'mp4',
  quality: 'high',
  resolution: SIZE,
  fps: FPS,
  videoBitrate: 1_000_000,
  audioBitrate: 192_000,
  subtitleMode: 'burn',
  colorSpace: 'srgb',
}

/** One clip after another of the same short film, with music below; a finished one has a title and fades at its cuts. */
async function makeFilm(
  size: { width: number; height: number },
  seconds: number,
  isFinished = false,
): Promise<ExportComposition> {
  // 150 frames: the length of the test video, and of each clip on the timeline.
  const clipFrames = SECONDS * FPS
  const video = await makeTestVideo({ ...size, fps: FPS, frames: clipFrames, format: 'mp4', sound: true })
  const music = await makeTestSound({ seconds, format: 'wav' })
  // The order in this list matters below: clips go to the first track and music to the second. The
  // third takes the fixed id that `TITLE` already names as its track.
  const tracks = [
    createTrack({ tracks: [], kind: 'video', order: 0 }),
    createTrack({ tracks: [], kind: 'audio', order: 1 }),
    { ...createTrack({ tracks: [], kind: 'video', order: -1 }), id: TITLE.trackId },
  ]
  const source = { sourceStart: 0, sourceFps: FPS, sourceWidth: size.width, sourceHeight: size.height }
  const transform = { x: 0, y: 0, ...size, rotation: 0, opacity: 1 }
  const src = URL.createObjectURL(video)
  // Each clip plays the whole video from its start, so a longer film needs no longer source. The
  // second clip begins at frame 150, just where the first one ends.
  const clips = Array.from({ length: seconds / SECONDS }, (_, index) => ({
    id: `clip-${index}`,
    type: 'video',
    trackId: tracks[0]!.id,
    label: 'clip',
    src,
    transform,
    ...source,
    from: index * clipFrames,
    durationInFrames: clipFrames,
    sourceDuration: clipFrames,
  }))
  const sound = {
    id: 'music',
    type: 'audio',
    trackId: tracks[1]!.id,
    label: 'music',
    src: URL.createObjectURL(music),
    from: 0,
    durationInFrames: seconds * FPS,
    ...source,
  }
  const items = [...clips, sound, ...(isFinished ? [TITLE] : [])] as TimelineItem[]
  const fade = { trackId: tracks[0]!.id, durationInFrames: FPS }
  // `slice(1)` shifts the index by one, so `clips[index]` is the clip before `id`: `clip-0` fades
  // into `clip-1`. A film with a single clip gets no transition.
  const transitions = clips.slice(1).map(({ id }, index) => makeTransition(clips[index]!.id, id, fade))
  return convertTimelineToComposition({
    ...size,
    fps: FPS,
    tracks,
    items,
    transitions: isFinished ? transitions : [],
    keyframes: [],
    compositions: [],
  })
}

/**
 * Takes the resolution from the composition, as the one in `settings` would give the small films
 * 720p frames. The result goes straight to `discardExportOutput`, since only the run counts here.
 */
async function exportFilm(composition: ExportComposition, onProgress?: () => void): Promise<void> {
  const resolution = { width: composition.width, height: composition.height }
  const job = { settings: { ...settings, resolution }, composition, signal, scope, onProgress }
  await discardExportOutput(await renderComposition(job))
}

/**
 * 300 frames: two clips, one fade between them, and the title.
 */
const film = await makeFilm(SIZE, 2 * SECONDS, true)

/** The whole must stay well below the sum of its parts. */
bench(
  'decode and draw alone',
  async () => {
    // Canvas and renderer are new in each run, so opening and preloading count towards the time as
    // well.
    const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
    const renderer = await createCompositionRenderer(film, canvas, canvas.getContext('2d', { alpha: false })!)
    await renderer.preload()
    // Four bytes for each pixel, 3,686,400 in all, reused for every frame so that the loop
    // allocates no further buffers of this size.
    const pixels = new Uint8Array(4 * SIZE.width * SIZE.height)
    for (let frame = 0; frame < film.durationInFrames; frame++) {
      await renderer.renderFrame(frame)
      // A canvas may draw later, but not after it was read.
      const drawn = new VideoFrame(canvas, { timestamp: 0 })
      await drawn.copyTo(pixels)
      drawn.close()
    }
    renderer.dispose()
  },
  ONCE,
)

bench(
  'encode alone',
  async () => {
    const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
    const context = canvas.getContext('2d', { alpha: false })!
    const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
    // The same codec and bitrate as in `settings`, so that the time can be compared with that of
    // the whole export.
    const source = new VideoSampleSource({ codec: 'avc', quality: new Quality({ bitrate: 1_000_000 }) })
    output.addVideoTrack(source)
    await output.start()
    for (let frame = 0; frame < film.durationInFrames; frame++) {
      // Drawing is kept cheap, but colour and place change with every frame, so the encoder never
      // gets the same picture twice in a row.
      context.fillStyle = `hsl(${frame * 3} 80% 50%)`
      context.fillRect(frame, 40, 80, 80)
      const sample = new VideoSample(canvas, { timestamp: frame / FPS, duration: 1 / FPS })
      // Waiting here lets a busy encoder hold back the loop, instead of frames piling up before
      // it.
      await source.add(sample)
      sample.close()
    }
    // Finalizing belongs to the measured time: frames may still wait in the encoder when the loop
    // ends.
    await output.finalize()
  },
  ONCE,
)

bench(
  'mix and encode the sound alone',
  async () => {
    const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
    const audioSource = new AudioSampleSource({ codec: 'aac', quality: new Quality({ bitrate: 192_000 }) })
    output.addAudioTrack(audioSource)
    await output.start()
    const mix = { composition: film, canvasAudio, signal, useWindowedAudio: true }
    await encodeCompositionAudio({ ...mix, audioSource, sampleType: AudioSample })
    await output.finalize()
  },
  ONCE,
)

bench(
  'the whole export',
  async () => {
    // The trace must start before the export, as it swaps in wrapped versions of what the export
    // calls. `stop` puts the originals back, so that the next run does not wrap the wrappers.
    const trace = traceStages()
    await exportFilm(film)
    console.log('Seconds at work', trace.stop())
  },
  ONCE,
)

/** A longer film must not need more memory, once the sound has its lead of up to 30 s. */
const SMALL = { width: 64, height: 36 }
for (const minutes of [1, 3]) {
  // Made while the benchmarks are collected, so neither its making nor its sources count in the
  // growth measured below.
  const long = await makeFilm(SMALL, minutes * 60)
  bench(
    `${minutes} min of small frames`,
    async () => {
      const before = await heldBytes()
      const measured: Promise<number>[] = []
      let frame = 0
      await exportFilm(long, () => {
        // Measures at the first call and at every 600th after it. The callback cannot wait, so the
        // promises are gathered and awaited after the export.
        if (frame++ % (20 * FPS) === 0) measured.push(heldBytes())
      })
      const most = Math.max(...(await Promise.all(measured))) - before
      console.log(`${minutes} min: at most ${Math.round(most / 1e6)} MB`)
    },
    { ...ONCE, iterations: 1 },
  )
}

/**
 * Collects garbage first, so that only what is still in use counts. Array buffers lie outside the
 * JavaScript heap, so their backing storage is added.
 */
async function heldBytes(): Promise<number> {
  await cdp().send('HeapProfiler.collectGarbage')
  const { usedSize, backingStorageSize } = await cdp().send('Runtime.getHeapUsage')
  return usedSize + backingStorageSize
}
