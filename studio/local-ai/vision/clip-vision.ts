import { translate } from '@/base/translate'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { forgetMattes } from '@/media/frames/stored-mattes'
import { fillJobState, requestVisionJob, runFillJob } from './vision-jobs'
import { forgetVisionResults, subscribeVisionJobs, visionJobState } from './vision-states'

/** A trim in progress would ask for new work at every step. */
const SETTLED_MS = 1_000

/**
 * Keeps what the clips of the open project need of their footage: mattes, fills and depth maps that are stored are
 * shown, those that are missing are worked out. Answers the end, which gives back the memory that they take.
 */
export function followClipVision(projectId: string): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const lookSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      timer = undefined
      const { fps } = useTimelineStore.getState()
      for (const item of allItems()) requestClipVision(item, fps, projectId)
    }, SETTLED_MS)
  }
  const ends = [
    ItemsStore.subscribe(lookSoon),
    CompositionsStore.subscribe(lookSoon),
    // Work under way reports more often than that.
    subscribeVisionJobs(() => timer ?? lookSoon()),
  ]
  lookSoon()
  return () => {
    clearTimeout(timer)
    for (const end of ends) end()
    forgetMattes()
    forgetVisionResults()
  }
}

function allItems(): TimelineItem[] {
  const nested = CompositionsStore.getState().compositions.flatMap(({ items }) => items)
  return [...ItemsStore.getState().items, ...nested]
}

function requestClipVision(item: TimelineItem, fps: number, projectId: string): void {
  const matte = segmentationJobFor(item, fps)
  if (matte && !visionJobState(matte)) {
    const title = translate('visionTasks.matte')
    void requestVisionJob(matte, title, projectId)
  }
  const depth = depthJobFor(item, fps)
  if (depth && !visionJobState(depth)) {
    void requestVisionJob(depth, translate('visionTasks.depth'), projectId)
  }
  if (!matte || !item.subjectMatte?.erase || visionJobState(matte)?.state !== 'ready') return
  const fill = fillJobState(matte.mediaId, matte.key)
  if (!fill || fill.state === 'waiting') void runFillJob(matte.mediaId, matte.key)
}
