/*
 * Follows a generation from the request until its outputs lie in Assets and, if wanted, in the
 * project. A request is registered as a background task before it is sent, and the answer becomes
 * a job in GenerationStore. The operation id is both the task's key and the job's idempotencyKey,
 * which ties the two together. checkGeneration and deliverGeneration carry the task on from there,
 * while a refresh merges the service's list with what this device remembers. The set of awaited
 * ids holds the background steps back as long as an agent takes care of the outputs.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createLogger } from '@/base/logger'
import { translate } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { hostedAccount } from '@/storage/session'
import type { BackgroundTask, TaskPlacement } from '../records'
import { BackgroundTaskRegistry } from './background-tasks'
import { importJobOutputs, isImported } from './generation-outputs'
import {
  findGeneration,
  type InputFiles,
  readGeneration,
  recentGenerations,
  stopGeneration,
  submitGeneration,
} from './generation-service'
import { findJob, GenerationStore } from './generation-store'
import { isRefusal } from './hosted-requests'
import { keptJobs } from './job-memory'
import { placeTaskResult, showTaskResult } from './place-result'
import type {
  GenerationJob,
  GenerationModel,
  GenerationRequest,
  GenerationView,
  SentReference,
} from './records'
import { placementData } from './task-placement'

interface JobUpdate {
  view: GenerationView
  prompt: string
  /**
   * The operation id, which is also the key of the background task.
   */
  idempotencyKey: string
  references: readonly SentReference[]
  /**
   * Asset ids by output index, merged over those already known.
   */
  imported?: Readonly<Record<number, string>>
  /** As they were sent. */
  params?: GenerationRequest['params']
  /** An agent waits for the outputs and imports them itself. */
  waiting?: boolean
}

/**
 * A finished job that falls out of the latest 40 also leaves the list at the next refresh; an
 * active one stays.
 */
const HISTORY_LENGTH = 40
/** For jobs that no background task of this device follows. */
const REFRESH_EVERY_MS = 10_000

const log = createLogger('Generation')

/** Operation ids whose outputs an agent waits for. */
const awaited = new Set<string>()
/**
 * Cleared at the start of each refresh, so a direct call takes the place of the planned one.
 */
let nextRefresh: ReturnType<typeof setTimeout> | undefined

export function isActive<Job extends Pick<GenerationView, 'status'>>(
  job: Job,
): job is Job & { status: 'queued' | 'running' } {
  return job.status === 'queued' || job.status === 'running'
}

/** Reads the account's latest jobs; failing that, the list stays as it is. */
export async function refreshGenerationHistory(): Promise<void> {
  clearTimeout(nextRefresh)
  const account = hostedAccount()
  if (!account) return
  // Ids from before the request, to tell afterwards which jobs were added while the answer was on
  // its way.
  const earlier = new Set(GenerationStore.getState().jobs.map(({ id }) => id))
  let views: unknown
  try {
    views = await recentGenerations(HISTORY_LENGTH)
  } catch (error) {
    log.warn('Generation history could not be refreshed', error)
    return
  }
  // An account that ended meanwhile must not fill the list with its jobs.
  if (!Array.isArray(views) || account.signal.aborted) return
  const kept = new Map(keptJobs().map((job) => [job.id, job]))
  const jobs = (views as GenerationView[]).map((view) => {
    // Read after the wait, so imports that finished meanwhile count. What the list knows goes over
    // what was kept, but status and outputs come from the new view.
    const known = findJob(view.id)
    return jobOf(view, { ...kept.get(view.id), ...known }, known?.importing)
  })
  const listed = new Set(jobs.map(({ id }) => id))
  // The answer may be older than what was asked for meanwhile.
  const others = GenerationStore.getState().jobs.filter(
    (job) => !listed.has(job.id) && (!earlier.has(job.id) || isActive(job)),
  )
  GenerationStore.getState().replaceJobs([...others, ...jobs])
  // One such job is enough to plan another round; once all of them have ended or have a task, no
  // further one is planned.
  if (jobs.some((job) => isActive(job) && !taskOf(job))) {
    nextRefresh = setTimeout(refreshGenerationHistory, REFRESH_EVERY_MS)
  }
}

/**
 * Submits a request and follows it as background work, which goes again when the service refuses. The same
 * operation id resumes what it started.
 */
