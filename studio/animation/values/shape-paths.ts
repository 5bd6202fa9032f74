/*
 * Reads keyed lanes, each of which drives one coordinate of one vertex, and lays their values over
 * a shape's stored path. The lanes are picked out of the item's keyframes by property key, once
 * per keyframes object, and evaluation and the check for keys share that list. The other way
 * round, an edited path is compared with the current one and told as the lane keys that differ.
 * Rounding and moving a path by a matrix work on plain vertices, without lanes.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { Matrix2D } from '@/base/geometry'
import type {
  FractionPair,
  ItemKeyframes,
  Keyframe,
  PathVertex,
  ShapePath,
  TimelineItem,
} from '@/document/records'
import { placePoint } from './box-matrix'
import { evaluateLane } from './interpolation'

type VertexField = 'position' | 'inHandle' | 'outHandle'

interface VertexLane {
  vertex: number
  field: VertexField
  axis: 0 | 1
  keys: readonly Keyframe[]
}

const COMPONENTS: readonly { name: string; field: VertexField; axis: 0 | 1 }[] = [
  { name: 'positionX', field: 'position', axis: 0 },
  { name: 'positionY', field: 'position', axis: 1 },
  { name: 'inX', field: 'inHandle', axis: 0 },
  { name: 'inY', field: 'inHandle', axis: 1 },
  { name: 'outX', field: 'outHandle', axis: 0 },
  { name: 'outY', field: 'outHandle', axis: 1 },
]

/** A shape's path at a frame of the clip; the same vertices when none of them is keyed. */
export function evaluatePathAt(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): { pathVertices: PathVertex[] } {
  const vertices = item.pathVertices ?? []
  const lanes = vertexLanesOf(keyframes)
  if (lanes.length === 0 || vertices.length === 0) return { pathVertices: vertices }
  const moved = [...vertices]
  for (const { vertex: at, field, axis, keys } of lanes) {
    const vertex = moved[at]
    // A lane may name a vertex that the path does not have; it is passed over.
    if (!vertex) continue
    const pair: [number, number] = [...vertex[field]]
    pair[axis] = evaluateLane(keys, frame, pair[axis], fps)
    // The vertex is replaced, not changed, so the item's own path stays as it was. Later lanes
    // read it from `moved` and so build on this value.
    moved[at] = { ...vertex, [field]: pair }
  }
  return { pathVertices: moved }
}

export function isPathKeyframed(keyframes: ItemKeyframes | undefined): boolean {
  return vertexLanesOf(keyframes).length > 0
}

/** The values of a new path that differ, by lane key; empty when nothing changed. */
export function changedPathProperties(
  current: readonly PathVertex[],
  next: readonly PathVertex[],
): { property: string; value: number }[] {
  return next.flatMap((vertex, at) =>
    COMPONENTS.flatMap(({ name, field, axis }) => {
      const value = vertex[field][axis]
      // A vertex past the end of `current` yields all six of its values; one that `next` has lost
      // yields nothing.
      return value === current[at]?.[field][axis] ? [] : [{ property: `pathVertex:${at}:${name}`, value }]
    }),
  )
}

/** As they are stored: whole pairs of finite numbers, to a millionth of the box. */
export function cleanPathVertices(vertices: readonly PathVertex[]): PathVertex[] {
  const clean = ([x, y]: readonly [number, number]): [number, number] => [shorten(x), shorten(y)]
  return vertices.map((vertex) => ({
    ...vertex,
    position: clean(vertex.position),
    inHandle: clean(vertex.inHandle),
    outHandle: clean(vertex.outHandle),
  }))
}

/** Under any matrix, handles included. */
export function movePath({ vertices, closed }: ShapePath, matrix: Matrix2D): ShapePath {
  const turned = ([x, y]: FractionPair): FractionPair => {
    // Handles are offsets from their vertex, which already takes the translation, so only the
    // linear part applies to them.
    const moved = placePoint({ ...matrix, e: 0, f: 0 }, { x, y })
    return [moved.x, moved.y]
  }
  return {
    closed,
    vertices: vertices.map((vertex) => {
      const { x, y } = placePoint(matrix, { x: vertex.position[0], y: vertex.position[1] })
      return {
        ...vertex,
        position: [x, y],
        inHandle: turned(vertex.inHandle),
        outHandle: turned(vertex.outHandle),
      }
    }),
  }
}

const NO_LANES: readonly VertexLane[] = []
/**
 * Known by identity: keyframes changed in place would go on giving their old lanes.
 */
const lanesByContainer = new WeakMap<ItemKeyframes, readonly VertexLane[]>()

function vertexLanesOf(keyframes: ItemKeyframes | undefined): readonly VertexLane[] {
  if (!keyframes) return NO_LANES
  const known = lanesByContainer.get(keyframes)
  if (known) return known
  const lanes = keyframes.properties.flatMap(({ property, keyframes: keys }): VertexLane[] => {
    // Lanes without keys are left out, so they do not make a path count as keyed.
    const key = keys.length > 0 && property.startsWith('pathVertex:') && parsePropertyKey(property)
    const component =
      key && key.kind === 'pathVertex' && COMPONENTS.find(({ name }) => name === key.component)
    return component ? [{ vertex: key.index, field: component.field, axis: component.axis, keys }] : []
  })
  lanesByContainer.set(keyframes, lanes)
  return lanes
}

function shorten(value: number): number {
  // 0.12345678 becomes 0.123457; NaN and the infinities become 0.
  return Number.isFinite(value) ? Math.round(value * 1e6) / 1e6 : 0
}
