import type { Rect, Size } from '@/base/geometry'

/** A matte value above this is part of the object. */
const OBJECT_VALUE = 96
/** px of the decoded picture around the object, where its edge still shows. */
export const HOLE_MARGIN = 3
const PIXELS_OF_ALL_FRAMES = 120_000_000
const LONGEST_SIDE = 1920
/** The fill looks at what lies around the object. */
const SURROUNDINGS = 0.15

/** Where a fill works: frames are decoded as large as `frame`, and only the crop is kept. */
export interface FillLayout {
  frame: Size
  crop: Rect
}

/** What the object covers in any of the frames, in pixels of the matte; null when it covers nothing. */
export function matteBounds(frames: readonly Uint8Array[], { width, height }: Size): Rect | null {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (const matte of frames) {
    for (let y = 0, at = 0; y < height; y++) {
      for (let x = 0; x < width; x++, at++) {
        if (matte[at]! <= OBJECT_VALUE) continue
        left = Math.min(left, x)
        right = Math.max(right, x + 1)
        top = Math.min(top, y)
        bottom = Math.max(bottom, y + 1)
      }
    }
  }
  return right === 0 ? null : { x: left, y: top, width: right - left, height: bottom - top }
}

/** As large as memory allows, as all frames are held at once. */
export function fillLayout(bounds: Rect, matte: Size, source: Size, frameCount: number): FillLayout {
  const around = SURROUNDINGS * Math.max(bounds.width / matte.width, bounds.height / matte.height)
  const left = Math.max(0, bounds.x / matte.width - around)
  const top = Math.max(0, bounds.y / matte.height - around)
  const right = Math.min(1, (bounds.x + bounds.width) / matte.width + around)
  const bottom = Math.min(1, (bounds.y + bounds.height) / matte.height + around)
  const cropPixels = (right - left) * source.width * (bottom - top) * source.height
  const scale = Math.min(
    1,
    LONGEST_SIDE / Math.max(source.width, source.height),
    Math.sqrt(PIXELS_OF_ALL_FRAMES / (cropPixels * frameCount)),
  )
  const width = Math.max(1, Math.round(source.width * scale))
  const height = Math.max(1, Math.round(source.height * scale))
  const x = Math.floor(left * width)
  const y = Math.floor(top * height)
  return {
    frame: { width, height },
    crop: { x, y, width: Math.ceil(right * width) - x, height: Math.ceil(bottom * height) - y },
  }
}

/** 1 where the object, or its edge, covers a pixel of the crop. */
export function holeFromMatte(values: Uint8Array, matte: Size, { frame, crop }: FillLayout): Uint8Array {
  const hole = new Uint8Array(crop.width * crop.height)
  for (let y = 0, at = 0; y < crop.height; y++) {
    const row = matteCell(crop.y + y, frame.height, matte.height)
    for (let x = 0; x < crop.width; x++, at++) {
      const column = matteCell(crop.x + x, frame.width, matte.width)
      if (values[row * matte.width + column]! > OBJECT_VALUE) hole[at] = 1
    }
  }
  return widen(hole, crop, HOLE_MARGIN)
}

/** A square neighbourhood, along the rows and then the columns. */
export function widen(mask: Uint8Array, { width, height }: Size, by: number): Uint8Array {
  const spread = (from: Uint8Array, lines: number, length: number, lineStep: number, step: number) => {
    const to = new Uint8Array(from.length)
    for (let line = 0; line < lines; line++) {
      let last = Number.NEGATIVE_INFINITY
      const first = line * lineStep
      for (let at = 0; at < length + by; at++) {
        if (at < length && from[first + at * step]) last = at
        const place = at - by
        if (place >= 0 && last >= place - by) to[first + place * step] = 1
      }
    }
    return to
  }
  return spread(spread(mask, height, width, width, 1), width, height, 1, width)
}

function matteCell(pixel: number, side: number, matteSide: number): number {
  return Math.min(matteSide - 1, Math.floor(((pixel + 0.5) / side) * matteSide))
}
