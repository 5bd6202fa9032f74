/*
 * Encodes canvases as JPEG, either at their own size or shrunk to a thumbnail.
 */
import { context2D } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import { THUMBNAIL_SIDE } from '@/storage/library/thumbnail-size'

const FRAME_QUALITY = 0.8
const THUMBNAIL_QUALITY = 0.75

export function encodeFrame(canvas: OffscreenCanvas): Promise<Blob> {
  return canvas.convertToBlob({ type: 'image/jpeg', quality: FRAME_QUALITY })
}

/** Never larger than the picture. */
export function encodeSceneThumbnail(picture: OffscreenCanvas): Promise<Blob> {
  // The longer side sets the scale for both, which keeps the proportions.
  const scale = Math.min(1, THUMBNAIL_SIDE / Math.max(picture.width, picture.height))
  // A very narrow picture could round to a side of 0: 3 pixels at a scale of 0.1 make 0.3, which
  // is raised to 1.
  const [width, height] = mapTuple([picture.width, picture.height], (side) =>
    Math.max(1, Math.round(side * scale)),
  )
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: THUMBNAIL_QUALITY })
}
