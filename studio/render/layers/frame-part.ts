import type { Rect, Size } from '@/base/geometry'

/** The edges of a part lie on such steps, so that canvases and textures of a layer that moves can be used again. */
const STEP_PX = 64

/** The part of a frame that holds these pixels; at least one step, as they may lie outside. */
export function partAround({ x, y, width, height }: Rect, frame: Size): Rect {
  const across = sideInSteps(x, x + width, frame.width)
  const down = sideInSteps(y, y + height, frame.height)
  return { x: across.start, y: down.start, width: across.length, height: down.length }
}

function sideInSteps(from: number, to: number, length: number): { start: number; length: number } {
  const last = Math.max(0, length - STEP_PX)
  const start = Math.min(last, Math.max(0, Math.floor(from / STEP_PX) * STEP_PX))
  const end = Math.min(length, Math.max(start + STEP_PX, Math.ceil(to / STEP_PX) * STEP_PX))
  return { start, length: end - start }
}
