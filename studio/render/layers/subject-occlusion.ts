import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import type { Occlusion } from '@/document/records'
import { cutByMatte } from './track-mattes'

/** Two turned rows of these make a circle of it. */
const DIRECTIONS = 12
const FINEST_STEP_PX = 0.5

/** Cuts a drawn layer by the subject of a clip; without a subject nothing hides it, and nothing holds it either. */
export function applyOcclusion(
  layer: OffscreenCanvasRenderingContext2D,
  subject: OffscreenCanvas | null,
  occlusion: Occlusion,
  renderScale: number,
  pool: CanvasPool,
): void {
  const { mode } = occlusion
  if (mode === 'front') return
  const hides = mode === 'behind' || mode === 'partial'
  if (!subject) {
    if (!hides) cutByMatte(layer, null, 'destination-in')
    return
  }
  const shaped = shapeSubject(subject, occlusion, renderScale, pool)
  try {
    cutByMatte(layer, shaped.canvas, hides ? 'destination-out' : 'destination-in')
  } finally {
    pool.release(shaped.canvas)
  }
}

/** Opaque where the occlusion acts. */
function shapeSubject(
  subject: OffscreenCanvas,
  occlusion: Occlusion,
  renderScale: number,
  pool: CanvasPool,
): PooledCanvas {
  const { mode, expand = 0, feather = 0, width = 0 } = occlusion
  const size = { width: subject.width, height: subject.height }
  let shaped = pool.acquire(size)
  const replace = (next: PooledCanvas) => {
    pool.release(shaped.canvas)
    shaped = next
  }
  try {
    shaped.ctx.drawImage(subject, 0, 0)
    if (expand !== 0) replace(growMatte(shaped.canvas, expand * renderScale, pool))
    if (mode === 'around') {
      const halo = growMatte(shaped.canvas, width * renderScale, pool)
      cutByMatte(halo.ctx, shaped.canvas, 'destination-out')
      replace(halo)
    }
    if (feather > 0) {
      const soft = pool.acquire(size)
      soft.ctx.filter = `blur(${(feather * renderScale) / 2}px)`
      soft.ctx.drawImage(shaped.canvas, 0, 0)
      soft.ctx.filter = 'none'
      replace(soft)
    }
    if (mode === 'partial') splitMatte(shaped, occlusion)
    return shaped
  } catch (error) {
    pool.release(shaped.canvas)
    throw error
  }
}

/** Keeps what lies below the split, or above it. */
function splitMatte({ canvas, ctx }: PooledCanvas, occlusion: Occlusion): void {
  const { split = 0.5, splitFeather = 0, part = 'lower' } = occlusion
  const { width, height } = canvas
  const line = split * height
  const band = Math.max(1, splitFeather * height)
  const fade = ctx.createLinearGradient(0, line - band / 2, 0, line + band / 2)
  fade.addColorStop(0, part === 'upper' ? '#ffffff' : '#ffffff00')
  fade.addColorStop(1, part === 'upper' ? '#ffffff00' : '#ffffff')
  ctx.globalCompositeOperation = 'destination-in'
  ctx.fillStyle = fade
  ctx.fillRect(0, 0, width, height)
  ctx.globalCompositeOperation = 'source-over'
}

/** Wider by the radius on all sides, or narrower below 0. */
function growMatte(matte: OffscreenCanvas, radius: number, pool: CanvasPool): PooledCanvas {
  const size = { width: matte.width, height: matte.height }
  let grown = pool.acquire(size)
  grown.ctx.drawImage(matte, 0, 0)
  if (radius < 0) invertAlpha(grown)
  // Each round spreads half of what is left, so that the rounds after it fill the gaps between its copies.
  let left = Math.abs(radius)
  for (let round = 0; left > 0; round++) {
    const step = left > 2 * FINEST_STEP_PX ? left / 2 : left
    const wider = pool.acquire(size)
    wider.ctx.drawImage(grown.canvas, 0, 0)
    for (let direction = 0; direction < DIRECTIONS; direction++) {
      const turn = ((direction + (round % 2) / 2) / DIRECTIONS) * 2 * Math.PI
      wider.ctx.drawImage(grown.canvas, Math.cos(turn) * step, Math.sin(turn) * step)
    }
    pool.release(grown.canvas)
    grown = wider
    left -= step
  }
  if (radius < 0) invertAlpha(grown)
  return grown
}

function invertAlpha({ canvas, ctx }: PooledCanvas): void {
  ctx.globalCompositeOperation = 'xor'
  ctx.fillStyle = '#ffffff'
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  ctx.globalCompositeOperation = 'source-over'
}
