import { blurInTurn, type CanvasPool, drawInTurn, type PooledCanvas } from '@/base/canvas-pool'

/** The background as it looks through frosted glass in the shape of `coverage`, all of the same size. */
export async function blurBackground(
  background: OffscreenCanvas,
  coverage: OffscreenCanvas,
  size: number,
  pool: CanvasPool,
): Promise<PooledCanvas> {
  const { width, height } = background
  const margin = Math.ceil(size * 1.5) + 2
  const padded = pool.acquire({ width: width + 2 * margin, height: height + 2 * margin })
  const blurred = pool.acquire({ width, height })
  try {
    drawWithEdges(padded.ctx, background, margin)
    await drawInTurn(padded.canvas)
    await blurInTurn(blurred, padded.canvas, size / 2, { x: -margin, y: -margin })
    blurred.ctx.globalCompositeOperation = 'destination-in'
    blurred.ctx.drawImage(coverage, 0, 0)
    blurred.ctx.globalCompositeOperation = 'source-over'
    return blurred
  } catch (error) {
    pool.release(blurred.canvas)
    throw error
  } finally {
    pool.release(padded.canvas)
  }
}

/** Its outermost pixels go on all around, as the blur would otherwise fade towards the frame's edge. */
function drawWithEdges(
  context: OffscreenCanvasRenderingContext2D,
  picture: OffscreenCanvas,
  margin: number,
): void {
  const strips = (length: number) =>
    [
      [0, 1, 0, margin],
      [0, length, margin, length],
      [length - 1, 1, margin + length, margin],
    ] as const
  context.imageSmoothingEnabled = false
  for (const [x, width, toX, toWidth] of strips(picture.width)) {
    for (const [y, height, toY, toHeight] of strips(picture.height)) {
      context.drawImage(picture, x, y, width, height, toX, toY, toWidth, toHeight)
    }
  }
}