export async function requestMediaGeneration(
  work: {
    model: GenerationModel
    request: GenerationRequest
    files: InputFiles
    references: readonly SentReference[]
    operationId: string
    /** Without one the outputs are only kept in Assets. */
    placement?: TaskPlacement
    waiting?: boolean
  },
  signal?: AbortSignal,
): Promise<GenerationView> {
  const { model, request, files, references, operationId, placement, waiting } = work
  // Must be asked before registering, or the operation would look known already.
  const isNew = !BackgroundTaskRegistry.get(operationId)
  const prompt = request.prompt ?? ''
  // With this data the job can be recorded from the task alone if the answer to the request gets
  // lost.
  const task = {
    key: operationId,
    kind: 'generation',
    title: model.name,
    projectId: MediaLibraryStore.getState().currentProjectId,
    data: { prompt, references, params: request.params, ...(placement && placementData(placement)) },
  }
  // Nobody needs to ask how it stands before it is sent.
  awaited.add(operationId)
  // Registered before the upload, so the operation can still be looked up by its id when the
  // connection breaks after the service took the request.
  BackgroundTaskRegistry.register(task)
  try {
    const view = await submitGeneration(request, files, operationId, signal)
    const { params } = request
    recordGenerationJob({ view, prompt, params, idempotencyKey: operationId, references, waiting })
    if (!waiting) BackgroundTaskRegistry.register(task)
    return view
  } catch (error) {
    awaited.delete(operationId)
    // After a refusal there is nothing to follow, so a task made by this call goes. After other
    // errors the job may exist all the same, and a task from an earlier call stays in either case.
    if (isNew && isRefusal(error)) BackgroundTaskRegistry.remove(operationId)
    throw error
  }
}

/** Takes in how a job stands. What nobody waits for is delivered in the background. */
export function recordGenerationJob({ view, waiting = false, ...update }: JobUpdate): void {
  const { idempotencyKey, imported } = update
  const listed = findJob(view.id)
  // A job missing from the list may still be remembered, with its project, params and imports.
  const known = listed ?? keptJobs().find(({ id }) => id === view.id)
  const task = BackgroundTaskRegistry.get(idempotencyKey)
  // A job stays with the project it was recorded for, even when another one is open now. The
  // current project counts only when neither job nor task is known.
  const owner = known ?? task
  // Known params stand before the update, so an update without that key, as from checkGeneration,
  // keeps them.
  const job = jobOf(
    view,
    {
      params: known?.params,
      ...update,
      projectId: owner ? owner.projectId : MediaLibraryStore.getState().currentProjectId,
      imported: { ...known?.imported, ...imported },
    },
    listed?.importing,
  )
  GenerationStore.getState().upsertJob(job)
  // The wait lasts until the same operation is recorded without it.
  if (waiting) {
    awaited.add(idempotencyKey)
    return
  }
  awaited.delete(idempotencyKey)
  // With a placement the task stays open although all outputs are in Assets, because
  // deliverGeneration still has to place them.
  if (task && isImported(job) && !BackgroundTaskRegistry.placementOf(task)) {
    BackgroundTaskRegistry.update(idempotencyKey, {
      status: 'completed',
      finishedAt: Date.now(),
      delivered: true,
      detail: undefined,
    })
  }
}

/** How the background work of an operation stands. */
export async function checkGeneration(
  { key, data }: BackgroundTask,
  signal: AbortSignal,
): Promise<'running' | 'unknown' | { status: 'completed' | 'failed' | 'cancelled'; error?: Reason }> {
  if (awaited.has(key)) return 'running'
  const known = jobOfTask(key)
  // Without a listed job the operation id is all there is to search by.
  const view = known ? await readGeneration(known.id, signal) : await findGeneration(key, signal)
  if (!view) return 'unknown'
  // Asked again because an agent may have begun to wait during the request; recording now would
  // end that wait.
  if (awaited.has(key)) return 'running'
  const { prompt, references } = data as Pick<JobUpdate, 'prompt' | 'references'>
  recordGenerationJob({ view, prompt, idempotencyKey: key, references })
  if (isActive(view)) {
    BackgroundTaskRegistry.update(key, { detail: jobStatusText(view.status, view) })
    return 'running'
  }
  // What is not active has ended, hence the cast. A reason goes along only with a failure that has
  // a message.
  const { status, error } = view as GenerationView & { status: 'completed' | 'failed' | 'cancelled' }
  return { status, ...(status === 'failed' && error?.message && { error: { message: error.message } }) }
}

