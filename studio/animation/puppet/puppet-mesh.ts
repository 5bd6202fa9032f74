/*
 * Bends a layer by pins: a grid of triangles is laid over its box or its visible cells, the
 * vertices nearest to the pins are held, and a solver finds where the others go.
 * `capturePuppetMesh` picks the cells, `puppetPinPlaces` gives the pins at a frame,
 * `posePuppetMesh` makes the bent mesh from them, and `unposePoint` reads that mesh backwards. The
 * matrices are factored when a rig is made, and rigs stay in a shared cache, so a further pose
 * only has to solve. Inside a rig the mesh is 1 high and columns / rows wide; pins come as shares
 * of the box, and results leave in px.
 */
import { context2D } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'
import type { Canvas, ItemKeyframes, Puppet, PuppetMesh, TimelineItem } from '@/document/records'
import { evaluateLane, propertyKeysOf } from '../values/interpolation'
import {
  buildRigidSystems,
  type MeshEdge,
  meshEdges,
  PIN_WEIGHT,
  type PuppetGrid,
  type RigidSystems,
  type Triangle,
} from './rigid-systems'

/**
 * `posed[n]` is where `rest[n]` went, and the triangles index both lists.
 */
export interface PosedMesh {
  /** px of the layer, as `posed`. */
  rest: Point[]
  posed: Point[]
  /**
   * `posePuppetMesh` hands out the cached rig's own list, so a change to it would reach later
   * poses.
   */
  triangles: Triangle[]
}

/** Where a vertex shall go. */
export interface PinTarget extends Point {
  vertex: number
}

/**
 * Holds what depends on the grid and the pins' rest places alone, so one rig serves every pose of
 * the same puppet.
 */
export interface PuppetRig {
  /** As wide as its columns are to its rows, and 1 high. */
  mesh: PuppetGrid
  width: number
  /** The vertex that each pin holds; −1 for a pin that holds none. */
  bound: number[]
  solver: PieceSolver
}

/** Shares of the box by which a pin must have moved to bend it. */
const SMALLEST_MOVE = 1e-6

/** Null while no pin has moved. */
export function posePuppetMesh(
  puppet: Puppet,
  places: ReadonlyMap<string, Point>,
  width: number,
  height: number,
): PosedMesh | null {
  // Kept in the order of the pins, as `bound` is; a pin without a place counts as unmoved.
  const offsets = puppet.pins.map(({ id, x, y }) => {
    const place = places.get(id)
    return place ? { x: place.x - x, y: place.y - y } : { x: 0, y: 0 }
  })
  const hasMoved = offsets.some(({ x, y }) => Math.abs(x) > SMALLEST_MOVE || Math.abs(y) > SMALLEST_MOVE)
  // Written as a negated test so that a NaN size ends here too, before the division below.
  if (!hasMoved || !(width > 0 && height > 0)) return null
  const rig = puppetRigFor(puppet, width / height)
  if (!rig) return null
  const { vertices, triangles } = rig.mesh
  const targets = rig.bound.flatMap((vertex, pin): PinTarget[] => {
    const rest = vertices[vertex]
    const offset = offsets[pin]!
    // The vertex gets the pin's offset, not its place, since it is only near the pin and would
    // otherwise jump by the gap. In a mesh 2 wide, a pin that moves from 0.52 to 0.62 takes its
    // vertex from x = 1 to 1 + 0.1 · 2 = 1.2. A pin bound to −1 finds no vertex and drops out.
    return rest ? [{ vertex, x: rest.x + offset.x * rig.width, y: rest.y + offset.y }] : []
  })
  // Divides by the rig's width, not the layer's aspect, because whole rows make the two differ: an
  // aspect of 1.9 gives 20 by 11 cells and a width of 1.82, which must still span the full layer.
  const toPixels = ({ x, y }: Point) => ({ x: (x / rig.width) * width, y: y * height })
  return { rest: vertices.map(toPixels), posed: rig.solver.pose(targets).map(toPixels), triangles }
}

