import { downscaleForThumbnail } from '@/base/canvas-pool'
import { parseHexColor } from '@/base/color'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { renderStillImage } from '@/render/frame/stills'
import { createTileComposition, drawStage } from '@/ui/panels/presets/preview-stage'
import { dataAddressOf } from '../page/pixels'
import { drawOnSteadyGpu } from '../page/steady-gpu'
import { pixelsOf, resized } from './picture-measures'
import { type TileFixture, tileFamilies } from './tile-fixtures'

export interface TileCheck extends Size {
  family: string
  name: string
  look: string | null
  /** Share of the tile that its background doesn't show through. */
  ink: number
  tileMs: number
  /** dB, of small spots rather than pixels. */
  psnr: number
  /** The largest difference of a colour within a few neighbouring pixels, 0 to 1. */
  worstSpot: number
  tilePng?: string
  exportPng?: string
}

/** dB, in place of the infinity that equal pictures give. */
const EQUAL_PSNR = 100
/** px. */
const SPOT = { size: 4, step: 2 }
/** Of 255: more than a compressed background strays. */
const INK_DIFFERENCE = 16

/** The interface's preview tiles beside what an export draws of the same scenes. */
export async function tileChecks(request: {
  families: readonly string[]
  /** Looks, presets or effects of each family; all when absent. */
  limit?: number
  /** Both pictures come with the tiles that are less alike, in dB. */
  pngBelow?: number
}): Promise<TileCheck[]> {
  const { families, limit = Number.POSITIVE_INFINITY, pngBelow = 0 } = request
  const unknown = families.find((family) => !Object.hasOwn(tileFamilies, family))
  if (unknown !== undefined) throw new Error(`No tile family "${unknown}"`)
  const checks: TileCheck[] = []
  for (const family of families) {
    for (const fixture of await tileFamilies[family]!(limit)) {
      checks.push(await drawOnSteadyGpu(() => checkTile(fixture, pngBelow)))
    }
  }
  return checks
}

async function checkTile(fixture: TileFixture, pngBelow: number): Promise<TileCheck> {
  const { family, name, look = name, width, height, stage, layer, frame, picture } = fixture
  const size = { width, height }
  const start = performance.now()
  const drawn = await drawStage(stage, layer, frame, picture)
  const tileMs = Math.round((performance.now() - start) * 10) / 10
  const composition = createTileComposition(layer, stage)
  const exported = await renderStillImage({ composition, frame, ...size, format: 'image/png' })
  const tile = downscaleForThumbnail(await createImageBitmap(drawn), width, height)
  const [tilePixels, exportPixels] = mapTuple(
    [tile, resized(await createImageBitmap(exported), size)],
    pixelsOf,
  )
  const likeness = compareSpots(tilePixels, exportPixels, size)
  return {
    family,
    name,
    look,
    width,
    height,
    tileMs,
    ...likeness,
    ink: inkOf(tilePixels, stage.background),
    ...(likeness.psnr < pngBelow && {
      tilePng: await dataAddressOf(await tile.convertToBlob({ type: 'image/png' })),
      exportPng: await dataAddressOf(exported),
    }),
  }
}

function inkOf(pixels: Uint8ClampedArray, background: string): number {
  const ground = parseHexColor(background)!.map((value) => value * 255)
  let drawn = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (ground.some((value, channel) => Math.abs(pixels[at + channel]! - value) > INK_DIFFERENCE)) drawn++
  }
  return drawn / (pixels.length / 4)
}

/**
 * Compares means of small overlapping spots: letters drawn small and letters made smaller fall on their pixels
 * differently, which nobody sees.
 */
function compareSpots(
  first: Uint8ClampedArray,
  second: Uint8ClampedArray,
  { width, height }: Size,
): { psnr: number; worstSpot: number } {
  let squares = 0
  let count = 0
  let worstSpot = 0
  for (let top = 0; top + SPOT.size <= height; top += SPOT.step) {
    for (let left = 0; left + SPOT.size <= width; left += SPOT.step) {
      for (let channel = 0; channel < 3; channel++) {
        let sum = 0
        for (let y = top; y < top + SPOT.size; y++) {
          for (let x = left; x < left + SPOT.size; x++) {
            const at = (y * width + x) * 4 + channel
            sum += first[at]! - second[at]!
          }
        }
        const difference = Math.abs(sum) / SPOT.size ** 2 / 255
        squares += difference ** 2
        count++
        worstSpot = Math.max(worstSpot, difference)
      }
    }
  }
  return { psnr: Math.min(EQUAL_PSNR, -10 * Math.log10(squares / count)), worstSpot }
}
