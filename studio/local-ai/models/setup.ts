import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createStore } from '@/base/store'
import { newReason } from '@/base/text-error'
import { currentWorkspace } from '@/storage/session'
import type { LocalModelEntry, LocalModelId, LocalModelStatus } from '../records'
import { modelProblem } from './available-models'
import { LOCAL_MODEL_BY_ID, LOCAL_MODELS, modelSize } from './catalogue'
import type { ModelDownloadReport, ModelDownloadRequest } from './download-messages'
import { hasRoomFor } from './free-space'

type Operation = 'inspect' | 'download' | 'remove'

interface LocalModelSetup {
  phase: 'checking' | 'downloading' | 'ready' | 'paused' | 'error'
  /** The setup dialog is shown. */
  open: boolean
  /** Unset until it was looked for. */
  gpuSupported?: boolean
  /** In the order of the catalogue; empty until they were looked at. */
  models: readonly LocalModelStatus[]
  receivedBytes: Partial<Record<LocalModelId, number>>
  currentModel: LocalModelId | null
  currentFile: string | null
  error: Reason | null
  /** The person goes on without what could not be downloaded. */
  isEnough: boolean
  /** Grows with every operation that was stopped and every dismissal of the dialog. */
  cancelled: number
}

interface OperationEnd {
  isReady: boolean
  error?: Reason
  isCancelled?: boolean
}

/** Without a word from the worker. */
const STALL_MS: Record<Operation, number> = { inspect: 20_000, download: 120_000, remove: 20_000 }

export const LocalModelSetupStore = createStore<LocalModelSetup>(() => ({
  phase: 'paused',
  open: false,
  models: [],
  receivedBytes: {},
  currentModel: null,
  currentFile: null,
  error: null,
  isEnough: false,
  cancelled: 0,
}))

let inFlight: { operation: Operation; result: Promise<boolean>; stop: AbortController } | null = null

/**
 * What needs the models that describe and find footage asks here first. Opens the setup dialog when they are missing;
 * false when setup is not allowed or was cancelled.
 */
export async function ensureLocalModelsReady(signal?: AbortSignal, allowSetup = true): Promise<boolean> {
  signal?.throwIfAborted()
  // It may take an hour, for which only a person waits.
  if (!allowSetup && inFlight?.operation === 'download') return isEnough()
  const { cancelled } = LocalModelSetupStore.getState()
  const areReady = await Promise.race([probeLocalModels(), abortOf(signal)])
  if (LocalModelSetupStore.getState().cancelled !== cancelled) return false
  if (areReady || isEnough()) return true
  if (!allowSetup) return false
  LocalModelSetupStore.setState({ open: true })
  return waitForSetup(cancelled, signal)
}

/** For whoever can't wait for a person: asks them in the dialog, and answers what they can do; null when nothing is missing. */
export function offerLocalModels(): Reason | null {
  const { phase } = LocalModelSetupStore.getState()
  if (phase === 'ready' || isEnough()) return null
  if (phase === 'downloading') return newReason('errors.modelsComing')
  openLocalModelSetup()
  return newReason('errors.modelsWanted')
}

/** True when all models that can be had are there and verified; never opens the dialog. */
export function probeLocalModels(): Promise<boolean> {
  return prepareLocalModels('inspect')
}

/** As the last look at the models found it. */
export function isLocalModelReady(id: LocalModelId): boolean {
  const { models } = LocalModelSetupStore.getState()
  return localModelProblem(id) === null && models[LOCAL_MODELS.indexOf(LOCAL_MODEL_BY_ID[id])]?.ready === true
}

function isAnyReady(): boolean {
  return LOCAL_MODELS.some(({ id }) => isLocalModelReady(id))
}

function isEnough(): boolean {
  return LocalModelSetupStore.getState().isEnough && isAnyReady()
}

export function openLocalModelSetup(): void {
  LocalModelSetupStore.setState({ open: true })
  if (!inFlight && LocalModelSetupStore.getState().phase !== 'ready') void probeLocalModels()
}

/**
 * Closes the dialog. A download goes on; whoever waits for the models goes without them, or with what has come before
 * the download failed.
 */
export function completeLocalModelSetup(): void {
  LocalModelSetupStore.setState(({ cancelled, phase, isEnough }) => ({
    open: false,
    cancelled: cancelled + 1,
    isEnough: isEnough || (phase === 'error' && isAnyReady()),
  }))
}

/** Why a model can't be had on this device; null when it can. */
export function localModelProblem(id: LocalModelId): Reason | null {
  const lacksGpu = id === 'lfm' && LocalModelSetupStore.getState().gpuSupported === false
  return modelProblem(id, LOCAL_MODEL_BY_ID[id].label) ?? (lacksGpu ? newReason('errors.modelGpu') : null)
}

/** Why none of the models can be had; null when some can. */
export function localModelsProblem(): Reason | null {
  return availableModels().length > 0 ? null : localModelProblem('lfm')
}

export function availableModels(): LocalModelEntry[] {
  return LOCAL_MODELS.filter(({ id }) => localModelProblem(id) === null)
}

/** Of its files, those that are still on the hub. */
export function missingBytes(model: LocalModelEntry): number {
  return modelSize(model) - (LocalModelSetupStore.getState().receivedBytes[model.id] ?? 0)
}

