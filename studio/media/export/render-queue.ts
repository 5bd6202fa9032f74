import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { createLogger, newOperationId } from '@/base/logger'
import { translate } from '@/base/translate'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { currentWorkspace, subscribeSession } from '@/storage/session'
import { currentWorkspaceScope, readScopedFile, writeScopedFile } from '@/storage/workspace/storage-scope'
import type { ExportComposition, ExportSettings, RenderQueueJob } from '../records'
import { hasItemsWithSound } from './audio-track'
import { convertTimelineToComposition } from './export-composition'
import {
  createExportJobScope,
  type ExportJobScope,
  recordExportCompletion,
  recordExportFailure,
  registerJobAuthority,
} from './export-jobs'
import { discardExportOutput } from './output'
import { exportPorts } from './ports'
import { checkExportAudioCodec, resolveExportSettings } from './preflight'
import { isUnfinished, RenderQueueStore } from './queue-store'
import { renderExport } from './render-export'
import { restoreRenderQueue, serializeRenderQueue } from './saved-queue'

export { RenderQueueStore }

const QUEUE_FILE = 'export-queue/queue.json'
/** Beyond this the encoders empty themselves. */
const ENCODING_PERCENT = 96

const log = createLogger('RenderQueue')

interface JobRequest {
  settings: ExportSettings
  fileName: string
  /** Frames of the open timeline; null from its start, or to its end. */
  inPoint: number | null
  outPoint: number | null
  assistant?: RenderQueueJob['assistant']
}

/** The open timeline as it is now, ready to be queued; rejects with the sentence of what stands in the way. */
export async function buildRenderJob(request: JobRequest): Promise<RenderQueueJob> {
  const { settings, fileName, inPoint, outPoint, assistant } = request
  const snapshot = snapshotOpenTimeline(settings, inPoint, outPoint)
  const isSilent = settings.mode === 'audio' && !hasItemsWithSound(snapshot)
  if (snapshot.durationInFrames === 0 || isSilent) throw new Error('There is nothing to export.')
  const resolved = await resolveExportSettings(settings, snapshot.fps)
  if ('error' in resolved) throw new Error(resolved.error)
  const { clientSettings } = resolved
  const soundCheck = await checkExportAudioCodec(clientSettings, snapshot)
  if (soundCheck?.severity === 'error')
    throw new Error(translate(soundCheck.detailKey, soundCheck.detailParams))
  return {
    id: newId(),
    projectId: CurrentProjectStore.getState().currentProject?.id ?? '',
    fileName: `${fileName.replace(/\.[a-z0-9]{2,4}$/i, '')}.${clientSettings.container}`,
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
    signal.throwIfAborted()
    return RenderQueueStore.getState().jobs.find(({ id }) => id === jobId) ?? null
  },
  /** The job stops when the guard ends. */
  async enqueue(request: JobRequest, guard: EditGuard): Promise<RenderQueueJob> {
    const job = await buildRenderJob(request)
    guard.assertCurrent()
    registerJobAuthority(job.id, guard)
    RenderQueueStore.getState().enqueue(job)
    return job
  },
  cancel: (jobId: string) => RenderQueueStore.getState().cancelJob(jobId),
}

function snapshotOpenTimeline(
  settings: ExportSettings,
  inPoint: number | null,
  outPoint: number | null,
): ExportComposition {
  const view = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const { tracks, items, transitions, keyframes, fps, width, height, markers, shaders } = view
  const { backgroundColor, colorSpace, colorBlending, motionBlur, textParentScale, scene3d } = view
  const { busAudioEq, masterBusDb } = view
  const loudness = settings.loudness ?? CurrentProjectStore.getState().currentProject?.metadata.loudness
  return convertTimelineToComposition({
    ...{ tracks, items, transitions, keyframes, fps, width, height, markers, shaders },
    ...{ backgroundColor, colorSpace, colorBlending, motionBlur, textParentScale, scene3d },
    ...{ busAudioEq, masterBusDb, inPoint, outPoint },
    ...(loudness && loudness !== 'off' && { loudness: exportPorts.loudnessTarget(loudness) }),
    compositions: allCompositions(),
  })
}

let running: { jobId: string; ending: AbortController } | null = null

async function runNextJob(): Promise<void> {
  const { jobs, isPaused, updateJob } = RenderQueueStore.getState()
  const next = isPaused || running ? undefined : jobs.find(({ status }) => status === 'queued')
  if (!next) return
  running = { jobId: next.id, ending: new AbortController() }
  updateJob(next.id, { status: 'rendering', phase: 'preparing', startedAt: Date.now() })
  await runJob(next, running.ending)
  running = null
  void runNextJob()
}

async function runJob(job: RenderQueueJob, ending: AbortController): Promise<void> {
  const operationId = newOperationId()
  const event = log.startEvent('render-queue-job', operationId)
  let scope: ExportJobScope | null = null
  try {
    scope = createExportJobScope(job, ending)
    const { result, renderPath } = await renderExport({
      clientSettings: job.clientSettings,
      exportMode: job.exportMode,
      composition: job.snapshot,
      signal: scope.signal,
      onProgress: (progress) =>
        RenderQueueStore.getState().updateJob(job.id, {
          progress: Math.floor(progress),
          phase: progress < ENCODING_PERCENT ? 'rendering' : 'encoding',
        }),
    })
    try {
      RenderQueueStore.getState().updateJob(job.id, { phase: 'finalizing' })
      const audioExpected = job.exportMode === 'audio' || hasItemsWithSound(job.snapshot)
      const fallback = renderPath === 'main-thread'
      await recordExportCompletion(job, result, scope, renderPath, fallback, audioExpected)
      event.success({ renderPath })
    } finally {
      await discardExportOutput(result)
    }
  } catch (error) {
    recordExportFailure(job, scope ?? ending, error, event, operationId)
  } finally {
    scope?.dispose()
  }
}

/** A render ends with its job, also when that was removed. */
function stopEndedJob(): void {
  const job = RenderQueueStore.getState().jobs.find(({ id }) => id === running?.jobId)
  if (running && job?.status !== 'rendering') running.ending.abort()
}

async function saveQueue(): Promise<void> {
  const { jobs, isPaused } = RenderQueueStore.getState()
  try {
    const text = JSON.stringify(serializeRenderQueue(jobs, isPaused))
    await writeScopedFile(currentWorkspaceScope(), QUEUE_FILE, new Blob([text]))
  } catch (error) {
    log.warn('The render queue could not be saved', error)
  }
}

async function restoreQueue(): Promise<void> {
  try {
    const file = await readScopedFile(currentWorkspaceScope(), QUEUE_FILE)
    const restored = restoreRenderQueue(file && JSON.parse(await file.text()))
    const { jobs } = RenderQueueStore.getState()
    RenderQueueStore.setState({ ...restored, jobs: [...restored.jobs, ...jobs] })
  } catch (error) {
    log.warn('The saved render queue could not be read', error)
  }
}

let hasRestored = false

/** With the workspace comes what waited in it. */
function followWorkspace(): void {
  if (hasRestored || !currentWorkspace()) return
  hasRestored = true
  void restoreQueue()
}

RenderQueueStore.subscribe(({ jobs }, previous) => {
  stopEndedJob()
  void runNextJob()
  const states = (list: readonly RenderQueueJob[]) => list.map(({ id, status }) => `${id}:${status}`).join()
  const isSaved = hasRestored && states(jobs) === states(previous.jobs)
  if (!isSaved && jobs.some(isUnfinished) !== undefined) void saveQueue()
})
subscribeSession(followWorkspace)
followWorkspace()
