import { clamp } from '@/base/clamp'
import type { LiquifyPainting, LiquifyStroke } from '../records'

/** Along the height of the frame. */
const FIELD_CELLS = 64

/** A full brush turns by this angle at each point of its path. */
const TWIRL_RADIANS = 0.05
/** And it moves the picture by this share of the distance to its centre. */
const SWELL = 0.02
const RECONSTRUCTION = 0.05

/** Frame heights that a stored offset reaches. */
const LONGEST_OFFSET = 2
const NO_OFFSET = 32_767

/** A grid over the frame, border included, whose offsets tell where each node reads the picture. */
export interface LiquifyField {
  columns: number
  rows: number
  aspect: number
  /** In frame heights, x then y, row by row. */
  offsets: Float64Array
}

export interface PaintedField {
  painting: LiquifyPainting
  field: LiquifyField
}

type Place = readonly [x: number, y: number]

/** A painting that goes on where another one ended takes over its field. */
export function buildLiquifyField(painting: LiquifyPainting, earlier?: PaintedField): LiquifyField {
  const { aspect, strokes } = painting
  const columns = Math.max(2, Math.round(FIELD_CELLS * aspect) + 1)
  const rows = FIELD_CELLS + 1
  const known = earlier && continues(painting, earlier.painting) ? earlier : null
  const played = known?.painting.strokes ?? []
  const offsets = known ? known.field.offsets.slice() : new Float64Array(columns * rows * 2)
  const field: LiquifyField = { columns, rows, aspect, offsets }
  const moved = new Float64Array(offsets.length)
  for (const [at, stroke] of strokes.entries()) {
    const next = played[at]?.points.length ?? 0
    if (next === stroke.points.length) continue
    const path = stroke.points.map(([x, y]): Place => [x * aspect, y])
    path.forEach((center, index) => {
      if (index < next || (stroke.tool === 'warp' && index === 0)) return
      const previous = path[index - 1] ?? center
      const movement: Place = [center[0] - previous[0], center[1] - previous[1]]
      applyLiquifyStrokePoint(field, moved, stroke, center, movement)
    })
  }
  return field
}

/** The last stroke of the earlier one may have been under way. */
function continues({ aspect, strokes }: LiquifyPainting, earlier: LiquifyPainting): boolean {
  const last = earlier.strokes.length - 1
  return (
    aspect === earlier.aspect &&
    strokes.length > last &&
    earlier.strokes.every((stroke, at) => {
      const now = strokes[at]!
      const points = at === last ? now.points.slice(0, stroke.points.length) : now.points
      return JSON.stringify({ ...now, points }) === JSON.stringify(stroke)
    })
  )
}

/** One texel a node: x in red and green, y in blue and alpha, 16 bits each. */
export function encodeLiquifyField({ offsets }: LiquifyField): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(offsets.length * 2)
  offsets.forEach((offset, index) => {
    const stored = NO_OFFSET + Math.round(clamp(offset / LONGEST_OFFSET, -1, 1) * NO_OFFSET)
    data[index * 2] = stored >> 8
    data[index * 2 + 1] = stored & 255
  })
  return data
}

/** Visits the nodes under the brush; `moved` holds their new offsets until all have read the old ones. */
function applyLiquifyStrokePoint(
  field: LiquifyField,
  moved: Float64Array,
  { tool, size, pressure }: LiquifyStroke,
  center: Place,
  movement: Place,
): void {
  const { columns, rows, aspect, offsets } = field
  const nodesUnder = (place: number, length: number, count: number) => {
    const node = (at: number) => (at / length) * (count - 1)
    return [Math.max(0, Math.ceil(node(place - size))), Math.min(count - 1, Math.floor(node(place + size)))]
  }
  const [left, right] = nodesUnder(center[0], aspect, columns) as [number, number]
  const [top, bottom] = nodesUnder(center[1], 1, rows) as [number, number]
  for (let row = top; row <= bottom; row++) {
    const y = row / (rows - 1)
    for (let column = left; column <= right; column++) {
      const x = (column / (columns - 1)) * aspect
      const weight = liquifyFalloff(Math.hypot(x - center[0], y - center[1]), size) * (pressure / 100)
      const index = (row * columns + column) * 2
      if (weight === 0 || tool === 'reconstruct') {
        const kept = 1 - Math.min(RECONSTRUCTION * weight, 1)
        moved[index] = offsets[index]! * kept
        moved[index + 1] = offsets[index + 1]! * kept
        continue
      }
      const from = moveLiquifyPoint(tool, [x, y], center, movement, weight)
      moved[index] = from[0] - x + offsetAt(field, from, 0)
      moved[index + 1] = from[1] - y + offsetAt(field, from, 1)
    }
  }
  for (let row = top; row <= bottom; row++) {
    const start = (row * columns + left) * 2
    const end = (row * columns + right + 1) * 2
    if (start < end) offsets.set(moved.subarray(start, end), start)
  }
}

function liquifyFalloff(distance: number, radius: number): number {
  return distance < radius ? (1 - (distance / radius) ** 2) ** 2 : 0
}

/** Where the picture comes from that this tool brings to a place. */
function moveLiquifyPoint(
  tool: Exclude<LiquifyStroke['tool'], 'reconstruct'>,
  [x, y]: Place,
  [centerX, centerY]: Place,
  [movementX, movementY]: Place,
  weight: number,
): Place {
  const fromX = x - centerX
  const fromY = y - centerY
  switch (tool) {
    case 'warp':
      return [x - movementX * weight, y - movementY * weight]
    case 'pucker':
    case 'bloat': {
      const scale = 1 + (tool === 'pucker' ? SWELL : -SWELL) * weight
      return [centerX + fromX * scale, centerY + fromY * scale]
    }
    default: {
      const angle = (tool === 'twirlClockwise' ? -TWIRL_RADIANS : TWIRL_RADIANS) * weight
      const cosine = Math.cos(angle)
      const sine = Math.sin(angle)
      return [centerX + cosine * fromX - sine * fromY, centerY + sine * fromX + cosine * fromY]
    }
  }
}

function offsetAt({ columns, rows, aspect, offsets }: LiquifyField, [x, y]: Place, axis: 0 | 1): number {
  const column = clamp((x / aspect) * (columns - 1), 0, columns - 1)
  const row = clamp(y * (rows - 1), 0, rows - 1)
  const left = Math.min(Math.floor(column), columns - 2)
  const top = Math.min(Math.floor(row), rows - 2)
  const [across, down] = [column - left, row - top]
  const node = (top * columns + left) * 2 + axis
  const below = node + columns * 2
  const upper = offsets[node]! * (1 - across) + offsets[node + 2]! * across
  const lower = offsets[below]! * (1 - across) + offsets[below + 2]! * across
  return upper * (1 - down) + lower * down
}
