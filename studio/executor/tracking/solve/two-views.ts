/*
 * Recovers how a camera turned and moved between two pictures from paired places.
 * `ransacEssential` fits an essential matrix to random draws and keeps the one that most pairs
 * agree with; `refineRelativePose` splits such a matrix into a rotation and a direction and
 * refines both. Pairs belong together by index, so `from` and `to` must keep the same order. The
 * distance between the views can't be told from pictures, so translations have length 1 and both
 * signs are handed back.
 */
import type { Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { seededRandom } from '@/base/seeded-random'
import { cross3, dot3, normalize3, scale3 } from '@/scene3d/math/vectors'
import { acrossFrom, type Matrix3, multiply3, svd3, symmetricEigen, transpose3 } from './eigen'
import { minimise } from './least-squares'
import { solveDamped } from './normal-equations'
import { rotationOf, type View } from './view'

/** Takes a place of the first view to the line on which the second shows it; places are px over the focal length. */
type Essential = Matrix3

const ROUNDS = 200
/**
 * Fixed, so that the same pairs give the same answer on each run.
 */
const SEED = 7
/**
 * Eight pairs settle the nine entries of the matrix, whose scale is free.
 */
const DRAWN = 8
const LEAST_INLIERS = 12
const SLOPE_STEP = 1e-6

/** How two views of the same points relate; null where too few of them agree. */
export function ransacEssential(
  from: readonly Point[],
  to: readonly Point[],
  threshold: number,
): { essential: Essential; inliers: number[] } | null {
  // With fewer than eight pairs the loop that draws different indices below would not end.
  if (from.length < DRAWN || from.length !== to.length) return null
  const random = seededRandom(SEED)
  const estimate = (indices: readonly number[]) => {
    const essential = fitEssential(
      indices.map((at) => from[at]!),
      indices.map((at) => to[at]!),
    )
    // The distance has a sign, so the squares are compared.
    const inliers = from.flatMap((point, at) =>
      lineDistance(essential, point, to[at]!) ** 2 <= threshold ** 2 ? [at] : [],
    )
    return { essential, inliers }
  }
  let best: ReturnType<typeof estimate> | null = null
  for (let round = 0; round < ROUNDS; round++) {
    const drawn = new Set<number>()
    while (drawn.size < DRAWN) drawn.add(Math.floor(random() * from.length))
    const found = estimate([...drawn])
    if (!best || found.inliers.length > best.inliers.length) best = found
  }
  if (!best || best.inliers.length < LEAST_INLIERS) return null
  // A fit to all the agreeing pairs evens out the noise of the eight drawn. It picks its inliers
  // anew and may lose some: with fewer than 12 left, the drawn fit is returned.
  const settled = estimate(best.inliers)
  return settled.inliers.length < LEAST_INLIERS ? best : settled
}

/** Where the second view may stand, the first being upright in the origin: a distance of 1 away, or the other way. */
export function refineRelativePose(
  from: readonly Point[],
  to: readonly Point[],
  essential: Essential,
): [View, View] {
  const { u, v } = svd3(essential)
  // The last column of `u` is the direction the matrix leaves at 0, which is the line of movement;
  // its sign stays open.
  const direction: Vector3 = [u[2]!, u[5]!, u[8]!]
  const quarterTurn = [0, -1, 0, 1, 0, 0, 0, 0, 1]
  const starts = mapTuple([quarterTurn, transpose3(quarterTurn)], (turn): View => {
    return { rotation: multiply3(multiply3(u, turn), transpose3(v)), translation: direction }
  })
  // Both fit the lines alike, but seen through the wrong one each point lies before one camera and behind the other.
  const [one, other] = mapTuple(starts, (view) => countOnOneSide(view, from, to))
  const { rotation, translation } = refine(one >= other ? starts[0] : starts[1], from, to)
  return [
    { rotation, translation },
    { rotation, translation: scale3(translation, -1) },
  ]
}

function refine(start: View, from: readonly Point[], to: readonly Point[]): View {
  const distances = (view: View) => {
    const essential = essentialOf(view)
    return from.map((point, at) => lineDistance(essential, point, to[at]!))
  }
  // Five numbers are enough because the translation keeps length 1: three turn the view, two push
  // the translation sideways before it is normalised again.
  const move = ({ rotation, translation }: View, change: readonly number[]): View => {
    const [turnX, turnY, turnZ, across, along] = change as [number, number, number, number, number]
    const side = acrossFrom(translation)
    const up = cross3(translation, side)
    const moved = mapTuple(translation, (value, axis) => value + across * side[axis]! + along * up[axis]!)
    return {
      rotation: multiply3(rotationOf(turnX, turnY, turnZ), rotation),
      translation: normalize3(moved)!,
    }
  }
  const cost = (view: View) => distances(view).reduce((sum, distance) => sum + distance ** 2, 0)
  const linearise = (view: View) => {
    const here = distances(view)
    // Slopes by forward differences: one parameter at a time is moved by 1e-6 and the distances
    // are taken again.
    const slopes = [0, 1, 2, 3, 4].map((parameter) => {
      const change = [0, 0, 0, 0, 0].map((_, at) => (at === parameter ? SLOPE_STEP : 0))
      return distances(move(view, change)).map((distance, at) => (distance - here[at]!) / SLOPE_STEP)
    })
    const product = (one: readonly number[], other: readonly number[]) =>
      one.reduce((sum, value, at) => sum + value * other[at]!, 0)
    const matrix = slopes.map((slope) => slopes.map((other) => product(slope, other)))
    // Negated, so that the solved change leads downhill.
    const right = slopes.map((slope) => -product(slope, here))
    return (damping: number) => {
      const change = solveDamped(matrix, right, damping)
      return change && move(view, change)
    }
  }
  return minimise(start, { cost, linearise }, { iterations: 25, attempts: 6, leastDamping: 1e-9 }).state
}

/** After Sampson: how far a pair is, to the first order, from lying on each other's lines. */
function lineDistance(e: Essential, { x, y }: Point, to: Point): number {
  const [lineX, lineY] = [e[0]! * x + e[1]! * y + e[2]!, e[3]! * x + e[4]! * y + e[5]!]
  const miss = to.x * lineX + to.y * lineY + e[6]! * x + e[7]! * y + e[8]!
  const [backX, backY] = [e[0]! * to.x + e[3]! * to.y + e[6]!, e[1]! * to.x + e[4]! * to.y + e[7]!]
  // Where both lines vanish, dividing by 1 avoids NaN.
  return miss / (Math.hypot(lineX, lineY, backX, backY) || 1)
}

/** By the eight-point method. */
function fitEssential(from: readonly Point[], to: readonly Point[]): Essential {
  const sums = Array.from({ length: 9 }, () => new Array<number>(9).fill(0))
  for (const [at, { x, y }] of from.entries()) {
    const { x: u, y: v } = to[at]!
    const row = [u * x, u * y, u, v * x, v * y, v, x, y, 1]
    for (let i = 0; i < 9; i++) for (let j = 0; j < 9; j++) sums[i]![j]! += row[i]! * row[j]!
  }
  const { u, v } = svd3(symmetricEigen(sums)[0]!.vector)
  // An essential matrix has two equal singular values and one of 0. Noise breaks that, so they are
  // set to 1, 1 and 0.
  return multiply3(multiply3(u, [1, 0, 0, 0, 1, 0, 0, 0, 0]), transpose3(v))
}

function essentialOf({ rotation, translation: [x, y, z] }: View): Essential {
  // The first matrix is the cross product with the translation, so a pair fits when its second ray
  // lies in the plane of the translation and the turned first ray.
  return multiply3([0, -z, y, z, 0, -x, -y, x, 0], rotation)
}

function countOnOneSide(
  { rotation: r, translation }: View,
  from: readonly Point[],
  to: readonly Point[],
): number {
  return from.filter(({ x, y }, at) => {
    const ray: Vector3 = [
      r[0]! * x + r[1]! * y + r[2]!,
      r[3]! * x + r[4]! * y + r[5]!,
      r[6]! * x + r[7]! * y + r[8]!,
    ]
    const seen: Vector3 = [to[at]!.x, to[at]!.y, 1]
    const normal = cross3(ray, seen)
    // Both factors are depths, along `ray` and along `seen`, times the same negative number, so a
    // positive product means in front of both cameras or behind both. With no turn, translation
    // [1, 0, 0], `ray` [0, 0, 1] and `seen` [0.2, 0, 1], the normal is [0, 0.2, 0] and both
    // factors are −0.2: the pair counts. Flipping the translation flips both factors, so its open
    // sign doesn't matter.
    return dot3(normal, cross3(translation, seen)) * dot3(normal, cross3(translation, ray)) > 0
  }).length
}
