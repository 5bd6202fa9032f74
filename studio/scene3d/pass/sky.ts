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
    ...{ horizon: [0.32, 0.33, 0.36], zenith: [0.62, 0.63, 0.66], ground: [0.12, 0.12, 0.13] },
    glows: [
      { direction: toward(-0.6, 0.7, 0.6), color: [5, 4.9, 4.7], cosine: 0.93, softness: 0.05 },
      { direction: toward(0.9, 0.35, 0.3), color: [1.8, 1.9, 2.1], cosine: 0.92, softness: 0.06 },
      { direction: toward(0.1, 0.5, -1), color: [2.4, 2.4, 2.4], cosine: 0.95, softness: 0.04 },
    ],
  },
  daylight: {
    ...{ horizon: [0.72, 0.82, 0.95], zenith: [0.18, 0.38, 0.85], ground: [0.22, 0.2, 0.17] },
    glows: [{ direction: toward(0.4, 0.8, 0.45), color: [40, 38, 34], cosine: 0.996, softness: 0.003 }],
  },
  sunset: {
    ...{ horizon: [1.1, 0.5, 0.2], zenith: [0.12, 0.14, 0.34], ground: [0.1, 0.07, 0.06] },
    glows: [
      { direction: toward(-0.8, 0.08, -0.6), color: [26, 11, 3.5], cosine: 0.994, softness: 0.005 },
      { direction: toward(-0.8, 0.05, -0.6), color: [1.6, 0.6, 0.15], cosine: 0.7, softness: 0.3 },
    ],
  },
}

export function skyColor(preset: SkyPreset, direction: Vector3): Vector3 {
  const { horizon, zenith, ground, glows } = SKIES[preset]
  const [, y] = direction
  const base = y >= 0 ? blend(horizon, zenith, Math.sqrt(y)) : blend(horizon, ground, Math.min(1, -4 * y))
  return glows.reduce((color, glow) => {
    const share = (dot3(direction, glow.direction) - glow.cosine + glow.softness) / glow.softness
    return add3(color, scale3(glow.color, Math.min(1, Math.max(0, share))))
  }, base)
}

function blend(from: Vector3, to: Vector3, share: number): Vector3 {
  return add3(scale3(from, 1 - share), scale3(to, share))
}
