/*
 * Turns the face outlines found in video frames into a pair of eye ellipses per moment, and reads
 * such a record back at any second. On the way in, the largest face is measured in source pixels
 * and then averaged with the moments beside it. On the way out, two close samples are mixed by
 * time, and otherwise the nearest one has to be close enough. Samples must be in order of time for
 * both.
 */
import type { Point } from '@/base/geometry'
import { distanceBetween } from '@/base/geometry'
import type { EyeContactRecord, EyeSample, EyeShape } from '@/document/records'
import type { VisionFace, VisionFrame } from '@/storage/workspace/vision-format'

/** Seconds by which a sample may lie off the moment that it shows. */
const NEAR_SECONDS = 0.1
/** Samples further apart have a cut or a blink between them. */
const LONGEST_GAP_SECONDS = 0.25
/**
 * A neighbour further off than this in time takes no part in the mean.
 */
const SMOOTHED_SECONDS = 0.2
/**
 * Compared with half the width of an eye, not the whole.
 */
const SMALLEST_EYE_PX = 2

/**
 * The check on types refuses names that EyeShape lacks but doesn't notice missing ones. A field
 * added there has to be added here too, or mixed and averaged eyes come out without it.
 */
const FIELDS = ['cx', 'cy', 'rx', 'ry', 'angle', 'px', 'py'] as const satisfies readonly (keyof EyeShape)[]

/** Both eyes at a second of the source; null where none were seen. */
export function eyesAt({ samples }: EyeContactRecord, seconds: number): [EyeShape, EyeShape] | null {
  // With samples in order, previous lies before the second and next at or after it. Before the
  // first sample there is no previous, and past the last one no next.
  const found = samples.findIndex(({ t }) => t >= seconds)
  const next = found < 0 ? undefined : samples[found]
  const previous = found < 0 ? samples.at(-1) : samples[found - 1]
  const distanceTo = (sample: EyeSample) => Math.abs(sample.t - seconds)
  if (!previous?.eyes || !next?.eyes || next.t - previous.t > LONGEST_GAP_SECONDS) {
    // The sort is stable, so previous wins when both are equally far. The nearest may itself hold
    // null for its eyes, which is then the answer.
    const [nearest] = [previous, next]
      .filter((sample) => sample !== undefined)
      .sort((a, b) => distanceTo(a) - distanceTo(b))
    return nearest && distanceTo(nearest) <= NEAR_SECONDS ? nearest.eyes : null
  }
  const share = (seconds - previous.t) / (next.t - previous.t || 1)
  const [left, right] = previous.eyes
  return [mixEyes(left, next.eyes[0], share), mixEyes(right, next.eyes[1], share)]
}

/** The eyes of the largest face, smoothed over neighbouring moments. */
export function eyeSamplesFromFaces(
  frames: readonly VisionFrame[],
  width: number,
  height: number,
): EyeSample[] {
  const samples = frames.map(({ t, faces = [] }): EyeSample => {
    // Sorted as a copy, since sorting works in place and the frames are the caller's.
    const [face] = [...faces].sort((a, b) => areaOf(b) - areaOf(a))
    const left = face && eyeFromLandmarks(face.leftEye, face.leftPupil, width, height)
    const right = face && eyeFromLandmarks(face.rightEye, face.rightPupil, width, height)
    return { t, eyes: left && right ? [left, right] : null }
  })
  // Means are taken from the unsmoothed samples, so smoothing doesn't pile up from one moment to
  // the next.
  return samples.map(({ t, eyes }, at) => {
    // A moment without eyes stays empty rather than being filled from its neighbours.
    if (!eyes) return { t, eyes }
    // The sample itself is at distance 0 and has eyes here, so the mean never divides by zero.
    const near = [samples[at - 1], samples[at], samples[at + 1]].flatMap((sample) =>
      sample?.eyes && Math.abs(sample.t - t) <= SMOOTHED_SECONDS ? [sample.eyes] : [],
    )
    return { t, eyes: [meanEye(near.map(([left]) => left)), meanEye(near.map(([, right]) => right))] }
  })
}

/** The opening of an eye, in px of the source, from its outline in shares of the frame. */
export function eyeFromLandmarks(
  contour: readonly [number, number][] | undefined,
  pupil: [number, number] | undefined,
  width: number,
  height: number,
): EyeShape | null {
  if (!contour || contour.length < 4) return null
  const points = contour.map(([x, y]): Point => ({ x: x * width, y: y * height }))
  let [left, right] = [points[0]!, points[1]!]
  // The two points furthest apart are taken as the corners of the eye, whatever order the outline
  // comes in.
  for (const [at, from] of points.entries()) {
    for (const to of points.slice(at + 1)) {
      if (distanceBetween(from, to) > distanceBetween(left, right)) [left, right] = [from, to]
    }
  }
  // Going from left to right keeps the angle within a quarter turn either way.
  if (left.x > right.x) [left, right] = [right, left]
  const middle = { x: (left.x + right.x) / 2, y: (left.y + right.y) / 2 }
  const angle = Math.atan2(right.y - left.y, right.x - left.x)
  const normal = { x: -Math.sin(angle), y: Math.cos(angle) }
  const offsets = points.map(({ x, y }) => (x - middle.x) * normal.x + (y - middle.y) * normal.y)
  // Offsets are measured across the line between the corners. If they run from -6 to 0, ry is 3
  // and the centre moves by -3 along the normal.
  const low = Math.min(0, ...offsets)
  const high = Math.max(0, ...offsets)
  const rx = distanceBetween(left, right) / 2
  const ry = (high - low) / 2
  if (rx < SMALLEST_EYE_PX || ry <= 0) return null
  const rise = (low + high) / 2
  const [px, py] = pupil ? [pupil[0] * width, pupil[1] * height] : [middle.x, middle.y]
  return { cx: middle.x + normal.x * rise, cy: middle.y + normal.y * rise, rx, ry, angle, px, py }
}

function meanEye(eyes: readonly EyeShape[]): EyeShape {
  const mean = (field: keyof EyeShape) => {
    const value = eyes.reduce((sum, eye) => sum + eye[field], 0) / eyes.length
    // Pixels are kept to hundredths, and the angle in radians to four places, as a small turn
    // matters more there.
    const steps = field === 'angle' ? 1e4 : 100
    return Math.round(value * steps) / steps
  }
  return eachField(mean)
}

function mixEyes(from: EyeShape, to: EyeShape, share: number): EyeShape {
  return eachField((field) => from[field] + (to[field] - from[field]) * share)
}

function eachField(read: (field: keyof EyeShape) => number): EyeShape {
  return Object.fromEntries(FIELDS.map((field) => [field, read(field)])) as EyeShape
}

function areaOf({ box: [, , width, height] }: VisionFace): number {
  return width * height
}
