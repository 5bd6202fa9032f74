/*
 * Draws the outlines of many dragged clips on one canvas over the page. Showing measures the clips
 * once and keeps canvas and rectangles in a module variable; each later draw repaints them with
 * new offsets, and clearing removes both. Drawing with nothing shown does nothing.
 */
import type { Point, Size } from '@/base/geometry'
import { TIMELINE_ITEM, timelineScrollContainer } from './timeline-marks'

interface Ghost extends Size {
  id: string
  left: number
  top: number
}

interface GhostLayer {
  canvas: HTMLCanvasElement
  context: CanvasRenderingContext2D
  ghosts: readonly Ghost[]
}

/** Fewer clips draw themselves. */
const FEWEST_GHOSTS = 40

let layer: GhostLayer | null = null

/** For a copying drag of many clips: one canvas draws them all. */
export function showAltDragGhosts(itemIds: readonly string[]): void {
  // A layer that is still up goes first, or its canvas would stay in the page with nothing
  // pointing to it.
  clearAltDragGhosts()
  const container = timelineScrollContainer()
  if (!container || itemIds.length < FEWEST_GHOSTS) return
  const wanted = new Set(itemIds)
  const ghosts = Array.from(container.querySelectorAll<HTMLElement>(TIMELINE_ITEM)).flatMap(
    (element): Ghost[] => {
      const id = element.dataset.itemId!
      if (!wanted.has(id)) return []
      const { left, top, width, height } = element.getBoundingClientRect()
      return [{ id, left, top, width, height }]
    },
  )
  // Counted again, because only clips with an element in the container can be measured.
  if (ghosts.length < FEWEST_GHOSTS) return
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  if (!context) return
  // The canvas has device pixels while the rectangles are in CSS pixels; the scale below joins the
  // two. At a ratio of 2, a width of 1000 gives 2000 pixels.
  const ratio = Math.max(1, devicePixelRatio)
  canvas.width = Math.round(innerWidth * ratio)
  canvas.height = Math.round(innerHeight * ratio)
  canvas.dataset.largeAltDragCanvas = 'true'
  Object.assign(canvas.style, {
    position: 'fixed',
    inset: '0',
    width: '100%',
    height: '100%',
    pointerEvents: 'none',
    zIndex: '10000',
    contain: 'strict',
  })
  context.scale(ratio, ratio)
  document.body.append(canvas)
  layer = { canvas, context, ghosts }
  drawAltDragGhosts(new Map())
}

/** Offsets by item id; the others take the default one. */
export function drawAltDragGhosts(
  offsetsById: ReadonlyMap<string, Point>,
  defaultOffset: Point = { x: 0, y: 0 },
): void {
  if (!layer) return
  const { context, ghosts } = layer
  context.clearRect(0, 0, innerWidth, innerHeight)
  context.fillStyle = 'rgba(59, 130, 246, 0.2)'
  context.strokeStyle = 'rgba(96, 165, 250, 0.95)'
  context.lineWidth = 2
  context.setLineDash([6, 4])
  for (const { id, left, top, width, height } of ghosts) {
    const { x, y } = offsetsById.get(id) ?? defaultOffset
    context.fillRect(left + x, top + y, width, height)
    context.strokeRect(left + x + 1, top + y + 1, Math.max(0, width - 2), Math.max(0, height - 2))
  }
}

export function clearAltDragGhosts(): void {
  layer?.canvas.remove()
  layer = null
}
