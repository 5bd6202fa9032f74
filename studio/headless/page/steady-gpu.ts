import { confirmGpuWork, requestCachedDevice } from '@/gpu/device'

let hasLost = false

/** Browsers give their GPU up after a few losses, however well each one was overcome. */
export function hasLostGpu(): boolean {
  return hasLost
}

/**
 * Does some drawing, once more from the start when the GPU goes away meanwhile: pictures may then be blank without any
 * other sign, those of plain canvases too. The signal ends what needn't be finished.
 */
export async function drawOnSteadyGpu<Result>(
  draw: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const device = await requestCachedDevice()
  if (!device) return draw(new AbortController().signal)
  const first = await drawOnce(device, draw)
  if (!first.loss) return first.result
  const next = await requestCachedDevice()
  const second = next && (await drawOnce(next, draw))
  if (!second || second.loss) throw first.loss
  return second.result
}

/** What the drawing throws after a loss tells nothing more. */
async function drawOnce<Result>(
  device: GPUDevice,
  draw: (signal: AbortSignal) => Promise<Result>,
): Promise<{ loss: null; result: Result } | { loss: Error }> {
  const lost = new AbortController()
  device.lost.then(() => {
    hasLost = true
    lost.abort()
  })
  const [drawn] = await Promise.allSettled([draw(lost.signal)])
  const [confirmed] = await Promise.allSettled([confirmGpuWork(device)])
  if (confirmed.status === 'rejected') return { loss: confirmed.reason }
  if (drawn.status === 'rejected') throw drawn.reason
  return { loss: null, result: drawn.value }
}
