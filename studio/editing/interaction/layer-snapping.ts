/*
 * Snaps a dragged layer to the edges and centres of the canvas and of other layers, across and
 * down independently. The layer is measured as an upright box in canvas pixels, and its two edges
 * and its centre on each axis are compared with the collected positions. The smallest offset
 * within reach is added to the transform, and the matching line is returned. Callers pass the
 * lines of the last move back in, since the module keeps no state and a shown line has a longer
 * reach.
 */
import type { Rect, Size } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import { boxCorners } from '../structure/box-corners'

export interface SnapLine {
  type: 'vertical' | 'horizontal'
  position: number
  label: 'Align' | 'Center'
}

/** Canvas pixels. */
export interface LayerBounds {
  left: number
  right: number
  top: number
  bottom: number
  centerX: number
  centerY: number
}

interface SnapPosition {
  pos: number
  label: SnapLine['label']
}

/** Pixels of the screen at which a line catches a layer, and at which it lets go. */
const CATCH_PX = 6
/**
 * Must stay above the catching distance, or a layer near the limit would flicker between caught
 * and free.
 */
const HOLD_PX = 10

/** Moves a dragged layer onto the lines of the canvas and of other layers; a line that shows holds a little longer. */
export function snapLayerTransform(
  transform: ItemTransform,
  canvas: Size,
  shownLines: readonly SnapLine[] = [],
  strokeWidth = 0,
  zoom = 1,
  otherBounds: readonly LayerBounds[] = [],
  contentBox?: Rect,
): { transform: ItemTransform; snapLines: SnapLine[] } {
  const canvasBounds = {
    left: 0,
    top: 0,
    right: canvas.width,
    bottom: canvas.height,
    centerX: canvas.width / 2,
    centerY: canvas.height / 2,
  }
  // The canvas goes first, so its positions win when another one is equally near.
  const targets = layerSnapTargets([canvasBounds, ...otherBounds])
  const { left, centerX, right, top, centerY, bottom } = layerCanvasBounds(
    transform,
    canvas,
    strokeWidth,
    contentBox,
  )
  const shownAt = (type: SnapLine['type']) => shownLines.find((line) => line.type === type)?.position
  const across = findSnap([left, centerX, right], targets.vertical, shownAt('vertical'), zoom)
  const down = findSnap([top, centerY, bottom], targets.horizontal, shownAt('horizontal'), zoom)
  const lineOf = (type: SnapLine['type'], snap: Snap | undefined): SnapLine[] =>
    snap ? [{ type, position: snap.target.pos, label: snap.target.label }] : []
  // The position is rounded even where nothing snaps, while the line keeps the exact target. With
  // a target at a fraction, the two can differ by up to half a pixel.
  return {
    transform: {
      ...transform,
      x: Math.round(transform.x + (across?.offset ?? 0)),
      y: Math.round(transform.y + (down?.offset ?? 0)),
    },
    snapLines: [...lineOf('vertical', across), ...lineOf('horizontal', down)],
  }
}

/** The box around a layer as it stands, its stroke included. */
export function layerCanvasBounds(
  transform: ItemTransform,
  canvas: Size,
  strokeWidth = 0,
  contentBox: Rect = { x: 0, y: 0, width: transform.width, height: transform.height },
): LayerBounds {
  // The stroke is centred on the outline: half its width goes beyond each side, so the size grows
  // by the whole width.
  const corners = boxCorners(transform, {
    x: contentBox.x - strokeWidth / 2,
    y: contentBox.y - strokeWidth / 2,
    width: contentBox.width + strokeWidth,
    height: contentBox.height + strokeWidth,
  })
  // Corners count from the middle of the canvas; adding half its size makes them count from its
  // top left.
  const across = corners.map((corner) => corner.x + canvas.width / 2)
  const down = corners.map((corner) => corner.y + canvas.height / 2)
  const [left, right, top, bottom] = [
    Math.min(...across),
    Math.max(...across),
    Math.min(...down),
    Math.max(...down),
  ]
  return { left, right, top, bottom, centerX: (left + right) / 2, centerY: (top + bottom) / 2 }
}

/** Each position once. */
export function layerSnapTargets(otherBounds: readonly LayerBounds[]): {
  vertical: SnapPosition[]
  horizontal: SnapPosition[]
} {
  const collect = (read: (bounds: LayerBounds) => [number, number, number]) => {
    // Setting a known position again keeps its place but replaces its label. If the canvas centre
    // is at 500 and a later layer has an edge there, the line reads 'Align'.
    const labels = new Map<number, SnapLine['label']>()
    for (const bounds of otherBounds) {
      const [first, middle, last] = read(bounds)
      labels.set(first, 'Align').set(middle, 'Center').set(last, 'Align')
    }
    return Array.from(labels, ([pos, label]) => ({ pos, label }))
  }
  return {
    vertical: collect(({ left, centerX, right }) => [left, centerX, right]),
    horizontal: collect(({ top, centerY, bottom }) => [top, centerY, bottom]),
  }
}

interface Snap {
  target: SnapPosition
  offset: number
}

function findSnap(
  edges: readonly number[],
  targets: readonly SnapPosition[],
  shown: number | undefined,
  zoom: number,
): Snap | undefined {
  const nearest = (among: readonly SnapPosition[], reachPx: number) => {
    let found: Snap | undefined
    // Shrinks to the best distance so far. Dividing by the zoom keeps the reach constant on the
    // screen: 6 px are 3 canvas pixels at zoom 2.
    let reach = reachPx / zoom
    for (const target of among) {
      for (const edge of edges) {
        const offset = target.pos - edge
        // A distance equal to the full reach still catches, but once something is found, an equal
        // one does not replace it.
        if (Math.abs(offset) > reach || (found && Math.abs(offset) === reach)) continue
        found = { target, offset }
        reach = Math.abs(offset)
      }
    }
    return found
  }
  // Needs the exact position, so a line whose target has gone holds nothing.
  const held = targets.filter((target) => target.pos === shown)
  // The held line is tried first and wins even over a nearer one: at zoom 1, held at 8 px it beats
  // another target at 3 px.
  return nearest(held, HOLD_PX) ?? nearest(targets, CATCH_PX)
}
