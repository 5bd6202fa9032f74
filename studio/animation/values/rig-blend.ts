import { clampUnit } from '@/base/clamp'
import type { Matrix2D, Point } from '@/base/geometry'
import { placePoint, SMALLEST_SIZE } from './box-matrix'

/** How a parent carries a layer, and its share among the layer's parents. */
export interface WeightedBasis {
  basis: Matrix2D
  weight: number
}

/** A basis as seen from the layer's pivot; angles in radians. */
interface BasisPose extends Point {
  rotation: number
  scaleX: number
  scaleY: number
  shear: number
}

const POSE_FIELDS = ['x', 'y', 'rotation', 'scaleX', 'scaleY', 'shear'] as const

/** The layer's own parent takes what the rig parents leave; above 1 in all, they share. */
export function normalizeWeights(weights: readonly number[]): { own: number; rig: number[] } {
  const rig = weights.map((weight) => clampUnit(weight))
  const total = rig.reduce((sum, weight) => sum + weight, 0)
  return total > 1 ? { own: 0, rig: rig.map((weight) => weight / total) } : { own: 1 - total, rig }
}

/** Weights add up to 1. */
export function blendBases(bases: readonly WeightedBasis[], pivot: Point): Matrix2D {
  const taking = bases.filter(({ weight }) => weight > 0)
  if (taking.length === 1) return taking[0]!.basis
  const around = meanRotation(taking)
  const blended = poseSum(taking, pivot, around)
  return basisOfPose(blended, pivot)
}

/** The basis that keeps the blend where it is when it joins the others with that weight. */
export function basisKeepingBlend(
  current: Matrix2D,
  others: readonly WeightedBasis[],
  weight: number,
  pivot: Point,
): Matrix2D {
  const around = Math.atan2(current.b, current.a)
  const wanted = poseOfBasis(current, pivot, around)
  const taken = poseSum(others, pivot, around)
  const pose = { ...wanted }
  for (const field of POSE_FIELDS) pose[field] = (wanted[field] - taken[field]) / weight
  return basisOfPose(pose, pivot)
}

function poseSum(bases: readonly WeightedBasis[], pivot: Point, around: number): BasisPose {
  const sum: BasisPose = { x: 0, y: 0, rotation: 0, scaleX: 0, scaleY: 0, shear: 0 }
  for (const { basis, weight } of bases) {
    if (weight <= 0) continue
    const pose = poseOfBasis(basis, pivot, around)
    for (const field of POSE_FIELDS) sum[field] += pose[field] * weight
  }
  return sum
}

/** The rotation is told within half a turn of `around`. */
function poseOfBasis(basis: Matrix2D, pivot: Point, around: number): BasisPose {
  const { a, b, c, d } = basis
  const scaleX = Math.max(SMALLEST_SIZE, Math.hypot(a, b))
  const turn = Math.atan2(b, a) - around
  const determinant = a * d - b * c
  return {
    ...placePoint(basis, pivot),
    rotation: around + turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI)),
    scaleX,
    scaleY: determinant / scaleX,
    shear: (a * c + b * d) / scaleX,
  }
}

function basisOfPose({ x, y, rotation, scaleX, scaleY, shear }: BasisPose, pivot: Point): Matrix2D {
  const cos = Math.cos(rotation)
  const sin = Math.sin(rotation)
  const a = cos * scaleX
  const b = sin * scaleX
  const c = cos * shear - sin * scaleY
  const d = sin * shear + cos * scaleY
  return { a, b, c, d, e: x - a * pivot.x - c * pivot.y, f: y - b * pivot.x - d * pivot.y }
}

function meanRotation(bases: readonly WeightedBasis[]): number {
  let cos = 0
  let sin = 0
  for (const { basis, weight } of bases) {
    const length = Math.max(SMALLEST_SIZE, Math.hypot(basis.a, basis.b))
    cos += (basis.a / length) * weight
    sin += (basis.b / length) * weight
  }
  return Math.atan2(sin, cos)
}
