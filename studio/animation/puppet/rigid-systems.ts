import type { Point } from '@/base/geometry'
import { BandedMatrix } from './banded-matrix'

export type Triangle = [number, number, number]

export interface PuppetGrid {
  vertices: Point[]
  triangles: Triangle[]
}

/** An edge with the vertices beside it, and how its turn follows from theirs. */
export interface MeshEdge {
  i: number
  j: number
  /** i, j, then what completes a triangle with them. */
  neighbours: number[]
  /** Cosine and sine of the turn from the neighbours' x and y in turn. */
  h: [Float64Array, Float64Array]
}

/** Holds a pin's vertex against all edges. */
export const PIN_WEIGHT = 1000
/** Keeps parts that only a corner joins from swinging free. */
const SETTLE_WEIGHT = 0.001

/** As rigid as possible in two steps: where vertices go when parts may turn and grow, then without the growth. */
export interface RigidSystems {
  /** x and y of each vertex in turn. */
  turning: BandedMatrix
  /** For x and for y alike. */
  sizing: BandedMatrix
  settleWeight: number
}

export function meshEdges({ vertices, triangles }: PuppetGrid): MeshEdge[] {
  const edges = new Map<string, { i: number; j: number; neighbours: number[] }>()
  for (const [a, b, c] of triangles) {
    for (const [from, to, opposite] of [
      [a, b, c],
      [b, c, a],
      [c, a, b],
    ] as Triangle[]) {
      const i = Math.min(from, to)
      const j = Math.max(from, to)
      const edge = edges.get(`${i}-${j}`) ?? { i, j, neighbours: [i, j] }
      edges.set(`${i}-${j}`, edge)
      edge.neighbours.push(opposite)
    }
  }
  return [...edges.values()].map((edge) => ({
    ...edge,
    h: turnOf(edge.neighbours.map((vertex) => vertices[vertex]!)),
  }))
}

/** Factored; null when the pins cannot hold the mesh. */
export function buildRigidSystems(
  { vertices }: PuppetGrid,
  edges: readonly MeshEdge[],
  pinned: ReadonlySet<number>,
): RigidSystems | null {
  const band = edges.reduce(
    (widest, { neighbours }) => Math.max(widest, Math.max(...neighbours) - Math.min(...neighbours)),
    1,
  )
  for (const settleWeight of [0, SETTLE_WEIGHT]) {
    const turning = new BandedMatrix(2 * vertices.length, 2 * band + 1)
    const sizing = new BandedMatrix(vertices.length, band)
    for (const edge of edges) {
      const { i, j } = edge
      for (const row of turningRows(edge, vertices)) addNormalTerms(turning, row)
      addSpring(sizing, i, j, 1 + settleWeight)
      if (settleWeight > 0) {
        addSpring(turning, 2 * i, 2 * j, settleWeight)
        addSpring(turning, 2 * i + 1, 2 * j + 1, settleWeight)
      }
    }
    for (const vertex of pinned) {
      turning.add(2 * vertex, 2 * vertex, PIN_WEIGHT)
      turning.add(2 * vertex + 1, 2 * vertex + 1, PIN_WEIGHT)
      sizing.add(vertex, vertex, PIN_WEIGHT)
    }
    if (turning.factor() && sizing.factor()) return { turning, sizing, settleWeight }
  }
  return null
}

/** The similarity that fits moved neighbours best has this turn, from the neighbours about their middle. */
function turnOf(places: readonly Point[]): [Float64Array, Float64Array] {
  const middle = {
    x: places.reduce((sum, { x }) => sum + x, 0) / places.length,
    y: places.reduce((sum, { y }) => sum + y, 0) / places.length,
  }
  const spread = places.reduce((sum, { x, y }) => sum + (x - middle.x) ** 2 + (y - middle.y) ** 2, 0)
  return [
    Float64Array.from(places.flatMap(({ x, y }) => [(x - middle.x) / spread, (y - middle.y) / spread])),
    Float64Array.from(places.flatMap(({ x, y }) => [(y - middle.y) / spread, (middle.x - x) / spread])),
  ]
}

/** How far the edge is from itself turned and scaled with its neighbours, across and down. */
function turningRows({ i, j, neighbours, h }: MeshEdge, vertices: readonly Point[]): Map<number, number>[] {
  const x = vertices[j]!.x - vertices[i]!.x
  const y = vertices[j]!.y - vertices[i]!.y
  return [0, 1].map((axis) => {
    const row = new Map<number, number>()
    const add = (entry: number, value: number) => row.set(entry, (row.get(entry) ?? 0) + value)
    add(2 * j + axis, 1)
    add(2 * i + axis, -1)
    for (const [place, vertex] of neighbours.entries()) {
      for (const part of [0, 1]) {
        const cos = h[0][2 * place + part]!
        const sin = h[1][2 * place + part]!
        add(2 * vertex + part, axis === 0 ? -(cos * x + sin * y) : -(cos * y - sin * x))
      }
    }
    return row
  })
}

function addNormalTerms(matrix: BandedMatrix, row: ReadonlyMap<number, number>): void {
  for (const [i, first] of row) {
    for (const [j, second] of row) if (i >= j) matrix.add(i, j, first * second)
  }
}

function addSpring(matrix: BandedMatrix, i: number, j: number, weight: number): void {
  matrix.add(i, i, weight)
  matrix.add(j, j, weight)
  matrix.add(i, j, -weight)
}