/**
 * Brings the outputs into Assets first, then places them if the task asks for it. False means that
 * something is still missing; a further call skips the outputs already saved.
 */
export async function deliverGeneration(task: BackgroundTask): Promise<boolean> {
  const job = jobOfTask(task.key)
  if (!job) {
    const view = await findGeneration(task.key)
    if (!view) return false
    const { prompt, references } = task.data as Pick<JobUpdate, 'prompt' | 'references'>
    recordGenerationJob({ view, prompt, idempotencyKey: task.key, references })
    // The second round finds the job, since it was just recorded under the task's key.
    return deliverGeneration(task)
  }
  if (!(await importJobOutputs(job.id))) return false
  const placement = BackgroundTaskRegistry.placementOf(task)
  return !placement || placeGeneration(task, job.id, placement)
}

export async function cancelGeneration(key: string): Promise<void> {
  const job = jobOfTask(key)
  if (job) await cancelGenerationJob(job)
}

/** Only a queued job can be stopped; rejects when the service goes on. */
export async function cancelGenerationJob(job: GenerationJob): Promise<void> {
  const view = await stopGeneration(job.id)
  // Reached only after the service agreed, so a rejected stop leaves the job as it was.
  GenerationStore.getState().upsertJob({ ...job, view, status: view.status })
}

export function showGeneration({ key }: BackgroundTask): void {
  showTaskResult(Object.values(jobOfTask(key)?.imported ?? {}))
}

/** `Queued, 3 ahead`. */
export function jobStatusText(
  status: Exclude<GenerationView['status'], 'completed'>,
  { queuePosition = 0 }: GenerationView,
): string {
  const text = translate(`editor.generate.status.${status}`)
  // A position of 0, or none, gives the bare status.
  return status === 'queued' && queuePosition > 0
    ? translate('editor.generate.status.ahead', { status: text, count: queuePosition })
    : text
}

/**
 * Places the first output only, while the message carries all asset ids. Integer keys are listed
 * in ascending order, so the first is the lowest index, whichever import finished first.
 */
async function placeGeneration(
  task: BackgroundTask,
  jobId: string,
  { label }: TaskPlacement,
): Promise<boolean> {
  const assetIds = Object.values(findJob(jobId)?.imported ?? {})
  const media = MediaLibraryStore.getState().mediaById[assetIds[0] ?? '']
  if (!media) return false
  return placeTaskResult(task, media, (trackName) => ({
    text: `${label} is ready${trackName ? ` on ${trackName}` : ''}`,
    assetIds,
  }))
}

/**
 * The view decides what the service knows, such as status and model; `known` adds what this device
 * remembers.
 */
function jobOf(
  view: GenerationView,
  known: Partial<Omit<GenerationJob, 'view'>>,
  importing: GenerationJob['importing'] = {},
): GenerationJob {
  const { prompt = '', projectId = null, imported = {}, references = [], params, idempotencyKey } = known
  const { id, modelId, modality, status, createdAt } = view
  // A missing key or params is left out instead of set to undefined, which would wipe the kept
  // value when a refresh spreads the listed job over the kept one.
  return {
    id,
    modelId,
    modality,
    status,
    view,
    importing,
    prompt,
    projectId,
    imported,
    references,
    createdAt: Date.parse(createdAt),
    ...(idempotencyKey && { idempotencyKey }),
    ...(params && { params }),
  }
}

function jobOfTask(key: string): GenerationJob | undefined {
  return GenerationStore.getState().jobs.find(({ idempotencyKey }) => idempotencyKey === key)
}

/** What was sent for a generation, as far as this device knows. */
export function recordedRequest(
  operationId: string,
  { id, modelId }: GenerationView,
): GenerationRequest | undefined {
  const job = findJob(id) ?? keptJobs().find((kept) => kept.id === id)
  const data = BackgroundTaskRegistry.get(operationId)?.data as Partial<GenerationJob> | undefined
  // The first record with params gives the prompt too, so both come from the same source.
  const known = [job, data].find((record) => record?.params)
  return known?.params && { modelId, prompt: known.prompt ?? '', params: known.params }
}

function taskOf({ idempotencyKey }: GenerationJob): BackgroundTask | undefined {
  return idempotencyKey === undefined ? undefined : BackgroundTaskRegistry.get(idempotencyKey)
}
