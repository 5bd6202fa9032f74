import { createStore } from '@/base/store'
import { currentWorkspace } from '@/storage/session'
import type { LocalModelId, LocalModelStatus } from '../records'
import { modelMissing } from './available-models'
import { hasModelDigests, LOCAL_MODEL_BY_ID, LOCAL_MODELS, modelSize } from './catalogue'
import type { ModelDownloadReport, ModelDownloadRequest } from './download-messages'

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
  error: string | null
  /** Grows with every operation that was stopped and every dismissal of the dialog. */
  cancelled: number
}

interface OperationEnd {
  isReady: boolean
  error?: string
  isCancelled?: boolean
}

const TIME_LIMITS_MS: Record<Operation, number> = {
  inspect: 20_000,
  download: 30 * 60_000,
  remove: 20_000,
}

const NO_GPU =
  'Local frame analysis needs WebGPU with 16-bit shader support. Update your graphics driver or use a supported device.'
const NO_SPACE = 'There is not enough local storage for these models. Free space and retry.'

export const LocalModelSetupStore = createStore<LocalModelSetup>(() => ({
  phase: 'paused',
  open: false,
  models: [],
  receivedBytes: {},
  currentModel: null,
  currentFile: null,
  error: null,
  cancelled: 0,
}))

let inFlight: { operation: Operation; result: Promise<boolean>; stop: AbortController } | null = null

/**
 * What needs the models that describe and find footage asks here first. Opens the setup dialog when they are missing;
 * false when setup is not allowed or was cancelled.
 */
export async function ensureLocalModelsReady(signal?: AbortSignal, allowSetup = true): Promise<boolean> {
  signal?.throwIfAborted()
  const { cancelled } = LocalModelSetupStore.getState()
  const areReady = await Promise.race([probeLocalModels(), abortOf(signal)])
  const state = LocalModelSetupStore.getState()
  if (state.cancelled !== cancelled) return false
  if (areReady && state.gpuSupported) return true
  if (!allowSetup) return false
  LocalModelSetupStore.setState({ open: true })
  return waitForSetup(cancelled, signal)
}

/** True when all models are there and verified; never opens the dialog. */
export async function probeLocalModels(): Promise<boolean> {
  const [areReady, gpuSupported] = await Promise.all([prepareLocalModels('inspect'), hasHalfFloatShaders()])
  LocalModelSetupStore.setState({ gpuSupported })
  return areReady
}

export function openLocalModelSetup(): void {
  LocalModelSetupStore.setState({ open: true })
  if (!inFlight && LocalModelSetupStore.getState().phase !== 'ready') void probeLocalModels()
}

/** Closes the dialog. A download goes on; whoever waits for the models goes without them. */
export function completeLocalModelSetup(): void {
  LocalModelSetupStore.setState(({ cancelled }) => ({ open: false, cancelled: cancelled + 1 }))
}

/** Why the models can't be downloaded at all; null when they can. */
export function localModelsProblem(): string | null {
  const missing = LOCAL_MODELS.find(({ id }) => !hasModelDigests(id))
  return missing ? modelMissing(missing.label) : null
}

export async function downloadLocalModels(): Promise<boolean> {
  if (inFlight?.operation === 'inspect') await inFlight.result
  const problem = localModelsProblem()
  if (problem) {
    LocalModelSetupStore.setState({ phase: 'error', error: problem })
    return false
  }
  const { gpuSupported, models } = LocalModelSetupStore.getState()
  if (gpuSupported === false) {
    LocalModelSetupStore.setState({ error: NO_GPU })
    return false
  }
  const storage = await navigator.storage?.estimate().catch(() => undefined)
  const total = LOCAL_MODELS.reduce((sum, model) => sum + modelSize(model), 0)
  const needed = models.reduce((bytes, { cachedBytes }) => bytes - cachedBytes, total)
  if (storage?.quota !== undefined && storage.usage !== undefined && storage.quota - storage.usage < needed) {
    LocalModelSetupStore.setState({ phase: 'error', error: NO_SPACE })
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
  const worker = new Worker(new URL('./model-download.worker.ts', import.meta.url), { type: 'module' })
  const workspace = currentWorkspace()
  const signal = AbortSignal.any(workspace ? [stop, workspace.signal, workspace.account.signal] : [stop])
  const post = (request: ModelDownloadRequest) => worker.postMessage(request)
  const cancel = () => post({ type: 'cancel' })
  LocalModelSetupStore.setState({
    phase: operation === 'download' ? 'downloading' : 'checking',
    error: null,
  })

  let timer: ReturnType<typeof setTimeout> | undefined
  const { isReady, error, isCancelled } = await new Promise<OperationEnd>((finish) => {
    timer = setTimeout(
      () =>
        finish({
          isReady: false,
          error: 'Model preparation stalled. Check your connection and retry.',
        }),
      TIME_LIMITS_MS[operation],
    )
    worker.onerror = () =>
      finish({
        isReady: false,
        error: 'Local model preparation stopped unexpectedly. Retry the download.',
      })
    worker.onmessage = ({ data }: MessageEvent<ModelDownloadReport>) => {
      const end = takeReport(data)
      if (end) finish(end)
    }
    if (signal.aborted) {
      finish({ isReady: false, isCancelled: true })
      return
    }
    signal.addEventListener('abort', cancel)
    post({ type: operation })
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
      const { models } = report
      LOCAL_MODELS.forEach(({ id }, at) => {
        setReceived(id, models[at]?.cachedBytes ?? 0)
      })
      LocalModelSetupStore.setState({ models })
      return { isReady: models.length === LOCAL_MODELS.length && models.every(({ ready }) => ready) }
    }
    case 'cancelled':
      return { isReady: false, isCancelled: true }
    case 'error':
      return { isReady: false, error: report.message }
  }
}

function setReceived(id: LocalModelId, bytes: number): void {
  LocalModelSetupStore.setState(({ receivedBytes }) => ({ receivedBytes: { ...receivedBytes, [id]: bytes } }))
}

function waitForSetup(cancelledBefore: number, signal?: AbortSignal): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      const { phase, gpuSupported, cancelled } = LocalModelSetupStore.getState()
      if (cancelled !== cancelledBefore) finish(() => resolve(false))
      else if (phase === 'ready' && gpuSupported) {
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

async function hasHalfFloatShaders(): Promise<boolean> {
  const adapter = await navigator.gpu?.requestAdapter().catch(() => null)
  return adapter?.features.has('shader-f16') ?? false
}
