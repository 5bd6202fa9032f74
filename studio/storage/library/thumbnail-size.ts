import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'

export const THUMBNAIL_SIDE = 320
export const THUMBNAIL_QUALITY = 0.6

/** The picture's size with its longer side at `maxSide`, in whole pixels. */
export function fitThumbnailSize(width: number, height: number, maxSide = THUMBNAIL_SIDE): Size {
  const [w, h] = mapTuple([width, height], (side) =>
    Number.isFinite(side) ? Math.max(1, Math.round(side)) : 1,
  )
  return w >= h
    ? { width: maxSide, height: Math.max(1, Math.floor((maxSide * h) / w)) }
    : { width: Math.max(1, Math.floor((maxSide * w) / h)), height: maxSide }
}
