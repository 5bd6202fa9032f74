import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { drawInTurn } from '@/base/canvas-pool'
import { deviceLostError } from './shaders/custom-shader-error'

/** Beside filterable 32-bit floats for light: compressed textures of 3D models. */
const WANTED_FEATURES = [
  'float32-filterable',
  'texture-compression-astc',
  'texture-compression-bc',
  'texture-compression-etc2',
] as const satisfies readonly GPUFeatureName[]

/**
 * The hashes of the custom shaders that were drawing when a device was lost. Whoever draws them writes here
 * as soon as it learns of the loss.
 */
export const shadersDrawingAtLoss = new WeakMap<GPUDevice, readonly string[]>()

/** Beyond any frame that is worth its wait, also where the processor draws. */
const LONGEST_WORK_MS = 180_000

let cachedDevice: GPUDevice | null = null
let request: Promise<GPUDevice | null> | null = null

/** The one GPU device of a page or worker; a lost one is forgotten, so that the next call makes another. */
export function requestCachedDevice(): Promise<GPUDevice | null> {
  if (cachedDevice) return Promise.resolve(cachedDevice)
  request ??= requestDevice()
    .catch(() => null)
    .finally(() => {
      request = null
    })
  return request
}

/** Where the processor draws in place of a graphics card, pixels cost far less than a canvas of the GPU. */
export function drawsOnProcessor({ adapterInfo }: GPUDevice): boolean {
  return adapterInfo.isFallbackAdapter || adapterInfo.architecture === 'swiftshader'
}

/**
 * Tells of the loss of a device; the answer ends it. For whatever goes before the device does: `device.lost` keeps all
 * that ever waited for it.
 */
export function onDeviceLost(device: GPUDevice, listener: (loss: GPUDeviceLostInfo) => void): () => void {
  const { loss, listeners } = watchOf(device)
  if (loss) queueMicrotask(() => listener(loss))
  else listeners.add(listener)
  return () => listeners.delete(listener)
}

/** The loss of a device whose work so far has been answered for; null while it lives. */
export async function lossAfterWork(device: GPUDevice): Promise<GPUDeviceLostInfo | null> {
  const watch = watchOf(device)
  await answerOf(device, device.queue.onSubmittedWorkDone()).catch(() => {})
  return watch.loss
}

/** Rejects when the device is lost, which also ends one that never answers: what is drawn goes on with a new one. */
export function answerOf<Answer>(device: GPUDevice, work: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => device.destroy(), LONGEST_WORK_MS)
    const release = onDeviceLost(device, ({ message }) => end(() => reject(new Error(message))))
    const end = (settle: () => void) => {
      clearTimeout(timer)
      release()
      settle()
    }
    work.then(
      (answer) => end(() => resolve(answer)),
      (error) => end(() => reject(error)),
    )
  })
}

interface DeviceWatch {
  loss: GPUDeviceLostInfo | null
  listeners: Set<(loss: GPUDeviceLostInfo) => void>
}

const watches = new WeakMap<GPUDevice['lost'], DeviceWatch>()

function watchOf({ lost }: GPUDevice): DeviceWatch {
  const known = watches.get(lost)
  if (known) return known
  const watch: DeviceWatch = { loss: null, listeners: new Set() }
  watches.set(lost, watch)
  lost.then((loss) => {
    watch.loss = loss
    for (const listener of watch.listeners) listener(loss)
    watch.listeners.clear()
  })
  return watch
}

/** When a device had drawn what it was sent before the latest picture. */
const uploads = new WeakMap<GPUDevice, Promise<unknown>>()
/** Of small pictures that nothing has waited for yet. */
const sentPixels = new WeakMap<GPUDevice, number>()

/** A smaller picture is drawn sooner than waited for, until as many have gone as half a frame in full HD holds. */
const SMALL_PIXELS = 2 ** 18
const PIXELS_WITHOUT_WAIT = 2 ** 20

/**
 * For before a canvas goes to the GPU. Where that is the processor, it takes in no more than a few at once, and holds the
 * page that sends another one.
 */
export async function awaitUploadTurn(device: GPUDevice, canvas: OffscreenCanvas): Promise<void> {
  if (!drawsOnProcessor(device)) return
  const pixels = canvas.width * canvas.height
  const sent = (sentPixels.get(device) ?? 0) + pixels
  const goesAtOnce = pixels < SMALL_PIXELS && sent < PIXELS_WITHOUT_WAIT
  sentPixels.set(device, goesAtOnce ? sent : 0)
  if (goesAtOnce) return pauseAfterSlice()
  if (isOnPage()) {
    const earlier = uploads.get(device)
    uploads.set(device, lossAfterWork(device))
    await earlier
    await pauseAfterSlice()
  }
  await drawInTurn(canvas)
}

/** For before a picture comes from the GPU: there, the page would be held until all is drawn that it was sent. */
export async function awaitDrawing(device: GPUDevice): Promise<void> {
  if (!drawsOnProcessor(device)) return
  if (isOnPage()) await lossAfterWork(device)
  await pauseAfterSlice()
}

/** In a worker nobody waits for the thread. */
function isOnPage(): boolean {
  return 'document' in globalThis
}

/**
 * Await it after pictures were read back and before they are used: it throws when the device went away or refused work,
 * for what was read is then blank, without any other sign.
 */
export async function confirmGpuWork(device: GPUDevice): Promise<void> {
  const loss = await lossAfterWork(device)
  if (loss) throw deviceLostError(loss.reason, shadersDrawingAtLoss.get(device) ?? [])
  confirmNothingRefused(device)
}

const refusals = new WeakMap<GPUDevice, string>()

/** For once its work is done: throws when the device refused some of it since the last call. */
export function confirmNothingRefused(device: GPUDevice): void {
  const refusal = refusals.get(device)
  refusals.delete(device)
  if (refusal) throw new Error(`The graphics card could not draw all of the picture: ${refusal}`)
}

async function requestDevice(): Promise<GPUDevice | null> {
  const adapter = await navigator.gpu?.requestAdapter()
  if (!adapter) return null
  const requiredFeatures = WANTED_FEATURES.filter((feature) => adapter.features.has(feature))
  const device = await adapter.requestDevice({ requiredFeatures })
  cachedDevice = device
  device.addEventListener('uncapturederror', ({ error }) => refusals.set(device, error.message))
  device.lost.then(() => {
    if (cachedDevice === device) cachedDevice = null
  })
  return device
}
