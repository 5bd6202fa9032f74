import earcut from 'earcut'
import { type Point, signedArea } from '@/base/geometry'

/**
 * Corners by their place in the rings, clockwise on the screen. Each edge of the rings belongs to one triangle more
 * than its reverse, also where points have met or lie on a line, so that the walls close with the cap.
 */
export function capTriangles(rings: readonly (readonly Point[])[]): number[] {
  const points = rings.flat()
  const holes: number[] = []
  let count = 0
  for (const ring of rings.slice(0, -1)) {
    count += ring.length
    holes.push(count)
  }
  const triangles = earcut(
    points.flatMap(({ x, y }) => [x, y]),
    holes,
  )
  const cornersAt = (at: number) => triangles.slice(at, at + 3) as [number, number, number]
  let area = 0
  for (let at = 0; at < triangles.length; at += 3)
    area += signedArea(cornersAt(at).map((corner) => points[corner]!))
  if (area < 0) triangles.reverse()

  const open = new OpenEdges()
  let start = 0
  for (const { length } of rings) {
    for (let at = 0; at < length; at++) open.add(start + at, start + ((at + 1) % length))
    start += length
  }
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = cornersAt(at)
    open.add(b, a)
    open.add(c, b)
    open.add(a, c)
  }
  for (const [first, ...loop] of open.loops()) {
    for (let at = 0; at + 1 < loop.length; at++) triangles.push(first!, loop[at]!, loop[at + 1]!)
  }
  return triangles
}

/** Edges that still need a triangle; one and its reverse need none. */
class OpenEdges {
  private readonly ends = new Map<number, number[]>()

  add(from: number, to: number): void {
    const back = this.ends.get(to)
    const met = back?.indexOf(from) ?? -1
    if (back && met >= 0) {
      back.splice(met, 1)
      return
    }
    const held = this.ends.get(from)
    if (held) held.push(to)
    else this.ends.set(from, [to])
  }

  /** As many edges leave a corner as arrive there, so that every way comes back. */
  *loops(): Generator<number[]> {
    for (const [first, ends] of this.ends) {
      const way = [first]
      while (way.length > 1 || ends.length > 0) {
        const next = this.ends.get(way.at(-1)!)!.pop()!
        const met = way.indexOf(next)
        if (met < 0) way.push(next)
        else {
          yield way.slice(met)
          way.length = met + 1
        }
      }
    }
  }
}
