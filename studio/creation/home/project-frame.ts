import { projectFpsSchema } from '@quobrix/agent-core/fields'
import { checkCanvas } from '@/document/values/canvas-rules'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { ProjectFrame } from '../records'

/** Even sides, as films are encoded in blocks of two pixels, at the nearest rate that a project can have. */
export function projectFrameFor(video: {
  width?: number
  height?: number
  fps?: number
}): ProjectFrame | null {
  const { width = 0, height = 0, fps = DEFAULT_CANVAS.fps } = video
  const rates = [...projectFpsSchema.values]
  const frame = {
    width: Math.ceil(width / 2) * 2,
    height: Math.ceil(height / 2) * 2,
    fps: rates.reduce((best, rate) => (Math.abs(rate - fps) < Math.abs(best - fps) ? rate : best)),
  }
  return checkCanvas(frame) === null ? frame : null
}
