import { degrees } from '@/animation/values/box-matrix'
import { boundsOfPoints, type Point, type Size } from '@/base/geometry'
import { endsOf, lastOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { newReason, TextError } from '@/base/text-error'
import type { MotionTrack, MotionTrackSample } from '@/document/records'
import { landmarkJob } from '@/document/values/landmarks'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { VisionBox, VisionFace, VisionFrame, VisionJoint } from '@/storage/workspace/vision-format'
import { awaitAppleVisionResult } from './apple-vision'
import { rangeSeconds, type ShownRange } from './tracks-range'

/** Its centre and size, in px of the source, and degrees. */
export interface FoundBox extends Point, Size {
  rotation?: number
}

/** What Apple Vision found on a source frame. */
export interface VisionBoxes {
  frame: number
  boxes: FoundBox[]
  /** The largest thing that stands out. */
  salient?: FoundBox
}

const SURE_JOINT = 0.3
const LEAST_JOINTS = 3
/** Joints lie inside the hand: fingers reach further. */
const HAND_GROWTH = 1.25
const SMALLEST_HAND = 8
/** An upright hand points from the first to the second. */
const LEAN_PAIR = ['wrist', 'middleMCP'] as const
/** Seconds for which a face may be hidden and still be the same. */
const LONGEST_GAP = 0.5
/** Of its size: how far a face gets from one read to the next. */
const FURTHEST_STEP = 0.7

/** The faces or hands on the frames of a range. */
export async function readVisionBoxes(
  kind: 'faces' | 'hands',
  range: ShownRange,
  signal?: AbortSignal,
): Promise<VisionBoxes[]> {
  const { mediaId, fromFrame, toFrame, sourceFps } = range
  const { sourceWidth: width, sourceHeight: height } = pictureSizeOf(mediaId)
  if (!width || !height) throw new TextError(newReason('errors.pictureSize'))
  const size = { width, height }
  const job = landmarkJob(kind, mediaId, rangeSeconds(range), sourceFps)
  const reading = await awaitAppleVisionResult(job, signal)
  return (reading?.frames ?? [])
    .map((found) => boxesOfFrame(kind, found, size, sourceFps))
    .filter(({ frame }) => frame >= fromFrame && frame < toFrame)
}

export function pictureSizeOf(mediaId: string): Pick<MotionTrack, 'sourceWidth' | 'sourceHeight'> {
  const { width, height } = MediaLibraryStore.getState().mediaById[mediaId] ?? {}
  return { sourceWidth: width, sourceHeight: height }
}

/** Joins the boxes of successive frames into one run for each face, the one seen largest and longest first. */
export function groupFaceRuns(
  reads: readonly VisionBoxes[],
  sourceFps: number,
  leastLength = 2,
): MotionTrackSample[][] {
  const runs: MotionTrackSample[][] = []
  reads.forEach(({ frame, boxes }, index) => {
    const sinceLastRead = frame - (reads[index - 1]?.frame ?? frame)
    const open = new Set(runs.filter((run) => frame - lastOf(run).frame <= LONGEST_GAP * sourceFps))
    for (const box of boxes) {
      const run = [...open]
        .map((candidate) => ({ candidate, distance: distanceInSizes(lastOf(candidate), box) }))
        .filter(({ candidate, distance }) => {
          const readsAgo = (frame - lastOf(candidate).frame) / sinceLastRead
          return distance <= FURTHEST_STEP * readsAgo
        })
        .sort((a, b) => a.distance - b.distance)[0]?.candidate
      if (run) {
        open.delete(run)
        run.push({ frame, ...box })
      } else {
        runs.push([{ frame, ...box }])
      }
    }
  })
  return runs.filter(({ length }) => length >= leastLength).sort((a, b) => weightOf(b) - weightOf(a))
}

/** Undefined with too few joints that Apple Vision is sure of. */
export function handBoxFromJoints(
  { joints }: { joints: Record<string, VisionJoint> },
  { width, height }: Size,
): FoundBox | undefined {
  const placeOf = ([x, y]: VisionJoint): Point => ({ x: x * width, y: y * height })
  const sure = Object.entries(joints).filter(([, [, , confidence]]) => confidence >= SURE_JOINT)
  if (sure.length < LEAST_JOINTS) return undefined
  const places = new Map(sure.map(([name, joint]) => [name, placeOf(joint)]))
  const box = boxAround([...places.values()])
  const [from, to] = LEAN_PAIR.map((name) => places.get(name))
  return {
    x: box.x,
    y: box.y,
    width: Math.max(SMALLEST_HAND, box.width * HAND_GROWTH),
    height: Math.max(SMALLEST_HAND, box.height * HAND_GROWTH),
    ...(from && to && { rotation: directionOf(from, to) + 90 }),
  }
}

function boxesOfFrame(
  kind: 'faces' | 'hands',
  { t, faces = [], hands = [], salient = [] }: VisionFrame,
  size: Size,
  sourceFps: number,
): VisionBoxes {
  const largest = salient.toSorted((a, b) => b[2] * b[3] - a[2] * a[3])[0]
  return {
    frame: secondsToFrames(t, sourceFps),
    boxes:
      kind === 'faces'
        ? faces.map((face) => faceBox(face, size))
        : hands.flatMap((hand) => handBoxFromJoints(hand, size) ?? []),
    ...(largest && { salient: sourceBox(largest, size) }),
  }
}

function faceBox({ box, leftEye, rightEye }: VisionFace, size: Size): FoundBox {
  const found = sourceBox(box, size)
  if (!leftEye?.length || !rightEye?.length) return found
  const eyes = [leftEye, rightEye]
    .map((eye) => boxAround(eye.map(([x, y]) => ({ x: x * size.width, y: y * size.height }))))
    .sort((a, b) => a.x - b.x)
  return { ...found, rotation: directionOf(...endsOf(eyes)) }
}

function sourceBox([left, top, across, down]: VisionBox, { width, height }: Size): FoundBox {
  return {
    x: (left + across / 2) * width,
    y: (top + down / 2) * height,
    width: across * width,
    height: down * height,
  }
}

/** Its place is that of its middle. */
export function boxAround(places: readonly Point[]): FoundBox {
  const { x, y, width, height } = boundsOfPoints(places)
  return { x: x + width / 2, y: y + height / 2, width, height }
}

function directionOf(from: Point, to: Point): number {
  return degrees(Math.atan2(to.y - from.y, to.x - from.x))
}

function distanceInSizes({ x, y, width = 0 }: MotionTrackSample, box: FoundBox): number {
  const size = Math.max(1, (width + box.width) / 2)
  return Math.hypot(x - box.x, y - box.y) / size
}

function weightOf(run: readonly MotionTrackSample[]): number {
  return run.reduce((sum, { width = 0, height = 0 }) => sum + width * height, 0)
}
