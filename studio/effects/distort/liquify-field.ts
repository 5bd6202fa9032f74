import { clampNumber } from '../packing'
import type { LiquifyPainting, LiquifyStroke } from '../records'

/** Along the shorter side of the frame. */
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

type Place = readonly [x: number, y: number]

export function buildLiquifyField({ aspect, strokes }: LiquifyPainting): LiquifyField {
  const columns = Math.round(FIELD_CELLS * Math.max(aspect, 1)) + 1
  const rows = Math.round(FIELD_CELLS * Math.max(1 / aspect, 1)) + 1
  const field: LiquifyField = { columns, rows, aspect, offsets: new Float64Array(columns * rows * 2) }
  const before = { ...field, offsets: field.offsets.slice() }
  for (const stroke of strokes) {
    const path = stroke.points.map(([x, y]): Place => [x * aspect, y])
    path.forEach((center, index) => {
      if (stroke.tool === 'warp' && index === 0) return
      const previous = path[index - 1] ?? center
      before.offsets.set(field.offsets)
      applyLiquifyStrokePoint(field, before, stroke, center, [
        center[0] - previous[0],
        center[1] - previous[1],
      ])
    })
  }
  return field
}

/** One texel a node: x in red and green, y in blue and alpha, 16 bits each. */
export function encodeLiquifyField({ offsets }: LiquifyField): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(offsets.length * 2)
  offsets.forEach((offset, index) => {
    const stored = NO_OFFSET + Math.round(clampNumber(offset / LONGEST_OFFSET, -1, 1) * NO_OFFSET)
    data[index * 2] = stored >> 8
    data[index * 2 + 1] = stored & 255
  })
  return data
}

function applyLiquifyStrokePoint(
  field: LiquifyField,
  before: LiquifyField,
  { tool, size, pressure }: LiquifyStroke,
  center: Place,
  movement: Place,
): void {
  const { columns, rows, aspect, offsets } = field
  for (let row = 0; row < rows; row++) {
    const y = row / (rows - 1)
    if (Math.abs(y - center[1]) >= size) continue
    for (let column = 0; column < columns; column++) {
      const x = (column / (columns - 1)) * aspect
      const weight = liquifyFalloff(Math.hypot(x - center[0], y - center[1]), size) * (pressure / 100)
      if (weight === 0) continue
      const index = (row * columns + column) * 2
      if (tool === 'reconstruct') {
        const kept = 1 - Math.min(RECONSTRUCTION * weight, 1)
        offsets[index] = before.offsets[index]! * kept
        offsets[index + 1] = before.offsets[index + 1]! * kept
        continue
      }
      const moved = moveLiquifyPoint(tool, [x, y], center, movement, weight)
      offsets[index] = moved[0] - x + offsetAt(before, moved, 0)
      offsets[index + 1] = moved[1] - y + offsetAt(before, moved, 1)
    }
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

/** Through cubic curves: straight lines between the nodes would blur the field with every point of a stroke. */
function offsetAt({ columns, rows, aspect, offsets }: LiquifyField, [x, y]: Place, axis: 0 | 1): number {
  const column = clampNumber((x / aspect) * (columns - 1), 0, columns - 1)
  const row = clampNumber(y * (rows - 1), 0, rows - 1)
  const left = Math.min(Math.floor(column), columns - 2)
  const top = Math.min(Math.floor(row), rows - 2)
  let sum = 0
  for (let down = -1; down <= 2; down++) {
    const start = clampNumber(top + down, 0, rows - 1) * columns
    let line = 0
    for (let across = -1; across <= 2; across++) {
      const node = start + clampNumber(left + across, 0, columns - 1)
      line += offsets[node * 2 + axis]! * cubicWeight(column - left - across)
    }
    sum += line * cubicWeight(row - top - down)
  }
  return sum
}

/** The part that a point has in a Catmull-Rom curve at this distance from it. */
function cubicWeight(distance: number): number {
  const t = Math.abs(distance)
  if (t >= 2) return 0
  return t < 1 ? (1.5 * t - 2.5) * t * t + 1 : ((2.5 - 0.5 * t) * t - 4) * t + 2
}
