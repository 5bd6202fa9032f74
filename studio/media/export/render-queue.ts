/*
 * Builds render jobs from the open timeline and runs the queued ones one at a time. A job is built
 * with a snapshot and checked settings, then enters the queue store in a separate step. Each
 * change of that store or of the current project calls runNextJob, which starts the first job that
 * may run and asks again when it has ended. The entry in jobEndings marks a job as running and
 * keeps a second one from starting. Loading this module already subscribes to both stores.
 */
import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { createLogger, newOperationId } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { setTimelineLength } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ExportComposition, ExportSettings, RenderableJob, RenderQueueJob } from '../records'
import { hasItemsWithSound } from './audio-track'
import { convertTimelineToComposition } from './export-composition'
import {
  createExportJobScope,
  type ExportJobScope,
  isProjectOpen,
  recordExportCompletion,
  recordExportFailure,
  registerJobAuthority,
} from './export-jobs'
import { keepRenderQueue } from './kept-queue'
import { discardExportOutput } from './output'
import { exportPorts } from './ports'
import { checkExportAudioCodec, resolveExportSettings } from './preflight'
import { jobEndings, RenderQueueStore, waitsForResume } from './queue-store'
import { DRAWN_PERCENT } from './render-composition'
import { renderExport } from './render-export'

export { RenderQueueStore }

/** Other words after a dot belong to the name, as in "Version 1.10". */
const CONTAINER_ENDING = /\.(mp4|mov|webm|mkv|mp3|aac|wav)$/i

const log = createLogger('RenderQueue')

interface JobRequest {
  settings: ExportSettings
  fileName: string
  /** Frames of the open timeline; null from its start, or to its end. */
  inPoint: number | null
  outPoint: number | null
  /** Lies behind a transparent canvas. */
  matteColor?: string
  assistant?: RenderQueueJob['assistant']
}

/** The open timeline as it is now, ready to be queued; rejects with the sentence of what stands in the way. */
export async function buildRenderJob(request: JobRequest): Promise<RenderableJob> {
  const { settings, fileName, inPoint, outPoint, matteColor, assistant } = request
  const snapshot = { ...snapshotOpenTimeline(settings, inPoint, outPoint), ...(matteColor && { matteColor }) }
  // Missing sound only rules out an audio export; a silent video is still worth writing.
  const isSilent = settings.mode === 'audio' && !hasItemsWithSound(snapshot)
  if (snapshot.durationInFrames === 0 || isSilent) throw new TextError(newReason('errors.nothingToExport'))
  const resolved = await resolveExportSettings(settings, snapshot.fps)
  if ('error' in resolved) throw new TextError(resolved.error)
  // From here on the resolved settings count, not the requested ones. With a webm container, "Film
  // 1.10.mp4" becomes "Film 1.10.webm".
  const { clientSettings } = resolved
  const soundCheck = await checkExportAudioCodec(clientSettings, snapshot)
  // Lesser findings do not stop the job and are not reported from here.
  if (soundCheck?.severity === 'error') {
    const { detailKey: key, detailParams: values } = soundCheck
    throw new TextError({ message: translate(key, values), key, values })
  }
  // Not queued yet: the caller has to enqueue it. Without an open project the projectId is an
  // empty string.
  return {
    id: newId(),
    projectId: CurrentProjectStore.getState().currentProject?.id ?? '',
    fileName: `${fileName.replace(CONTAINER_ENDING, '')}.${clientSettings.container}`,
    exportMode: settings.mode,
    status: 'queued',
    progress: 0,
    phase: '',
    inPoint,
    outPoint,
    durationFrames: snapshot.durationInFrames,
    clientSettings,
    snapshot,
    ...(assistant && { assistant }),
    createdAt: Date.now(),
  }
}

/** Exports and preview renders that the agent asks for. */
export const exportJobService = {
  async read(jobId: string, signal: AbortSignal): Promise<RenderQueueJob | null> {
    // An ended signal rejects even when the job exists; an id that is not in the queue gives null.
    signal.throwIfAborted()
    return RenderQueueStore.getState().jobs.find(({ id }) => id === jobId) ?? null
  },
  /** The job stops when the guard ends. */
  async enqueue(request: JobRequest, guard: EditGuard): Promise<RenderQueueJob> {
    const job = await buildRenderJob(request)
    // The run may have ended while the job was being built, and then nothing may be queued for it.
    guard.assertCurrent()
    // Comes before enqueue, since the change of the store can start the job within that very call.
    registerJobAuthority(job.id, guard)
    RenderQueueStore.getState().enqueue(job)
    return job
  },
  cancel: (jobId: string) => RenderQueueStore.getState().cancelJob(jobId),
}

