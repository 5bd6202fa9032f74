/*
 * Turns filled outlines into one triangle mesh with a front, sides, bevels and a back. The rings
 * are first resolved into polygons, each an outer ring followed by its holes. Every polygon then
 * gets a plan for its bevels, at heart a function from a depth to the ring moved that far inwards;
 * caps and walls both take their points from it, so their edges meet. An even bevel is tried
 * first, and one with its own limit at each corner only if that does not fit. All polygons write
 * into one `MeshWriter`, which joins its faces at the end, and outlines beyond the limits give a
 * reason instead of a mesh.
 */
import { distanceBetween, edgesOf, type Point, signedArea } from '@/base/geometry'
import type { Extrusion } from '@/document/records'
import type { ExtrudedMesh, SolidColors } from '../pass/records'
import { capTriangles } from './cap-triangles'
import { edgeDirections, insetRing, insetStops, outward } from './inset'
import { roundNotches } from './notches'
import type { Ring } from './outline'
import { combinePolygons, fillRings, type SolidPolygon } from './polygons'
import { ringsCross } from './ring-crossings'

export type ExtrudedMeshResult =
  | { ok: true; mesh: ExtrudedMesh; isBevelClamped: boolean }
  | { ok: false; reason: 'too_many_points' | 'too_many_vertices' | 'outline_too_complex' }

/** A ring of the wall: how far it lies inside the outline, how deep, and which way the surface looks there. */
interface Layer {
  inset: number
  z: number
  /**
   * Share of the normal that points away from the outline; `back` is the share along the depth,
   * negative towards the front.
   */
  out: number
  back: number
}

const MOST_POINTS = 60_000
const MOST_RINGS = 1024
const MOST_VERTICES = 2_000_000
/** px. */
const SHORTEST_EDGE = 0.02
const DEFAULT_BEVEL = 2
const DEFAULT_BEVEL_SEGMENTS = 5
/** Edges that meet at a wider angle look round. */
const CREASE_COSINE = 0.86
/** A bevel this much narrower than asked for is worth a notice. */
const NOTICEABLE = 0.98
/** Of a bevel's width: so far it could go on without a fold, as walls that just touch have no front between them. */
const CLEAR = 1.01
/** An outline is parted into no more than these. */
const MOST_WALLS = 2000
/** Of the room between walls; a bevel that still folds is as wide everywhere. */
const LEAST_SHARE = 0.3

export interface OutlineToExtrude {
  rings: readonly Ring[]
  /**
   * Holds for `rings` alone; `cut` is filled by winding whatever stands here.
   */
  rule?: CanvasFillRule
  /** What another solid covers. */
  cut?: readonly Ring[]
  spec: Extrusion
}

/** The filled outline as a solid, its front at depth 0. */
export function buildExtrudedMesh({
  rings,
  rule = 'nonzero',
  cut = [],
  spec,
}: OutlineToExtrude): ExtrudedMeshResult {
  const points = [...rings, ...cut].reduce((sum, ring) => sum + ring.length, 0)
  if (points > MOST_POINTS) return { ok: false, reason: 'too_many_points' }
  // Counted before filling, so that too many rings never reach the polygon clipping.
  const polygons = rings.length + cut.length > MOST_RINGS ? null : filledArea(rings, rule, cut)
  if (!polygons) return { ok: false, reason: 'outline_too_complex' }
  const mesh = new MeshWriter()
  let isBevelClamped = false
  for (const polygon of polygons) {
    const bevels = planBevels(polygon, spec)
    if (!bevels) return { ok: false, reason: 'outline_too_complex' }
    isBevelClamped ||= bevels.some(({ isClamped }) => isClamped)
    writePolygon(bevels, spec, mesh)
    // Checked after each polygon, so the last one may overshoot before the whole mesh is given up.
    if (mesh.vertexCount > MOST_VERTICES) return { ok: false, reason: 'too_many_vertices' }
  }
  return { ok: true, mesh: mesh.finish(), isBevelClamped }
}

/** px that are asked for; the solid may have less room. */
export function bevelDepthOf({ bevelStyle = 'none', bevelDepth = DEFAULT_BEVEL }: Extrusion): number {
  return bevelStyle === 'none' ? 0 : Math.max(0, bevelDepth)
}

function filledArea(
  rings: readonly Ring[],
  rule: CanvasFillRule,
  cut: readonly Ring[],
): SolidPolygon[] | null {
  try {
    const filled = fillRings(rings, rule)
    const left = cut.length > 0 ? combinePolygons(filled, fillRings(cut, 'nonzero'), 'subtract') : filled
    // An outer ring that shrinks below three points takes its holes with it; a hole that does so
    // goes alone.
    return left.flatMap((polygon) => {
      const [outline = [], ...holes] = polygon.map(withoutCrumbs)
      return outline.length < 3 ? [] : [[outline, ...holes.filter((hole) => hole.length >= 3)]]
    })
  } catch {
    return null
  }
}

