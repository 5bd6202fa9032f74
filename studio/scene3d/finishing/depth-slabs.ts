import type { DepthOfFieldRequest } from '../pass/records'
import { blurAt, type LensSide } from './lens-blur'

/** px from the camera, straight ahead. */
export interface DepthRange {
  nearest: number
  farthest: number
}

/** A part of the scene that is drawn and blurred on its own; its ends lie between the surfaces. */
export interface DepthSlab extends DepthRange {
  side: LensSide
  /** px; no surface of it is blurred less or more. */
  blur: { least: number; most: number }
}

/** Of the focus distance: a layer that stands on the plane in focus is not cut by it. */
const IN_FOCUS = 0.9999
/** Surfaces whose blurs differ by less may be drawn together. */
const SAME_BLUR_PX = 1

/**
 * The farthest first. What stands apart is blurred apart, so that a soft or half transparent edge keeps
 * its own sharpness before what shines through it.
 */
export function depthSlabs(
  surfaces: readonly DepthRange[],
  dof: DepthOfFieldRequest,
  most: number,
): DepthSlab[] {
  const groups = groupsOf(surfaces, dof.focusDistance * IN_FOCUS)
  const gaps = () =>
    groups.slice(1).map((nearer, index) => {
      const farther = groups[index]!
      if (nearer.side !== farther.side) return Number.POSITIVE_INFINITY
      return Math.abs(blurAt(dof, farther.nearest) - blurAt(dof, nearer.farthest))
    })
  for (let differences = gaps(); differences.length > 0; differences = gaps()) {
    const least = Math.min(...differences)
    if (least === Number.POSITIVE_INFINITY || (least >= SAME_BLUR_PX && groups.length <= most)) break
    const at = differences.indexOf(least)
    groups.splice(at, 2, { ...groups[at]!, nearest: groups[at + 1]!.nearest })
  }
  const cuts = groups.slice(1).map(({ farthest }, index) => cutBetween(farthest, groups[index]!.nearest))
  return groups.map(({ nearest, farthest, side }, index) => ({
    nearest: cuts[index] ?? 0,
    farthest: cuts[index - 1] ?? Number.POSITIVE_INFINITY,
    side,
    blur: {
      least: blurAt(dof, side === 'far' ? nearest : farthest),
      most: blurAt(dof, side === 'far' ? farthest : nearest),
    },
  }))
}

/** Surfaces that reach into each other's depth stay together, but for the plane in focus. */
function groupsOf(surfaces: readonly DepthRange[], focus: number): (DepthRange & { side: LensSide })[] {
  const parts = surfaces.flatMap(({ nearest, farthest }) => [
    ...(farthest > focus ? [{ nearest: Math.max(nearest, focus), farthest, side: 'far' as const }] : []),
    ...(nearest < focus && farthest > 0
      ? [{ nearest: Math.max(nearest, 0), farthest: Math.min(farthest, focus), side: 'near' as const }]
      : []),
  ])
  const groups: typeof parts = []
  for (const part of parts.sort((a, b) => b.farthest - a.farthest)) {
    const last = groups.at(-1)
    if (last?.side === part.side && part.farthest >= last.nearest) {
      last.nearest = Math.min(last.nearest, part.nearest)
    } else groups.push(part)
  }
  return groups
}

function cutBetween(nearer: number, farther: number): number {
  return farther === Number.POSITIVE_INFINITY ? nearer * 1.01 : (nearer + farther) / 2
}
