import { type Point, signedArea } from '@/base/geometry'
import type { FontRequest, GlyphCommand } from '../records'
import { type FaceSource, weightWithin } from './face-sources'

/** How far browsers slant and grow the letters of a face that lacks the asked italics or boldness. */
export interface Synthesis {
  /** Across for each unit up. */
  slant: number
  /** On every side, of the font's size. */
  growth: number
}

const SLANT = 1 / 4
const GROWTH = 1 / 64
const LEAST_BOLD = 600
/** Of the growth: where an edge turns back on itself, its corner would run away. */
const LONGEST_CORNER = 4

export function synthesisFor(face: FaceSource, { weight, style }: FontRequest): Synthesis {
  return {
    slant: style === 'italic' && face.style === 'normal' ? SLANT : 0,
    growth: weight >= LEAST_BOLD && weightWithin(face, weight) < LEAST_BOLD ? GROWTH : 0,
  }
}

/** Lengths in units of the font, where y grows upwards. */
export function synthesizeOutline(
  commands: readonly GlyphCommand[],
  { slant, growth }: Synthesis,
  unitsPerEm: number,
): readonly GlyphCommand[] {
  if (slant === 0 && growth === 0) return commands
  const contours = contoursOf(commands)
  const rings = contours.map((contour) => contour.flatMap(pointsOf))
  // Outer contours run around the larger area, holes the other way.
  const outwards = Math.sign(rings.reduce((sum, ring) => sum + signedArea(ring), 0))
  const by = outwards * growth * unitsPerEm
  return contours.flatMap((contour, at) => {
    const moved = rings[at]!.map((point, index) => {
      const { x, y } = by === 0 ? point : pushOut(rings[at]!, index, by)
      return { x: x + slant * y, y }
    })
    return contour.map((command) => withPoints(command, moved.splice(0, pointsOf(command).length)))
  })
}

function contoursOf(commands: readonly GlyphCommand[]): GlyphCommand[][] {
  const contours: GlyphCommand[][] = []
  for (const command of commands) {
    if (command.type === 'M' || contours.length === 0) contours.push([])
    contours.at(-1)!.push(command)
  }
  return contours
}

/** Handles before the point that they lead to. */
function pointsOf(command: GlyphCommand): Point[] {
  const points: Point[] = []
  if ('x1' in command) points.push({ x: command.x1, y: command.y1 })
  if ('x2' in command) points.push({ x: command.x2, y: command.y2 })
  if ('x' in command) points.push({ x: command.x, y: command.y })
  return points
}

function withPoints(command: GlyphCommand, points: readonly Point[]): GlyphCommand {
  const [first, second, third] = points
  if (command.type === 'C') {
    return { type: 'C', x1: first!.x, y1: first!.y, x2: second!.x, y2: second!.y, ...third! }
  }
  if (command.type === 'Q') return { type: 'Q', x1: first!.x, y1: first!.y, ...second! }
  return { ...command, ...first }
}

/** To the right of the way that the ring runs, so far that its edges lie `by` further out. */
function pushOut(ring: readonly Point[], index: number, by: number): Point {
  const point = ring[index]!
  const before = directionTo(ring, index, -1)
  const after = directionTo(ring, index, 1)
  const [inX, inY, outX, outY] = [-before.x, -before.y, after.x, after.y]
  const turn = Math.max(2 / LONGEST_CORNER ** 2, 1 + inX * outX + inY * outY)
  return { x: point.x + ((inY + outY) * by) / turn, y: point.y - ((inX + outX) * by) / turn }
}

/** Towards the next point that lies elsewhere; none for a ring that is a point. */
function directionTo(ring: readonly Point[], index: number, step: 1 | -1): Point {
  const { x, y } = ring[index]!
  for (let away = 1; away < ring.length; away++) {
    const other = ring[(index + step * away + ring.length) % ring.length]!
    const distance = Math.hypot(other.x - x, other.y - y)
    if (distance > 0) return { x: (other.x - x) / distance, y: (other.y - y) / distance }
  }
  return { x: 0, y: 0 }
}
