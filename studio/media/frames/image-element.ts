import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { assertDrawable } from '@/storage/intake/svg-uses'

/** The side of the largest texture. */
const MAX_SIDE = 8192

/** Sharp up to this size. It grows by whole multiples, so that it keeps its proportions. */
export async function drawVectorPicture(src: string, box: Size): Promise<ImageBitmap> {
  assertDrawable(await (await fetch(src)).text())
  const picture = await loadImageElement(src)
  const { width, height } = imageElementSize(picture)
  const wanted = Math.ceil(Math.min(box.width / width, box.height / height))
  const factor = Math.max(1, Math.min(wanted, Math.floor(MAX_SIDE / Math.max(width, height))))
  const canvas = new OffscreenCanvas(width * factor, height * factor)
  context2D(canvas, IN_MEMORY).drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.transferToImageBitmap()
}

export async function loadImageElement(src: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = src
  await image.decode()
  return image
}

/** A drawing without a size of its own gets the one that browsers give it. */
export function imageElementSize({ naturalWidth, naturalHeight }: HTMLImageElement): Size {
  return { width: naturalWidth || 300, height: naturalHeight || 150 }
}
