/*
 * Renders a timeline while an observer looks at its layers, and compares the bounds given for a
 * layer with the edges of the pixels that have any alpha. Layers without bounds are counted but
 * not judged.
 */
import { context2D } from '@/base/canvas-pool'
import { observeLayerInk } from '@/render/layers/draw-item'
import { renderFrameHashes, type TimelineInput } from './render-probes'

/** Right and bottom are exclusive. */
interface PixelEdges {
  left: number
  top: number
  right: number
  bottom: number
}

/** Finds the layers that draw outside the rectangle which they claim to keep to. */
export async function measureLayerInk(input: TimelineInput) {
  const outside: { rect: PixelEdges; ink: PixelEdges }[] = []
  let layers = 0
  let bounded = 0
  observeLayerInk((layer, bounds) => {
    layers++
    if (!bounds) return
    bounded++
    const { x: left, y: top, width, height } = bounds
    const rect = { left, top, right: left + width, bottom: top + height }
    const ink = inkEdges(layer)
    // Above 0 when the ink passes the rectangle on at least one side: a right edge of 100 with ink
    // up to 103 gives 3. A blank layer gives minus infinity.
    const overhang = Math.max(
      rect.left - ink.left,
      rect.top - ink.top,
      ink.right - rect.right,
      ink.bottom - rect.bottom,
    )
    if (overhang > 0) outside.push({ rect, ink })
  })
  try {
    const { warnings } = await renderFrameHashes({ ...input, colorBlending: 'linear', pngFrames: [] })
    return { layers, bounded, outside, warnings }
  } finally {
    // Runs after a failed render too, so that later renders are not observed.
    observeLayerInk(null)
  }
}

/** Of a blank picture none: its edges lie inside every rectangle. */
function inkEdges(canvas: OffscreenCanvas): PixelEdges {
  const { width, height } = canvas
  const { data } = context2D(canvas).getImageData(0, 0, width, height)
  const { POSITIVE_INFINITY: far, NEGATIVE_INFINITY: near } = Number
  const ink = { left: far, top: far, right: near, bottom: near }
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[(y * width + x) * 4 + 3] === 0) continue
      ink.left = Math.min(ink.left, x)
      ink.top = Math.min(ink.top, y)
      // One more than the column, as the edge is exclusive: ink in column 9 ends at 10.
      ink.right = Math.max(ink.right, x + 1)
      ink.bottom = Math.max(ink.bottom, y + 1)
    }
  }
  return ink
}
