import type { Size } from '@/base/geometry'
import type { PathVertex, TextItem, TextPath } from '@/document/records'
import type { PathCurve, PathGeometry } from '../records'
import { growBox, neededBoxExtent } from './text-box'
import { layoutText, sharedTextMeasurer } from './text-layout'

type FractionPair = PathVertex['position']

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
  const handle = (from: PathCurve['from'], to: PathCurve['from']): FractionPair => [
    (to.x - from.x) / box.width,
    (to.y - from.y) / box.height,
  ]
  const isClosed = distance(first.from, geometry.at(-1)!.to) < 0.01 && geometry.length > 2
  const corners = isClosed
    ? geometry.map((curve) => curve.from)
    : [first.from, ...geometry.map((curve) => curve.to)]
  return corners.map((corner, at): PathVertex => {
    const before = geometry[at - 1] ?? (isClosed ? geometry.at(-1) : undefined)
    const after = geometry[at]
    return {
      position: [corner.x / box.width, corner.y / box.height],
      inHandle: before ? handle(corner, before.control2) : [0, 0],
      outHandle: after ? handle(corner, after.control1) : [0, 0],
      tangentMode: before && after ? 'smooth' : 'corner',
    }
  })
}

function distance(a: PathCurve['from'], b: PathCurve['from']): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
