import { edgesOf, type Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { type PlaneFragment, splitPlanes } from '@/gpu/compositing/plane-split'
import { clipToNearPlane, toCameraSpace } from '../math/projection'
import type { CameraRecord } from '../records'

export type DepthOrder =
  /** As the layers are stacked. */
  | { kind: 'stack' }
  | { kind: 'reorder'; order: number[] }
  /** Pieces of layers in camera space, the farthest first. */
  | { kind: 'fragments'; fragments: PlaneFragment[] }

/** Comparing more pieces with each other takes longer than drawing them. */
const MOST_COMPARED = 512
/** px by which two pieces must overlap on the canvas. */
const TOUCHING = 0.01

/** How to draw layers so that the nearer ones cover the others; null stands for a layer without a place. */
export function orderLayersByDepth(
  polygons: readonly (readonly Vector3[] | null)[],
  epsilon: number,
  camera: CameraRecord,
): DepthOrder {
  const placed = polygons.flatMap((polygon, source) => {
    const points = polygon
      ? clipToNearPlane(polygon, camera).map((point) => toCameraSpace(camera, point))
      : []
    return points.length >= 3 ? [{ points, source }] : []
  })
  const { fragments, capped } = splitPlanes(placed, epsilon)
  if (capped || fragments.length > MOST_COMPARED) return { kind: 'fragments', fragments }
  const order = orderWhole(
    placed.map(({ source }) => source),
    coveringPairs(fragments, camera),
  )
  if (!order) return { kind: 'fragments', fragments }
  const met = new Set(order)
  const unplaced = [...polygons.keys()].filter((source) => !met.has(source))
  if (order.every((source, at) => at === 0 || source > order[at - 1]!)) return { kind: 'stack' }
  return { kind: 'reorder', order: [...unplaced, ...order] }
}

/** For each layer those that lie behind it somewhere on the canvas. */
function coveringPairs(fragments: readonly PlaneFragment[], camera: CameraRecord): Map<number, Set<number>> {
  const shapes = fragments.map(({ points }) => points.map((point) => project(point, camera)))
  const behind = new Map<number, Set<number>>()
  for (const [near, { source }] of fragments.entries()) {
    const hidden = behind.get(source) ?? new Set()
    behind.set(source, hidden)
    for (let far = 0; far < near; far++) {
      const other = fragments[far]!.source
      if (other === source || hidden.has(other)) continue
      if (overlap(shapes[far]!, shapes[near]!)) hidden.add(other)
    }
  }
  return behind
}

/** The lowest layer first that has nothing left behind it; null when layers lie behind each other. */
function orderWhole(sources: readonly number[], behind: Map<number, Set<number>>): number[] | null {
  const left = new Set(sources)
  const order: number[] = []
  while (left.size > 0) {
    const next = [...left].find((source) => {
      const hidden = behind.get(source)
      return !hidden || ![...hidden].some((other) => left.has(other))
    })
    if (next === undefined) return null
    left.delete(next)
    order.push(next)
  }
  return order
}

function project([x, y, depth]: Vector3, { zoom, orthographic }: CameraRecord): Point {
  const scale = orthographic?.scale ?? zoom / depth
  return { x: x * scale, y: y * scale }
}

/** Of two convex shapes: no line along an edge of either parts them. */
function overlap(first: readonly Point[], second: readonly Point[]): boolean {
  return !partsShapes(first, second) && !partsShapes(second, first)
}

function partsShapes(shape: readonly Point[], other: readonly Point[]): boolean {
  return edgesOf(shape).some(([point, next]) => {
    const normal = { x: next.y - point.y, y: point.x - next.x }
    const length = Math.hypot(normal.x, normal.y)
    if (length < 1e-9) return false
    const reach = (points: readonly Point[]) =>
      points.map(({ x, y }) => (normal.x * x + normal.y * y) / length)
    const [own, others] = [reach(shape), reach(other)]
    return (
      Math.min(...others) >= Math.max(...own) - TOUCHING || Math.min(...own) >= Math.max(...others) - TOUCHING
    )
  })
}