/** The pins at a frame of the clip, as shares of the layer's box. */
export function puppetPinPlaces(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): Map<string, Point> {
  // Lanes are named by the pin's id, so the order of the pins may change without mixing up their
  // keys.
  return new Map(
    (item.puppet?.pins ?? []).map(({ id, x, y }) => [
      id,
      {
        x: evaluateLane(propertyKeysOf(keyframes, `puppetPin:${id}:x`), frame, x, fps),
        y: evaluateLane(propertyKeysOf(keyframes, `puppetPin:${id}:y`), frame, y, fps),
      },
    ]),
  )
}

/**
 * The rig sits in an object so that a null result is remembered as well and not built again.
 */
const rigs = new LruCache<string, { rig: PuppetRig | null }>({ maxEntries: 32 })

/** The mesh held by the puppet's pins where they rest; null for a picture that fills nothing. */
export function puppetRigFor(puppet: Puppet, aspect: number): PuppetRig | null {
  // Stored cells bring their own grid, and the aspect then plays no part.
  const { columns, rows, cells } = puppet.mesh ?? { ...gridFor(aspect, BOX_CELLS), cells: undefined }
  const pins = puppet.pins.map(({ id, x, y }) => `${id}@${x},${y}`).join(';')
  // Must name everything that `buildRig` reads, else two different puppets would share a rig.
  const key = `${columns}x${rows}:${cells?.join() ?? 'box'}|${pins}`
  const known = rigs.get(key)
  if (known) return known.rig
  const rig = buildRig(puppet.pins, columns, rows, cells && new Set(cells))
  rigs.set(key, { rig })
  return rig
}

/** The rest place of what shows at a posed point; null beside the mesh. */
export function unposePoint({ rest, posed, triangles }: PosedMesh, x: number, y: number): Point | null {
  // Where the bent mesh overlaps itself, the first triangle in the list wins.
  for (const [first, second, third] of triangles) {
    const a = posed[first]!
    const b = posed[second]!
    const c = posed[third]!
    const area = (b.y - c.y) * (a.x - c.x) + (c.x - b.x) * (a.y - c.y)
    // A triangle bent flat has no inside, and its area is the divisor below.
    if (Math.abs(area) < 1e-12) continue
    // Weights of the three corners, which add up to 1. For corners 0,0 and 10,0 and 0,10 the point
    // 2,3 gives u = 0.5, v = 0.2 and w = 0.3; the same weights on the rest corners give the rest
    // place.
    const u = ((b.y - c.y) * (x - c.x) + (c.x - b.x) * (y - c.y)) / area
    const v = ((c.y - a.y) * (x - c.x) + (a.x - c.x) * (y - c.y)) / area
    const w = 1 - u - v
    // The small allowance keeps rounding from losing points on an edge between two triangles.
    if (Math.min(u, v, w) < -1e-9) continue
    const mix = (axis: 'x' | 'y') => u * rest[first]![axis] + v * rest[second]![axis] + w * rest[third]![axis]
    return { x: mix('x'), y: mix('y') }
  }
  return null
}

/** Two triangles a cell; vertices that no kept cell uses are left out. */
export function buildGridMesh(
  width: number,
  height: number,
  columns: number,
  rows: number,
  keep: (column: number, row: number) => boolean = () => true,
): PuppetGrid {
  const gridIndex = (column: number, row: number) => row * (columns + 1) + column
  const triangles: Triangle[] = []
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      if (!keep(column, row)) continue
      const start = gridIndex(column, row)
      const end = gridIndex(column + 1, row + 1)
      triangles.push([start, gridIndex(column + 1, row), end], [start, end, gridIndex(column, row + 1)])
    }
  }
  // Rising order keeps the numbers of neighbours close, and with them the band of the matrices
  // narrow. The comparison is needed because a plain sort would put 10 before 2.
  const used = [...new Set(triangles.flat())].sort((a, b) => a - b)
  const placeOf = new Map(used.map((index, place) => [index, place]))
  return {
    vertices: used.map((index) => ({
      x: ((index % (columns + 1)) / columns) * width,
      y: (Math.floor(index / (columns + 1)) / rows) * height,
    })),
    triangles: triangles.map(([a, b, c]) => [lookUp(placeOf, a), lookUp(placeOf, b), lookUp(placeOf, c)]),
  }
}

