/*
 * Serves both read calls through one path that differs only in the landmark kind and in the fields
 * taken from a sample. The clip's source window becomes a job, its samples are moved from source
 * time to timeline frames, and those outside the clip are dropped. Only then are they counted and
 * paged, so totals and offsets refer to samples the clip shows. The stored file is merely checked
 * for presence; the frames themselves come from the executor port.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { isAbortError } from '@/base/failures'
import { coversFrame } from '@/document/core/item-rules'
import { clipSourceSeconds, timelineFrameOfSource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { FilmClip } from '@/document/records'
import { type LandmarkKind, landmarkJob } from '@/document/values/landmarks'
import { readVisionFile } from '@/storage/workspace/vision-files'
import type { VisionFace, VisionFrame } from '@/storage/workspace/vision-format'
import { findClip } from '../core/edit-transaction'
import { requireVisionFramework, ToolCallError } from '../core/errors'
import { executorPorts } from '../core/ports'
import { checkMatteClip } from '../edits/mattes/matted-clips'
import type { HandlerContext, ToolResult } from '../records'
import { pageOf } from './list-page'

interface SampleRequest {
  itemId: string
  sampleFps: number
  offset: number
  limit: number
}

/** Where the faces of a clip are. */
export async function readFaces(
  { args: { landmarks, ...request } }: ToolCall<'read_faces'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  // Without landmarks each face is reduced to its box. A sample that lacks faces still gets an
  // empty list, so it stays in the page.
  return readLandmarkSamples('faces', request, signal, ({ faces = [] }) => ({
    faces: landmarks ? faces : faces.map(({ box }: VisionFace) => ({ box })),
  }))
}

/** Where the joints of the bodies or hands in a clip are. */
export async function readPose(
  { args: { hands: wantsHands, ...request } }: ToolCall<'read_pose'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  return wantsHands
    ? readLandmarkSamples('hands', request, signal, ({ hands = [] }) => ({ hands }))
    : readLandmarkSamples('poses', request, signal, ({ poses = [] }) => ({ poses }))
}

async function readLandmarkSamples(
  kind: LandmarkKind,
  { itemId, sampleFps, offset, limit }: SampleRequest,
  signal: AbortSignal,
  fieldsOf: (frame: VisionFrame) => object,
): Promise<ToolResult> {
  const clip = checkMatteClip(findClip(itemId))
  const { fps } = useTimelineStore.getState()
  // For a clip at frame 30 whose source starts at second 3, both at 30 fps and normal speed, the
  // sample at second 4 lands on frame 60.
  const shown = (await readLandmarks(clip, kind, fps, sampleFps, signal))
    .map((entry) => ({ entry, frame: timelineFrameOfSource(clip, entry.t, fps) }))
    .filter(({ frame }) => coversFrame(clip, frame))
  // An empty list counts as nothing found, like a missing one. The count covers all shown samples,
  // not just the page.
  const found = shown.filter(({ entry }) => entry[kind]?.length).length
  const { page, total, nextOffset } = pageOf(shown, { offset, limit })
  return {
    summary: `${found} of ${total} samples show ${kind === 'poses' ? 'a body' : kind}.`,
    data: {
      itemId,
      samples: page.map(({ entry, frame }) => ({ frame, ...fieldsOf(entry) })),
      total,
      ...(nextOffset !== null && { nextOffset }),
    },
  }
}

/** A stored result is answered everywhere, a new one only comes from a Mac. */
async function readLandmarks(
  clip: FilmClip,
  kind: LandmarkKind,
  fps: number,
  sampleFps: number,
  signal: AbortSignal,
): Promise<VisionFrame[]> {
  const job = landmarkJob(kind, clip.mediaId, clipSourceSeconds(clip, fps), sampleFps)
  // The lookup uses the job's own key, so the job is built first. Only when no file is stored does
  // the call depend on the Vision framework.
  if (!(await readVisionFile(job.mediaId, job.key, 'landmarks.json'))) requireVisionFramework()
  try {
    return (await executorPorts.awaitAppleVisionResult(job, signal))?.frames ?? []
  } catch (error) {
    // A cancelled run keeps its original error instead of being reported as a failed tool call.
    // The signal is checked too, because a cancellation can surface as another kind of error.
    if (isAbortError(error) || signal.aborted) throw error
    throw new ToolCallError('error', (error as Error).message)
  }
}
