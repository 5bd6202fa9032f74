import type { Size } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import type { InspectedLayer, LayerEdges, LuminanceRange, ReviewTimeline } from '../records'
import { colourAlpha, luminanceOf, parseCssColour } from './css-colour'
import type { DrawnLayer } from './drawn-layers'
import { overlapArea } from './layer-edges'

/** Pixels as `getImageData` gives them. */
export type Picture = Pick<ImageData, 'data' | 'width' | 'height'>

/** Draws a timeline, or what is left of it without some layers, with its longer side at most so many px. */
export type RenderFrame = (frame: number, longEdge: number, view: ReviewTimeline) => Promise<Picture>

/** Draws several frames one after another; a picture holds until its visit returns. */
export type RenderFrames = (
  frames: readonly number[],
  longEdge: number,
  view: ReviewTimeline,
  visit: (frame: number, picture: Picture) => void,
) => Promise<void>

/** The share of what lies behind a text that may stay unknown. */
const MAX_UNKNOWN_SHARE = 0.1
/** Of 255: less is noise of the renderer. */
const CHANGE_THRESHOLD = 6
const OPAQUE = 0.999
/** The change of a picture that nobody sees. */
const MIN_VISIBLE_SHARE = 0.002

/** The share of some bounds that another layer hides, 0 to 1. */
export function coverShare(
  { type, shapeType }: Pick<TimelineItem, 'type' | 'shapeType'>,
  bounds: LayerEdges,
  covered: LayerEdges,
): number {
  const area = Math.max(1, covered.width * covered.height)
  const share = overlapArea(bounds, covered) / area
  const isRound = type === 'shape' && (shapeType === 'ellipse' || shapeType === 'circle')
  return isRound && !ellipseHolds(bounds, covered) ? (share * Math.PI) / 4 : share
}

/** What lies behind a layer, told from the colours of the layers below it; nothing when too much is unknown. */
export function backdropLuminance(
  layer: InspectedLayer,
  layers: readonly InspectedLayer[],
  drawnById: ReadonlyMap<string, DrawnLayer>,
): LuminanceRange | undefined {
  const below = layers
    .filter((other) => (other.z ?? 0) < (layer.z ?? 0))
    .toSorted((a, b) => (b.z ?? 0) - (a.z ?? 0))
  const luminances: number[] = []
  let uncovered = 1
  for (const other of below) {
    if (uncovered < MAX_UNKNOWN_SHARE) break
    const drawn = drawnById.get(other.id)
    const share = drawn ? coverShare(drawn.item, other.bounds, layer.bounds) * uncovered : 0
    if (!drawn || share === 0) continue
    const luminance = opaqueFillLuminance(drawn)
    if (luminance === undefined) {
      if (share >= MAX_UNKNOWN_SHARE) return undefined
      continue
    }
    luminances.push(luminance)
    uncovered -= share
  }
  if (uncovered >= MAX_UNKNOWN_SHARE || luminances.length === 0) return undefined
  return { low: Math.min(...luminances), high: Math.max(...luminances) }
}

/** The one colour that a layer is filled with. */
export function plainFillOf(item: TimelineItem): string | undefined {
  if (item.type === 'controller') return item.groupStyle?.fillColor
  if (item.type !== 'shape' || item.fillEnabled === false || item.htmlPaint) return undefined
  const isSolid = (item.fillType ?? 'solid') === 'solid' && !item.extraFills?.length
  return isSolid ? item.fillColor : undefined
}

/** Of the pixels in a rectangle of the canvas; nothing where it holds none. */
export function backgroundLuminanceRange(
  picture: Picture,
  bounds: LayerEdges,
  canvas: Size,
): LuminanceRange | undefined {
  const luminances: number[] = []
  const { data } = picture
  eachPixel(picture, bounds, canvas, (at) => {
    luminances.push(luminanceOf({ red: data[at]!, green: data[at + 1]!, blue: data[at + 2]! }))
  })
  if (luminances.length === 0) return undefined
  luminances.sort((a, b) => a - b)
  const valueAt = (share: number) =>
    luminances[Math.min(luminances.length - 1, Math.floor(share * luminances.length))]!
  return { low: valueAt(0.1), high: valueAt(0.9) }
}

/** The share of the pixels in some bounds that differ between two renders of one size; 1 without any pixel. */
export function changedPixelShare(first: Picture, second: Picture, bounds: LayerEdges, canvas: Size): number {
  let counted = 0
  let changed = 0
  eachPixel(first, bounds, canvas, (at) => {
    counted++
    const differs = [0, 1, 2].some(
      (channel) => Math.abs(first.data[at + channel]! - second.data[at + channel]!) > CHANGE_THRESHOLD,
    )
    if (differs) changed++
  })
  return counted === 0 ? 1 : changed / counted
}

/** Whether a layer shows, by the share of its bounds that changes with it. */
export function isSeen(changedShare: number): boolean {
  return changedShare > MIN_VISIBLE_SHARE
}

function opaqueFillLuminance({ item, transform }: DrawnLayer): number | undefined {
  const fill = plainFillOf(item)
  if (!fill || colourAlpha(fill) < OPAQUE || transform.opacity < OPAQUE) return undefined
  const colour = parseCssColour(fill)
  return colour && luminanceOf(colour)
}

function ellipseHolds({ left, top, width, height }: LayerEdges, inner: LayerEdges): boolean {
  const isInside = (x: number, y: number) =>
    ((x - left - width / 2) / (width / 2)) ** 2 + ((y - top - height / 2) / (height / 2)) ** 2 <= 1
  const [right, bottom] = [inner.left + inner.width, inner.top + inner.height]
  return [inner.left, right].every((x) => isInside(x, inner.top) && isInside(x, bottom))
}

function eachPixel(
  { width, height }: Picture,
  bounds: LayerEdges,
  canvas: Size,
  visit: (at: number) => void,
): void {
  const scale = width / canvas.width
  const left = Math.max(0, Math.floor(bounds.left * scale))
  const top = Math.max(0, Math.floor(bounds.top * scale))
  const right = Math.min(width, Math.ceil((bounds.left + bounds.width) * scale))
  const bottom = Math.min(height, Math.ceil((bounds.top + bounds.height) * scale))
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) visit((y * width + x) * 4)
  }
}
