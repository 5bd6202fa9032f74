import type { GreyPicture } from '../tracking/grey-picture'

/** How the picture moved from one sample to the next: shares of its width and height, right and down. */
export interface CameraStep {
  dx: number
  dy: number
  scale: number
  /** Mean difference of grey, 0 to 255. */
  error: number
}

const COLUMNS = 8
const ROWS = 6
const REACH = 4
const ZOOMS = [0.98, 1.02]
/** A zoom is taken only when it fits clearly better. */
const ZOOM_GAIN = 0.97
/** Shares of the picture a second. */
const PAN_SPEED = 0.03
/** Of the size, as a logarithm, a second. */
const ZOOM_SPEED = 0.025
/** Spread of the steps, as a share of the picture. */
const SHAKE = 0.006

/** The detail of the sharper parts of a picture. */
export function frameSharpness({ width, height, values }: GreyPicture): number {
  const cells = Array.from({ length: COLUMNS * ROWS }, () => ({ sum: 0, squares: 0, count: 0 }))
  for (let y = 1; y < height - 1; y++) {
    const row = Math.floor((y * ROWS) / height) * COLUMNS
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x
      const around = values[at - 1]! + values[at + 1]! + values[at - width]! + values[at + width]!
      const edge = (around - 4 * values[at]!) / 255
      const cell = cells[row + Math.floor((x * COLUMNS) / width)]!
      cell.sum += edge
      cell.squares += edge * edge
      cell.count++
    }
  }
  const details = cells
    .filter(({ count }) => count > 0)
    .map(({ sum, squares, count }) => (squares / count - (sum / count) ** 2) * 1000)
    .sort((a, b) => a - b)
  return details[Math.floor(0.9 * details.length)] ?? 0
}

export function estimateCameraStep(previous: GreyPicture, next: GreyPicture): CameraStep {
  const coarse = bestShift(halve(previous), halve(next), { dx: 0, dy: 0 }, REACH)
  const fine = bestShift(previous, next, { dx: 2 * coarse.dx, dy: 2 * coarse.dy }, 1)
  const { dx, dy } = fine
  const at = (x: number, y: number) => difference(previous, next, x, y, 1)
  let best = { scale: 1, error: fine.error }
  for (const scale of ZOOMS) {
    const error = difference(previous, next, dx, dy, scale)
    if (error < ZOOM_GAIN * best.error) best = { scale, error }
  }
  return {
    ...best,
    dx: (dx + vertex(at(dx - 1, dy), fine.error, at(dx + 1, dy))) / previous.width,
    dy: (dy + vertex(at(dx, dy - 1), fine.error, at(dx, dy + 1))) / previous.height,
  }
}

/** What the camera does, in a film maker's words; the picture moves against it. */
export function describeCameraMotion(steps: readonly CameraStep[], secondsApart: number): string {
  const seconds = steps.length * secondsApart
  const total = (read: (step: CameraStep) => number) => steps.reduce((sum, step) => sum + read(step), 0)
  const [across, down] = [total(({ dx }) => dx), total(({ dy }) => dy)]
  const zoom = total(({ scale }) => Math.log(scale))
  const shake = Math.max(spread(steps.map(({ dx }) => dx)), spread(steps.map(({ dy }) => dy)))
  const words = [
    ...(Math.abs(across) >= PAN_SPEED * seconds ? [across < 0 ? 'pan right' : 'pan left'] : []),
    ...(Math.abs(down) >= PAN_SPEED * seconds ? [down < 0 ? 'tilt down' : 'tilt up'] : []),
    ...(Math.abs(zoom) >= ZOOM_SPEED * seconds ? [zoom > 0 ? 'push in' : 'pull out'] : []),
    ...(steps.length >= 3 && shake >= SHAKE ? ['handheld'] : []),
  ]
  return steps.length > 0 && words.length > 0 ? words.join(', ') : 'static'
}

function bestShift(
  previous: GreyPicture,
  next: GreyPicture,
  centre: { dx: number; dy: number },
  reach: number,
): { dx: number; dy: number; error: number } {
  // Where every shift fits, as on a black picture, nothing moves.
  let best = { ...centre, error: difference(previous, next, centre.dx, centre.dy, 1) }
  for (let dy = centre.dy - reach; dy <= centre.dy + reach; dy++) {
    for (let dx = centre.dx - reach; dx <= centre.dx + reach; dx++) {
      const error = difference(previous, next, dx, dy, 1)
      if (error < best.error) best = { dx, dy, error }
    }
  }
  return best
}

/** Infinite where less than a third of the picture shows in both. */
function difference(previous: GreyPicture, next: GreyPicture, dx: number, dy: number, scale: number): number {
  const { width, height, values } = previous
  let sum = 0
  let count = 0
  for (let y = 2; y < height - 2; y++) {
    const row = Math.round(height / 2 + (y - height / 2) * scale + dy)
    if (row < 0 || row >= height) continue
    for (let x = 2; x < width - 2; x++) {
      const column = Math.round(width / 2 + (x - width / 2) * scale + dx)
      if (column < 0 || column >= width) continue
      sum += Math.abs(values[y * width + x]! - next.values[row * width + column]!)
      count++
    }
  }
  return count > (width * height) / 3 ? sum / count : Number.POSITIVE_INFINITY
}

function halve({ width, height, values }: GreyPicture): GreyPicture {
  const half = { width: Math.floor(width / 2), height: Math.floor(height / 2) }
  const halved = Float32Array.from({ length: half.width * half.height }, (_, pixel) => {
    const at = 2 * Math.floor(pixel / half.width) * width + 2 * (pixel % half.width)
    return (values[at]! + values[at + 1]! + values[at + width]! + values[at + width + 1]!) / 4
  })
  return { ...half, values: halved }
}

/** Where a parabola through three neighbours has its lowest point. */
function vertex(left: number, middle: number, right: number): number {
  const bend = left - 2 * middle + right
  if (!Number.isFinite(bend) || bend <= 0) return 0
  return Math.max(-0.5, Math.min(0.5, (left - right) / (2 * bend)))
}

function spread(values: readonly number[]): number {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length)
}
