import { BandedMatrix } from '@/animation/puppet/banded-matrix'
import type { Point } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import type { Vector3 } from '@/base/matrix4'
import { minimise } from './least-squares'
import { intoView, LEAST_DEPTH, missOf, nudgeView, type View } from './view'

/** What is known of a shot so far. */
export interface ShotModel {
  /** By frame. */
  views: Map<number, View>
  /** By the feature track that shows them. */
  points: Map<number, Vector3>
}

/** Where tracks show in a frame, in px from the picture's centre: by frame, then by track. */
export type Observations = ReadonlyMap<number, ReadonlyMap<number, Point>>

interface Adjustment {
  iterations: number
  /** Frames whose view stays. */
  fixed: readonly number[]
  focalFree: boolean
}

interface Sighting {
  view: number
  place: Point
}

interface State {
  views: readonly View[]
  points: readonly Vector3[]
  focal: number
}

/** The equations of a point. Every step writes them anew into the same arrays. */
interface PointEquations {
  sightings: readonly Sighting[]
  /** Of the views that show the point and of the lens, ascending. */
  parameters: Int32Array
  /** How the point hangs together with each of these parameters: three numbers for each. */
  links: Float64Array
  /** Lower half, row by row. */
  block: Float64Array
  side: Float64Array
}

interface Layout {
  /** Of each view's first parameter; negative for a fixed one. */
  offsets: readonly number[]
  /** Of all parameters; that of the focal length is the last. */
  size: number
  /** How far apart the parameters lie that share a point. */
  band: number
  focalFree: boolean
  points: readonly PointEquations[]
}

const VIEW_PARAMETERS = 6
/** px. Farther off, a sighting counts by its distance, not by the square of it. */
const TRUSTED_DISTANCE = 1
const POINT_FLOOR = 1e-9
/** A view's own parameters, and the focal length. */
const STRIDE = VIEW_PARAMETERS + 1

const slopes = new Float64Array(2 * VIEW_PARAMETERS)
const pointX = new Float64Array(3)
const pointY = new Float64Array(3)

/** Moves views and points, all at once, to where the sightings fit best; answers the focal length. */
export function bundleAdjust(
  model: ShotModel,
  observations: Observations,
  focal: number,
  { iterations, fixed, focalFree }: Adjustment,
): number {
  const frames = [...model.views.keys()].sort((one, other) => one - other)
  const tracks = [...model.points.keys()]
  const sightings = tracks.map((track) =>
    frames.flatMap((frame, view) => {
      const place = observations.get(frame)?.get(track)
      return place ? { view, place } : []
    }),
  )
  const free = frames.filter((frame) => !fixed.includes(frame))
  const offsets = frames.map((frame) => VIEW_PARAMETERS * free.indexOf(frame))
  const layout = layOut(sightings, offsets, VIEW_PARAMETERS * free.length, focalFree)
  const start: State = {
    views: frames.map((frame) => lookUp(model.views, frame)),
    points: tracks.map((track) => lookUp(model.points, track)),
    focal,
  }
  const { state } = minimise(
    start,
    { cost: (state) => costOf(state, layout), linearise: (state) => linearise(state, layout) },
    { iterations, attempts: 8, leastDamping: 1e-8, tolerance: 1e-10 },
  )
  for (const [at, frame] of frames.entries()) model.views.set(frame, state.views[at]!)
  for (const [at, track] of tracks.entries()) model.points.set(track, state.points[at]!)
  return state.focal
}

function layOut(
  sightings: readonly Sighting[][],
  offsets: readonly number[],
  viewSize: number,
  focalFree: boolean,
): Layout {
  const points = sightings.map((seen): PointEquations => {
    const parameters = seen.flatMap(({ view }) => {
      const offset = offsets[view]!
      return offset < 0 ? [] : Array.from({ length: VIEW_PARAMETERS }, (_, at) => offset + at)
    })
    if (focalFree) parameters.push(viewSize)
    return {
      sightings: seen,
      parameters: Int32Array.from(parameters),
      links: new Float64Array(3 * parameters.length),
      block: new Float64Array(6),
      side: new Float64Array(3),
    }
  })
  const widths = points.map(({ parameters }) => (parameters.at(-1) ?? 0) - (parameters[0] ?? 0))
  const band = widths.reduce((widest, width) => Math.max(widest, width), VIEW_PARAMETERS - 1)
  return { offsets, size: viewSize + (focalFree ? 1 : 0), band, focalFree, points }
}

