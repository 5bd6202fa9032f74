import { VideoSample } from 'mediabunny'
import type { Size } from '@/base/geometry'
import { drawSample } from '@/media/frames/draw-sample'
import { openVideoSource } from '@/media/frames/video-source'
import { ProgressEstimate } from '@/media/interpolation/progress-estimate'
import { createAudioPassthrough, createInterpolationOutput } from '@/media/workers/media-jobs'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { createInferenceModel, type InferenceModel, loadInferenceRuntime } from '../models/inference-runtime'
import { encodeUpscaleNetwork, NETWORK_REACH, type UpscaleWeights } from './upscale-network'

interface UpscaleJob {
  source: Blob
  sourceFps: number
  weights: UpscaleWeights
  file: WritableStream
  onProgress(progress: ProgressEstimate): void
  assertWanted(): void
}

/** px: larger pictures go through the network piece by piece, as a graphics card holds no more. */
const TILE_SIDE = 512

/** Writes the film again with twice the width and height. */
export async function upscaleFilm(job: UpscaleJob): Promise<void> {
  const film = await openVideoSource(mediaSourceOfWorker(job.source))
  try {
    const model = await createInferenceModel(encodeUpscaleNetwork(job.weights), {})
    const { width, height } = film.size
    const small = new OffscreenCanvas(width, height).getContext('2d', { alpha: false })!
    const large = new OffscreenCanvas(2 * width, 2 * height).getContext('2d', { alpha: false })!
    const shape = { width: 2 * width, height: 2 * height, fps: job.sourceFps }
    const { output, pictures } = await createInterpolationOutput(job.file, shape)
    try {
      const sound = await createAudioPassthrough(film.input, output)
      await output.start()
      const estimate = new ProgressEstimate(film.duration, job.sourceFps)
      const look = { hdr: film.hdr, colorSpace: 'srgb', keepLight: false } as const
      for await (const sample of film.sink.samples()) {
        const { timestamp, duration } = sample
        drawSample(small, sample, { x: 0, y: 0, ...film.size }, look)
        sample.close()
        if (timestamp < 0) continue
        await enlarge(model, small, large, job.assertWanted)
        const picture = new VideoSample(large.canvas, { timestamp, duration })
        await pictures.add(picture).finally(() => picture.close())
        await sound.pumpUntil(timestamp)
        estimate.tick(performance.now(), duration)
        job.onProgress(estimate)
      }
      await sound.drain()
      await output.finalize()
    } catch (error) {
      await output.cancel().catch(() => {})
      throw error
    }
  } finally {
    film.input.dispose()
  }
}

/** Neighbouring pieces overlap by what changes their edges. */
async function enlarge(
  model: InferenceModel,
  small: OffscreenCanvasRenderingContext2D,
  large: OffscreenCanvasRenderingContext2D,
  assertWanted: () => void,
): Promise<void> {
  const { width, height } = small.canvas
  for (const row of tilesOf(height)) {
    for (const column of tilesOf(width)) {
      assertWanted()
      const tile = small.getImageData(column.start, row.start, column.length, row.length)
      const doubled = await doublePicture(model, tile)
      const [left, top] = [column.margin, row.margin]
      const [insideWidth, insideHeight] = [doubled.width - 2 * left, doubled.height - 2 * top]
      const [x, y] = [2 * column.start, 2 * row.start]
      large.putImageData(doubled, x, y, 2 * left, 2 * top, insideWidth, insideHeight)
    }
  }
}

interface Tile {
  start: number
  length: number
  /** px before it that the piece before has drawn better. */
  margin: number
}

function tilesOf(side: number): Tile[] {
  const tiles: Tile[] = []
  const length = Math.min(side, TILE_SIDE)
  for (let start = 0; ; start += TILE_SIDE - 2 * NETWORK_REACH) {
    const first = Math.min(start, side - length)
    tiles.push({ start: first, length, margin: first === 0 ? 0 : NETWORK_REACH })
    if (first + length >= side) return tiles
  }
}

async function doublePicture(model: InferenceModel, { data, width, height }: ImageData): Promise<ImageData> {
  const { Tensor } = await loadInferenceRuntime()
  const count = width * height
  const colors = new Float32Array(3 * count)
  for (let channel = 0; channel < 3; channel++) {
    for (let pixel = 0; pixel < count; pixel++) {
      colors[channel * count + pixel] = data[4 * pixel + channel]! / 255
    }
  }
  const { doubled } = await model.run({ picture: new Tensor('float32', colors, [1, 3, height, width]) })
  return pictureOf(doubled!.data as Float32Array, { width: 2 * width, height: 2 * height })
}

function pictureOf(colors: Float32Array, { width, height }: Size): ImageData {
  const picture = new ImageData(width, height)
  const count = width * height
  for (let pixel = 0; pixel < count; pixel++) {
    for (let channel = 0; channel < 3; channel++) {
      // The picture rounds and clamps.
      picture.data[4 * pixel + channel] = colors[channel * count + pixel]! * 255
    }
    picture.data[4 * pixel + 3] = 255
  }
  return picture
}
