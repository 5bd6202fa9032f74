import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createInferenceModel, type InferenceModel, outputOf } from '../models/inference-runtime'
import { pictureTensor } from '../models/picture-tensor'
import { encodeUpscaleNetwork, NETWORK_REACH, type UpscaleWeights } from './upscale-network'

/** px: larger pictures go through the network piece by piece, as a graphics card holds no more. */
const TILE_SIDE = 512

export function loadUpscaleModel(weights: UpscaleWeights): Promise<InferenceModel> {
  return createInferenceModel(encodeUpscaleNetwork(weights), {})
}

/** A PNG of twice the width and height, as transparent as the picture. */
export async function upscaleStill(
  source: Blob,
  weights: UpscaleWeights,
  assertWanted: () => void,
): Promise<Blob> {
  const picture = await createImageBitmap(source)
  const { width, height } = picture
  const small = context2D(new OffscreenCanvas(width, height))
  const large = context2D(new OffscreenCanvas(2 * width, 2 * height))
  small.drawImage(picture, 0, 0)
  await enlargePicture(await loadUpscaleModel(weights), small, large, assertWanted)
  large.globalCompositeOperation = 'destination-in'
  large.drawImage(picture, 0, 0, 2 * width, 2 * height)
  picture.close()
  return large.canvas.convertToBlob()
}

/** Draws the picture of one canvas on another of twice its size; neighbouring pieces overlap by what changes their edges. */
export async function enlargePicture(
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

async function doublePicture(model: InferenceModel, tile: ImageData): Promise<ImageData> {
  const results = await model.run({ picture: await pictureTensor(tile.data, tile) })
  return pictureOf(outputOf(results, 'doubled').data as Float32Array, {
    width: 2 * tile.width,
    height: 2 * tile.height,
  })
}

function pictureOf(colors: Float32Array, { width, height }: Size): ImageData {
  const picture = new ImageData(width, height)
  const count = width * height
  for (let pixel = 0; pixel < count; pixel++) {
    for (let channel = 0; channel < 3; channel++) {
      // `ImageData` rounds and clamps by itself.
      picture.data[4 * pixel + channel] = colors[channel * count + pixel]! * 255
    }
    picture.data[4 * pixel + 3] = 255
  }
  return picture
}