/** Edges too short to see point anywhere, and would send their corners there. */
function withoutCrumbs(ring: Ring): Ring {
  const kept: Point[] = []
  const isNear = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) < SHORTEST_EDGE
  // Measured from the last point kept, not from the one before, so tiny steps add up: of points at
  // 0, 0.015 and 0.03 the first and the third stay.
  for (const point of ring) if (kept.length === 0 || !isNear(point, kept.at(-1)!)) kept.push(point)
  // The ring closes from its last point to its first, so that edge is checked as well.
  while (kept.length > 1 && isNear(kept[0]!, kept.at(-1)!)) kept.pop()
  return kept
}

interface Bevel {
  /** With the corners that it needs. */
  ring: Ring
  /**
   * What is asked for at this ring, even where the corners stop earlier.
   */
  width: number
  isClamped: boolean
  /**
   * Gives one point for each point of `ring`, in the same order; `addBand` joins the layers by
   * index.
   */
  at(depth: number): readonly Point[]
}

function planBevels(polygon: SolidPolygon, spec: Extrusion): Bevel[] | null {
  // Front and back bevels can at most meet halfway: a bevel of 40 on a depth of 30 becomes 15.
  const most = Math.min(spec.depth / 2, bevelDepthOf(spec))
  if (most === 0) return polygon.map((ring) => ({ ring, width: 0, isClamped: false, at: () => ring }))
  const round = polygon.map(roundNotches)
  const even = bevelsWithin(round, spec)
  if (!even.some(({ isClamped }) => isClamped) && hasSimpleCap(even)) return even
  return narrowedBevels(round, most, spec)
}

/** They narrow where the solid is thin, and only there. */
function narrowedBevels(polygon: SolidPolygon, most: number, spec: Extrusion): Bevel[] | null {
  // A bevel's width is set at points, so a long wall needs some along it to be narrow in one part
  // only.
  const parted = polygon.map((ring) => withShortWalls(ring, most))
  const stops = insetStops(parted, most)
  if (!stops) return null
  const needed = parted.map((ring, index) => {
    // Compared by identity, which works because `withShortWalls` passes on the corner objects
    // themselves.
    const corners = new Set(polygon[index])
    // Wraps at both ends: -1 stays -1 and reads the last stop, and one past the end becomes 0.
    const hasRoom = (at: number) => stops[index]!.at(at % ring.length)! >= 2 * most
    // Added points go again where they and both neighbours have ample room, as the bevel is even
    // there.
    return ring.map((point, at) => corners.has(point) || ![at - 1, at, at + 1].every(hasRoom))
  })
  const isNeeded = (index: number) => (_: unknown, at: number) => needed[index]![at]
  const fine = parted.map((ring, index) => ring.filter(isNeeded(index)))
  // Filtered by the same test as the points, so that stops and points still match by index.
  const own = stops.map((all, index) => all.filter(isNeeded(index)))
  // Tries 1, 0.9, 0.81 and so on, down to about 0.31, and takes the widest whose front does not
  // fold.
  for (let share = 1; share > LEAST_SHARE; share *= 0.9) {
    const shared = own.map((all) => all.map((stop) => stop * share))
    const bevels = bevelsWithin(fine, spec, shared)
    if (hasSimpleCap(bevels)) return bevels
  }
  // The smallest stop then holds at every corner, so the added points are of no use and the plain
  // polygon serves.
  const least = own.flat().reduce((low, stop) => Math.min(low, stop))
  const even = polygon.map((ring) => ring.map(() => least))
  return bevelsWithin(polygon, spec, even)
}

function bevelsWithin(polygon: SolidPolygon, spec: Extrusion, stops: readonly number[][] = []): Bevel[] {
  const { depth, holeBevelDepth = 100 } = spec
  return polygon.map((ring, index) => {
    // The first ring is the outer edge and takes the full bevel; holes take a percentage, so 50
    // makes 2 of 4.
    const share = index === 0 ? 1 : Math.min(100, Math.max(0, holeBevelDepth)) / 100
    const wanted = Math.max(0, Math.min(depth / 2, bevelDepthOf(spec) * share))
    if (wanted === 0) return { ring, width: 0, isClamped: false, at: () => ring }
    // Reaches 1% further than the bevel goes, so that `hasSimpleCap` can look just past its edge.
    const { isHeldUp, at } = insetRing(ring, wanted * CLEAR, stops[index])
    // With 4 wanted, a stop below 3.92 counts as narrowed.
    const isThin = stops[index]?.some((stop) => stop < wanted * NOTICEABLE) ?? false
    return { ring, width: wanted, isClamped: isHeldUp || isThin, at }
  })
}

