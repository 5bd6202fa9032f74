import type { CanvasPool } from '@/base/canvas-pool'

const PROBE_MS = 50
const LONGEST_WAIT_MS = 10_000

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
    // Those made in the meantime stay blank.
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