/** Huber's: the weight of a sighting that misses by a distance. */
export function trustIn(distance: number): number {
  return distance <= TRUSTED_DISTANCE ? 1 : TRUSTED_DISTANCE / distance
}

/** Huber's as well, to go with the weight. */
export function missCost(distance: number): number {
  return distance <= TRUSTED_DISTANCE ? distance ** 2 : TRUSTED_DISTANCE * (2 * distance - TRUSTED_DISTANCE)
}

/** How a miss grows with the view's turn and its place: six numbers for x, then six for y. */
export function writeViewSlopes(
  { translation }: View,
  [x, y, z]: Vector3,
  focal: number,
  slopes: Float64Array,
): void {
  const [turnedX, turnedY, turnedZ] = [x - translation[0], y - translation[1], z - translation[2]]
  const near = focal / z
  const [farX, farY] = [(-near * x) / z, (-near * y) / z]
  slopes[0] = farX * turnedY
  slopes[1] = near * turnedZ - farX * turnedX
  slopes[2] = -near * turnedY
  slopes[3] = near
  slopes[4] = 0
  slopes[5] = farX
  slopes[6] = farY * turnedY - near * turnedZ
  slopes[7] = -farY * turnedX
  slopes[8] = near * turnedX
  slopes[9] = 0
  slopes[10] = near
  slopes[11] = farY
}

function costOf({ views, points, focal }: State, layout: Layout): number {
  if (!(focal > 0)) return Number.POSITIVE_INFINITY
  let sum = 0
  for (const [point, { sightings }] of layout.points.entries()) {
    for (const { view, place } of sightings)
      sum += missCost(missOf(views[view]!, points[point]!, place, focal))
  }
  return sum
}

/**
 * A point hangs together with few views, and with no other point. So each is taken out of the equations by its own
 * three by three, and only those of the views are solved together.
 */
function linearise(state: State, layout: Layout): (damping: number) => State | null {
  const { views, points, focal } = state
  const { offsets, size, band, focalFree } = layout
  const focalAt = size - 1
  const right = new Float64Array(size)
  const ownBlocks = new Float64Array(views.length * STRIDE * STRIDE)
  let focalSquare = 0
  for (const [at, { sightings, links, block, side }] of layout.points.entries()) {
    for (const values of [links, block, side]) values.fill(0)
    let link = 0
    for (const { view, place } of sightings) {
      const offset = offsets[view]!
      const ownLink = link
      if (offset >= 0) link += 3 * VIEW_PARAMETERS
      const r = views[view]!.rotation
      const shown = intoView(views[view]!, points[at]!)
      const depth = shown[2]
      if (depth <= LEAST_DEPTH) continue
      const perX = shown[0] / depth
      const perY = shown[1] / depth
      const missX = focal * perX - place.x
      const missY = focal * perY - place.y
      const trust = trustIn(Math.hypot(missX, missY))
      for (let axis = 0; axis < 3; axis++) {
        const x = (focal / depth) * (r[axis]! - perX * r[axis + 6]!)
        const y = (focal / depth) * (r[axis + 3]! - perY * r[axis + 6]!)
        pointX[axis] = x
        pointY[axis] = y
        side[axis]! += trust * (x * missX + y * missY)
        if (focalFree) links[links.length - 3 + axis]! += trust * (perX * x + perY * y)
      }
      for (let i = 0, entry = 0; i < 3; i++) {
        for (let j = 0; j <= i; j++, entry++) {
          block[entry]! += trust * (pointX[i]! * pointX[j]! + pointY[i]! * pointY[j]!)
        }
      }
      if (focalFree) {
        focalSquare += trust * (perX * perX + perY * perY)
        right[focalAt]! += trust * (perX * missX + perY * missY)
      }
      if (offset < 0) continue
      writeViewSlopes(views[view]!, shown, focal, slopes)
      const own = view * STRIDE * STRIDE
      for (let i = 0; i < VIEW_PARAMETERS; i++) {
        const slopeX = trust * slopes[i]!
        const slopeY = trust * slopes[i + VIEW_PARAMETERS]!
        right[offset + i]! += slopeX * missX + slopeY * missY
        for (let j = 0; j <= i; j++) {
          ownBlocks[own + i * STRIDE + j]! += slopeX * slopes[j]! + slopeY * slopes[j + VIEW_PARAMETERS]!
        }
        ownBlocks[own + VIEW_PARAMETERS * STRIDE + i]! += slopeX * perX + slopeY * perY
        for (let axis = 0; axis < 3; axis++) {
          links[ownLink + 3 * i + axis] = slopeX * pointX[axis]! + slopeY * pointY[axis]!
        }
      }
    }
  }

  return (damping) => {
    const grown = 1 + damping
    const matrix = new BandedMatrix(size, band)
    for (const [view, offset] of offsets.entries()) {
      if (offset < 0) continue
      const own = view * STRIDE * STRIDE
      for (let i = 0; i < VIEW_PARAMETERS; i++) {
        for (let j = 0; j <= i; j++) {
          matrix.add(offset + i, offset + j, ownBlocks[own + i * STRIDE + j]! * (i === j ? grown : 1))
        }
        if (focalFree) matrix.add(focalAt, offset + i, ownBlocks[own + VIEW_PARAMETERS * STRIDE + i]!)
      }
    }
    if (focalFree) matrix.add(focalAt, focalAt, focalSquare * grown)
    const wanted = right.map((value) => -value)
    const inverses: number[][] = []
    for (const point of layout.points) {
      const inverse = invertDamped(point.block, damping)
      if (!inverse) return null
      inverses.push(inverse)
      eliminate(matrix, wanted, point, inverse)
    }
    if (!matrix.factor()) return null
    const change = matrix.solve(wanted)
    return {
      views: views.map((view, at) => (offsets[at]! < 0 ? view : nudgeView(view, change, offsets[at]!))),
      points: points.map((point, at) => movePoint(point, layout.points[at]!, inverses[at]!, change)),
      focal: focalFree ? focal + change[focalAt]! : focal,
    }
  }
}

