import type { Rect, Size } from '@/base/geometry'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import { patchItem } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import type { Bt709Picture } from '@/media/export/bt709-frame'
import { partAround } from '../layers/frame-part'
import type { LayerStack } from '../records'
import { coverOfPixels } from './film-cover'
import { type Cover, mixFilms } from './film-mixing'
import type { FrameStep } from './frame-steps'
import { pixelReaderOf } from './layer-pixels'

type FrostedStep = Extract<FrameStep, { type: 'frosted' }>

/** Frosted glass in a frame. */
export interface Frost {
  cover: Cover
  /** All that it covers. */
  glass: Rect
  /** Of the blur behind it, px. */
  sigma: number
}

export interface FrostReader {
  isOnGpu: false
  read(): Promise<Frost | null>
}

/** Below it the steps of the boxes show. */
const SMALLEST_SIGMA = 2
/** Boxes one after the other come close to a bell. */
const PASSES = 3

const panes = new WeakMap<TimelineItem, { pane: TimelineItem; shape: TimelineItem }>()

/** The layer without what it does to its background, and its bare shape; the same ones for the same record. */
export function paneOf(item: TimelineItem): { pane: TimelineItem; shape: TimelineItem } {
  const known = panes.get(item)
  if (known) return known
  const { backgroundBlur: _, ...layerStyles } = item.layerStyles ?? {}
  const shape = patchItem(item, { layerStyles: undefined })
  const hasStyles = Object.keys(layerStyles).length > 0
  const made = { pane: hasStyles ? patchItem(item, { layerStyles }) : shape, shape }
  panes.set(item, made)
  return made
}

/** Null where the shape of the glass takes the GPU. */
export async function frostReaderOf(
  { item, trackOrder, blurPx }: FrostedStep,
  stack: LayerStack,
): Promise<FrostReader | null> {
  const { pane, shape } = paneOf(item)
  const sigma = blurPx / 2
  if (sigma < SMALLEST_SIGMA) return null
  const glass = { type: 'item', item: shape, trackOrder, blendMode: 'normal', readsBelow: false } as const
  const reader = await pixelReaderOf(glass, stack, pane === shape ? '' : 'glass of ')
  if (!reader || reader.isOnGpu) return null
  return {
    isOnGpu: false,
    async read() {
      const pixels = await reader.read()
      if (!pixels) return null
      const cover = coverOfPixels(pixels, stack.rctx.canvasSettings, false)
      if (pixels.look === null) pixels.release?.()
      return { cover, glass: pixels.part, sigma }
    },
  }
}

/** Blurs what the glass covers, with the colours as they are encoded. */
export function drawFrost(picture: Bt709Picture, { cover, glass, sigma }: Frost): void {
  const { width, height } = picture
  const reach = Math.ceil(3 * sigma)
  const around = {
    x: glass.x - reach,
    y: glass.y - reach,
    width: glass.width + 2 * reach,
    height: glass.height + 2 * reach,
  }
  const box = partAround(around, { width, height })
  const planes = takeBytes((box.width * box.height * 3) / 2)
  let [from, to] = [0, 0]
  for (const unit of [1, 2, 2]) {
    const size = { width: box.width / unit, height: box.height / unit }
    const light = new Float32Array(size.width * size.height)
    for (let y = 0; y < size.height; y++) {
      const row = from + (box.y / unit + y) * (width / unit) + box.x / unit
      light.set(picture.planes.subarray(row, row + size.width), y * size.width)
    }
    const turned = { width: size.height, height: size.width }
    const blurred = blurRows(blurRows(light, size, sigma / unit), turned, sigma / unit)
    for (let at = 0; at < blurred.length; at++) planes[to + at] = blurred[at]! + 0.5
    from += (width * height) / unit ** 2
    to += light.length
  }
  mixFilms(picture, { planes, box, place: glass, opacity: 1, cover })
  giveBackBytes(planes)
}

/** The answer has rows for columns, so that a second call blurs those and turns the picture back. */
function blurRows(samples: Float32Array, { width, height }: Size, sigma: number): Float32Array {
  const turned = new Float32Array(samples.length)
  const radii = boxRadii(sigma)
  let [row, next] = [new Float32Array(width), new Float32Array(width)]
  for (let y = 0; y < height; y++) {
    row.set(samples.subarray(y * width, (y + 1) * width))
    for (const radius of radii) {
      let sum = row[0]! * (radius + 1)
      for (let x = 0; x < radius; x++) sum += row[Math.min(x, width - 1)]!
      for (let x = 0; x < width; x++) {
        sum += row[Math.min(x + radius, width - 1)]! - row[Math.max(x - radius - 1, 0)]!
        next[x] = sum / (2 * radius + 1)
      }
      ;[row, next] = [next, row]
    }
    for (let x = 0; x < width; x++) turned[x * height + y] = row[x]!
  }
  return turned
}

/** Of whole boxes whose variances come closest to that of the bell. */
function boxRadii(sigma: number): number[] {
  const variance = 12 * sigma ** 2
  const narrow = Math.floor((Math.sqrt(variance / PASSES + 1) - 1) / 2)
  const side = 2 * narrow + 1
  const narrowOnes = Math.round((variance - PASSES * (side ** 2 + 4 * side + 3)) / (-4 * side - 4))
  return Array.from({ length: PASSES }, (_, at) => (at < narrowOnes ? narrow : narrow + 1))
}
