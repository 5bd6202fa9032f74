/*
 * Draws a path with its knobs and finds which knob lies under the pointer. Vertices are stored in
 * the layer's own units with handles as offsets from them, so drawing and hit testing both add the
 * offset first and then send the point through the same mapping. That keeps what is seen and what
 * can be grabbed in the same place, for flat and for 3D layers alike. Nothing here changes a path.
 */
import type { Point } from '@/base/geometry'
import type { PathVertex } from '@/document/records'
import type { LayerMapping } from './layer-mapping'
import { type HandleSide, hasLength, plus } from './path-vertices'

/** A vertex, or one of its handles. */
export interface PathHit {
  type: 'vertex' | 'inHandle' | 'outHandle'
  /**
   * Into the vertices of the path; a handle carries the index of its vertex.
   */
  index: number
}

export interface ShownPath {
  vertices: readonly PathVertex[]
  closed: boolean
  mapping: LayerMapping
  /**
   * Indices, so they hold only for the vertices they are passed with.
   */
  selected: ReadonlySet<number>
  hovered: PathHit | null
  dragged: PathHit | null
}

const VERTEX_RADIUS = 4.5
const HANDLE_RADIUS = 3.5
/**
 * Together with the vertex radius this makes a ring of 8.5 px around a selected point.
 */
const HALO_PX = 4
const CYAN = '#22d3ee'
const AMBER = '#f59e0b'

/** The path with its vertices and handles, over any picture. */
export function drawEditedPath(context: CanvasRenderingContext2D, path: ShownPath): void {
  // One line is stroked twice: the dark 3 px stroke shows 0.75 px on either side of the cyan one,
  // which keeps it visible on bright pictures. Knobs follow, so that they lie on top.
  const line = tracePath(path)
  context.lineJoin = 'round'
  context.lineWidth = 3
  context.strokeStyle = 'rgb(0 0 0 / 45%)'
  context.stroke(line)
  context.lineWidth = 1.5
  context.strokeStyle = CYAN
  context.stroke(line)
  for (const index of path.vertices.keys()) drawPathVertex(context, path, index)
}

/** In px of the overlay. */
export function tracePath({
  vertices,
  closed,
  mapping,
}: Pick<ShownPath, 'vertices' | 'closed' | 'mapping'>): Path2D {
  const line = new Path2D()
  const [first] = vertices
  // An empty path gives an empty line, which strokes as nothing.
  if (!first) return line
  const start = mapping.toScreen(first.position)
  line.moveTo(start.x, start.y)
  for (const [at, from] of vertices.entries()) {
    // Three vertices make two curves when open, the last one having no successor, and three when
    // closed, the third running back to the first.
    const to = vertices[at + 1] ?? (closed ? first : null)
    if (!to) break
    const leaving = mapping.toScreen(plus(from.position, from.outHandle))
    const arriving = mapping.toScreen(plus(to.position, to.inHandle))
    const end = mapping.toScreen(to.position)
    line.bezierCurveTo(leaving.x, leaving.y, arriving.x, arriving.y, end.x, end.y)
  }
  // The last curve already ends at the start; closing makes that place a join instead of two loose
  // ends.
  if (closed) line.closePath()
  return line
}

/** The first handle within reach, else the first vertex: handles may lie below their vertices. */
export function hitTestPathHandles(
  { vertices, mapping }: Pick<ShownPath, 'vertices' | 'mapping'>,
  pointer: Point,
  hitRadius: number,
): PathHit | null {
  const isNear = (place: PathVertex['position']) => {
    const { x, y } = mapping.toScreen(place)
    // Strictly less: with a radius of 9, a point exactly 9 px away is missed.
    return Math.hypot(x - pointer.x, y - pointer.y) < hitRadius
  }
  // Handles of all vertices are tried before any vertex, so a handle in reach wins even if a
  // vertex is nearer. Those of no length are passed over; they would cover their own vertex and
  // make it impossible to grab.
  for (const [index, { position, inHandle, outHandle }] of vertices.entries()) {
    if (hasLength(inHandle) && isNear(plus(position, inHandle))) return { type: 'inHandle', index }
    if (hasLength(outHandle) && isNear(plus(position, outHandle))) return { type: 'outHandle', index }
  }
  const index = vertices.findIndex(({ position }) => isNear(position))
  // Where vertices overlap, the one with the lowest index is taken.
  return index < 0 ? null : { type: 'vertex', index }
}

/**
 * Null tells the caller that the vertex itself was hit and whole points are to be moved.
 */
export function handleSideOf({ type }: PathHit): HandleSide | null {
  return type === 'vertex' ? null : type === 'inHandle' ? 'in' : 'out'
}

function drawPathVertex(
  context: CanvasRenderingContext2D,
  { vertices, mapping, selected, hovered, dragged }: ShownPath,
  index: number,
): void {
  const vertex = vertices[index]!
  const place = mapping.toScreen(vertex.position)
  // A null hit matches no index, so nothing is lit without a hover or drag.
  const isAt = (hit: PathHit | null, type: PathHit['type']) => hit?.index === index && hit.type === type
  // Stems and handles go first, so the vertex knob covers the inner end of each stem.
  for (const type of ['inHandle', 'outHandle'] as const) {
    if (!hasLength(vertex[type])) continue
    const end = mapping.toScreen(plus(vertex.position, vertex[type]))
    context.lineWidth = 1
    context.strokeStyle = 'rgba(34, 211, 238, 0.5)'
    context.beginPath()
    context.moveTo(place.x, place.y)
    context.lineTo(end.x, end.y)
    context.stroke()
    drawKnob(context, end, HANDLE_RADIUS, isAt(hovered, type) ? CYAN : 'rgba(34, 211, 238, 0.6)', '#fff', 1)
  }
  const isDragged = isAt(dragged, 'vertex')
  // Selection outranks hover: the return skips the hover colour, and only a drag still changes the
  // fill.
  if (selected.has(index)) {
    drawKnob(context, place, VERTEX_RADIUS + HALO_PX, 'rgba(245, 158, 11, 0.3)', 'transparent', 1)
    drawKnob(context, place, VERTEX_RADIUS, isDragged ? '#fde68a' : '#fef3c7', AMBER, 2.5)
    return
  }
  const fill = isDragged ? '#fff' : isAt(hovered, 'vertex') ? CYAN : '#0e7490'
  drawKnob(context, place, VERTEX_RADIUS, fill, CYAN, 1.5)
}

function drawKnob(
  context: CanvasRenderingContext2D,
  { x, y }: Point,
  radius: number,
  fill: string,
  outline: string,
  lineWidth: number,
): void {
  // A fresh path for each knob; without it, filling would paint the earlier arcs again in the new
  // colour.
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fillStyle = fill
  context.fill()
  context.lineWidth = lineWidth
  context.strokeStyle = outline
  context.stroke()
}
