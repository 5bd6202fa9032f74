import { context2D } from '@/base/canvas-pool'
import type { SourceStills } from '@/media/frames/source-stills'
import { type GreyPicture, greyPictureOf } from '../tracking/grey-picture'

/** What one moment of a film looks like. */
export interface SeenMoment {
  /** Seconds of the source. */
  time: number
  /** Shares of the pixels, by colour. */
  histogram: Float32Array
  /** 0 to 1. */
  brightness: number
  /** Shares of the pixels that are blown out or crushed. */
  highlights: number
  shadows: number
}

export interface PictureSample extends SeenMoment {
  luma: GreyPicture
}

const WIDTH = 160
const HEIGHT = 90
const PIXELS = WIDTH * HEIGHT
/** Steps of each colour channel. */
const STEPS = 6
const BLOWN = 250
const CRUSHED = 5

/** The long edge of the stills that are worth asking for. */
export const SAMPLE_EDGE = WIDTH

const context = (() => {
  let made: OffscreenCanvasRenderingContext2D | null = null
  return () => {
    made ??= context2D(new OffscreenCanvas(WIDTH, HEIGHT), { willReadFrequently: true })
    return made
  }
})()

export async function* readSamples(
  stills: Pick<SourceStills, 'series'>,
  times: readonly number[],
): AsyncGenerator<PictureSample> {
  for await (const { time, canvas } of stills.series(times)) yield samplePicture(time, readPixels(canvas))
}

function samplePicture(time: number, rgba: Uint8ClampedArray): PictureSample {
  const luma = greyPictureOf(rgba, WIDTH, HEIGHT)
  let [sum, blown, crushed] = [0, 0, 0]
  for (let pixel = 0, at = 0; pixel < PIXELS; pixel++, at += 4) {
    sum += luma.values[pixel]!
    if (Math.min(rgba[at]!, rgba[at + 1]!, rgba[at + 2]!) >= BLOWN) blown++
    if (Math.max(rgba[at]!, rgba[at + 1]!, rgba[at + 2]!) <= CRUSHED) crushed++
  }
  return {
    time,
    luma,
    histogram: histogramOf(rgba),
    brightness: sum / PIXELS / 255,
    highlights: blown / PIXELS,
    shadows: crushed / PIXELS,
  }
}

/** Two pictures without a colour in common are 1 apart. */
export function histogramDistance(one: Float32Array, other: Float32Array): number {
  return one.reduce((sum, share, bin) => sum + Math.abs(share - other[bin]!), 0) / 2
}

function readPixels(picture: OffscreenCanvas): Uint8ClampedArray {
  const target = context()
  target.drawImage(picture, 0, 0, WIDTH, HEIGHT)
  return target.getImageData(0, 0, WIDTH, HEIGHT).data
}

function histogramOf(rgba: Uint8ClampedArray): Float32Array {
  const histogram = new Float32Array(STEPS ** 3)
  const stepOf = (value: number) => Math.floor((value * STEPS) / 256)
  for (let at = 0; at < rgba.length; at += 4) {
    const bin = (stepOf(rgba[at]!) * STEPS + stepOf(rgba[at + 1]!)) * STEPS + stepOf(rgba[at + 2]!)
    histogram[bin]! += 1 / PIXELS
  }
  return histogram
}
