/*
 * Reports on mattes without editing the timeline. One handler asks the job port how far the matte
 * of each clip is and adds which layers name that clip as their subject. The other sends the
 * clip's media file, a moment of the source and a click to the segmentation port, and returns
 * masks whose numbers can then be given to `refine_matte`.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { toThousandths } from '@/base/rounding'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { getMediaFileById } from '@/storage/library/media-lookup'
import { findClip, findClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { executorPorts } from '../../core/ports'
import type { HandlerContext, ToolResult } from '../../records'
import { refusingFailures } from '../../tracking/tracking-jobs'
import { checkMatteClip, pickedSourceSeconds } from './matted-clips'

export async function readMatteStatus({ args, scope }: ToolCall<'read_matte_status'>): Promise<ToolResult> {
  const { itemIds } = args
  const { items } = ItemsStore.getState()
  // Clips named by id are kept even without a matte, and are then told as `matte: null`; the
  // search without ids skips them.
  const clips = itemIds ? findClips(itemIds) : items.filter(({ subjectMatte }) => subjectMatte)
  if (clips.length === 0) {
    return { summary: 'No clip has a person matte or a lifted subject.', data: { clips: [] } }
  }
  const told = await Promise.all(clips.map((clip) => describeMatte(clip, items, scope.projectId)))
  // Entries without a matte have no `state`, so they count in the total but never as ready.
  const ready = told.filter((clip) => 'state' in clip && clip.state === 'ready').length
  return { summary: `${ready} of ${counted(told.length, 'matte')} ready.`, data: { clips: told } }
}

/** What the model offers for a click; the clip stays as it is. */
export async function readMatteCandidates(
  { args: { itemId, x, y, atFrame } }: ToolCall<'read_matte_candidates'>,
  { assertCurrent }: HandlerContext,
): Promise<ToolResult> {
  const clip = checkMatteClip(findClip(itemId))
  const atSource = pickedSourceSeconds(clip, atFrame)
  // A lookup that fails is treated like a missing file, so both end in the same refusal.
  const file = await getMediaFileById(clip.mediaId).catch(() => null)
  if (!file) return refuseInvalid('The clip’s media file is not in the workspace.')
  // The clip and its moment were read before the wait for the file, so this check stands between
  // that wait and the work of the model.
  assertCurrent()
  const masks = await refusingFailures(executorPorts.segmentCandidates(file, atSource, [x, y]))
  // `candidate` is passed on untouched because it is what picks the mask later; only the measures
  // are rounded.
  const candidates = masks.map(({ candidate, score, box, area }) => ({
    candidate,
    score: toThousandths(score),
    box: box.map(toThousandths),
    area: toThousandths(area),
  }))
  return {
    summary:
      candidates.length > 0
        ? `${counted(candidates.length, 'mask')} at ${x.toFixed(2)}, ${y.toFixed(2)}; apply one with matte refine --candidate.`
        : 'Nothing stands out at that point.',
    data: { itemId: clip.id, atSource, candidates },
  }
}

async function describeMatte(
  clip: TimelineItem,
  items: readonly TimelineItem[],
  projectId: string,
): Promise<object> {
  const job = segmentationJobFor(clip, useTimelineStore.getState().fps)
  if (!clip.subjectMatte || !job) return { itemId: clip.id, matte: null }
  const { kind, cutOut = false, erase } = clip.subjectMatte
  const title = translate('visionTasks.matte')
  const status = await executorPorts.matteJobStatus(job, title, projectId)
  // Only layers that name this clip are found. A layer occluded by whatever lies under it has no
  // `sourceId` and is not listed.
  const behind = items.flatMap(({ id: itemId, occlusion }) =>
    occlusion?.sourceId === clip.id ? { itemId, mode: occlusion.mode } : [],
  )
  // `erase` and `behind` are left out when there is nothing to tell, while `cutOut` is told even
  // when false.
  return {
    itemId: clip.id,
    matte: kind,
    cutOut,
    ...(erase && { erase }),
    ...status,
    ...(behind.length > 0 && { behind }),
  }
}
