import type { DrivenValue } from '../records'

type Axis = 'x' | 'y'

/** A number counts for both axes. */
export function axisAmount(amount: DrivenValue, axis: Axis): number {
  return typeof amount === 'number' ? amount : amount[axis]
}

/** The value with each of its numbers changed; a plain number counts as x. */
export function mapAxes(value: DrivenValue, change: (component: number, axis: Axis) => number): DrivenValue {
  return typeof value === 'number' ? change(value, 'x') : { x: change(value.x, 'x'), y: change(value.y, 'y') }
}

export function isDrivenValue(value: unknown): value is DrivenValue {
  if (typeof value === 'number') return Number.isFinite(value)
  if (typeof value !== 'object' || value === null) return false
  const { x, y } = value as Partial<Record<Axis, unknown>>
  return Number.isFinite(x) && Number.isFinite(y)
}

export function isSameShape(a: DrivenValue, b: DrivenValue): boolean {
  return typeof a === typeof b
}
