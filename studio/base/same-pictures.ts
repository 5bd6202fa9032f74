/*
 * Settles the question by the cheapest test that can: equal bytes first, then differing sizes, and
 * only then the pixels, for which both files are decoded and drawn in turn on one canvas.
 */
import { context2D } from './canvas-pool'

/** Whether two PNG files show the same, however they are packed. */
export async function samePngPictures(first: Blob, second: Blob): Promise<boolean> {
  const [before, after] = await Promise.all([first.arrayBuffer(), second.arrayBuffer()])
  if (isEqual(new Uint8Array(before), new Uint8Array(after))) return true
  const pictures: ImageBitmap[] = []
  const canvas = new OffscreenCanvas(1, 1)
  try {
    // Decoded one after the other, so that if the second file fails, the first bitmap is already
    // in the list and gets closed.
    for (const file of [first, second]) pictures.push(await createImageBitmap(file))
    const [one, other] = pictures as [ImageBitmap, ImageBitmap]
    const { width, height } = one
    if (width !== other.width || height !== other.height) return false
    Object.assign(canvas, { width, height })
    const context = context2D(canvas, { willReadFrequently: true })
    const pixelsOf = (picture: ImageBitmap) => {
      // Without this, transparent parts of the second picture would still show the first one and
      // hide a difference.
      context.clearRect(0, 0, width, height)
      context.drawImage(picture, 0, 0)
      return context.getImageData(0, 0, width, height).data
    }
    return isEqual(pixelsOf(one), pixelsOf(other))
  } finally {
    for (const picture of pictures) picture.close()
    Object.assign(canvas, { width: 0, height: 0 })
  }
}

function isEqual(first: ArrayLike<number>, second: ArrayLike<number>): boolean {
  if (first.length !== second.length) return false
  for (let at = 0; at < first.length; at++) if (first[at] !== second[at]) return false
  return true
}
