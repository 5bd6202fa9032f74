/** One coordinate of a cubic Bézier curve. */
export function bezierAt(t: number, start: number, leaving: number, arriving: number, end: number): number {
  const s = 1 - t
  return s * s * s * start + 3 * s * s * t * leaving + 3 * s * t * t * arriving + t * t * t * end
}
