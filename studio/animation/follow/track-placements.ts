/*
 * Works out where a tracked subject sits on the canvas for each timeline frame on which a clip, or
 * a piece cut from it, shows it. Timeline frames are turned into source frames, the track's
 * samples are mixed at that point, and the result is paired with a matrix from source px to the
 * canvas. Applying the matrix to the sample gives a placement, and a list of placements, gaps
 * included, can then be smoothed. Samples must be in order of their frame, since the first and
 * last bound the search.
 */
import { wrap } from '@/base/clamp'
import { type Matrix2D, type Point, pointOf } from '@/base/geometry'
import { isPieceOf } from '@/document/core/clip-pieces'
import { getItemIntrinsicSize, itemEnd } from '@/document/core/item-rules'
import type {
  FractionPair,
  MotionTrack,
  MotionTrackSample,
  TimelineItem,
  TrackFollow,
} from '@/document/records'
import { computeCroppedPlacement } from '@/document/values/crop'
import { markerTriggersFor } from '@/document/values/marker-effects'
import type { EvaluationSession, GetKeyframes, TransformSource } from '../records'
import { boxMatrixOf, degrees, multiply, placePoint, radians } from '../values/box-matrix'
import { resolveItemTransform } from '../values/item-transform'
import { lastKeyAt } from '../values/key-search'
import { localFrameToSourceFrame, sourceTimeRequest } from '../values/source-time'

/** A tracked place as it shows on the canvas, from whose centre it counts. */
export interface TrackPlacement extends Point {
  /** 0 for a place without a size. */
  boxWidth: number
  boxHeight: number
  /** Source px. */
  sourceWidth?: number
  /**
   * Degrees on the canvas; absent when the sample has neither a rotation nor corners.
   */
  rotation?: number
}

/** One frame of a clip that shows the tracked subject. */
export interface TrackedFrame {
  /** Of the timeline. */
  frame: number
  /**
   * In source px, and its own frame counts in the source, not on the timeline.
   */
  sample: MotionTrackSample
  /** From px of the source to the canvas. */
  toCanvas: Matrix2D
}

/** The timeline as a follow reads it. */
export interface FollowScene extends TransformSource {
  /** The clips that carry tracks. */
  items: readonly TimelineItem[]
  /**
   * Any truthy answer marks the clip as moving, which costs a fresh matrix for every frame.
   */
  getKeyframes: GetKeyframes
  evaluationSession?: EvaluationSession
}

/** The clip and those that were cut from it, as far as they carry the track. */
export function trackedPieces(
  { clipId, trackId }: Pick<TrackFollow, 'clipId' | 'trackId'>,
  items: readonly TimelineItem[],
): TimelineItem[] {
  const clip = items.find(({ id }) => id === clipId)
  // The named clip must carry the track itself; otherwise the result is empty, even if a piece of
  // it still does.
  if (!clip || !hasTrack(clip, trackId)) return []
  return [clip, ...items.filter((item) => isPieceOf(item, clip) && hasTrack(item, trackId))]
}

export function hasTrack(item: TimelineItem, trackId: string): boolean {
  return item.motionTracks?.some(({ id }) => id === trackId) ?? false
}

/**
 * Stricter than hasTrack, which also accepts a track that has no samples yet.
 */
export function hasSamples({ motionTracks = [] }: TimelineItem, trackId: string): boolean {
  return motionTracks.some(({ id, samples }) => id === trackId && samples.length > 0)
}

/** The frames on which the clip, or another piece of it, shows the tracked subject. */
export function trackedFrames(
  follow: Pick<TrackFollow, 'clipId' | 'trackId'>,
  { from, durationInFrames }: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  scene: FollowScene,
): TrackedFrame[] {
  const end = from + durationInFrames
  // Pieces may lie over one another; the named clip wins.
  const byFrame = new Map<number, TrackedFrame>()
  // The named clip is sorted last because later entries overwrite earlier ones in the map. Among
  // the other pieces the sort keeps the order of the items, so the later item wins a shared frame.
  const pieces = trackedPieces(follow, scene.items)
    .filter((clip) => clip.from < end && from < itemEnd(clip))
    .sort((a, b) => Number(a.id === follow.clipId) - Number(b.id === follow.clipId))
  for (const clip of pieces) {
    const track = clip.motionTracks!.find(({ id }) => id === follow.trackId)!
    for (const tracked of framesOfClip(clip, track, scene, { from, end })) byFrame.set(tracked.frame, tracked)
  }
  // The map keeps the order in which pieces were written, not that of time, hence the final sort.
  return [...byFrame.values()].sort((a, b) => a.frame - b.frame)
}

