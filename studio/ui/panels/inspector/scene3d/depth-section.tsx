/*
 * Tells how far the depth job of a clip is, and shows nothing for a clip that has none. Two
 * sources feed the text: the state of the vision job and the download of the model that it needs.
 * Both are read in each render and merged into one line with a busy flag.
 */
import { useSyncExternalStore } from 'react'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { LocalRuntimeStore } from '@/local-ai/models/runtimes'
import { depthModelDownload, subscribeVisionJobs, visionJobState } from '@/local-ai/vision/vision-jobs'
import type { VisionJobState } from '@/storage/workspace/vision-format'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '../property-rows'
import { VisionRetry } from '../vision-retry'

/** How far the depth map of a clip is that needs one. */
export function DepthSection({ item }: { item: TimelineItem }) {
  const translateNow = useTranslate()
  const job = depthJobFor(item, useTimelineStore.getState().fps)
  // This hook and the next stand before the early return, as hooks must run in each render, so the
  // missing job is handled inside.
  const state = useSyncExternalStore(subscribeVisionJobs, () => job && visionJobState(job))
  // The selector yields a rounded number, so news of the download that leaves the percentage as it
  // was needn't render the section again.
  const downloaded = useStore(LocalRuntimeStore, downloadedPercent)
  if (!job) return null
  const { text, isBusy } = depthStatus(state, downloaded)
  return (
    <PropertySection title={translateNow('visionTasks.depth')}>
      <p className="quobrix-effects-empty" role="status" aria-busy={isBusy}>
        {text}
      </p>
      <VisionRetry job={job} />
    </PropertySection>
  )
}

/** Of the model; null while none is fetched. */
function downloadedPercent(): number | null {
  // A model from the cache or one fully received counts as no download.
  const download = depthModelDownload()
  const isComing = download && !download.fromCache && download.received < download.total
  return isComing ? percentOf(download.received, download.total) : null
}

/**
 * The total must not be 0, and both callers see to that. 1 of 3 gives 33.
 */
function percentOf(done: number, total: number): number {
  return Math.round((done / total) * 100)
}

/**
 * The order decides: a finished or failed job wins over a download, and a download over work in
 * progress. Work without a known total counts as starting.
 */
function depthStatus(
  job: VisionJobState | undefined,
  downloaded: number | null,
): { text: string; isBusy: boolean } {
  if (job?.state === 'ready') return { text: translate('editor.depth.ready'), isBusy: false }
  if (job?.state === 'failed' || job?.state === 'unavailable') {
    return { text: job.error ? errorText(job.error) : '', isBusy: false }
  }
  if (downloaded !== null) {
    return { text: translate('editor.depth.downloading', { percent: downloaded }), isBusy: true }
  }
  if (job?.state === 'working' && job.total) {
    const percent = percentOf(job.done ?? 0, job.total)
    return { text: translate('editor.depth.working', { percent }), isBusy: true }
  }
  return { text: translate('editor.depth.starting'), isBusy: true }
}
