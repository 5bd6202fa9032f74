import earcut from 'earcut'
import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import type { Extrusion } from '@/document/records'
import type { ExtrudedMesh, SolidColors } from '../pass/records'
import { edgeDirections, insetRing, insetRoom, outward } from './inset'
import type { Ring } from './outline'
import { combinePolygons, type FillRule, fillRings, type SolidPolygon } from './polygons'

export type ExtrudedMeshResult =
  | { ok: true; mesh: ExtrudedMesh; isBevelClamped: boolean }
  | { ok: false; reason: 'too_many_points' | 'too_many_vertices' | 'outline_too_complex' }

/** A ring of the wall: how far it lies inside the outline, how deep, and which way the surface looks there. */
interface Layer {
  inset: number
  z: number
  out: number
  back: number
}

const MOST_POINTS = 6000
const MOST_VERTICES = 2_000_000
const DEFAULT_BEVEL = 2
const DEFAULT_BEVEL_SEGMENTS = 5
/** Edges that meet at a wider angle look round. */
const CREASE_COSINE = 0.86
/** A bevel this much narrower than asked for is worth a notice. */
const NOTICEABLE = 0.98

/** The filled outline as a solid, its front at depth 0; what `cut` covers is left out. */
export function buildExtrudedMesh(
  rings: readonly Ring[],
  spec: Extrusion,
  rule: FillRule = 'nonzero',
  cut: readonly Ring[] = [],
): ExtrudedMeshResult {
  const points = [...rings, ...cut].reduce((sum, ring) => sum + ring.length, 0)
  if (points > MOST_POINTS) return { ok: false, reason: 'too_many_points' }
  const polygons = filledArea(rings, rule, cut)
  if (!polygons) return { ok: false, reason: 'outline_too_complex' }
  const mesh = new MeshWriter()
  let isBevelClamped = false
  for (const polygon of polygons) {
    const bevels = planBevels(polygon, spec)
    isBevelClamped ||= bevels.some(({ isClamped }) => isClamped)
    writePolygon(polygon, bevels, spec, mesh)
    if (mesh.vertexCount > MOST_VERTICES) return { ok: false, reason: 'too_many_vertices' }
  }
  return { ok: true, mesh: mesh.finish(), isBevelClamped }
}

function filledArea(rings: readonly Ring[], rule: FillRule, cut: readonly Ring[]): SolidPolygon[] | null {
  try {
    const filled = fillRings(rings, rule)
    return cut.length > 0 ? combinePolygons(filled, fillRings(cut, 'nonzero'), 'subtract') : filled
  } catch {
    return null
  }
}

interface Bevel {
  width: number
  isClamped: boolean
  at(depth: number): readonly Point[]
}

function planBevels(polygon: SolidPolygon, spec: Extrusion): Bevel[] {
  const { depth, bevelStyle = 'none', bevelDepth = DEFAULT_BEVEL, holeBevelDepth = 100 } = spec
  const hasBevel = depth > 0 && bevelStyle !== 'none' && bevelDepth > 0
  const rooms = hasBevel ? insetRoom(polygon) : []
  return polygon.map((ring, index) => {
    const share = index === 0 ? 1 : Math.min(100, Math.max(0, holeBevelDepth)) / 100
    const wanted = hasBevel ? Math.min(depth / 2, bevelDepth * share) : 0
    if (wanted === 0) return { width: 0, isClamped: false, at: () => ring }
    const inset = insetRing(ring, wanted)
    const width = Math.min(wanted, rooms[index]!, inset.limit * 0.95)
    return { width, isClamped: width < wanted * NOTICEABLE, at: inset.at }
  })
}

function writePolygon(
  polygon: SolidPolygon,
  bevels: readonly Bevel[],
  spec: Extrusion,
  mesh: MeshWriter,
): void {
  const caps = bevels.map(({ at, width }) => at(width))
  mesh.addCap('front', caps, 0)
  if (spec.depth <= 0) return
  mesh.addCap('back', caps, spec.depth)
  for (const [index, ring] of polygon.entries()) {
    const { width, at } = bevels[index]!
    const profile = width > 0 ? bevelProfile(spec, width) : []
    const mirrored = [...profile].reverse().map((layer) => ({
      ...layer,
      z: spec.depth - layer.z,
      back: -layer.back,
    }))
    const sides = [width, spec.depth - width].map((z): Layer => ({ inset: 0, z, out: 1, back: 0 }))
    mesh.addBand('bevel', ring, profile, at)
    if (spec.depth - 2 * width > 1e-6) mesh.addBand('side', ring, sides, at)
    mesh.addBand('bevel', ring, mirrored, at)
  }
}

