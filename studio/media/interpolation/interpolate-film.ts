/*
 * Decodes a film picture by picture and writes a copy with computed pictures in between, passing
 * the sound along. The loop holds two neighbouring pictures: when the later one arrives, the
 * earlier one and the steps between them are written, then the later one takes its place. Output
 * that fails or is stopped gets cancelled, and the input is released either way.
 */
import { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { newReason, TextError } from '@/base/text-error'
import { OpticalFlowEngine } from '@/gpu/compositing/optical-flow'
import { requestCachedDevice } from '@/gpu/device'
import { drawSample } from '../frames/draw-sample'
import { openVideoSource, type VideoSource } from '../frames/video-source'
import { createAudioPassthrough, createInterpolationOutput } from '../workers/media-jobs'
import { mediaSourceOfWorker } from '../workers/media-source'
import { ProgressEstimate } from './progress-estimate'

interface FilmJob {
  source: Blob
  sourceFps: number
  factor: number
  signal: AbortSignal
  openFile(): Promise<WritableStream>
  onProgress(progress: ProgressEstimate): void
}

/** A picture of the source, upright and as large as the copy. */
interface Still {
  canvas: OffscreenCanvas
  timestamp: number
}

/** Writes the film again with further pictures between its own, drawn along their motion. */
export async function interpolateFilm(job: FilmJob): Promise<void> {
  const { source, sourceFps, factor, signal } = job
  const device = await requestCachedDevice()
  if (!device) throw new TextError(newReason('errors.noMotionGpu'))
  const film = await openVideoSource(mediaSourceOfWorker(source))
  const flow = new OpticalFlowEngine(device)
  try {
    const size = evenSize(film.size)
    const fps = sourceFps * factor
    const { output, pictures } = await createInterpolationOutput(await job.openFile(), { ...size, fps })
    try {
      const sound = await createAudioPassthrough(film.input, output)
      await output.start()
      const estimate = new ProgressEstimate(film.duration, sourceFps)
      const add = async (canvas: OffscreenCanvas, timestamp: number, duration: number) => {
        const sample = new VideoSample(canvas, { timestamp, duration })
        // The sample is closed even when the encoder refuses it.
        await pictures.add(sample).finally(() => sample.close())
      }
      let earlier: Still | null = null
      for await (const later of readStills(film, size)) {
        signal.throwIfAborted()
        // Null for the first picture and 0 for two with the same time. Neither has room for steps,
        // and in the second case the later picture simply replaces the earlier.
        const gap = earlier && later.timestamp - earlier.timestamp
        if (earlier && gap) await addBetween(flow, earlier, later, factor, add)
        await sound.pumpUntil(later.timestamp)
        // Ticking after the steps are written makes the measured time per source frame include
        // their cost.
        estimate.tick(performance.now(), gap)
        job.onProgress(estimate)
        earlier = later
      }
      // The last picture has no successor, so it is written once: 20 frames with a factor of 2
      // become 19 × 2 + 1 = 39.
      if (earlier) await add(earlier.canvas, earlier.timestamp, 1 / fps)
      await sound.drain()
      await output.finalize()
    } catch (error) {
      // A failure to cancel must not hide the error that led here.
      await output.cancel().catch(() => {})
      throw error
    }
  } finally {
    film.input.dispose()
  }
}

/** The earlier picture, then those on the way to the later one. */
async function addBetween(
  flow: OpticalFlowEngine,
  earlier: Still,
  later: Still,
  factor: number,
  add: (canvas: OffscreenCanvas, timestamp: number, duration: number) => Promise<void>,
): Promise<void> {
  // Pictures at 0 and 0.1 s with a factor of 4 give steps of 0.025 s and weights of 0.25, 0.5 and
  // 0.75.
  const step = (later.timestamp - earlier.timestamp) / factor
  const key = `${earlier.timestamp}:${later.timestamp}`
  await add(earlier.canvas, earlier.timestamp, step)
  for (let index = 1; index < factor; index++) {
    const weight = index / factor
    const between = flow.interpolate(earlier.canvas, later.canvas, { weight, key, linear: true })
    // Without a computed picture the earlier one is repeated, which keeps the frame count and the
    // times intact.
    await add(between ?? earlier.canvas, earlier.timestamp + index * step, step)
  }
}

/** Two canvases in turn: a picture stays until the one after the next. */
async function* readStills(film: VideoSource, size: Size): AsyncGenerator<Still> {
  // The third picture overwrites the first, so whoever reads must be done with a picture before
  // asking for the second one after it.
  const canvases = [0, 1].map(() => new OffscreenCanvas(size.width, size.height))
  const look = { hdr: film.hdr, colorSpace: 'srgb', keepLight: false } as const
  let index = 0
  for await (const sample of film.sink.samples()) {
    const canvas = canvases[index++ % 2]!
    drawSample(context2D(canvas, { alpha: false }), sample, { x: 0, y: 0, ...size }, look)
    const { timestamp } = sample
    sample.close()
    if (timestamp >= 0) yield { canvas, timestamp }
  }
}

/** Encoders pair their pixels. */
function evenSize({ width, height }: Size): Size {
  // Rounds up: 35 becomes 36, and 36 stays.
  return { width: 2 * Math.ceil(width / 2), height: 2 * Math.ceil(height / 2) }
}
