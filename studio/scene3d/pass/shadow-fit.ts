import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { add3, cross3, dot3, length3, normalize3, scale3, subtract3 } from '../math/vectors'

export interface DirectionalFit {
  /** Where the light's camera stands, looking along the light. */
  eye: Vector3
  up: Vector3
  halfSize: number
  near: number
  far: number
  /** Of the shadow map, in units of the scene. */
  texel: number
}

/** The smallest box along the light that holds the points, in steps of its texels so that shadows stand still. */
export function fitDirectionalShadow(
  points: readonly Vector3[],
  direction: Vector3,
  mapSize: number,
): DirectionalFit {
  const along = normalize3(direction) ?? [0, 0, -1]
  const upright: Vector3 = Math.abs(along[1]) > 0.99 ? [0, 0, 1] : [0, 1, 0]
  const across = normalize3(cross3(upright, scale3(along, -1)))!
  const up = cross3(scale3(along, -1), across)
  const [u, v, w] = mapTuple([across, up, along], (axis) => extentAlong(points, axis))
  const widest = Math.max(u.length, v.length)
  const halfSize = Math.ceil((widest / 2) * 1.02) + 1
  const texel = (2 * halfSize) / mapSize
  const snapped = ({ start, length }: Extent) => Math.round((start + length / 2) / texel) * texel
  const margin = Math.max(8 * texel, 0.05 * w.length)
  const eye = add3(add3(scale3(across, snapped(u)), scale3(up, snapped(v))), scale3(along, w.start - margin))
  return { eye, up, halfSize, near: margin / 2, far: w.length + 2 * margin, texel }
}

/** How far the points lie from a lamp, nearest and farthest. */
export function shadowReach(points: readonly Vector3[], lamp: Vector3): { near: number; far: number } {
  const distances = points.map((point) => length3(subtract3(point, lamp)))
  const far = Math.max(1, ...distances) * 1.05
  return { near: Math.max(far / 1000, Math.min(far, ...distances) * 0.5), far }
}

interface Extent {
  start: number
  length: number
}

function extentAlong(points: readonly Vector3[], axis: Vector3): Extent {
  if (points.length === 0) return { start: 0, length: 0 }
  const places = points.map((point) => dot3(point, axis))
  const start = Math.min(...places)
  return { start, length: Math.max(...places) - start }
}
