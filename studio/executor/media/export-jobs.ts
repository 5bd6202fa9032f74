/*
 * Queues exports and previews of the open timeline, and reports on or cancels jobs already queued.
 * Both kinds of render first settle their range and settings, then go through one function that
 * asks for approval and adds the job to the queue. The call returns while the job may still be
 * waiting, so its progress is asked for later by job id. Jobs queued here carry a mark of the
 * assistant, and cancelling depends on it.
 */
import { EXPORT_FORMATS } from '@quobrix/agent-core/export-formats'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { deliveryLoudness } from '@/audio/loudness/targets'
import { reasonOf } from '@/base/text-error'
import { getTimelineForComposition, type TimelineView } from '@/document/compositions/compositions'
import { compositionsBehind } from '@/document/compositions/copied-compositions'
import { itemEnd } from '@/document/core/item-rules'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { visibleTracks } from '@/document/core/tracks'
import { toldLeftOut } from '@/media/export/played-timelines'
import { exportJobService, RenderQueueStore } from '@/media/export/render-queue'
import { scaledSize, sizeWithin } from '@/media/export/render-settings'
import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import { refuseInvalid } from '../core/errors'
import { fact } from '../core/facts'
import { hasPicture } from '../perception/drawn-layers'
import type { HandlerContext, ToolResult } from '../records'
import { checkExportItems } from './delivery-limits'

type JobRequest = Parameters<typeof exportJobService.enqueue>[0]

const PREVIEW_SECONDS = 30
const PREVIEW_SHORT_SIDE = 720

export async function exportProject(
  call: ToolCall<'export_project'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const args = call.args
  const { format, fileName, quality, maxSize, captions, colorSpace, matteColor, kind } = args
  // The label is taken out so that it does not end up in the render settings, into which the rest
  // is spread.
  const { label: _, ...file } = EXPORT_FORMATS[format]
  const view = openTimelineView()
  // Looks at the whole open timeline and the compositions behind it, not just the range, and comes
  // before the approval, so a refusal here leaves nothing queued.
  checkExportItems([view, ...compositionsBehind(view)].flatMap(({ items }) => items))
  // The call goes before the project, and the project before the kind of film. An "off" is a value
  // like any other here, so it stops the search and overrides a project set to "social".
  const loudness =
    args.loudness ??
    CurrentProjectStore.getState().currentProject?.metadata.loudness ??
    (kind && deliveryLoudness(undefined, kind))
  // A matte fills what is transparent, so it is passed on only where the file cannot keep
  // transparency: webm in srgb drops it, webm in rec709 takes it.
  const keepsTransparency = format === 'webm' && colorSpace === 'srgb'
  return queueRender(call, context, 'export', {
    fileName,
    ...renderedRange(view, args.range, file.mode === 'video'),
    settings: {
      ...file,
      quality,
      colorSpace,
      subtitleMode: captions,
      frameRate: view.fps,
      resolution: sizeWithin(view, maxSize),
      ...(loudness && { loudness }),
    },
    ...(matteColor && !keepsTransparency && { matteColor }),
  })
}

export async function previewTimeline(
  call: ToolCall<'preview_timeline'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const view = openTimelineView()
  const range = renderedRange(view, call.args.range, true)
  // Measured after the range was cut to the picture: at 30 fps, frames 0–2000 of a film of 600
  // frames pass, while one of 901 frames is a frame too long.
  if (range.outPoint - range.inPoint > PREVIEW_SECONDS * view.fps) {
    refuseInvalid(`A preview is at most ${PREVIEW_SECONDS} seconds long. Choose a shorter range.`)
  }
  return queueRender(call, context, 'preview', {
    fileName: 'Preview',
    ...range,
    settings: {
      mode: 'video',
      codec: 'h264',
      quality: 'medium',
      subtitleMode: 'burn',
      frameRate: view.fps,
      resolution: scaledSize(view, PREVIEW_SHORT_SIDE / Math.min(view.width, view.height)),
    },
  })
}

export async function getExportJob(
  { args }: ToolCall<'get_export_job'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  const job = await findJob(args.jobId, signal)
  const data = exportJobStatus(job)
  const { fileName, status, progress, queuePaused, savedPath, error } = data
  // The wording for each status is built before one is picked, so a missing path or error in the
  // others does no harm.
  const told = {
    queued: queuePaused ? 'waits: the export queue is paused until the person resumes it' : 'waits its turn',
    rendering: `is rendering (${Math.round(progress)}%)`,
    completed: `is done: ${savedPath}`,
    failed: `failed: ${error}`,
    cancelled: 'was cancelled',
  }[status]
  // Ends the sentence with exactly one full stop, also where the error message brought its own.
  return { summary: `${fileName} ${told}`.replace(/\.?$/, '.'), data }
}

export async function cancelExport(
  { args }: ToolCall<'cancel_export'>,
  { signal, assertScope }: HandlerContext,
): Promise<ToolResult> {
  const { id, assistant, fileName, status } = await findJob(args.jobId, signal)
  // Checked after the wait for the job, as the scope may have changed meanwhile, and before
  // anything is cancelled.
  assertScope()
  // queueRender sets this mark on what it queues; a job without it was not started by the
  // assistant.
  if (!assistant) refuseInvalid('The person started this export. Only they can cancel it.')
  // An ended job is no error: the receipt says that nothing changed, so cancelling twice is
  // harmless.
  if (status !== 'queued' && status !== 'rendering') {
    return { summary: `${fileName} had already ended (${status}).`, changed: false }
  }
  exportJobService.cancel(id)
  return { summary: `Cancelled ${fileName}.`, data: { jobId: id } }
}

