import type { Size } from '@/base/geometry'

/** Few sizes, so that a dragged panel edge doesn't open a new renderer at each step. */
const SCALES = [0.25, 0.375, 0.5, 0.75]

/** The size to draw a composition in: no more pixels than the screen shows, and no fewer. */
export function previewSurfaceSize(canvas: Size, shown: Size): Size {
  const needed = Math.max(shown.width / canvas.width, shown.height / canvas.height)
  const scale = (needed > 0 && SCALES.find((step) => step >= needed)) || 1
  return {
    width: Math.max(1, Math.round(canvas.width * scale)),
    height: Math.max(1, Math.round(canvas.height * scale)),
  }
}
