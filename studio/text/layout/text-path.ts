import type { Size } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { ItemTransform, PathVertex, TextItem, TextPath } from '@/document/records'
import { shapePathOfCurves, verticesInBox } from '@/document/values/shape-path'
import type { PathGeometry } from '../records'
import { growBox, neededBoxExtent } from './text-box'
import { layoutText, sharedTextMeasurer } from './text-layout'

const SAFE_SHARE = 0.9
const FITTING_STEPS = 6

/** The patch that sets, changes or removes the path. A custom path is drawn in the box as it shows. */
export function setTextPath(item: TextItem, path: TextPath | null): Partial<TextItem> {
  if (!path) return { textPath: undefined, textPathOffset: undefined }
  const { transform } = item
  const measurer = sharedTextMeasurer()
  const wasCustom = item.textPath?.shape === 'custom'
  if (path.shape !== 'custom' || wasCustom || !transform || !measurer) return { textPath: path }
  const extent = neededBoxExtent(item, transform.width, transform.height, measurer)
  const grown = extent === null ? transform : growBox(item, transform, extent)
  return { textPath: path, ...(grown !== transform && { transform: grown }) }
}

/** A preset's curve is as high as its box is wide: where the layer stands with all of it on the canvas. */
export function placePathOnCanvas(
  item: TextItem,
  canvas: Size,
  measurer = sharedTextMeasurer(),
): ItemTransform | undefined {
  const { transform, transformParent } = item
  if (!transform || !measurer || transformParent) return transform
  const extentOf = ({ width, height }: Size) => neededBoxExtent(item, width, height, measurer) ?? height
  const room = canvas.height * SAFE_SHARE
  let placed = transform
  // The letters keep their size, so that one step is not enough.
  for (let step = 0; step < FITTING_STEPS && extentOf(placed) > room; step++) {
    const factor = room / extentOf(placed)
    const { width, anchorX } = placed
    placed = {
      ...placed,
      width: width * factor,
      ...(anchorX !== undefined && { anchorX: anchorX * factor }),
    }
  }
  const grown = growBox(item, placed, extentOf(placed))
  const reach = Math.max(0, (canvas.height - grown.height) / 2)
  const y = Math.min(reach, Math.max(-reach, grown.y))
  return y === grown.y ? placed : { ...placed, y: placed.y + y - grown.y }
}

/** A preset's curve as it lies in the box; null without a preset, and where nothing can be measured. */
export function presetPathGeometry(
  item: TextItem,
  boxWidth: number,
  boxHeight: number,
  options: { bend?: number } = {},
): { geometry: PathGeometry; closed: boolean } | null {
  const { textPath } = item
  const measurer = sharedTextMeasurer()
  if (!textPath || textPath.shape === 'custom' || !measurer) return null
  const bent = { ...item, textPath: { ...textPath, ...options } }
  const path = layoutText(bent, boxWidth, boxHeight, measurer).path
  return path ? { geometry: path.geometry, closed: path.closed } : null
}

/** The path's vertices as fractions of the box, to go on from as a custom path. */
export function pathVerticesInBox(geometry: PathGeometry, box: Size): PathVertex[] {
  const first = geometry[0]
  if (!first) return []
  const last = lastOf(geometry)
  const isClosed =
    Math.hypot(first.from.x - last.to.x, first.from.y - last.to.y) < 0.01 && geometry.length > 2
  // The end of an arc is rounded: the curves of a closed path are to meet.
  const curves = isClosed ? [...geometry.slice(0, -1), { ...last, to: first.from }] : geometry
  const { vertices } = shapePathOfCurves(curves, isClosed)
  return verticesInBox(vertices, { x: 0, y: 0, ...box }).map((vertex, at) => {
    const isEnd = !isClosed && (at === 0 || at === vertices.length - 1)
    return { ...vertex, tangentMode: isEnd ? 'corner' : 'smooth' }
  })
}