/** So that the bevel can change along them. */
function withShortWalls(ring: Ring, most: number): Ring {
  const ways = edgesOf(ring).map(([from, to]) => ({
    x: to.x - from.x,
    y: to.y - from.y,
    length: distanceBetween(from, to),
  }))
  // Pieces as long as the bevel is wide, or longer on a long outline: 20,000 px around allow none
  // shorter than 10.
  const longest = Math.max(most, ways.reduce((sum, { length }) => sum + length, 0) / MOST_WALLS)
  return ring.flatMap((from, at) => {
    const { x, y, length } = ways[at]!
    // A wall of 10 px with pieces of at most 4 gives 3 of them, so points are added at 1/3 and
    // 2/3.
    const count = Math.ceil(length / longest)
    const added = Array.from({ length: Math.max(0, count - 1) }, (_, step) => (step + 1) / count)
    return [from, ...added.map((share) => ({ x: from.x + x * share, y: from.y + y * share }))]
  })
}

/** Whether the front has no folds. */
function hasSimpleCap(bevels: readonly Bevel[]): boolean {
  const rings = bevels.map(({ at, width }) => at(width * CLEAR))
  const areas = rings.map(signedArea)
  // A ring that has shrunk past itself runs the other way, so its area changes sign.
  const isTurned = bevels.some(({ ring }, index) => signedArea(ring) * areas[index]! < 0)
  // Holes run against the outer ring, so the sum is the area left of the front. A sign other than
  // the outer ring's means that the holes have outgrown it.
  const area = areas.reduce((sum, own) => sum + own, 0)
  return !isTurned && area * areas[0]! >= 0 && !ringsCross(rings)
}

function writePolygon(bevels: readonly Bevel[], spec: Extrusion, mesh: MeshWriter): void {
  const caps = bevels.map(({ at, width }) => at(width))
  // Front and back have the same points, so one triangulation does for both.
  const triangles = capTriangles(caps)
  mesh.addCap('front', caps, triangles, 0)
  // Without depth there is only the flat front.
  if (spec.depth <= 0) return
  mesh.addCap('back', caps, triangles, spec.depth)
  for (const { ring, width, at } of bevels) {
    const profile = width > 0 ? bevelProfile(spec, width) : []
    // Reversed so that depth still rises from layer to layer, which keeps the triangles facing
    // outwards; the normals lean back instead of forward.
    const mirrored = [...profile].reverse().map((layer) => ({
      ...layer,
      z: spec.depth - layer.z,
      back: -layer.back,
    }))
    const sides = [width, spec.depth - width].map((z): Layer => ({ inset: 0, z, out: 1, back: 0 }))
    mesh.addBand('bevel', ring, profile, at)
    // Where the bevels meet halfway, as two of 15 do in a depth of 30, a side would have no
    // height.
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
    // Both layers share one slanted normal, so the bevel is shaded flat.
    return [0, width].map((z) => ({ inset: width - z, z, out: Math.SQRT1_2, back: -Math.SQRT1_2 }))
  }
  return Array.from({ length: bevelSegments + 1 }, (_, step) => {
    const angle = (step / bevelSegments) * (Math.PI / 2)
    const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
    // Convex starts with the front's normal and ends with the side's, so it blends into both;
    // concave has them the other way round and shows an edge at either end. Halfway through a
    // width of 4, convex is 1.17 px in and 1.17 deep, concave 2.83 and 2.83.
    return bevelStyle === 'concave'
      ? { inset: width * cos, z: width * sin, out: cos, back: -sin }
      : { inset: width * (1 - sin), z: width * (1 - cos), out: sin, back: -cos }
  })
}

/** Gathers triangles by the side of the solid that they are on. */
class MeshWriter {
  private readonly positions = new Triples((length) => new Float32Array(length))
  private readonly normals = new Triples((length) => new Float32Array(length))
  /**
   * The order of these keys is the order of the groups in the finished index.
   */
  private readonly triangles = {
    front: indexTriples(),
    side: indexTriples(),
    bevel: indexTriples(),
    back: indexTriples(),
  }

  get vertexCount(): number {
    return this.positions.count
  }