/** Whether an edit left the clip's picture where it was, as one of its sound or its colours does. */
export function standsWhereItStood(
  clip: TimelineItem,
  earlier: TimelineItem | undefined,
  scene: FollowScene,
): boolean {
  // Tracks are compared by identity, so a rebuilt array with equal contents counts as a change.
  if (!earlier || earlier.motionTracks !== clip.motionTracks) return false
  // Both must stand still, because the comparison below looks at the matrix of the first frame
  // only.
  if (!standsStill(earlier, scene) || !standsStill(clip, scene)) return false
  const placeOf = (item: TimelineItem) =>
    JSON.stringify([
      ...[item.from, item.durationInFrames, sourceMatrix(item, item.from, scene)],
      sourceTimeRequest(item, undefined, 0, scene.canvas.fps),
    ])
  return placeOf(earlier) === placeOf(clip)
}

/** Those between two frames of the timeline. */
function framesOfClip(
  clip: TimelineItem,
  { samples }: MotionTrack,
  scene: FollowScene,
  { from, end }: { from: number; end: number },
): TrackedFrame[] {
  const first = samples[0]?.frame
  const last = samples.at(-1)?.frame
  // A track without samples gives no frames.
  if (first === undefined || last === undefined) return []
  const request = sourceTimeRequest(clip, scene.getKeyframes(clip.id), 0, scene.canvas.fps)
  const isStill = standsStill(clip, scene)
  let toCanvas: Matrix2D | undefined
  const frames: TrackedFrame[] = []
  // Both ranges leave out their end: a clip from 10 to 20 asked for 15 to 30 yields 15 to 19.
  for (let frame = Math.max(from, clip.from); frame < Math.min(end, itemEnd(clip)); frame++) {
    const sourceFrame = localFrameToSourceFrame({ ...request, localFrame: frame - clip.from })
    // Nothing is guessed outside the sampled range. The loop goes on instead of stopping, as a
    // clip may start before the first sample and reach it later.
    if (sourceFrame < first || sourceFrame > last) continue
    // A still clip shares one matrix across all its frames; a moving one needs its own for each.
    if (!toCanvas || !isStill) toCanvas = sourceMatrix(clip, frame, scene)
    frames.push({ frame, sample: sampleAt(samples, sourceFrame), toCanvas })
  }
  return frames
}

/** The region between two samples; what only one of them knows is left out. */
export function interpolateTrackSample(
  before: MotionTrackSample,
  after: MotionTrackSample,
  frame: number,
): MotionTrackSample {
  // The two frames must differ, or this divides by zero. Frame 15 between 10 and 20 gives 0.5, so
  // x from 0 to 100 becomes 50. A rotation from 170 to −170 adds half of the 20 degree turn and
  // gives 180; the result is not folded back, so it may pass 180.
  const share = (frame - before.frame) / (after.frame - before.frame)
  const mix = (a: number, b: number) => a + (b - a) * share
  const mixPair = (a: FractionPair, b: FractionPair): FractionPair => [mix(a[0], b[0]), mix(a[1], b[1])]
  const { corners } = before
  return {
    frame,
    x: mix(before.x, after.x),
    y: mix(before.y, after.y),
    ...(before.width !== undefined && after.width !== undefined && { width: mix(before.width, after.width) }),
    ...(before.height !== undefined &&
      after.height !== undefined && { height: mix(before.height, after.height) }),
    ...(before.rotation !== undefined &&
      after.rotation !== undefined && {
        rotation: before.rotation + shortestTurn(before.rotation, after.rotation) * share,
      }),
    ...(corners &&
      after.corners && {
        corners: [
          mixPair(corners[0], after.corners[0]),
          mixPair(corners[1], after.corners[1]),
          mixPair(corners[2], after.corners[2]),
          mixPair(corners[3], after.corners[3]),
        ],
      }),
  }
}

export function placementOnCanvas(sample: MotionTrackSample, toCanvas: Matrix2D): TrackPlacement {
  const { width, height, rotation, corners } = sample
  // The length of the mapped x axis, which a rotation in the matrix does not change. It sizes both
  // width and height.
  const scale = Math.hypot(toCanvas.a, toCanvas.b)
  // Maps both ends and measures the angle between them, so that turns and flips in the matrix are
  // taken into account.
  const direction = (from: Point, to: Point) => {
    const start = placePoint(toCanvas, from)
    const end = placePoint(toCanvas, to)
    return degrees(Math.atan2(end.y - start.y, end.x - start.x))
  }
  const turn = radians(rotation ?? 0)
  // A rotation of the sample, even 0, goes before its corners. Without one, the edge from the
  // first corner to the second gives the lean: (0, 0) to (10, 10) is 45 degrees under a plain
  // scaling.
  const lean =
    rotation !== undefined
      ? direction({ x: 0, y: 0 }, { x: Math.cos(turn), y: Math.sin(turn) })
      : corners && direction(pointOf(corners[0]), pointOf(corners[1]))
  return {
    ...placePoint(toCanvas, sample),
    boxWidth: (width ?? 0) * scale,
    boxHeight: (height ?? 0) * scale,
    ...(width !== undefined && { sourceWidth: width }),
    ...(lean !== undefined && { rotation: lean }),
  }
}

