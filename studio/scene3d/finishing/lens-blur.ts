import { wrap } from '@/base/clamp'
import type { DepthOfFieldRequest } from '../pass/records'
import { IRIS_POINTS } from './finishing-shader'

/** The angle after which the points of a sunflower never line up. */
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
const SIDES: Readonly<Record<string, number>> = {
  triangle: 3,
  square: 4,
  'fast-rectangle': 4,
  pentagon: 5,
  hexagon: 6,
  heptagon: 7,
  octagon: 8,
  nonagon: 9,
  decagon: 10,
}
/** Of the height of the picture. */
const WIDEST_BLUR = 0.25

/** px of a side. */
const TILES = { smallest: 4, largest: 16 }

/** What lies before the plane in focus is blurred apart from what lies behind it. */
export type LensSide = 'near' | 'far'

export function blursPicture(dof: DepthOfFieldRequest): boolean {
  return apertureRadius(dof) > 0
}

/** px, of a surface so far from the camera. */
export function blurAt(dof: DepthOfFieldRequest, distance: number): number {
  return apertureRadius(dof) * dof.zoom * Math.abs(1 / distance - 1 / dof.focusDistance)
}

/** The values of the shader's `Lens`; `reach` and `tile` are in px. */
export function lensUniforms(
  dof: DepthOfFieldRequest,
  { side, blur }: { side: LensSide; blur: { most: number } },
  height: number,
): { values: number[]; reach: number; tile: number } {
  const reach = Math.min(height * WIDEST_BLUR, blur.most)
  // Around a small blur little more than what it reaches has to be looked at.
  const tile = Math.min(TILES.largest, Math.max(TILES.smallest, Math.ceil(reach)))
  const highlights = [dof.highlightGain, dof.highlightThreshold, dof.highlightSaturation]
  const values = [
    ...[apertureRadius(dof), dof.zoom / dof.focusDistance, reach, dof.fringe / 100],
    ...highlights.map((percent) => percent / 100),
    ...[side === 'far' ? 1 : -1, tile, 0, 0, 0],
    ...Array.from({ length: IRIS_POINTS }, (_, index) => irisPoint(dof, index)).flat(),
  ]
  return { values, reach, tile }
}

/** px; the aperture is the diameter of the lens. */
function apertureRadius({ aperture, blurLevel }: DepthOfFieldRequest): number {
  return (aperture / 2) * (blurLevel / 100)
}

/**
 * Spread over an iris of radius 1: x, y, the share of the way to the rim and how much of the iris it stands for,
 * as the points lie closer together where the iris is narrow.
 */
function irisPoint({ iris }: DepthOfFieldRequest, index: number): number[] {
  const angle = index * GOLDEN_ANGLE
  const sides = SIDES[iris.shape]
  const edge = sides ? polygonEdge(angle, sides, iris.roundness / 100) : 1
  const share = Math.sqrt((index + 0.5) / IRIS_POINTS)
  const turn = angle + (iris.rotation * Math.PI) / 180
  const stretch = Math.sqrt(Math.max(0.01, iris.aspectRatio))
  return [
    Math.cos(turn) * share * edge * stretch,
    (Math.sin(turn) * share * edge) / stretch,
    share,
    edge ** 2,
  ]
}

function polygonEdge(angle: number, sides: number, roundness: number): number {
  const sector = (2 * Math.PI) / sides
  const within = wrap(angle, sector) - sector / 2
  const straight = Math.cos(sector / 2) / Math.cos(within)
  return straight + (1 - straight) * roundness
}
