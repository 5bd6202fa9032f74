/**
 * Rounds by scaling to whole numbers; halves go up, so `toTenths(-0.25)` is -0.2.
 */
export function toTenths(value: number): number {
  return Math.round(value * 10) / 10
}

export function toHundredths(value: number): number {
  return Math.round(value * 100) / 100
}

export function toThousandths(value: number): number {
  return Math.round(value * 1000) / 1000
}
