/*
 * Makes the still that stands for a film, a picture or a sound. A film is opened and one frame
 * drawn, a picture is scaled down, and a sound gets a card painted from its name alone. The three
 * ways meet in one encoder, which is asked for WebP.
 */
import { CanvasSink } from 'mediabunny'
import { context2D, downscaleForThumbnail } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import { fitThumbnailSize } from '@/storage/library/thumbnail-size'
import { withMediaInput } from './media-probe'

/** The end of a film often is black or cannot be decoded. */
const LAST_MOMENT_SECONDS = 0.1
const LONGEST_CARD_NAME = 30

export interface ThumbnailOptions {
  maxSize: number
  quality: number
}

export function makeVideoThumbnail(
  file: Blob,
  { maxSize, quality, atSeconds }: ThumbnailOptions & { atSeconds: number },
): Promise<Blob> {
  return withMediaInput(file, async (input) => {
    const track = await input.getPrimaryVideoTrack()
    if (!track) throw new Error('No video track found')
    const size = fitThumbnailSize(await track.getDisplayWidth(), await track.getDisplayHeight(), maxSize)
    const begin = await mediaStartOf(input)
    const start = Math.max(begin, await track.getFirstTimestamp())
    const end = (await input.computeDuration()) - LAST_MOMENT_SECONDS
    // The wanted moment counts from the start of the medium. With a start of 2, a duration of 10
    // and atSeconds 1 the frame at 3 is taken; atSeconds 20 is held at 9.9. The outer max wins, so
    // a very short film still gives its first frame.
    const seconds = Math.max(start, Math.min(begin + atSeconds, end))
    // The HDR module is loaded only for a track that needs it.
    const canvas = (await track.hasHighDynamicRange())
      ? await (await import('./hdr-picture')).drawHdrPicture(track, seconds, size)
      : (await new CanvasSink(track, { ...size, fit: 'fill' }).getCanvas(seconds))?.canvas
    if (!canvas) throw new Error('Failed to extract frame from video')
    return encodeThumbnail(canvas, quality)
  })
}

export function makePictureThumbnail(
  picture: ImageBitmap,
  { maxSize, quality }: ThumbnailOptions,
): Promise<Blob> {
  const { width, height } = fitThumbnailSize(picture.width, picture.height, maxSize)
  return encodeThumbnail(downscaleForThumbnail(picture, width, height), quality)
}

/** A card that stands for a sound: a wave over the name of the file. */
export function makeSoundCard(name: string, { maxSize, quality }: ThumbnailOptions): Promise<Blob> {
  // The card is 16 to 9: a maxSize of 320 gives 320 by 180.
  const { canvas, context } = makeCanvas({ width: maxSize, height: Math.round((maxSize * 9) / 16) })
  const { width, height } = canvas
  const backdrop = context.createLinearGradient(0, 0, width, height)
  backdrop.addColorStop(0, '#1a1a1a')
  backdrop.addColorStop(1, '#0a0a0a')
  context.fillStyle = backdrop
  context.fillRect(0, 0, width, height)

  context.strokeStyle = '#00ff88'
  context.lineWidth = 2
  context.beginPath()
  // The wave swings by 30 percent of the height about the middle, on a card 180 high from 36 to
  // 144.
  for (let x = 0; x < width; x++) context.lineTo(x, height / 2 + Math.sin(x * 0.02) * 0.3 * height)
  context.stroke()

  context.fillStyle = '#ffffff'
  context.font = 'bold 14px "IBM Plex Sans", sans-serif'
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  // A name of 30 characters stays whole; a longer one is cut to 27 and three dots.
  const label = name.length > LONGEST_CARD_NAME ? `${name.slice(0, LONGEST_CARD_NAME - 3)}...` : name
  context.fillText(label, width / 2, height - 20)
  return encodeThumbnail(canvas, quality)
}

export async function encodeThumbnail(
  canvas: OffscreenCanvas | HTMLCanvasElement,
  quality: number,
): Promise<Blob> {
  const type = 'image/webp'
  // This way fails by rejecting, whereas toBlob reports failure as null, which becomes an error
  // below.
  if (canvas instanceof OffscreenCanvas) return canvas.convertToBlob({ type, quality })
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  if (!blob) throw new Error('Failed to create blob')
  return blob
}

export function makeCanvas(size: Size): {
  canvas: OffscreenCanvas
  context: OffscreenCanvasRenderingContext2D
} {
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = context2D(canvas)
  return { canvas, context }
}
