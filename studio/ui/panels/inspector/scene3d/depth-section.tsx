import { useSyncExternalStore } from 'react'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { depthModelDownload, subscribeVisionJobs, visionJobState } from '@/local-ai/vision/vision-jobs'
import type { VisionJobState } from '@/storage/workspace/vision-format'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '../property-rows'

/** How far the depth map of a clip is that needs one. */
export function DepthSection({ item }: { item: TimelineItem }) {
  const translateNow = useTranslate()
  const job = depthJobFor(item, useTimelineStore.getState().fps)
  const state = useSyncExternalStore(subscribeVisionJobs, () => job && visionJobState(job))
  if (!job) return null
  const { text, isBusy } = depthStatus(state)
  return (
    <PropertySection title={translateNow('visionTasks.depth')}>
      <p className="quobrix-effects-empty" role="status" aria-busy={isBusy}>
        {text}
      </p>
    </PropertySection>
  )
}

function depthStatus(job: VisionJobState | undefined): { text: string; isBusy: boolean } {
  const percentOf = (done: number, total: number) => Math.round((done / total) * 100)
  if (job?.state === 'ready') return { text: translate('editor.depth.ready'), isBusy: false }
  if (job?.state === 'failed' || job?.state === 'unavailable') {
    return { text: job.error ? errorText(job.error) : '', isBusy: false }
  }
  const download = depthModelDownload()
  if (download && !download.fromCache && download.received < download.total) {
    const percent = percentOf(download.received, download.total)
    return { text: translate('editor.depth.downloading', { percent }), isBusy: true }
  }
  if (job?.state === 'working' && job.total) {
    const percent = percentOf(job.done ?? 0, job.total)
    return { text: translate('editor.depth.working', { percent }), isBusy: true }
  }
  return { text: translate('editor.depth.starting'), isBusy: true }
}