/** Each frame as the mean of those up to so many frames beside it; a turn goes the short way round. */
export function smoothPlacements(
  placements: readonly (TrackPlacement | undefined)[],
  smoothing = 0,
): (TrackPlacement | undefined)[] {
  // Anything that rounds below 1 turns smoothing off and returns a copy of the list.
  const reach = Math.round(smoothing)
  if (reach < 1) return [...placements]
  // Carries the running angle across gaps, so a turn stays continuous after frames without a
  // placement.
  let last: number | undefined
  // Angles are unwound before averaging: 179 and −179 would average to 0, while 179 and 181 give
  // 180.
  const unwrapped = placements.map((placement) => {
    if (placement?.rotation === undefined) return placement
    last = last === undefined ? placement.rotation : last + shortestTurn(last, placement.rotation)
    return { ...placement, rotation: last }
  })
  return unwrapped.map((placement, at) => {
    if (!placement) return undefined
    // The window shrinks at both ends of the list and skips gaps, but still holds the placement
    // itself, so it is not empty.
    const near = unwrapped
      .slice(Math.max(0, at - reach), at + reach + 1)
      .filter((entry) => entry !== undefined)
    // Divides by the entries that have the field, not by the window. Optional fields are asked for
    // only when the placement itself has them, so the divisor is at least 1. A box size of 0
    // counts as a value.
    const mean = (field: keyof TrackPlacement) => {
      const values = near.flatMap((entry) => entry[field] ?? [])
      return values.reduce((sum, value) => sum + value, 0) / values.length
    }
    return {
      x: mean('x'),
      y: mean('y'),
      boxWidth: mean('boxWidth'),
      boxHeight: mean('boxHeight'),
      ...(placement.sourceWidth !== undefined && { sourceWidth: mean('sourceWidth') }),
      ...(placement.rotation !== undefined && { rotation: mean('rotation') }),
    }
  })
}

function sampleAt(samples: readonly MotionTrackSample[], frame: number): MotionTrackSample {
  // Clamped so that a frame before the first sample falls back to that sample.
  const at = Math.max(0, lastKeyAt(samples, frame))
  const before = samples[at]!
  const after = samples[at + 1]
  // Exactly on a sample, or past the last, the sample is returned whole, keeping fields that its
  // neighbour lacks.
  return after && frame > before.frame ? interpolateTrackSample(before, after, frame) : before
}

/** Degrees from one direction to another, −180 to 180. */
function shortestTurn(from: number, to: number): number {
  // From 170 to −170 the difference is −340; adding 180 gives −160, which wraps to 200, and taking
  // 180 off leaves a turn of 20.
  return wrap(to - from + 180, 360) - 180
}

function standsStill(clip: TimelineItem, { getKeyframes, markers = [] }: FollowScene): boolean {
  // The mere presence of one of these counts as movement, whatever its contents; so does a zoom
  // marker that triggers for the clip.
  const { id, transformParent, rig, motionModifiers, motionLayers } = clip
  const isMoved = getKeyframes(id) || transformParent || rig || motionModifiers || motionLayers
  return !isMoved && markerTriggersFor(markers, id, 'zoom').length === 0
}

/** From px of the clip's source to the canvas, from whose centre places count. */
export function sourceMatrix(clip: TimelineItem, frame: number, scene: FollowScene): Matrix2D {
  const transform = resolveItemTransform(clip, { ...scene, frame })
  const { width, height, flipHorizontal, flipVertical } = transform
  // A clip without a size of its own is measured in px of its box.
  const source = getItemIntrinsicSize(clip) ?? { width, height }
  const { mediaRect } = computeCroppedPlacement(source.width, source.height, width, height, clip.crop)
  // Takes source px to a box of size 1 centred on 0. With a source 200 wide shown at x 0 and 100
  // wide in a box of 100, x 200 becomes 200 × 0.005 − 0.5 = 0.5, the right edge. Box and source
  // sizes must not be 0.
  const toUnit = {
    a: mediaRect.width / source.width / width,
    b: 0,
    c: 0,
    d: mediaRect.height / source.height / height,
    e: mediaRect.x / width - 0.5,
    f: mediaRect.y / height - 0.5,
  }
  // Mirrors about the centre, which works only because the unit box already has its middle at 0.
  // So it must come after toUnit and before the box matrix.
  const flip = { a: flipHorizontal ? -1 : 1, b: 0, c: 0, d: flipVertical ? -1 : 1, e: 0, f: 0 }
  return multiply(boxMatrixOf(transform), multiply(flip, toUnit))
}
