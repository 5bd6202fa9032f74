import type { Matrix4, Vector3 } from '@/base/matrix4'
import type { TimelineItem } from '@/document/records'
import { lookAt, turnOfAxes } from './layer-model'
import { cross3, length3, normalize3, subtract3 } from './vectors'

/** Frames between two looks at the path. */
const STEP = 0.5
const FARTHEST = 4096
/** px. */
const STANDS_STILL = 1e-4

/**
 * Turns along the path at a frame: cameras and lights look ahead, other layers keep their right side ahead, as flat
 * ones do. Null when the layer never moves.
 */
export function orientationAlongPath(
  item: TimelineItem,
  frame: number,
  positionAt: (frame: number) => Vector3,
): Matrix4 | null {
  const direction = pathDirection(frame, positionAt)
  if (!direction) return null
  if (item.type === 'camera' || item.type === 'light') return lookAt([0, 0, 0], direction)
  const forward = normalize3(cross3(direction, [0, 1, 0])) ?? [0, 0, 1]
  return turnOfAxes(direction, cross3(forward, direction), forward)
}

/** While a layer rests it keeps the direction in which it came, else that in which it will go. */
function pathDirection(frame: number, positionAt: (frame: number) => Vector3): Vector3 | null {
  const here = positionAt(frame)
  const ahead = subtract3(positionAt(frame + STEP), here)
  if (length3(ahead) > STANDS_STILL) return normalize3(ahead)
  for (const towards of [-1, 1]) {
    const from = frame + towards * restLength(frame, here, towards, positionAt)
    const moved = subtract3(positionAt(from + towards * STEP), positionAt(from))
    if (length3(moved) > STANDS_STILL) return normalize3(towards < 0 ? subtract3([0, 0, 0], moved) : moved)
  }
  return null
}

/** Frames for which the layer stays where it is; halves the gap between rest and motion. */
function restLength(
  frame: number,
  here: Vector3,
  towards: number,
  positionAt: (frame: number) => Vector3,
): number {
  const rests = (frames: number) =>
    length3(subtract3(positionAt(frame + towards * frames), here)) <= STANDS_STILL
  let resting = 0
  let moving = STEP
  while (rests(moving)) {
    resting = moving
    moving *= 2
    if (moving > FARTHEST) return 0
  }
  while (moving - resting > STEP) {
    const middle = (resting + moving) / 2
    if (rests(middle)) resting = middle
    else moving = middle
  }
  return resting
}
