import type { Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { ransacHomography } from '../motion-models'
import { type Matrix3, multiply3, svd3, transpose3 } from './eigen'

/** px that a place may be off. */
const THRESHOLD = 1.5
/** Of the features, when things in front or people move by themselves. */
const LEAST_SHARE = 0.92
/** Shares of a usual focal length, from a very wide lens to a very long one. */
const LENSES = Array.from({ length: 50 }, (_, step) => 0.35 * 1.05 ** step)

/**
 * Whether a camera that only turns could have seen both, through whichever lens. Two views with a wrong lens would
 * otherwise show depth where there is none.
 */
export function isOnlyTurning(from: readonly Point[], to: readonly Point[], usualFocal: number): boolean {
  const flat = ransacHomography(from, to, THRESHOLD)
  if (!flat || flat.inliers.length < LEAST_SHARE * from.length) return false
  const [near, far] = mapTuple([from, to], (places) => flat.inliers.map((at) => places[at]!))
  return LENSES.some((share) => medianMiss(near, far, share * usualFocal) < THRESHOLD)
}

function medianMiss(from: readonly Point[], to: readonly Point[], focal: number): number {
  const turn = fitTurn(from, to, focal)
  const misses = from.map(({ x, y }, at) => {
    const [right, down, ahead] = mapTuple(
      [0, 3, 6],
      (row) => turn[row]! * x + turn[row + 1]! * y + turn[row + 2]! * focal,
    )
    return Math.hypot((focal * right) / ahead - to[at]!.x, (focal * down) / ahead - to[at]!.y)
  })
  return misses.sort((one, other) => one - other)[Math.floor(misses.length / 2)]!
}

/** After Kabsch. */
function fitTurn(from: readonly Point[], to: readonly Point[], focal: number): Matrix3 {
  const sums = new Array<number>(9).fill(0)
  for (const [at, { x, y }] of from.entries()) {
    const seen = to[at]!
    const weight = 1 / (Math.hypot(x, y, focal) * Math.hypot(seen.x, seen.y, focal))
    const [start, end] = [
      [x, y, focal],
      [seen.x, seen.y, focal],
    ] as const
    for (let entry = 0; entry < 9; entry++) {
      sums[entry]! += weight * end[Math.floor(entry / 3)]! * start[entry % 3]!
    }
  }
  const { u, v } = svd3(sums)
  return multiply3(u, transpose3(v))
}
