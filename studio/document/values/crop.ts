/*
 * Places a source in a layer's box and works out what a crop with soft edges leaves visible. The
 * fractions are cleaned first, then the source is fitted, cut in pixels, and grown again by an
 * outward fade. The visible rectangle is widened to whole pixels before the feather widths are
 * fitted into it, so they match what is really shown.
 */
import type { Rect } from '@/base/geometry'
import type { Crop } from '../records'

interface Edges {
  top: number
  right: number
  bottom: number
  left: number
}

/** Rectangles in px of the layer's box, from its top left corner. */
export interface CroppedPlacement {
  /** Where the whole source is drawn. */
  mediaRect: Rect
  /**
   * What the crop leaves, before softness and rounding.
   */
  cropViewportRect: Rect
  /** What shows, with soft edges, in whole px. */
  viewportRect: Rect
  /**
   * How much is cut from the sides of mediaRect.
   */
  cropPixels: Edges
  /**
   * The crop as used, clamped and with its gaps filled.
   */
  crop: Required<Crop>
  /**
   * Without a sign; the direction remains in crop.softness.
   */
  softnessPixels: number
  /**
   * Widths of the fades, counted inward from the sides of viewportRect.
   */
  featherPixels: Edges
}

/** Fractions of the source; a positive softness fades outward, a negative one inward. */
export function normalizeCrop(crop?: Crop): Required<Crop> {
  return {
    top: within(crop?.top, 0, 1),
    right: within(crop?.right, 0, 1),
    bottom: within(crop?.bottom, 0, 1),
    left: within(crop?.left, 0, 1),
    softness: within(crop?.softness, -1, 1),
  }
}

/** The length of which `softness` is a fraction. */
export function cropSoftnessReference(width: number, height: number): number {
  // The shorter side, so that a fade is equally wide on the four sides.
  return Math.min(width, height)
}

export function computeCroppedPlacement(
  sourceWidth: number,
  sourceHeight: number,
  boxWidth: number,
  boxHeight: number,
  crop: Crop | undefined,
  fit: 'contain' | 'fill' = 'contain',
): CroppedPlacement {
  const cut = normalizeCrop(crop)
  const mediaRect =
    fit === 'fill' || !(sourceWidth > 0 && sourceHeight > 0)
      ? { x: 0, y: 0, width: boxWidth, height: boxHeight }
      : containedRect(sourceWidth, sourceHeight, boxWidth, boxHeight)
  const cropPixels: Edges = {
    top: mediaRect.height * cut.top,
    right: mediaRect.width * cut.right,
    bottom: mediaRect.height * cut.bottom,
    left: mediaRect.width * cut.left,
  }
  // Growing by negative amounts cuts the edges off.
  const cropViewportRect = growRect(
    mediaRect,
    mapEdges(cropPixels, (pixels) => -pixels),
  )
  const softness = cut.softness * cropSoftnessReference(mediaRect.width, mediaRect.height)
  const softnessPixels = Math.abs(softness)
  // An outward fade reveals cut picture, so it cannot be wider than the cut, and an uncut edge has
  // nothing to reveal. A softness of 45 px on a cut of 200 moves that edge out by 45.
  const growth = mapEdges(cropPixels, (pixels) => (softness > 0 ? Math.min(softnessPixels, pixels) : 0))
  // Inward, a cut edge gets the full width whatever the size of the cut, and uncut edges stay
  // hard.
  const feather = softness > 0 ? growth : mapEdges(cropPixels, (pixels) => (pixels > 0 ? softnessPixels : 0))
  const viewportRect = wholePixels(growRect(cropViewportRect, growth))
  const [left, right] = shareLength(feather.left, feather.right, viewportRect.width)
  const [top, bottom] = shareLength(feather.top, feather.bottom, viewportRect.height)
  return {
    mediaRect,
    cropViewportRect,
    viewportRect,
    cropPixels,
    crop: cut,
    softnessPixels,
    featherPixels: { top, right, bottom, left },
  }
}

function containedRect(sourceWidth: number, sourceHeight: number, boxWidth: number, boxHeight: number): Rect {
  // The smaller ratio lets both sides fit; the other direction is centred.
  const scale = Math.min(boxWidth / sourceWidth, boxHeight / sourceHeight)
  const width = sourceWidth * scale
  const height = sourceHeight * scale
  return { x: (boxWidth - width) / 2, y: (boxHeight - height) / 2, width, height }
}

/**
 * Cuts that together exceed the picture end at a size of 0 and not below.
 */
function growRect(rect: Rect, by: Edges): Rect {
  return {
    x: rect.x - by.left,
    y: rect.y - by.top,
    width: Math.max(0, rect.width + by.left + by.right),
    height: Math.max(0, rect.height + by.top + by.bottom),
  }
}

/**
 * Rounds start and end outward separately, so a partly covered pixel belongs to the result.
 */
function wholePixels(rect: Rect): Rect {
  const x = Math.floor(rect.x)
  const y = Math.floor(rect.y)
  return { x, y, width: Math.ceil(rect.x + rect.width) - x, height: Math.ceil(rect.y + rect.height) - y }
}

/** Two opposite bands that meet share the length between them. */
function shareLength(first: number, second: number, length: number): [number, number] {
  const wanted = first + second
  // With nothing wanted the scale stays 1, which avoids 0 / 0 for an empty rectangle.
  const scale = wanted > length ? length / wanted : 1
  return [first * scale, second * scale]
}

function mapEdges({ top, right, bottom, left }: Edges, change: (value: number) => number): Edges {
  return { top: change(top), right: change(right), bottom: change(bottom), left: change(left) }
}

function within(value: number | undefined, low: number, high: number): number {
  // Missing values and NaN count as 0, which means no cut or a hard edge.
  return Math.min(high, Math.max(low, value || 0))
}
