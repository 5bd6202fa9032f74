/*
 * Builds the vision job that finds a video clip's subject matte, together with the key its result
 * goes by. The key hashes the job itself, so a changed range, point or box leads to another key,
 * while equal jobs share one.
 */
import { shortTextHash } from '@/base/text-hash'
import type { SubjectMatte, TimelineItem, VisionJob, VisionWork } from '../records'
import { clipSourceSeconds } from './source-window'

const SEGMENTATION_MODEL = 'sam2.1-tiny-512-fp16'

/** Raise it when stored mattes of persons and subjects no longer fit. */
const MATTE_VERSION = 1

/** The work behind a video's subject matte; its stored result is found by the key. */
export function segmentationJobFor(item: TimelineItem, fps: number): VisionJob | undefined {
  const { subjectMatte: matte, mediaId } = item
  if (item.type !== 'video' || !mediaId || !matte || !isUsableMatte(matte)) return undefined
  const { start, end } = clipSourceSeconds(item, fps)
  if (matte.kind === 'object') {
    // The point can be asserted because isUsableMatte lets an object through only with a box or a
    // point, and a box wins over a point. Field order counts, as the JSON text is what gets
    // hashed.
    const job: VisionWork = {
      op: 'sam',
      model: SEGMENTATION_MODEL,
      start,
      end,
      fps: item.sourceFps ?? fps,
      at: matte.at ?? start,
      ...(matte.box ? { box: matte.box } : { point: matte.point!, candidate: matte.candidate ?? 0 }),
      ...(matte.strokes?.length && { strokes: matte.strokes }),
    }
    return { mediaId, key: `matte-object-${shortTextHash(JSON.stringify(job))}`, job }
  }
  const job: VisionWork = {
    op: 'matte',
    kind: matte.kind,
    start,
    end,
    ...(matte.kind === 'subject' && matte.point && { point: matte.point, at: matte.at ?? start }),
  }
  // MATTE_VERSION enters these keys alone; an object's key changes with the model name inside its
  // job.
  return { mediaId, key: `matte-${matte.kind}-${shortTextHash(JSON.stringify([MATTE_VERSION, job]))}`, job }
}

function isUsableMatte(matte: SubjectMatte): boolean {
  if (matte.kind === 'object') return matte.box !== undefined || matte.point !== undefined
  return matte.kind === 'person' || matte.kind === 'subject'
}
