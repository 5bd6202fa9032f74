import { placePoint } from '@/animation/values/box-matrix'
import type { Matrix2D, Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import type { BevelStyle, GlowStyle, LayerStrokeStyle, SatinStyle, ShadowStyle } from '@/document/records'

/** Where the light stands; both in radians. */
export interface LightPlace {
  azimuth: number
  altitude: number
}

/** A full spread is as solid as this share of it. */
const MOST_SPREAD = 99

export type StrokeValues = Required<Omit<LayerStrokeStyle, 'enabled'>>
export type SatinValues = Required<Omit<SatinStyle, 'enabled'>>

/** With what its record leaves out. */
export function completeStroke(stroke: LayerStrokeStyle): StrokeValues {
  return { opacity: 1, size: 4, position: 'outside', ...stroke }
}

export function completeSatin(satin: SatinStyle): SatinValues {
  return { opacity: 0.5, blendMode: 'multiply', distance: 11, size: 14, angle: 19, invert: false, ...satin }
}

/** Anticlockwise from the right, as it lies on the layer's canvas. */
export function rayOf(degrees: number, length: number, lightMatrix: Matrix2D): Point {
  const turn = (degrees * Math.PI) / 180
  const ray = { x: Math.cos(turn) * length, y: -Math.sin(turn) * length }
  return placePoint({ ...lightMatrix, e: 0, f: 0 }, ray)
}

export function bevelLight({ angle, altitude }: BevelStyle, lightMatrix: Matrix2D): LightPlace {
  const ray = rayOf(angle, 1, lightMatrix)
  return { azimuth: Math.atan2(-ray.y, ray.x), altitude: (altitude * Math.PI) / 180 }
}

/** Px that the relief rises for a px; below 0 it falls. */
export function bevelSteepness({ depth, direction }: Pick<BevelStyle, 'depth' | 'direction'>): number {
  return (depth / 100) * (direction === 'down' ? -1 : 1)
}

/** Towards the viewer in z. */
export function lightVector({ azimuth, altitude }: LightPlace): Vector3 {
  const flat = Math.cos(altitude)
  return [flat * Math.cos(azimuth), -flat * Math.sin(azimuth), Math.sin(altitude)]
}

/** How far the soft silhouette lies from the layer: a shadow falls away from the light. */
export function shadowOffset(
  { distance = 0, angle = 0 }: Partial<Pick<ShadowStyle, 'distance' | 'angle'>>,
  lightMatrix: Matrix2D,
): Point {
  const { x, y } = rayOf(angle, distance, lightMatrix)
  return { x: -x, y: -y }
}

/** How many times the silhouette lies over itself, which leaves less of its size soft. */
export function chokeOf({ spread }: Pick<GlowStyle, 'spread'>): number {
  return 100 / (100 - Math.min(MOST_SPREAD, spread))
}
