export function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value))
}

export function clampUnit(value: number): number {
  return clamp(value, 0, 1)
}