/** The part between the points; its frame 0 is the in point. */
export function snapshotOpenTimeline(
  settings: Pick<ExportSettings, 'loudness'>,
  inPoint: number | null,
  outPoint: number | null,
): ExportComposition {
  // Takes the composition that is open for editing, which may be a nested one.
  const view = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const { tracks, items, transitions, keyframes, fps, width, height, markers, shaders } = view
  const { backgroundColor, colorSpace, colorBlending, motionBlur, textParentScale, scene3d } = view
  const { busAudioEq, masterBusDb, projectScene3d, startFrame } = view
  // The choice for this export comes before that of the project. An "off" chosen here therefore
  // beats a project target, and no loudness is passed on below.
  const loudness = settings.loudness ?? CurrentProjectStore.getState().currentProject?.metadata.loudness
  // A missing out point becomes the set length of the timeline, so empty frames after the last
  // item are exported too. Without items it stays null.
  return convertTimelineToComposition({
    tracks,
    items,
    transitions,
    keyframes,
    fps,
    width,
    height,
    markers,
    shaders,
    backgroundColor,
    colorSpace,
    colorBlending,
    motionBlur,
    textParentScale,
    scene3d,
    busAudioEq,
    masterBusDb,
    projectScene3d,
    startFrame,
    inPoint,
    outPoint: outPoint ?? (items.length > 0 ? setTimelineLength() : null),
    ...(loudness && loudness !== 'off' && { loudness: exportPorts.loudnessTarget(loudness) }),
    compositions: allCompositions(),
  })
}

async function runNextJob(): Promise<void> {
  const { jobs, isPaused, updateJob } = RenderQueueStore.getState()
  // An entry means that a job is running. Progress updates change the store as well, so most calls
  // during a render end here.
  if (jobEndings.size > 0) return
  // Takes the first in list order that may run. Jobs that wait to be resumed, or for another
  // project, are passed over and do not block those behind them.
  const next = jobs.find(
    (job): job is RenderableJob =>
      job.status === 'queued' && !waitsForResume(job, isPaused) && isProjectOpen(job),
  )
  if (!next) return
  const ending = new AbortController()
  // Has to be set before updateJob, which notifies the subscriber below and so enters this
  // function again. Without the entry that call would start the next queued job beside this one.
  jobEndings.set(next.id, ending)
  updateJob(next.id, { status: 'rendering', phase: 'preparing', startedAt: Date.now() })
  await runJob(next, ending)
  jobEndings.delete(next.id)
  // Calls that came while the entry was there returned early, so the queue is asked once more.
  // This is reached after a failure too, as runJob records errors instead of throwing them.
  void runNextJob()
}

async function runJob(job: RenderableJob, ending: AbortController): Promise<void> {
  const operationId = newOperationId()
  const event = log.startEvent('render-queue-job', operationId)
  const { updateJob } = RenderQueueStore.getState()
  // Stays null when making the scope throws; the failure is then recorded with the bare
  // controller.
  let scope: ExportJobScope | null = null
  try {
    scope = createExportJobScope(job, ending)
    const { result, renderPath } = await renderExport({
      clientSettings: job.clientSettings,
      exportMode: job.exportMode,
      composition: job.snapshot,
      signal: scope.signal,
      // Rounds down, so 99.9 shows as 99 and 100 is not shown early. The phase turns to encoding
      // once the share for drawing is reached.
      onProgress: (progress) =>
        updateJob(job.id, {
          progress: Math.floor(progress),
          phase: progress < DRAWN_PERCENT ? 'rendering' : 'encoding',
        }),
    })
    // From here there is an output to discard, whether recording it works or not. An error in here
    // still reaches the outer catch.
    try {
      updateJob(job.id, { phase: 'finalizing' })
      const audioExpected = hasItemsWithSound(job.snapshot)
      await recordExportCompletion(
        job,
        result,
        scope,
        renderPath,
        renderPath === 'main-thread',
        audioExpected,
      )
      event.success({ renderPath })
    } finally {
      await discardExportOutput(result)
    }
  } catch (error) {
    recordExportFailure(job, scope ?? ending, error, event, operationId)
  } finally {
    // Comes last, because recording a completion or a failure still uses the scope.
    scope?.dispose()
  }
}

RenderQueueStore.subscribe(() => void runNextJob())
// What waits for its project runs once that opens.
CurrentProjectStore.subscribe(() => void runNextJob())
// Follows the subscriptions, so that any change it makes to the store already finds them
// listening.
keepRenderQueue()