/** Bends one connected mesh; made once for a set of pinned vertices, of which it needs two. */
export class PuppetSolver {
  private readonly edges: MeshEdge[]
  private readonly systems: RigidSystems

  constructor(
    private readonly mesh: PuppetGrid,
    pinned: readonly number[],
  ) {
    this.edges = meshEdges(mesh)
    const held = new Set(pinned)
    // One pin leaves the turn of the mesh open, so distinct vertices are counted and a repeated
    // one does not help.
    const systems = held.size < 2 ? null : buildRigidSystems(mesh, this.edges, held)
    if (!systems) throw new Error('A piece of mesh needs two pins to bend.')
    this.systems = systems
  }

  /** The vertices when the pinned ones go to their targets. */
  pose(pins: readonly PinTarget[]): Point[] {
    // Needs each vertex that the solver was made with exactly once. The matrices already hold its
    // weight, so a missing pin would be drawn towards 0, 0, and a vertex not pinned at the start
    // would be flung away.
    const { vertices } = this.mesh
    const { turning, sizing, settleWeight } = this.systems
    const turningSide = new Float64Array(2 * vertices.length)
    const sides = { x: new Float64Array(vertices.length), y: new Float64Array(vertices.length) }
    // Right-hand part of a spring that wants vertex j to lie `by` from vertex i; its matrix part
    // was added when the systems were built.
    const pull = (side: Float64Array, i: number, j: number, by: number) => {
      side[j] = side[j]! + by
      side[i] = side[i]! - by
    }
    // The same weight stands in both matrices, so each edge must also be drawn to its rest vector
    // here, or the springs would shrink the mesh.
    if (settleWeight > 0) {
      for (const { i, j } of this.edges) {
        const { x, y } = this.restEdge(i, j)
        pull(turningSide, 2 * i, 2 * j, settleWeight * x)
        pull(turningSide, 2 * i + 1, 2 * j + 1, settleWeight * y)
        pull(sides.x, i, j, settleWeight * x)
        pull(sides.y, i, j, settleWeight * y)
      }
    }
    for (const { vertex, x, y } of pins) {
      turningSide[2 * vertex] = turningSide[2 * vertex]! + PIN_WEIGHT * x
      turningSide[2 * vertex + 1] = turningSide[2 * vertex + 1]! + PIN_WEIGHT * y
      sides.x[vertex] = sides.x[vertex]! + PIN_WEIGHT * x
      sides.y[vertex] = sides.y[vertex]! + PIN_WEIGHT * y
    }

    const turned = turning.solve(turningSide)
    // The first solution may turn and grow. From it each edge reads its turn as a cosine and sine
    // that still carry the growth.
    for (const { i, j, neighbours, h } of this.edges) {
      let cos = 0
      let sin = 0
      for (const [place, vertex] of neighbours.entries()) {
        for (const part of [0, 1]) {
          cos += h[0][2 * place + part]! * turned[2 * vertex + part]!
          sin += h[1][2 * place + part]! * turned[2 * vertex + part]!
        }
      }
      // Dividing by the length removes the growth: 0 and −2 become 0 and −1, which turns the edge
      // 0.5, 0 into 0, 0.5. The 1 stands in when the neighbours have fallen onto one point.
      const length = Math.hypot(cos, sin) || 1
      const { x, y } = this.restEdge(i, j)
      pull(sides.x, i, j, (cos * x + sin * y) / length)
      pull(sides.y, i, j, (cos * y - sin * x) / length)
    }
    const across = sizing.solve(sides.x)
    const down = sizing.solve(sides.y)
    const posed = vertices.map((_, vertex) => ({ x: across[vertex]!, y: down[vertex]! }))
    // The weight is large but finite and leaves pinned vertices slightly off, so their targets are
    // written over the result.
    for (const { vertex, x, y } of pins) posed[vertex] = { x, y }
    return posed
  }