/** Takes a point out of the equations of its views. */
function eliminate(
  matrix: BandedMatrix,
  wanted: Float64Array,
  { side, links, parameters }: PointEquations,
  inverse: readonly number[],
): void {
  const [xx, xy, yy, xz, yz, zz] = inverse as [number, number, number, number, number, number]
  for (let i = 0; i < parameters.length; i++) {
    const x = links[3 * i]!
    const y = links[3 * i + 1]!
    const z = links[3 * i + 2]!
    const byX = x * xx + y * xy + z * xz
    const byY = x * xy + y * yy + z * yz
    const byZ = x * xz + y * yz + z * zz
    const row = parameters[i]!
    wanted[row]! += byX * side[0]! + byY * side[1]! + byZ * side[2]!
    for (let j = 0; j <= i; j++) {
      const shared = byX * links[3 * j]! + byY * links[3 * j + 1]! + byZ * links[3 * j + 2]!
      matrix.add(row, parameters[j]!, -shared)
    }
  }
}

function movePoint(
  [x, y, z]: Vector3,
  { side, links, parameters }: PointEquations,
  inverse: readonly number[],
  change: Float64Array,
): Vector3 {
  let a = -side[0]!
  let b = -side[1]!
  let c = -side[2]!
  for (let i = 0; i < parameters.length; i++) {
    const step = change[parameters[i]!]!
    a -= links[3 * i]! * step
    b -= links[3 * i + 1]! * step
    c -= links[3 * i + 2]! * step
  }
  const [xx, xy, yy, xz, yz, zz] = inverse as [number, number, number, number, number, number]
  return [x + xx * a + xy * b + xz * c, y + xy * a + yy * b + yz * c, z + xz * a + yz * b + zz * c]
}

/** Symmetric, its lower half row by row, as is the answer; null for a singular one. */
function invertDamped(block: Float64Array, damping: number): number[] | null {
  const xx = block[0]! + damping * (block[0]! + POINT_FLOOR)
  const yy = block[2]! + damping * (block[2]! + POINT_FLOOR)
  const zz = block[5]! + damping * (block[5]! + POINT_FLOOR)
  const xy = block[1]!
  const xz = block[3]!
  const yz = block[4]!
  const first = yy * zz - yz * yz
  const second = xz * yz - xy * zz
  const third = xy * yz - xz * yy
  const scale = 1 / (xx * first + xy * second + xz * third)
  if (!Number.isFinite(scale)) return null
  return [
    first * scale,
    second * scale,
    (xx * zz - xz * xz) * scale,
    third * scale,
    (xy * xz - xx * yz) * scale,
    (xx * yy - xy * xy) * scale,
  ]
}
