/*
 * Prepares a stored picture for tracing and has the trace done in a worker. The file is decoded,
 * cropped and scaled down in one draw, and its pixels then travel in a request to a worker that
 * lives for that one request. Bitmap and worker are both released even when a step fails.
 */
import { callReaderWorker } from '@/assets/bounded-reading'
import { context2D } from '@/base/canvas-pool'
import type { Rect, Size } from '@/base/geometry'
import { TextError } from '@/base/text-error'
import type { Crop } from '@/document/records'
import type { PicturePixels } from './palette'
import type { TracedPlan, TraceRequest } from './trace-plan'

export interface WorkingPicture {
  pixels: PicturePixels
  /** Of the picture as it is stored. */
  source: Size
}

const LONGEST_TRACE_MS = 120_000
/** Longer side at detail 0 and at detail 100. */
const WORKING_SIDES = [640, 1600] as const
/** Longer side of the picture that stays under its texts. */
export const PLATE_SIDE = 4096

/**
 * Linear between the two sides: detail 50 gives 640 + 960 * 50 / 100 = 1120.
 */
export function workingSide(detail: number): number {
  const [coarse, fine] = WORKING_SIDES
  return Math.round(coarse + ((fine - coarse) * detail) / 100)
}

/** What the crop leaves of a picture, no larger than that side. */
export async function openWorkingPicture(
  file: Blob,
  longestSide: number,
  crop?: Crop,
): Promise<WorkingPicture> {
  const picture = await createImageBitmap(file)
  try {
    // The crop's sides are fractions of the picture, and a missing one cuts nothing off.
    const { top = 0, right = 0, bottom = 0, left = 0 } = crop ?? {}
    const part: Rect = {
      x: picture.width * left,
      y: picture.height * top,
      width: picture.width * Math.max(0, 1 - left - right),
      height: picture.height * Math.max(0, 1 - top - bottom),
    }
    // The limit of 1 keeps small pictures from being enlarged. A crop that leaves nothing also
    // ends at 1, and the canvas is then one pixel.
    const scale = Math.min(1, longestSide / Math.max(part.width, part.height))
    const width = Math.max(1, Math.round(part.width * scale))
    const height = Math.max(1, Math.round(part.height * scale))
    const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, part.x, part.y, part.width, part.height, 0, 0, width, height)
    const { data } = context.getImageData(0, 0, width, height)
    const source = { width: picture.width, height: picture.height }
    return { pixels: { data: data as PicturePixels['data'], width, height }, source }
  } finally {
    picture.close()
  }
}

/** Off the page; takes the pixels. */
export async function runTrace(request: TraceRequest): Promise<TracedPlan> {
  const worker = new Worker(new URL('./trace.worker.ts', import.meta.url), { type: 'module' })
  try {
    // Moves the buffer instead of copying it, so the caller's pixels are empty afterwards; whoever
    // still needs them must copy them first.
    const transfer = [request.pixels.data.buffer]
    const answer = await callReaderWorker(worker, request, transfer, LONGEST_TRACE_MS)
    if (!answer.ok) throw new TextError(answer)
    return answer.value as TracedPlan
  } finally {
    worker.terminate()
  }
}