  /**
   * Runs from i to j, the direction that `pull` expects; swapped, every edge would be reversed.
   */
  private restEdge(i: number, j: number): Point {
    const from = this.mesh.vertices[i]!
    const to = this.mesh.vertices[j]!
    return { x: to.x - from.x, y: to.y - from.y }
  }
}

interface MeshPiece {
  /** Vertices of the whole mesh. */
  vertices: number[]
  /**
   * From a vertex of the whole mesh to its place in `vertices`, which is its number in the piece's
   * solver.
   */
  local: ReadonlyMap<number, number>
  /** Without two pins it can only move as it is. */
  solver?: PuppetSolver
}

/** A mesh that may fall into pieces, each bent by its own pins. */
export class PieceSolver {
  private readonly pieces: MeshPiece[]

  constructor(
    private readonly mesh: PuppetGrid,
    pinned: readonly number[],
  ) {
    this.pieces = connectedPieces(mesh).map((vertices) => {
      const local = new Map(vertices.map((vertex, place) => [vertex, place]))
      const pins = [...new Set(pinned.flatMap((vertex) => local.get(vertex) ?? []))]
      if (pins.length < 2) return { vertices, local }
      // One corner is enough to test, since a triangle lies wholly in one piece.
      const triangles = mesh.triangles.flatMap(([a, b, c]): Triangle[] =>
        local.has(a) ? [[lookUp(local, a), lookUp(local, b), lookUp(local, c)]] : [],
      )
      const piece = { vertices: vertices.map((vertex) => mesh.vertices[vertex]!), triangles }
      return { vertices, local, solver: new PuppetSolver(piece, pins) }
    })
  }

  pose(pins: readonly PinTarget[]): Point[] {
    // Copies the list but not its points: a piece without pins returns the mesh's own points,
    // which must not be changed in place.
    const posed = [...this.mesh.vertices]
    for (const { vertices, local, solver } of this.pieces) {
      const own = pins.filter(({ vertex }) => local.has(vertex))
      const [pin] = own
      if (!pin) continue
      const places = solver?.pose(own.map((entry) => ({ ...entry, vertex: lookUp(local, entry.vertex) })))
      const rest = this.mesh.vertices[pin.vertex]!
      for (const [place, vertex] of vertices.entries()) {
        const { x, y } = this.mesh.vertices[vertex]!
        // With a single pin the whole piece shifts as the pin does: moved from 4, 0 to 7, 0, it
        // takes a vertex at 3, 0 to 6, 0.
        posed[vertex] = places?.[place] ?? { x: x + pin.x - rest.x, y: y + pin.y - rest.y }
      }
    }
    return posed
  }
}

export type DrawAlone = (
  item: TimelineItem,
  frame: number,
  canvas: Canvas,
  signal: AbortSignal,
) => Promise<OffscreenCanvas | null>

/** Cells along the longer side of the layer. */
const DENSITIES = { coarse: 12, medium: 20, fine: 32 }
const BOX_CELLS = DENSITIES.medium
/** px along the longer side of the picture that is read. */
const READ_SIZE = 384
/** Of 255; less than that nobody sees. */
const VISIBLE_ALPHA = 8

/** The grid cells that the layer's picture fills at a frame of the timeline; null when there is nothing to bend. */
export async function capturePuppetMesh(
  item: TimelineItem,
  frame: number,
  density: keyof typeof DENSITIES,
  canvas: Canvas,
  signal: AbortSignal,
  drawAlone: DrawAlone,
): Promise<PuppetMesh | null> {
  const picture = await drawAlone(item, frame, canvas, signal)
  // The picture may arrive after the caller has given up; nothing is read from it then.
  signal.throwIfAborted()
  if (!picture || picture.width === 0 || picture.height === 0) return null
  // Only ever shrinks: 1920 by 1080 is read at 384 by 216, a small picture at its own size.
  const scale = Math.min(1, READ_SIZE / Math.max(picture.width, picture.height))
  const width = Math.max(1, Math.round(picture.width * scale))
  const height = Math.max(1, Math.round(picture.height * scale))
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  context.drawImage(picture, 0, 0, width, height)
  // Takes the aspect from the picture itself, as the rounded copy may be off for a very thin one.
  const { columns, rows } = gridFor(picture.width / picture.height, DENSITIES[density])
  const cells = meshCellsFromAlpha(context.getImageData(0, 0, width, height), columns, rows)
  return cells.length > 0 ? { columns, rows, cells } : null
}