  addCap(
    face: 'front' | 'back',
    rings: readonly (readonly Point[])[],
    triangles: readonly number[],
    z: number,
  ): void {
    // `triangles` counts from 0 within the cap, while the mesh may already hold other vertices.
    const start = this.vertexCount
    const isFront = face === 'front'
    for (const { x, y } of rings.flat()) this.addVertex(x, y, z, 0, 0, isFront ? -1 : 1)
    for (let at = 0; at < triangles.length; at += 3) {
      const [a, b, c] = [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
      // The caps look opposite ways, so one of them needs its triangles turned round.
      this.triangles[face].add(start + a, start + (isFront ? c : b), start + (isFront ? b : c))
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
    // Each wall has its own two vertices per layer, so that a corner can have a different normal
    // on either side.
    const sides = edges.map((normal, index) => ({
      start: cornerNormal(edges[(index + count - 1) % count]!, normal, normal),
      end: cornerNormal(normal, edges[(index + 1) % count]!, normal),
    }))
    const start = this.vertexCount
    for (const { inset, z, out, back } of layers) {
      const places = at(inset)
      for (const [index, side] of sides.entries()) {
        const [from, to] = [places[index]!, places[(index + 1) % count]!]
        this.addVertex(from.x, from.y, z, side.start.x * out, side.start.y * out, back)
        this.addVertex(to.x, to.y, z, side.end.x * out, side.end.y * out, back)
      }
    }
    for (let layer = 0; layer + 1 < layers.length; layer++) {
      for (let edge = 0; edge < count; edge++) {
        // Two vertices per wall: in a ring of 4, layer 1 and edge 2 start at (4 + 2) × 2 = 12, and
        // the next layer lies 8 further on.
        const near = start + (layer * count + edge) * 2
        const far = near + count * 2
        this.triangles[face].add(near, near + 1, far + 1)
        this.triangles[face].add(near, far + 1, far)
      }
    }
  }

  finish(): ExtrudedMesh {
    const faces = Object.entries(this.triangles) as [keyof SolidColors, Triples<Uint32Array<ArrayBuffer>>][]
    const indices = new Uint32Array(faces.reduce((sum, [, { count }]) => sum + count * 3, 0))
    const groups: ExtrudedMesh['groups'][number][] = []
    let start = 0
    for (const [face, triangles] of faces) {
      const count = triangles.count * 3
      // A face without triangles gets no group.
      if (count > 0) groups.push({ face, start, count })
      indices.set(triangles.written(), start)
      start += count
    }
    const positions = this.positions.written()
    return { positions, normals: this.normals.written(), indices, groups, bounds: boundsOf(positions) }
  }

  private addVertex(x: number, y: number, z: number, outX: number, outY: number, back: number): void {
    // A direction without length stays 0 instead of becoming NaN.
    const length = Math.sqrt(outX * outX + outY * outY + back * back) || 1
    this.positions.add(x, y, z)
    this.normals.add(outX / length, outY / length, back / length)
  }
}

/** Points, directions or triangles, in memory that doubles when it is full. */
class Triples<T extends Float32Array<ArrayBuffer> | Uint32Array<ArrayBuffer>> {
  count = 0
  private held: T

  constructor(private readonly allocate: (length: number) => T) {
    this.held = allocate(3 * 64)
  }

  add(first: number, second: number, third: number): void {
    const at = this.count * 3
    // Lengths are 3 × 64 doubled over and over, so whole triples always hit the end exactly.
    if (at === this.held.length) {
      const larger = this.allocate(at * 2)
      larger.set(this.held)
      this.held = larger
    }
    this.held[at] = first
    this.held[at + 1] = second
    this.held[at + 2] = third
    this.count++
  }

  written(): T {
    // A copy without the spare room, in a buffer of its own.
    return this.held.slice(0, this.count * 3) as T
  }
}

function indexTriples(): Triples<Uint32Array<ArrayBuffer>> {
  return new Triples((length) => new Uint32Array(length))
}

function boundsOf(positions: Float32Array): ExtrudedMesh['bounds'] {
  if (positions.length === 0) return { min: [0, 0, 0], max: [0, 0, 0] }
  const min: [number, number, number] = [positions[0]!, positions[1]!, positions[2]!]
  const max: typeof min = [...min]
  for (let at = 0; at < positions.length; at++) {
    const axis = (at % 3) as 0 | 1 | 2
    min[axis] = Math.min(min[axis], positions[at]!)
    max[axis] = Math.max(max[axis], positions[at]!)
  }
  return { min, max }
}

/** Of one of the two edges at a crease, else between them. */
function cornerNormal(arriving: Point, leaving: Point, own: Point): Point {
  // 0.86 is an angle of about 31°: the 9° steps of a circle with 40 points look round, the corners
  // of a box stay sharp.
  if (arriving.x * leaving.x + arriving.y * leaving.y < CREASE_COSINE) return own
  const sum = { x: arriving.x + leaving.x, y: arriving.y + leaving.y }
  const length = Math.hypot(sum.x, sum.y)
  return { x: sum.x / length, y: sum.y / length }
}
