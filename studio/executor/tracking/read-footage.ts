/*
 * Reports what the document holds about analysed footage: stabilisation, solved cameras, and the
 * state of eye contact, object removal and depth. Each reader picks the named clips, drops those
 * without the record in question, and returns a one-line summary with the data and the revision it
 * was given. The first two read finished records, while removal and depth also ask the executor's
 * ports how far their jobs are.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { toThousandths } from '@/base/rounding'
import { ItemsStore } from '@/document/core/items-store'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem, VisionJob } from '@/document/records'
import { depthJobFor, depthSettingsOf } from '@/document/values/depth'
import { measureShake, stabilisationWarps } from '@/media/frames/stabilisation'
import { fillKeyOf, type VisionJobState } from '@/storage/workspace/vision-format'
import { findClips } from '../core/edit-transaction'
import { executorPorts } from '../core/ports'
import type { HandlerContext, ToolResult } from '../records'
import { lensOfSolve } from './lens'

export async function readStabilization(
  { args }: ToolCall<'read_stabilization'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const clips = clipsNamed(args.itemIds).flatMap(({ id, stabilization: record }) => {
    if (!record) return []
    const { strength, mode, crop, path, sourceWidth: width, sourceHeight: height, fps } = record
    // The record keeps no zoom of its own here; it is worked out from the path, with the size and
    // frame rate of the source stored beside it.
    const { zoom } = stabilisationWarps(path, record, { width, height, fps })
    return [
      {
        itemId: id,
        strength,
        mode,
        crop,
        zoom: toThousandths(zoom),
        sourceFrames: [path[0]?.frame ?? 0, path.at(-1)?.frame ?? 0],
        shake: measureShake(record),
      },
    ]
  })
  return { summary: `${clips.length} stabilised clips.`, data: { revision, clips } }
}

export async function readCameraTrack(
  { args }: ToolCall<'read_camera_track'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const clips = clipsNamed(args.itemIds).flatMap(({ id, cameraSolve: solve }) => {
    if (!solve) return []
    // Without a camera item the answer says null, so the key is still there for the reader to see.
    const { error, focal, frames, points, ground, cameraItemId = null } = solve
    // The focal length appears twice: in source pixels, and in millimetres on a 36 mm wide film.
    // 1600 px on a source 1920 px wide is 30 mm.
    return [
      {
        itemId: id,
        error: error === undefined ? null : toThousandths(error),
        focal: Math.round(focal * 10) / 10,
        focalMm: lensOfSolve(solve),
        sourceFrames: [frames[0]?.frame ?? 0, frames.at(-1)?.frame ?? 0],
        points: points.length,
        ground: ground ? { frame: ground.frame, scale: ground.scale } : null,
        cameraItemId,
      },
    ]
  })
  return { summary: `${clips.length} solved cameras.`, data: { revision, clips } }
}

export async function readFootage(
  { args }: ToolCall<'read_footage'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const items = clipsNamed(args.itemIds)
  const { fps } = useTimelineStore.getState()
  const eyeContact = items.flatMap(({ id, eyeContact: record }) => {
    if (!record) return []
    const { strength, lift, samples } = record
    // Only samples with both eyes count; the number of all samples goes along, so the share can be
    // judged.
    const framesWithEyes = samples.filter(({ eyes }) => eyes?.length === 2).length
    return [{ itemId: id, strength, lift, framesWithEyes, sampledFrames: samples.length }]
  })
  const erased = items.flatMap((item) => {
    // Removal needs the matte first, so a clip counts only if erasing is on and a segmentation job
    // can be named for it.
    const job = item.subjectMatte?.erase ? segmentationJobFor(item, fps) : undefined
    if (!job) return []
    // The fill belongs to the same media as the matte but has a key derived from the matte's, so
    // the two states are looked up separately.
    const fill = stateOf({ ...job, key: fillKeyOf(job.key) })
    return [
      {
        itemId: item.id,
        matte: stateOf(job)?.state ?? 'working',
        fill: { state: fill?.state ?? 'waiting', ...told(fill) },
      },
    ]
  })
  const depth = items.flatMap((item) => {
    const job = depthJobFor(item, fps)
    if (!job) return []
    const status = stateOf(job)
    // The state is written after the depth settings and so wins over a field of the same name. A
    // job that has no state yet is reported as working.
    return [{ itemId: item.id, ...depthSettingsOf(item), state: status?.state ?? 'working', ...told(status) }]
  })
  const readyCount = depth.filter(({ state }) => state === 'ready').length
  return {
    summary: `${eyeContact.length} clips with eye contact, ${erased.length} erasing an object, ${depth.length} with a depth effect (${readyCount} ready).`,
    data: { revision, eyeContact, erased, depth },
  }
}

function told(status: VisionJobState | undefined): {
  progress?: number
  error?: string
  filledShare?: number
} {
  const { state, done = 0, total, error, filledShare } = status ?? {}
  // Only what is known is passed on, as spreading a false or undefined value adds nothing.
  // Progress is a whole percentage, 30 of 120 giving 25, and is left out while the total is
  // missing or 0, which also avoids dividing by zero.
  return {
    ...(state === 'working' && total && { progress: Math.round((100 * done) / total) }),
    ...(error && { error: error.message }),
    ...(filledShare !== undefined && { filledShare }),
  }
}

function stateOf(job: Pick<VisionJob, 'mediaId' | 'key'>): VisionJobState | undefined {
  return executorPorts.visionJobState(job)
}

function clipsNamed(itemIds: readonly string[] | undefined): readonly TimelineItem[] {
  // Only a missing list means the whole timeline; an empty one is still passed to findClips.
  return itemIds ? findClips(itemIds) : ItemsStore.getState().items
}
