import type { EditGuard } from '@/base/abort-guard'
import { isSeeThrough } from '@/base/color'
import { newId } from '@/base/ids'
import { createLogger, newOperationId } from '@/base/logger'
import { translate } from '@/base/translate'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { currentWorkspace, subscribeSession } from '@/storage/session'
import {
  currentWorkspaceScope,
  openScopedFolder,
  readScopedFile,
  removeScopedFile,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { withWorkspaceLock } from '@/storage/workspace/workspace-files'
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
import { discardExportOutput } from './output'
import { exportPorts } from './ports'
import { checkExportAudioCodec, resolveExportSettings } from './preflight'
import { jobEndings, RenderQueueStore, waitsForResume } from './queue-store'
import { DRAWN_PERCENT } from './render-composition'
import { renderExport } from './render-export'
import {
  restoreRenderQueue,
  type SavedSnapshot,
  serializeRenderQueue,
  serializeSnapshot,
} from './saved-queue'

export { RenderQueueStore }

const QUEUE_FILE = 'export-queue/queue.json'
/** A file a job. */
const FILMS_FOLDER = 'export-queue/films'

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
  const snapshot = snapshotOpenTimeline(settings, inPoint, outPoint)
  if (matteColor && isSeeThrough(snapshot.backgroundColor)) snapshot.backgroundColor = matteColor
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

/** Frame 0 is the in point. */
export function snapshotOpenTimeline(
  settings: Pick<ExportSettings, 'loudness'>,
  inPoint: number | null,
  outPoint: number | null,
): ExportComposition {
  const view = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const { tracks, items, transitions, keyframes, fps, width, height, markers, shaders } = view
  const { backgroundColor, colorSpace, colorBlending, motionBlur, textParentScale, scene3d } = view
  const { busAudioEq, masterBusDb, projectScene3d, startFrame } = view
  const loudness = settings.loudness ?? CurrentProjectStore.getState().currentProject?.metadata.loudness
  return convertTimelineToComposition({
    ...{ tracks, items, transitions, keyframes, fps, width, height, markers, shaders },
    ...{ backgroundColor, colorSpace, colorBlending, motionBlur, textParentScale, scene3d },
    ...{ busAudioEq, masterBusDb, projectScene3d, startFrame, inPoint, outPoint },
    ...(loudness && loudness !== 'off' && { loudness: exportPorts.loudnessTarget(loudness) }),
    compositions: allCompositions(),
  })
}

async function runNextJob(): Promise<void> {
  const { jobs, isPaused, updateJob } = RenderQueueStore.getState()
  if (jobEndings.size > 0) return
  const next = jobs.find(
    (job): job is RenderableJob =>
      job.status === 'queued' && !waitsForResume(job, isPaused) && isProjectOpen(job),
  )
  if (!next) return
  const ending = new AbortController()
  jobEndings.set(next.id, ending)
  updateJob(next.id, { status: 'rendering', phase: 'preparing', startedAt: Date.now() })
  await runJob(next, ending)
  jobEndings.delete(next.id)
  void runNextJob()
}

async function runJob(job: RenderableJob, ending: AbortController): Promise<void> {
  const operationId = newOperationId()
  const event = log.startEvent('render-queue-job', operationId)
  const { updateJob } = RenderQueueStore.getState()
  let scope: ExportJobScope | null = null
  try {
    scope = createExportJobScope(job, ending)
    const { result, renderPath } = await renderExport({
      clientSettings: job.clientSettings,
      exportMode: job.exportMode,
      composition: job.snapshot,
      signal: scope.signal,
      onProgress: (progress) =>
        updateJob(job.id, {
          progress: Math.floor(progress),
          phase: progress < DRAWN_PERCENT ? 'rendering' : 'encoding',
        }),
    })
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
    scope?.dispose()
  }
}

let saving: Promise<void> = Promise.resolve()
let hasAsked = false
/** One page at a time reads and writes the saved queue, so that none takes another's exports for cut off. */
let isKeeper = false

function saveQueue(): void {
  saving = saving.then(async () => {
    const { jobs } = RenderQueueStore.getState()
    const scope = currentWorkspaceScope()
    const folder = await openScopedFolder(scope, FILMS_FOLDER)
    const unneeded = new Set<string>()
    for await (const name of folder.keys()) unneeded.add(name)
    for (const { id, snapshot } of jobs) {
      if (!snapshot || unneeded.delete(filmFile(id))) continue
      // On a full disk the short list may still find room, and tells later which film was lost.
      await writeJson(`${FILMS_FOLDER}/${filmFile(id)}`, serializeSnapshot(snapshot)).catch((error) =>
        log.warn('The film of an export could not be saved', { id, error }),
      )
    }
    await writeJson(QUEUE_FILE, serializeRenderQueue(jobs))
    for (const name of unneeded) await removeScopedFile(scope, `${FILMS_FOLDER}/${name}`)
  })
  saving = saving.catch((error) => log.warn('The render queue could not be saved', error))
}

/** What waited in the workspace comes with it. */
function restoreQueue(): void {
  const workspace = currentWorkspace()
  if (hasAsked || !workspace) return
  hasAsked = true
  const keepQueue = async () => {
    isKeeper = true
    // A save in between would drop what is not read yet.
    saving = saving.then(async () => {
      const { jobs, isPaused } = await restoreRenderQueue(await readJson(QUEUE_FILE), readFilm)
      if (jobs.length > 0) {
        RenderQueueStore.setState((state) => ({ isPaused, jobs: [...jobs, ...state.jobs] }))
      }
    })
    saving = saving.catch((error) => log.warn('The saved render queue could not be read', error))
    if (RenderQueueStore.getState().jobs.length > 0) saveQueue()
    await new Promise((resolve) => workspace.signal.addEventListener('abort', resolve))
  }
  withWorkspaceLock('export-queue', keepQueue).catch((error) =>
    log.warn('The render queue is not kept any more', error),
  )
}

const filmFile = (jobId: string) => `${jobId}.json`

/** A damaged one keeps no other job from coming back. */
async function readFilm(jobId: string): Promise<SavedSnapshot | null> {
  try {
    return await readJson(`${FILMS_FOLDER}/${filmFile(jobId)}`)
  } catch (error) {
    log.warn('The film of a saved export could not be read', { jobId, error })
    return null
  }
}

async function readJson<Value>(path: string): Promise<Value | null> {
  const file = await readScopedFile(currentWorkspaceScope(), path)
  return file && JSON.parse(await file.text())
}

function writeJson(path: string, value: unknown): Promise<void> {
  return writeScopedFile(currentWorkspaceScope(), path, new Blob([JSON.stringify(value)]))
}

RenderQueueStore.subscribe((state, previous) => {
  void runNextJob()
  const outline = ({ jobs, isPaused }: typeof state) =>
    JSON.stringify([isPaused, jobs.map(({ id, status }) => [id, status])])
  if (isKeeper && outline(state) !== outline(previous)) saveQueue()
})
// What waits for its project runs once that opens.
CurrentProjectStore.subscribe(() => void runNextJob())
subscribeSession(restoreQueue)
restoreQueue()