/** From the edge of the front to the side. */
function bevelProfile(
  { bevelStyle, bevelSegments = DEFAULT_BEVEL_SEGMENTS }: Extrusion,
  width: number,
): Layer[] {
  if (bevelStyle === 'angular') {
    return [0, width].map((z) => ({ inset: width - z, z, out: Math.SQRT1_2, back: -Math.SQRT1_2 }))
  }
  return Array.from({ length: bevelSegments + 1 }, (_, step) => {
    const angle = (step / bevelSegments) * (Math.PI / 2)
    const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
    return bevelStyle === 'concave'
      ? { inset: width * cos, z: width * sin, out: cos, back: -sin }
      : { inset: width * (1 - sin), z: width * (1 - cos), out: sin, back: -cos }
  })
}

/** Gathers triangles by the side of the solid that they are on. */
class MeshWriter {
  private readonly positions: number[] = []
  private readonly normals: number[] = []
  private readonly indices: Record<keyof SolidColors, number[]> = { front: [], side: [], bevel: [], back: [] }

  get vertexCount(): number {
    return this.positions.length / 3
  }

  addCap(face: 'front' | 'back', rings: readonly (readonly Point[])[], z: number): void {
    const start = this.vertexCount
    const flat = rings.flatMap((ring) => ring.flatMap(({ x, y }) => [x, y]))
    let count = 0
    const holes = rings.slice(0, -1).map((ring) => {
      count += ring.length
      return count
    })
    for (const { x, y } of rings.flat()) this.addVertex([x, y, z], [0, 0, face === 'front' ? -1 : 1])
    const triangles = earcut(flat, holes)
    const isClockwise = areaOfTriangles(flat, triangles) > 0
    const flips = isClockwise === (face === 'front')
    for (let at = 0; at < triangles.length; at += 3) {
      const [a, b, c] = triangles.slice(at, at + 3).map((index) => start + index) as [number, number, number]
      this.indices[face].push(a, flips ? c : b, flips ? b : c)
    }
  }

  addBand(
    face: 'side' | 'bevel',
    ring: Ring,
    layers: readonly Layer[],
    at: (depth: number) => readonly Point[],
  ): void {
    if (layers.length < 2) return
    const count = ring.length
    const edges = edgeDirections(ring).map(outward)
    const sides = edges.map((normal, index) => ({
      start: cornerNormal(edges[(index + count - 1) % count]!, normal, normal),
      end: cornerNormal(normal, edges[(index + 1) % count]!, normal),
    }))
    const start = this.vertexCount
    for (const { inset, z, out, back } of layers) {
      const places = at(inset)
      for (const [index, side] of sides.entries()) {
        for (const [normal, place] of [
          [side.start, places[index]!],
          [side.end, places[(index + 1) % count]!],
        ] as const) {
          this.addVertex([place.x, place.y, z], [normal.x * out, normal.y * out, back])
        }
      }
    }
    for (let layer = 0; layer + 1 < layers.length; layer++) {
      for (let edge = 0; edge < count; edge++) {
        const near = start + (layer * count + edge) * 2
        const far = near + count * 2
        this.indices[face].push(near, near + 1, far + 1, near, far + 1, far)
      }
    }
  }

  finish(): ExtrudedMesh {
    const faces = Object.entries(this.indices) as [keyof SolidColors, number[]][]
    let start = 0
    const groups = faces.map(([face, { length: count }]) => {
      const group = { face, start, count }
      start += count
      return group
    })
    const axis = (index: number) => {
      let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
      for (let at = index; at < this.positions.length; at += 3) {
        least = Math.min(least, this.positions[at]!)
        most = Math.max(most, this.positions[at]!)
      }
      return this.positions.length > 0 ? [least, most] : [0, 0]
    }
    const [x, y, z] = [axis(0), axis(1), axis(2)] as [number[], number[], number[]]
    return {
      positions: new Float32Array(this.positions),
      normals: new Float32Array(this.normals),
      indices: new Uint32Array(faces.flatMap(([, indices]) => indices)),
      groups: groups.filter(({ count }) => count > 0),
      bounds: { min: [x[0]!, y[0]!, z[0]!], max: [x[1]!, y[1]!, z[1]!] },
    }
  }

  private addVertex(place: Vector3, normal: Vector3): void {
    const length = Math.hypot(...normal) || 1
    this.positions.push(...place)
    this.normals.push(...normal.map((value) => value / length))
  }
}

/** Of one of the two edges at a crease, else between them. */
function cornerNormal(arriving: Point, leaving: Point, own: Point): Point {
  if (arriving.x * leaving.x + arriving.y * leaving.y < CREASE_COSINE) return own
  const sum = { x: arriving.x + leaving.x, y: arriving.y + leaving.y }
  const length = Math.hypot(sum.x, sum.y)
  return { x: sum.x / length, y: sum.y / length }
}

function areaOfTriangles(flat: readonly number[], triangles: readonly number[]): number {
  let area = 0
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = triangles.slice(at, at + 3).map((index) => [flat[index * 2]!, flat[index * 2 + 1]!])
    area += (b![0]! - a![0]!) * (c![1]! - a![1]!) - (b![1]! - a![1]!) * (c![0]! - a![0]!)
  }
  return area
}