export async function downloadLocalModels(): Promise<boolean> {
  LocalModelSetupStore.setState({ isEnough: false })
  if (inFlight?.operation === 'inspect') await inFlight.result
  const needed = availableModels().reduce((bytes, model) => bytes + missingBytes(model), 0)
  if (!(await hasRoomFor(needed))) {
    LocalModelSetupStore.setState({ phase: 'error', error: newReason('errors.modelSpace') })
    return false
  }
  return prepareLocalModels('download')
}

/** Files that are complete stay on the device for the next try. */
export function stopLocalModelDownload(): void {
  if (inFlight?.operation === 'download') inFlight.stop.abort()
}

/** Frees the space that they take; whoever needs them next asks for them again. */
export async function removeLocalModels(): Promise<void> {
  LocalModelSetupStore.setState({ isEnough: false })
  if (inFlight?.operation === 'inspect') await inFlight.result
  await prepareLocalModels('remove')
}

/** True when every model is ready at its end. While one operation runs, its result is everybody's. */
function prepareLocalModels(operation: Operation): Promise<boolean> {
  if (inFlight) return inFlight.result
  const stop = new AbortController()
  const started = { operation, stop, result: runOperation(operation, stop.signal) }
  inFlight = started
  void started.result.finally(() => {
    if (inFlight === started) inFlight = null
  })
  return started.result
}

async function runOperation(operation: Operation, stop: AbortSignal): Promise<boolean> {
  LocalModelSetupStore.setState({
    phase: operation === 'download' ? 'downloading' : 'checking',
    error: null,
  })
  LocalModelSetupStore.setState({ gpuSupported: await hasHalfFloatShaders() })
  const worker = new Worker(new URL('./model-download.worker.ts', import.meta.url), { type: 'module' })
  const workspace = currentWorkspace()
  const signal = AbortSignal.any(workspace ? [stop, workspace.signal, workspace.account.signal] : [stop])
  const post = (request: ModelDownloadRequest) => worker.postMessage(request)
  const cancel = () => post({ type: 'cancel' })

  let timer: ReturnType<typeof setTimeout> | undefined
  const { isReady, error, isCancelled } = await new Promise<OperationEnd>((finish) => {
    const awaitWord = () => {
      clearTimeout(timer)
      timer = setTimeout(
        () => finish({ isReady: false, error: newReason('errors.modelStalled') }),
        STALL_MS[operation],
      )
    }
    awaitWord()
    worker.onerror = () =>
      finish({
        isReady: false,
        error: newReason('errors.modelFailed'),
      })
    worker.onmessage = ({ data }: MessageEvent<ModelDownloadReport>) => {
      awaitWord()
      const end = takeReport(data)
      if (end) finish(end)
    }
    if (signal.aborted) {
      finish({ isReady: false, isCancelled: true })
      return
    }
    signal.addEventListener('abort', cancel)
    post(
      operation === 'download'
        ? { type: operation, ids: availableModels().map(({ id }) => id) }
        : { type: operation },
    )
  })
  clearTimeout(timer)
  signal.removeEventListener('abort', cancel)
  worker.terminate()
  LocalModelSetupStore.setState(({ cancelled }) => ({
    phase: error ? 'error' : isReady ? 'ready' : 'paused',
    error: error ?? null,
    currentModel: null,
    currentFile: null,
    cancelled: isCancelled ? cancelled + 1 : cancelled,
  }))
  return isReady
}

function takeReport(report: ModelDownloadReport): OperationEnd | null {
  switch (report.type) {
    case 'progress': {
      const { id, loaded, file } = report
      setReceived(id, loaded)
      LocalModelSetupStore.setState({ currentModel: id, currentFile: file })
      return null
    }
    case 'model-ready':
      setReceived(report.id, modelSize(LOCAL_MODEL_BY_ID[report.id]))
      return null
    case 'done': {
      noteStatus(report.models)
      const available = availableModels()
      return { isReady: available.length > 0 && available.every(({ id }) => isLocalModelReady(id)) }
    }
    case 'cancelled':
      noteStatus(report.models)
      return { isReady: false, isCancelled: true }
    case 'error':
      noteStatus(report.models)
      return { isReady: false, error: report.error }
  }
}

function noteStatus(models: readonly LocalModelStatus[] = []): void {
  if (models.length === 0) return
  LocalModelSetupStore.setState({ models })
  LOCAL_MODELS.forEach(({ id }, at) => {
    setReceived(id, models[at]!.cachedBytes)
  })
}

function setReceived(id: LocalModelId, bytes: number): void {
  LocalModelSetupStore.setState(({ receivedBytes }) => ({ receivedBytes: { ...receivedBytes, [id]: bytes } }))
}

function waitForSetup(cancelledBefore: number, signal?: AbortSignal): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      const { phase, cancelled } = LocalModelSetupStore.getState()
      if (cancelled !== cancelledBefore) finish(() => resolve(isEnough()))
      else if (phase === 'ready') {
        finish(() => resolve(true))
        LocalModelSetupStore.setState({ open: false })
      }
    }
    const abort = () => {
      finish(() => reject(signal?.reason))
      completeLocalModelSetup()
    }
    const stopFollowing = LocalModelSetupStore.subscribe(settle)
    const finish = (end: () => void) => {
      stopFollowing()
      signal?.removeEventListener('abort', abort)
      end()
    }
    signal?.addEventListener('abort', abort)
    settle()
  })
}

/** A download that is under way would keep the caller waiting. */
function abortOf(signal?: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
}

export async function hasHalfFloatShaders(): Promise<boolean> {
  const adapter = await navigator.gpu?.requestAdapter().catch(() => null)
  return adapter?.features.has('shader-f16') ?? false
}
