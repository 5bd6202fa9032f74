/*
 * Computes the linear light colour that a sky preset sends from a direction. A gradient by height
 * gives the base, and the glows of the preset are added to it as soft round spots, so a result may
 * go far above 1. Directions have to be of unit length, as height and the angle to a glow are read
 * straight from their components.
 */
import type { Vector3 } from '@/base/matrix4'
import { add3, dot3, normalize3, scale3 } from '../math/vectors'

export type SkyPreset = 'studio' | 'daylight' | 'sunset'

/** Light from all around, in linear colours; y grows up. */
interface Sky {
  horizon: Vector3
  zenith: Vector3
  ground: Vector3
  glows: readonly { direction: Vector3; color: Vector3; cosine: number; softness: number }[]
}

const toward = (x: number, y: number, z: number) => normalize3([x, y, z])!

const SKIES: Record<SkyPreset, Sky> = {
  studio: {
    // From the front the key light keeps a colour as it is; the sides of a turned box differ.
    horizon: [0.25, 0.26, 0.28],
    zenith: [0.41, 0.42, 0.44],
    ground: [0.12, 0.12, 0.13],
    glows: [
      { direction: toward(0.5, 0.6, 0.9), color: [4.7, 4.6, 4.4], cosine: 0.93, softness: 0.05 },
      { direction: toward(-0.9, 0.35, 0.3), color: [0.65, 0.7, 0.8], cosine: 0.92, softness: 0.06 },
      { direction: toward(0.1, 0.5, -1), color: [2.4, 2.4, 2.4], cosine: 0.95, softness: 0.04 },
    ],
  },
  daylight: {
    horizon: [0.72, 0.82, 0.95],
    zenith: [0.18, 0.38, 0.85],
    ground: [0.22, 0.2, 0.17],
    glows: [{ direction: toward(0.4, 0.8, 0.45), color: [40, 38, 34], cosine: 0.996, softness: 0.003 }],
  },
  sunset: {
    horizon: [1.1, 0.5, 0.2],
    zenith: [0.12, 0.14, 0.34],
    ground: [0.1, 0.07, 0.06],
    glows: [
      { direction: toward(-0.8, 0.08, -0.6), color: [26, 11, 3.5], cosine: 0.994, softness: 0.005 },
      { direction: toward(-0.8, 0.05, -0.6), color: [1.6, 0.6, 0.15], cosine: 0.7, softness: 0.3 },
    ],
  },
}

export function skyColor(preset: SkyPreset, direction: Vector3): Vector3 {
  const { horizon, zenith, ground, glows } = SKIES[preset]
  const [, y] = direction
  // The square root leaves the horizon fast: y = 0.25 is already half way to the zenith. Downwards
  // the ground colour is reached at y = -0.25 and stays from there on.
  const base = y >= 0 ? blend(horizon, zenith, Math.sqrt(y)) : blend(horizon, ground, Math.min(1, -4 * y))
  return glows.reduce((color, glow) => {
    // Rises from 0 at cosine - softness to 1 at cosine. With 0.93 and 0.05 the glow begins at
    // 0.88, and a cosine of 0.905 gives half of it.
    const share = (dot3(direction, glow.direction) - glow.cosine + glow.softness) / glow.softness
    return add3(color, scale3(glow.color, Math.min(1, Math.max(0, share))))
  }, base)
}

function blend(from: Vector3, to: Vector3, share: number): Vector3 {
  return add3(scale3(from, 1 - share), scale3(to, share))
}
