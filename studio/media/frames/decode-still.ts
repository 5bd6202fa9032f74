import { createRenderCanvasContext } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import { drawHdrSource, hdrSourceColorOf } from '@/effects/hdr-source'
import type { HdrSourceColor } from '@/effects/records'

/** Holds what a picture says of its colours, which comes before its pixels. */
const HEAD_BYTES = 4096

/** By the codes that the formats share with films. */
const TRANSFERS: Record<number, string> = { 16: 'pq', 18: 'hlg' }
const PRIMARIES: Record<number, string> = { 1: 'bt709', 12: 'display-p3' }

/**
 * As `createImageBitmap`, but PQ and HLG pictures have the light of a film with the same values. To keep what is above
 * white, they come as half-float canvases.
 */
export async function decodeStill(file: Blob, colorSpace?: PredefinedColorSpace): Promise<ImageBitmap>
export async function decodeStill(
  file: Blob,
  colorSpace: PredefinedColorSpace | undefined,
  keepLight: boolean,
): Promise<ImageBitmap | OffscreenCanvas>
export async function decodeStill(
  file: Blob,
  colorSpace: PredefinedColorSpace = 'srgb',
  keepLight = false,
): Promise<ImageBitmap | OffscreenCanvas> {
  const hdr = await readStillHdrColor(file)
  if (!hdr) return createImageBitmap(file)
  const values = await createImageBitmap(file, { colorSpaceConversion: 'none', premultiplyAlpha: 'none' })
  const { width, height } = values
  const frame = new VideoFrame(values, { timestamp: 0 })
  try {
    const canvas = new OffscreenCanvas(width, height)
    const context = createRenderCanvasContext(canvas, {
      colorSpace,
      colorBlending: keepLight ? 'linear' : 'srgb',
    })
    if (!drawHdrSource(context, frame, 0, 0, 0, width, height, hdr, colorSpace, keepLight)) {
      return await createImageBitmap(file)
    }
    // What the converter draws is opaque.
    context.globalCompositeOperation = 'destination-in'
    context.drawImage(values, 0, 0)
    return keepLight ? canvas : canvas.transferToImageBitmap()
  } finally {
    frame.close()
    values.close()
  }
}

/** PNG says it in `cICP`, AVIF in `nclx`, where each code has two bytes. Null for ordinary pictures. */
export async function readStillHdrColor(file: Blob): Promise<HdrSourceColor | null> {
  const head = new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer())
  const text = String.fromCharCode(...head)
  const [png, avif] = mapTuple(['cICP', 'nclx'], (name) => text.indexOf(name))
  const [primaries, transfer] =
    png >= 0 ? [head[png + 4], head[png + 5]] : avif >= 0 ? [head[avif + 5], head[avif + 7]] : []
  return hdrSourceColorOf({ primaries: PRIMARIES[primaries ?? 0], transfer: TRANSFERS[transfer ?? 0] })
}
