import type { VisionJob } from '@/document/records'
import type { VisionReading } from '@/storage/workspace/vision-format'

/** What Apple Vision sees in a still picture; null where it found nothing to tell. */
export type PictureReader = (mediaId: string, signal?: AbortSignal) => Promise<VisionReading | null>

/** The work behind a reading; its stored result is found by the same key. */
export function stillPictureJob(mediaId: string): VisionJob {
  return { mediaId, key: 'still-picture-1', job: { op: 'still' } }
}
