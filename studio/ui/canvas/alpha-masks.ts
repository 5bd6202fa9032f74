import { context2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'

/** How opaque a picture is, a byte a px. */
interface AlphaMask {
  width: number
  height: number
  alpha: Uint8Array
}

/** px of the longer side. */
const LARGEST_SIDE = 256

const log = createLogger('Canvas')
/** Null while it loads and when it can't be had. */
const masks = new Map<string, AlphaMask | null>()

/** Starts loading on the first call and answers null until the mask is there. */
export function loadAlphaMask(url: string): AlphaMask | null {
  if (!masks.has(url)) {
    masks.set(url, null)
    readAlpha(url).then(
      (mask) => masks.set(url, mask),
      (error: unknown) => log.warn('The clear parts of a picture are unknown', error),
    )
  }
  return masks.get(url) ?? null
}

async function readAlpha(url: string): Promise<AlphaMask> {
  const image = new Image()
  image.src = url
  await image.decode()
  const { naturalWidth, naturalHeight } = image
  const scale = Math.min(1, LARGEST_SIDE / Math.max(naturalWidth, naturalHeight))
  const width = Math.max(1, Math.round(naturalWidth * scale))
  const height = Math.max(1, Math.round(naturalHeight * scale))
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  context.drawImage(image, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  return { width, height, alpha: Uint8Array.from({ length: width * height }, (_, at) => data[at * 4 + 3]!) }
}
