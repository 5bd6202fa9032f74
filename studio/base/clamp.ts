export function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value))
}

export function clampUnit(value: number): number {
  return clamp(value, 0, 1)
}

/** Into one round from 0 on, as an angle into 360 degrees. */
export function wrap(value: number, round: number): number {
  return ((value % round) + round) % round
}
