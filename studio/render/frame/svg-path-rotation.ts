/*
 * Turns SVG path data by reading it command by command and writing each one anew. The current
 * point and the start of the subpath are kept unturned, since relative commands build on them;
 * points are turned only as they are written.
 */
import { placePoint, radians } from '@/animation/values/box-matrix'
import type { Point } from '@/base/geometry'

/** Numbers that each command takes at a time. */
const ARGUMENT_COUNTS: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7, Z: 0 }

/**
 * The letter e is no command, so an exponent as in 1.5e1 stays with its numbers.
 */
const COMMANDS = /([MLHVCSQTAZ])([^MLHVCSQTAZ]*)/gi
const NUMBERS = /[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi

/** The same path turned about a point; all its commands come out absolute. */
export function rotateSvgPath(pathData: string, degrees: number, centerX: number, centerY: number): string {
  if (!degrees) return pathData
  const angle = radians(degrees)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // The shifts e and f keep the centre itself in place.
  const matrix = {
    ...{ a: cos, b: sin, c: -sin, d: cos },
    e: centerX - cos * centerX + sin * centerY,
    f: centerY - sin * centerX - cos * centerY,
  }
  const written: string[] = []
  const write = (letter: string, ...points: Point[]) => {
    const places = points.map((point) => placePoint(matrix, point))
    written.push([letter, ...places.flatMap(({ x, y }) => [x, y])].join(' '))
  }
  let current: Point = { x: centerX, y: centerY }
  let start = current

  for (const [, letter = '', rest = ''] of pathData.matchAll(COMMANDS)) {
    const command = letter.toUpperCase()
    const isRelative = letter !== command
    const values = (rest.match(NUMBERS) ?? []).map(Number)
    const count = ARGUMENT_COUNTS[command]!
    if (command === 'Z') {
      written.push('Z')
      current = start
    }
    // Z takes no numbers and would loop forever without the first check. An incomplete last group
    // is dropped.
    for (let at = 0; count > 0 && at + count <= values.length; at += count) {
      const group = values.slice(at, at + count)
      const from = isRelative ? current : { x: 0, y: 0 }
      const pointAt = (index: number): Point => ({ x: from.x + group[index]!, y: from.y + group[index + 1]! })
      if (command === 'H') {
        current = { x: from.x + group[0]!, y: current.y }
        // Once turned, the line is generally no longer horizontal, so H cannot express it.
        write('L', current)
      } else if (command === 'V') {
        current = { x: current.x, y: from.y + group[0]! }
        write('L', current)
      } else if (command === 'A') {
        current = pointAt(5)
        const [radiusX, radiusY, turn, large, sweep] = group
        const { x, y } = placePoint(matrix, current)
        // The radii stay and the axis turns along: 30 degrees become 120 after a quarter turn.
        written.push(['A', radiusX, radiusY, (turn! + degrees) % 360, large, sweep, x, y].join(' '))
      } else {
        // All points of a relative group count from where it began, so `current` moves only
        // afterwards.
        const points = Array.from({ length: count / 2 }, (_, index) => pointAt(index * 2))
        current = points.at(-1)!
        if (command === 'M' && at === 0) start = current
        write(command === 'M' && at > 0 ? 'L' : command, ...points)
      }
    }
  }
  return written.join(' ')
}
