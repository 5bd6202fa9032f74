import type { Size } from '@/base/geometry'
import type { InspectedLayer, LayerEdges } from '../records'

export function overlapArea(a: LayerEdges, b: LayerEdges): number {
  const { width, height } = overlapOf(a, b)
  return width * height
}

/** Empty where they don't meet. */
export function overlapOf(a: LayerEdges, b: LayerEdges): LayerEdges {
  const left = Math.max(a.left, b.left)
  const top = Math.max(a.top, b.top)
  const width = Math.max(0, Math.min(rightOf(a), rightOf(b)) - left)
  return { left, top, width, height: Math.max(0, Math.min(bottomOf(a), bottomOf(b)) - top) }
}

/** A line without thickness meets what it crosses. */
export function meets(a: LayerEdges, b: LayerEdges): boolean {
  return a.left < rightOf(b) && rightOf(a) > b.left && a.top < bottomOf(b) && bottomOf(a) > b.top
}

/** The area that several rectangles cover together. */
export function unionArea(boxes: readonly LayerEdges[]): number {
  const columns = [...new Set(boxes.flatMap((box) => [box.left, rightOf(box)]))].sort((a, b) => a - b)
  let area = 0
  for (const [index, left] of columns.entries()) {
    const right = columns[index + 1]
    if (right === undefined) break
    const spans = boxes
      .filter((box) => box.left <= left && rightOf(box) >= right)
      .sort((a, b) => a.top - b.top)
    let covered = 0
    let end = Number.NEGATIVE_INFINITY
    for (const box of spans) {
      covered += Math.max(0, bottomOf(box) - Math.max(end, box.top))
      end = Math.max(end, bottomOf(box))
    }
    area += covered * (right - left)
  }
  return area
}

/** The largest distance by which a box reaches out of another one, px; 0 or less inside. */
export function outsideBy(inner: LayerEdges, outer: LayerEdges): number {
  return Math.max(
    outer.left - inner.left,
    outer.top - inner.top,
    rightOf(inner) - rightOf(outer),
    bottomOf(inner) - bottomOf(outer),
  )
}

export function canvasEdges({ width, height }: Size): LayerEdges {
  return { left: 0, top: 0, width, height }
}

/** Fills the canvas, as a background does. */
export function fillsCanvas(bounds: LayerEdges, canvas: Size): boolean {
  return overlapArea(bounds, canvasEdges(canvas)) >= 0.9 * canvas.width * canvas.height
}

/** A layer as messages name it. */
export function quoteLayer({ name, type }: Pick<InspectedLayer, 'name' | 'type'>): string {
  return JSON.stringify(name || type)
}

export function rightOf({ left, width }: LayerEdges): number {
  return left + width
}

export function bottomOf({ top, height }: LayerEdges): number {
  return top + height
}
