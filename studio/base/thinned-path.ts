/**
 * Of the points from `first` to `last` those, by their indices, without which another one would stray further than the
 * tolerance from the way between its neighbours.
 */
export function thinPath(
  [first, last]: readonly [first: number, last: number],
  tolerance: number,
  strayOf: (index: number, from: number, to: number) => number,
): number[] {
  const kept = new Set([first, last])
  const spans: [number, number][] = [[first, last]]
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span
    let [farthest, most] = [from, tolerance]
    for (let index = from + 1; index < to; index++) {
      const stray = strayOf(index, from, to)
      if (stray > most) [farthest, most] = [index, stray]
    }
    if (farthest === from) continue
    kept.add(farthest)
    spans.push([from, farthest], [farthest, to])
  }
  return [...kept].sort((a, b) => a - b)
}
