import { newReason, TextError } from '@/base/text-error'
import { stillPictureJob } from '@/render/shapes/trace/picture-reading'
import type { VisionReading } from '@/storage/workspace/vision-format'
import { awaitAppleVisionResult } from './apple-vision'

const LONGEST_READING_MS = 120_000

/** The text lines and cut-outs of a still picture, read once and then taken from storage. */
export async function readStillPicture(mediaId: string, signal?: AbortSignal): Promise<VisionReading | null> {
  const deadline = AbortSignal.timeout(LONGEST_READING_MS)
  try {
    const stop = signal ? AbortSignal.any([signal, deadline]) : deadline
    return await awaitAppleVisionResult(stillPictureJob(mediaId), stop)
  } catch (error) {
    if (!deadline.aborted || signal?.aborted) throw error
    throw new TextError(newReason('errors.visionSlow'))
  }
}
