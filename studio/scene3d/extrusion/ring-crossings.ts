import type { Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'

/** px² below which two edges only touch. */
const TOUCH = 1e-7
/** px. */
const SHORTEST_SHARED = 1e-3

interface Edge {
  from: Point
  to: Point
  left: number
  right: number
  top: number
  bottom: number
}

/** Whether any two edges cross; they may touch. */
export function ringsCross(rings: readonly (readonly Point[])[]): boolean {
  const edges = rings.flatMap((ring) =>
    ring.map((from, at) => edgeBetween(from, ring[(at + 1) % ring.length]!)),
  )
  edges.sort((a, b) => a.left - b.left)
  for (const [at, edge] of edges.entries()) {
    for (let next = at + 1; next < edges.length; next++) {
      const other = edges[next]!
      if (other.left > edge.right) break
      if (other.top <= edge.bottom && other.bottom >= edge.top && cross(edge, other)) return true
    }
  }
  return false
}

function edgeBetween(from: Point, to: Point): Edge {
  return {
    from,
    to,
    left: Math.min(from.x, to.x),
    right: Math.max(from.x, to.x),
    top: Math.min(from.y, to.y),
    bottom: Math.max(from.y, to.y),
  }
}

function cross(one: Edge, other: Edge): boolean {
  const [from, to] = sidesOf(one, other)
  const [back, forth] = sidesOf(other, one)
  if (Math.max(...[from, to, back, forth].map(Math.abs)) <= TOUCH) return runTogether(one, other)
  return areApart(from, to) && areApart(back, forth)
}

/** On which side of the first edge, and how far, both ends of the second lie. */
function sidesOf({ from, to }: Edge, other: Edge): [number, number] {
  const sideOf = ({ x, y }: Point) => (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x)
  return [sideOf(other.from), sideOf(other.to)]
}

function areApart(start: number, end: number): boolean {
  return (start > TOUCH && end < -TOUCH) || (start < -TOUCH && end > TOUCH)
}

/** Edges on one line that share a piece of it lie on a fold when both have the solid on the same side. */
function runTogether(one: Edge, other: Edge): boolean {
  const shared = Math.max(
    Math.min(one.right, other.right) - Math.max(one.left, other.left),
    Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top),
  )
  const [a, b] = mapTuple([one, other], ({ from, to }) => ({ x: to.x - from.x, y: to.y - from.y }))
  return shared > SHORTEST_SHARED && a.x * b.x + a.y * b.y > 0
}
