import type { TimelineItem } from '@/document/records'

/** Whether two records of a layer differ at most in where it stands on the canvas. */
export function sameItemExceptPosition(a: TimelineItem, b: TimelineItem): boolean {
  if (a === b) return true
  const { transform: before, ...own } = a
  const { transform: after, ...other } = b
  if (!haveSameValues(own, other)) return false
  if (!before || !after) return before === after
  const { x: _x, y: _y, ...shape } = before
  const { x: _otherX, y: _otherY, ...otherShape } = after
  return haveSameValues(shape, otherShape)
}

function haveSameValues(a: object, b: object): boolean {
  const names = new Set([...Object.keys(a), ...Object.keys(b)])
  return [...names].every((name) => a[name as keyof typeof a] === b[name as keyof typeof b])
}
