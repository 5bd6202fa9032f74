/*
 * Enlarges a film one frame at a time: a decoded sample is drawn on a small canvas, the model
 * fills a canvas of twice the sides from it, and that is encoded with the time and length of the
 * sample. The model and both canvases serve the whole film, so a frame has to be finished before
 * the next is drawn. Sound is carried over in step with the pictures. A failure cancels the
 * output, and the input is given back either way.
 */
import { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import { drawSample } from '@/media/frames/draw-sample'
import { openVideoSource } from '@/media/frames/video-source'
import { ProgressEstimate } from '@/media/interpolation/progress-estimate'
import { createAudioPassthrough, createInterpolationOutput } from '@/media/workers/media-jobs'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { enlargePicture, loadUpscaleModel } from './enlarge-picture'
import type { UpscaleWeights } from './upscale-network'

interface UpscaleJob {
  source: Blob
  sourceFps: number
  weights: UpscaleWeights
  file: WritableStream
  onProgress(progress: ProgressEstimate): void
  assertWanted(): void
}

/** Writes the film again with twice the width and height. */
export async function upscaleFilm(job: UpscaleJob): Promise<void> {
  const film = await openVideoSource(mediaSourceOfWorker(job.source))
  try {
    const model = await loadUpscaleModel(job.weights)
    const { width, height } = film.size
    const small = context2D(new OffscreenCanvas(width, height), { alpha: false })
    const large = context2D(new OffscreenCanvas(2 * width, 2 * height), { alpha: false })
    const shape = { width: 2 * width, height: 2 * height, fps: job.sourceFps }
    const { output, pictures } = await createInterpolationOutput(job.file, shape)
    try {
      const sound = await createAudioPassthrough(film.input, output)
      await output.start()
      const estimate = new ProgressEstimate(film.duration, job.sourceFps)
      const look = { hdr: film.hdr, colorSpace: 'srgb', keepLight: false } as const
      for await (const sample of film.sink.samples()) {
        // Taken out first, because the sample is closed before they are used.
        const { timestamp, duration } = sample
        drawSample(small, sample, { x: 0, y: 0, ...film.size }, look)
        sample.close()
        // Pictures from before 0 are left out of the copy; the sample is already closed here.
        if (timestamp < 0) continue
        await enlargePicture(model, small, large, job.assertWanted)
        const picture = new VideoSample(large.canvas, { timestamp, duration })
        await pictures.add(picture).finally(() => picture.close())
        await sound.pumpUntil(timestamp)
        estimate.tick(performance.now(), duration)
        job.onProgress(estimate)
      }
      await sound.drain()
      await output.finalize()
    } catch (error) {
      // An error while cancelling is dropped, so that the caller gets the one that ended the work.
      await output.cancel().catch(() => {})
      throw error
    }
  } finally {
    film.input.dispose()
  }
}
