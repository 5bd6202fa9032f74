import type { CanvasPool } from '@/base/canvas-pool'

const PROBE_MS = 50
const LONGEST_WAIT_MS = 10_000

/** Whether a picture failed as the browser lost its canvases, which it then has new ones for. */
export function isCanvasLoss(error: unknown): boolean {
  return (
    error instanceof CanvasLossError || (error instanceof DOMException && error.name === 'NotReadableError')
  )
}

/** Canvases go with the browser's GPU process, also where that gives out no device. What was read of them is blank. */
export class CanvasLossError extends Error {
  override name = 'CanvasLossError'

  constructor() {
    super('The browser lost the picture while it was being drawn.')
  }
}

/**
 * After the GPU went away canvases take in nothing for a while, new ones too, without a word. Waits until what is drawn
 * on one reaches the context.
 */
export async function untilCanvasesHold(
  context: OffscreenCanvasRenderingContext2D,
  pool: CanvasPool,
): Promise<void> {
  const end = performance.now() + LONGEST_WAIT_MS
  do {
    // Canvases made while the context was lost stay blank.
    pool.dispose()
    if (holdsPicture(context, pool)) return
    await new Promise((resolve) => setTimeout(resolve, PROBE_MS))
  } while (performance.now() < end)
}

function holdsPicture(context: OffscreenCanvasRenderingContext2D, pool: CanvasPool): boolean {
  const { canvas, ctx } = pool.acquire()
  ctx.fillStyle = '#ffffff'
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(canvas, 0, 0)
  pool.release(canvas)
  return context.getImageData(0, 0, 1, 1).data[0] === 255
}
