/*
 * Finds what came out of a step and shows it: media from the library, a task at a hosted service
 * or a render job. An entry is first reduced to one of these or to null, and the key that is
 * present then picks the view. The views look up their record by id in live state, so they follow
 * its changes and draw nothing when there is no such record. The reduction is exported because the
 * step list uses it to choose the lines that a fold leaves visible.
 */
import { LoaderCircle } from 'lucide'
import { type ReactNode, useEffect, useState } from 'react'
import { useStore } from '@/base/use-store'
import { assetIdsOf, operationIdOf } from '@/conversation/history/saved-conversations'
import { RenderQueueStore, waitsForResume } from '@/media/export/queue-store'
import type { RenderQueueJob } from '@/media/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { BackgroundTaskRow } from '../tasks/background-task-row'
import { useBackgroundTasks, useSeconds } from '../tasks/background-tasks-list'
import { PreviewControl } from './preview-control'
import type { StepEntry } from './turns'
import './step-attachments.css'

const LoadingIcon = createIcon(LoaderCircle, 'LoadingIcon')

/**
 * Each variant has a key of its own, and the 'in' checks tell them apart by it.
 */
type Made = { assetIds: string[] } | { taskKey: string } | { jobId: string }

/** The assets, the work at a service or the render that came out of a step; null for most. */
export function stepAttachments(entry: StepEntry): Made | null {
  if (entry.kind === 'runtime') return null
  if (entry.kind === 'history') {
    // Saved entries carry their ids directly. When both are there, the assets win over the
    // operation.
    const { assetIds, operationId } = entry
    return assetIds ? { assetIds } : operationId ? { taskKey: operationId } : null
  }
  // The order sets the priority for a live entry: assets first, then the operation, then the job.
  // Only the first that is found is shown.
  const assetIds = assetIdsOf(entry)
  if (assetIds) return { assetIds }
  const taskKey = operationIdOf(entry)
  if (taskKey) return { taskKey }
  // The shape of the receipt's data is not assured, so jobId is read as unknown and counts only if
  // it is a string. A missing receipt or missing data ends in null.
  const { jobId } = (entry.receipt?.data ?? {}) as { jobId?: unknown }
  return typeof jobId === 'string' ? { jobId } : null
}

export function StepAttachments({ entry }: { entry: StepEntry }) {
  const made = stepAttachments(entry)
  if (!made) return null
  if ('taskKey' in made) return <HostedTask taskKey={made.taskKey} />
  if ('jobId' in made) return <RenderJob jobId={made.jobId} />
  return made.assetIds.map((id) => <MediaPreview key={id} mediaId={id} />)
}

function MediaPreview({ mediaId }: { mediaId: string }) {
  const media = useStore(MediaLibraryStore, ({ mediaById }) => mediaById[mediaId])
  // The key gives another asset a fresh LoadedPreview, so the address of the earlier one is not
  // shown under the new name.
  return media ? <LoadedPreview key={mediaId} media={media} /> : null
}

function LoadedPreview({ media: { id, mimeType, fileName } }: { media: MediaMetadata }): ReactNode {
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    // Cleared by the cleanup, so that an address that arrives after unmounting is dropped.
    let isShown = true
    resolveMediaUrl(id).then(
      (address) => isShown && setUrl(address),
      () => {},
    )
    return () => {
      isShown = false
    }
  }, [id])
  const kind = kindOfMimeType(mimeType)
  if (!url) {
    return (
      <div className="quobrix-agent-media">
        <LoadingIcon size={16} className="quobrix-spinning" />
      </div>
    )
  }
  if (kind === 'audio') {
    return (
      // biome-ignore lint/a11y/useMediaCaption: the person's own sounds have none.
      <audio className="quobrix-agent-sound" src={url} controls preload="metadata" aria-label={fileName} />
    )
  }
  if (kind === 'video') {
    return (
      <video
        className="quobrix-agent-media"
        src={url}
        controls
        muted
        playsInline
        preload="metadata"
        aria-label={fileName}
      />
    )
  }
  // Media that is no sound, video or image has no preview, and its file name stands in for one.
  if (kind !== 'image') return <small data-tooltip="">{fileName}</small>
  return <img className="quobrix-agent-media" src={url} alt={fileName} draggable={false} />
}

/** Work that a hosted service does for a step, until its result is an asset. */
function HostedTask({ taskKey }: { taskKey: string }) {
  const task = useBackgroundTasks().find(({ key }) => key === taskKey)
  // A missing task gives false here too, as undefined is not 'active'. The hook has to come before
  // the early return, because React needs the same hooks on each render.
  const now = useSeconds(task?.status === 'active')
  if (!task) return null
  return (
    <ul className="quobrix-task-rows">
      <BackgroundTaskRow task={task} now={now} />
    </ul>
  )
}

function RenderJob({ jobId }: { jobId: string }) {
  const job = useStore(RenderQueueStore, ({ jobs }) => jobs.find(({ id }) => id === jobId))
  if (!job) return null
  // Only a finished render that was made as a preview can be watched here. Until it is completed
  // it appears as a line with its status, like other exports.
  const isWatchable = job.assistant?.purpose === 'preview' && job.status === 'completed'
  return isWatchable ? <PreviewControl job={job} /> : <ExportJobLine job={job} />
}

function ExportJobLine({ job }: { job: RenderQueueJob }) {
  const translate = useTranslate()
  const isPaused = useStore(RenderQueueStore, (state) => state.isPaused)
  // Depends on the job and on the pause of the queue together. The button below lifts that pause
  // for the whole queue, not for this job alone.
  const waits = waitsForResume(job, isPaused)
  return (
    <div className="quobrix-agent-export">
      <span data-tooltip="">{job.output?.fileName ?? job.fileName}</span>
      <small role="status">{exportStatus(job, waits, translate)}</small>
      {waits && (
        <Button
          variant="secondary"
          size="xs"
          data-tooltip={translate('agentPanel.resumeAllExports')}
          onClick={() => RenderQueueStore.getState().setPaused(false)}
        >
          {translate('agentPanel.resumeQueue')}
        </Button>
      )}
    </div>
  )
}

function exportStatus(
  { status, progress }: RenderQueueJob,
  waits: boolean,
  translate: ReturnType<typeof useTranslate>,
): string {
  // Parts that do not apply are left out along with their separator. progress is already a
  // percentage and is only rounded: a rendering job at 41.6 gets ' · 42%' after its status.
  return [
    translate(`agentPanel.exportJob.${status}`),
    ...(status === 'rendering' ? [`${Math.round(progress)}%`] : []),
    ...(waits ? [translate('agentPanel.queuePaused')] : []),
  ].join(' · ')
}
