import polygonClipping, { type Ring as ClipRing, type MultiPolygon, type Polygon } from 'polygon-clipping'
import type { Ring } from './outline'

/** An outline, then its holes; the outline runs clockwise on the screen and the holes the other way. */
export type SolidPolygon = readonly Ring[]

export type FillRule = 'nonzero' | 'evenodd'

/** Points closer than this are one. px. */
const SAME_POINT = 1e-4

/** The first area without the second; null when they are too tangled. */
export function subtractPolygons(
  area: readonly SolidPolygon[],
  cut: readonly SolidPolygon[],
): SolidPolygon[] | null {
  const clipped = (polygons: readonly SolidPolygon[]) => polygons.map((rings) => rings.map(toClip))
  try {
    return fromClip(polygonClipping.difference(clipped(area), clipped(cut)))
  } catch {
    return null
  }
}

/** The filled area as polygons that touch nowhere; null when it is too tangled. */
export function fillRings(rings: readonly Ring[], rule: FillRule): SolidPolygon[] | null {
  const real = rings.map(cleanRing).filter((ring) => ring.length >= 3)
  const [first, ...others] = real.map(toClip)
  if (!first) return []
  if (others.length === 0 && isSimple(real[0]!)) return [[turned(real[0]!, 1)]]
  try {
    const filled =
      rule === 'evenodd'
        ? polygonClipping.xor([first], ...others.map((ring): Polygon => [ring]))
        : polygonClipping.union([toClip(bridgeRings(real))])
    return fromClip(filled)
  } catch {
    return null
  }
}

/** Positive for rings that run clockwise on the screen. */
export function signedArea(ring: Ring): number {
  return (
    ring.reduce((sum, { x, y }, at) => {
      const next = ring[(at + 1) % ring.length]!
      return sum + x * next.y - next.x * y
    }, 0) / 2
  )
}

/** One ring that visits all others and returns the same ways, so that their turns add up. */
function bridgeRings(rings: readonly Ring[]): Ring {
  const starts = rings
    .map((ring) => {
      const leftmost = ring.reduce((best, { x, y }, at) => {
        const held = ring[best]!
        return x < held.x || (x === held.x && y < held.y) ? at : best
      }, 0)
      return [...ring.slice(leftmost), ...ring.slice(0, leftmost)]
    })
    .sort((a, b) => a[0]!.x - b[0]!.x)
  const there = starts.flatMap((ring) => [...ring, ring[0]!])
  const back = starts.slice(1, -1).map((ring) => ring[0]!)
  return [...there, ...back.reverse()]
}

function cleanRing(ring: Ring): Ring {
  return ring.filter((point, at) => {
    const previous = ring[(at + ring.length - 1) % ring.length]!
    return Math.hypot(point.x - previous.x, point.y - previous.y) > SAME_POINT
  })
}

/** No two of its edges cross or touch. */
function isSimple(ring: Ring): boolean {
  const side = (a: Ring[number], b: Ring[number], c: Ring[number]) =>
    Math.sign((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x))
  const count = ring.length
  for (let first = 0; first < count; first++) {
    const [a, b] = [ring[first]!, ring[(first + 1) % count]!]
    for (let second = first + 2; second < count; second++) {
      if (first === 0 && second === count - 1) continue
      const [c, d] = [ring[second]!, ring[(second + 1) % count]!]
      if (side(a, b, c) * side(a, b, d) <= 0 && side(c, d, a) * side(c, d, b) <= 0) return false
    }
  }
  return true
}

function toClip(ring: Ring): ClipRing {
  return ring.map(({ x, y }) => [x, y])
}

function fromClip(polygons: MultiPolygon): SolidPolygon[] {
  return polygons.map((rings) =>
    rings.map((ring, at) =>
      turned(
        // The library closes its rings.
        cleanRing(ring.slice(0, -1).map(([x, y]) => ({ x, y }))),
        at === 0 ? 1 : -1,
      ),
    ),
  )
}

function turned(ring: Ring, direction: 1 | -1): Ring {
  return Math.sign(signedArea(ring)) === direction ? ring : [...ring].reverse()
}
