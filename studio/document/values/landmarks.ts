import { shortTextHash } from '@/base/text-hash'
import type { VisionJob, VisionWork } from '../records'

/** What Apple Vision looks for in footage, named as its results name it. */
export type LandmarkKind = 'faces' | 'hands' | 'poses'

const MOST_READS_A_SECOND = 30

/** Reads a stretch of a medium, in its seconds; the stored result is found by the key. */
export function landmarkJob(
  kind: LandmarkKind,
  mediaId: string,
  { start, end }: { start: number; end: number },
  fps: number,
): VisionJob {
  const job: VisionWork = {
    op: 'landmarks',
    start: Math.floor(start),
    end: Math.ceil(end),
    fps: Math.min(fps, MOST_READS_A_SECOND),
  }
  return { mediaId, key: `${kind}-${shortTextHash(JSON.stringify(job))}`, job }
}