/** The job and its place in the queue as they are now. */
export function exportJobStatus(job: RenderQueueJob) {
  const { jobs, isPaused } = RenderQueueStore.getState()
  const { clientSettings: settings, assistant, output } = job
  // Positions count waiting jobs from 1. With two queued, the second has position 2; once the
  // first is cancelled, the second moves to 1 and the first gets 0, as findIndex gives -1 for a
  // job that is not waiting.
  const waiting = jobs.filter(({ status }) => status === 'queued')
  return {
    jobId: job.id,
    purpose: assistant?.purpose ?? 'export',
    capturedRevision: assistant ? Number(assistant.sourceRevision) : null,
    compositionId: assistant?.compositionId ?? null,
    range: { fromFrame: job.inPoint, toFrame: job.outPoint },
    durationFrames: job.durationFrames,
    format: settings.container,
    codec: job.exportMode === 'audio' ? settings.audioCodec : settings.codec,
    outputSize: settings.resolution,
    fps: settings.fps,
    fileName: output?.fileName ?? job.fileName,
    savedPath: job.savedPath ?? null,
    fileSize: job.fileSize ?? null,
    leftOut: toldLeftOut(output?.leftOut ?? []),
    status: job.status,
    error: job.error?.message ?? null,
    progress: job.progress,
    phase: job.phase || null,
    createdAt: job.createdAt,
    startedAt: job.startedAt ?? null,
    finishedAt: job.finishedAt ?? null,
    queuePaused: isPaused,
    position: waiting.findIndex(({ id }) => id === job.id) + 1,
  }
}

async function queueRender(
  { scope }: CapabilityCall,
  { revision, signal, approve }: HandlerContext,
  purpose: 'export' | 'preview',
  request: JobRequest,
): Promise<ToolResult> {
  const { fileName, settings, inPoint, outPoint } = request
  const { width, height } = settings.resolution
  const size = settings.mode === 'audio' ? 'sound alone' : `${width} × ${height}`
  // Nothing is queued until this resolves; the range named is the one left after cutting, not the
  // one asked for.
  await approve({
    summary: purpose === 'preview' ? 'Render a short preview' : `Export ${fileName}`,
    details: [
      fact(
        'file',
        `Renders frames ${inPoint}–${outPoint} (${size}) into the project's exports folder. No edit, upload or credit charge.`,
        { name: fileName },
      ),
    ],
  })
  // The revision is stored as text, and exportJobStatus turns it back into a number.
  const assistant = { purpose, sourceRevision: String(revision), compositionId: scope.compositionId }
  // The render outlives the agent's turn, so it hangs on the open workspace instead.
  const job = await exportJobService
    .enqueue({ ...request, assistant }, currentWorkspaceScope())
    .catch((error: Error) => refuseInvalid(reasonOf(error)))
  // The signal of the call is not handed to enqueue, so a stop that came during the queuing is
  // caught here, once there is a job id to cancel.
  if (signal.aborted) exportJobService.cancel(job.id)
  const data = exportJobStatus(job)
  const next = data.queuePaused
    ? 'The export queue is paused: ask the person to resume it.'
    : 'It is not finished: follow it with get_export_job.'
  return { summary: `Queued ${job.fileName} as job ${job.id}. ${next}`, data }
}

async function findJob(jobId: string, signal: AbortSignal): Promise<RenderQueueJob> {
  const job = await exportJobService.read(jobId, signal)
  // An unknown id ends in a refusal, so callers can use the job without a check of their own.
  return job ?? refuseInvalid('No export has this job id. Take it from the receipt that queued the export.')
}

/**
 * Read anew on each call, so a render takes the composition that is open at that moment.
 */
function openTimelineView(): TimelineView {
  return getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
}

/** What there is to render of a range. On the main timeline a film ends with its picture. */
function renderedRange(
  { id, tracks, items, durationFrames }: TimelineView,
  { fromFrame, toFrame }: ToolArgs<'preview_timeline'>['range'],
  isFilm: boolean,
): { inPoint: number; outPoint: number } {
  // Guide tracks are left out even when visible, so they cannot lengthen the film.
  const shown = new Set(visibleTracks(tracks).flatMap((track) => (track.guide ? [] : track.id)))
  const drawn = items.filter((item) => shown.has(item.trackId) && !item.hidden && hasPicture(item))
  // With a last picture at frame 20 and music up to 900, a film ends at 20 and a sound export at
  // 900. Inside a composition its full length counts. Without any picture the end is 0, and the
  // check below refuses every film range.
  const end = isFilm && id === null ? Math.max(0, ...drawn.map(itemEnd)) : durationFrames
  const outPoint = Math.min(toFrame, end)
  // Also catches empty and reversed ranges, and those that begin at or after the end.
  if (outPoint <= fromFrame)
    refuseInvalid('The range holds nothing to render; choose frames inside the timeline.')
  return { inPoint: fromFrame, outPoint }
}
