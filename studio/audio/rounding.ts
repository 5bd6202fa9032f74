/**
 * Rounds to one or three decimals; halves go up, so -0.25 gives -0.2.
 */
export function toTenths(value: number): number {
  return Math.round(value * 10) / 10
}

/** Of seconds. */
export function toMilliseconds(seconds: number): number {
  return Math.round(seconds * 1000) / 1000
}