/** Numbers of the cells that hold something visible, row by row. */
export function meshCellsFromAlpha(
  { data, width, height }: Pick<ImageData, 'data' | 'width' | 'height'>,
  columns: number,
  rows: number,
): number[] {
  const filled = new Set<number>()
  for (let y = 0; y < height; y++) {
    // Scales before rounding down, so sizes that the grid does not divide evenly still stay within
    // it: of 384 px in 20 columns, x = 19 falls in column 0 and x = 20 in column 1.
    const row = Math.floor((y * rows) / height)
    for (let x = 0; x < width; x++) {
      if (data[4 * (y * width + x) + 3]! < VISIBLE_ALPHA) continue
      filled.add(row * columns + Math.floor((x * columns) / width))
    }
  }
  // Cells are met px row by px row, hence out of order; sorted, the same cells give the same cache
  // key.
  return [...filled].sort((a, b) => a - b)
}

/**
 * The longer side gets all the cells and the other at least one: 20 cells at an aspect of 2 make
 * 20 by 10, at 0.5 they make 10 by 20.
 */
function gridFor(aspect: number, cells: number): { columns: number; rows: number } {
  const other = (ratio: number) => Math.max(1, Math.round(cells * ratio))
  return aspect >= 1 ? { columns: cells, rows: other(1 / aspect) } : { columns: other(aspect), rows: cells }
}

function buildRig(
  pins: Puppet['pins'],
  columns: number,
  rows: number,
  cells: ReadonlySet<number> | undefined,
): PuppetRig | null {
  const width = columns / rows
  // Counts cells as `meshCellsFromAlpha` does. Without a set the whole box is kept, with an empty
  // one nothing.
  const keep = (column: number, row: number) => cells?.has(row * columns + column) ?? true
  const mesh = buildGridMesh(width, 1, columns, rows, keep)
  // Has to come before the pins are bound, as `nearestVertex` answers 0 even for an empty mesh.
  if (mesh.triangles.length === 0) return null
  const taken = new Set<number>()
  const bound = pins.map(({ x, y }) => {
    const vertex = nearestVertex(mesh.vertices, { x: x * width, y })
    // The earlier pin keeps the vertex. The later one still gets an entry, so that `bound` stays
    // in step with the pins.
    if (taken.has(vertex)) return -1
    taken.add(vertex)
    return vertex
  })
  return { mesh, width, bound, solver: new PieceSolver(mesh, [...taken]) }
}

function nearestVertex(vertices: readonly Point[], place: Point): number {
  let nearest = 0
  let least = Number.POSITIVE_INFINITY
  for (const [vertex, { x, y }] of vertices.entries()) {
    const distance = (x - place.x) ** 2 + (y - place.y) ** 2
    // Among equally near vertices the lowest number wins.
    if (distance >= least) continue
    least = distance
    nearest = vertex
  }
  return nearest
}

/** Vertices that triangles join, in rising order. */
function connectedPieces({ vertices, triangles }: PuppetGrid): number[][] {
  // Each vertex points towards the leader of its piece and starts as its own; every triangle then
  // merges the pieces of its corners. Cells that touch at one corner share a vertex and so form
  // one piece.
  const leader = vertices.map((_, vertex) => vertex)
  const find = (vertex: number): number => {
    let root = vertex
    while (leader[root] !== root) root = leader[root]!
    // Shortens the way for the next search from this vertex.
    leader[vertex] = root
    return root
  }
  for (const [a, b, c] of triangles) {
    leader[find(b)] = find(a)
    leader[find(c)] = find(a)
  }
  const pieces = new Map<number, number[]>()
  for (const vertex of vertices.keys()) {
    const root = find(vertex)
    const piece = pieces.get(root) ?? []
    pieces.set(root, piece)
    piece.push(vertex)
  }
  return [...pieces.values()]
}
