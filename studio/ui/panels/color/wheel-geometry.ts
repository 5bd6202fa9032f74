import type { Point } from '@/base/geometry'

export interface WheelTint {
  /** Degrees. */
  hue: number
  /** 0 to 1. */
  amount: number
}

/** Where red lies, counter-clockwise from the right: as on the vectorscope. */
const RED_ANGLE = 104

/** The puck from the middle of a wheel with radius 1, y down. */
export function puckOfTint({ hue, amount }: WheelTint): Point {
  const angle = ((hue + RED_ANGLE) * Math.PI) / 180
  return { x: amount * Math.cos(angle), y: -amount * Math.sin(angle) }
}

/** A puck beyond the rim stays on it. In the middle the hue is kept. */
export function tintOfPuck({ x, y }: Point, hue: number): WheelTint {
  const amount = Math.min(1, Math.round(1000 * Math.hypot(x, y)) / 1000)
  if (amount === 0) return { hue, amount }
  const angle = (Math.atan2(-y, x) * 180) / Math.PI - RED_ANGLE
  return { hue: Math.round(10 * ((angle + 720) % 360)) / 10, amount }
}
