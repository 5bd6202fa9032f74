import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Matrix2D, Point, Size } from '@/base/geometry'
import { distanceBetween } from '@/base/geometry'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { StabilisationRecord, StabilisationSettings } from '@/document/records'

/**
 * Where the first picture has gone by a frame: moved by px of the source, turned by radians and scaled about the middle
 * of the picture.
 */
export type MotionSample = StabilisationRecord['path'][number]

interface Stabilisation {
  frames: number[]
  /** In px of the source, one a frame. */
  warps: Matrix2D[]
  zoom: number
}

const STILL: MotionSample = { frame: 0, x: 0, y: 0, angle: 0, scale: 1 }
/** A shot that shakes more than this keeps its moving edges. */
const MAX_ZOOM = 4
/** Widths of the bell within which a neighbour counts. */
const SMOOTHING_REACH = 3

const warpsByRecord = new WeakMap<StabilisationRecord, Stabilisation>()

/** Bends the source's picture at a moment; null when the camera wasn't measured. */
export function stabilisationWarpAt(record: StabilisationRecord, sourceTime: number): Matrix2D | null {
  const { frames, warps } = stabilisationOf(record)
  const frame = secondsToFrames(sourceTime, record.fps)
  const after = frames.findIndex((other) => other > frame)
  return warps[after < 0 ? warps.length - 1 : Math.max(0, after - 1)] ?? null
}

export function stabilisationWarps(
  samples: readonly MotionSample[],
  { strength, mode, crop }: StabilisationSettings,
  frameInfo: Size & { fps: number },
): Stabilisation {
  const targets =
    mode === 'locked'
      ? samples.map(() => samples[0] ?? STILL)
      : smoothPath(samples, (strength / 100) * (frameInfo.fps / 2))
  const steady = samples.map((sample, index) => {
    const measured = invert(poseOf(sample, frameInfo))
    return measured ? multiply(poseOf(targets[index]!, frameInfo), measured) : poseOf(STILL, frameInfo)
  })
  const zoom = crop === 'auto' ? zoomThatHidesEdges(steady, frameInfo) : 1
  const closer = poseOf({ ...STILL, scale: zoom }, frameInfo)
  return {
    frames: samples.map(({ frame }) => frame),
    warps: steady.map((warp) => multiply(closer, warp)),
    zoom,
  }
}

/** Mean movement from frame to frame, px of the source. */
export function measureShake(record: StabilisationRecord): { before: number; after: number } {
  const { path, sourceWidth: width, sourceHeight: height } = record
  const { warps } = stabilisationOf(record)
  const probes = [
    { x: width / 2, y: height / 2 },
    { x: 0, y: 0 },
    { x: width, y: height },
  ]
  let before = 0
  let after = 0
  for (let index = 1; index < path.length; index++) {
    const poses = [path[index - 1]!, path[index]!].map((sample) => poseOf(sample, { width, height }))
    for (const probe of probes) {
      const [from, to] = poses.map((pose) => placePoint(pose, probe)) as [Point, Point]
      before += distanceBetween(from, to)
      after += distanceBetween(placePoint(warps[index - 1]!, from), placePoint(warps[index]!, to))
    }
  }
  const count = Math.max(1, (path.length - 1) * probes.length)
  return { before: before / count, after: after / count }
}

function stabilisationOf(record: StabilisationRecord): Stabilisation {
  const known = warpsByRecord.get(record)
  if (known) return known
  const { path, fps, sourceWidth: width, sourceHeight: height } = record
  const result = stabilisationWarps(path, record, { width, height, fps })
  warpsByRecord.set(record, result)
  return result
}

function poseOf({ x, y, angle, scale }: MotionSample, { width, height }: Size): Matrix2D {
  const a = scale * Math.cos(angle)
  const b = scale * Math.sin(angle)
  const centreX = width / 2
  const centreY = height / 2
  return {
    a,
    b,
    c: -b,
    d: a,
    e: centreX + x - a * centreX + b * centreY,
    f: centreY + y - b * centreX - a * centreY,
  }
}

/** Each value becomes the mean of its neighbours under a bell of that width in frames. */
function smoothPath(samples: readonly MotionSample[], width: number): MotionSample[] {
  if (width <= 0) return [...samples]
  let first = 0
  return samples.map(({ frame }) => {
    let total = 0
    const sum = { x: 0, y: 0, angle: 0, logScale: 0 }
    while (samples[first]!.frame < frame - width * SMOOTHING_REACH) first++
    for (let at = first; at < samples.length; at++) {
      const other = samples[at]!
      const steps = (other.frame - frame) / width
      if (steps > SMOOTHING_REACH) break
      const weight = Math.exp((-steps * steps) / 2)
      total += weight
      sum.x += weight * other.x
      sum.y += weight * other.y
      sum.angle += weight * other.angle
      sum.logScale += weight * Math.log(other.scale)
    }
    const { x, y, angle, logScale } = sum
    return { frame, x: x / total, y: y / total, angle: angle / total, scale: Math.exp(logScale / total) }
  })
}

/** The smallest zoom at which every corner of the frame shows a part of the picture. */
function zoomThatHidesEdges(warps: readonly Matrix2D[], { width, height }: Size): number {
  const centre = { x: width / 2, y: height / 2 }
  const corners = [0, width].flatMap((x) => [0, height].map((y) => ({ x, y })))
  // Seen from the middle of the frame, a corner moves inward by this share.
  let share = 1
  for (const warp of warps) {
    const back = invert(warp)
    if (!back) continue
    const from = placePoint(back, centre)
    for (const corner of corners) {
      const to = placePoint(back, corner)
      share = Math.min(share, shareInside(from.x, to.x, width), shareInside(from.y, to.y, height))
    }
  }
  return 1 / Math.max(share, 1 / MAX_ZOOM)
}

/** How far the way from one place to another stays between 0 and a length. */
function shareInside(from: number, to: number, length: number): number {
  if (to > length) return (length - from) / (to - from)
  return to < 0 ? from / (from - to) : 1
}
