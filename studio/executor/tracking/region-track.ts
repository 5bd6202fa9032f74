/*
 * Follows a region through a film whose pictures may differ in size from the source. The target is
 * scaled into film pixels, a tracker carries it from picture to picture, and each result is scaled
 * back before it is stored. The tracker keeps state, so frames must reach it in order.
 */
import type { Matrix2D } from '@/base/geometry'
import type { MotionTrackSample } from '@/document/records'
import { buildPyramid } from './grey-picture'
import { moveSample } from './move-sample'
import {
  createRegionTracker,
  type RegionTracker,
  type TrackedRegion,
  type TrackTarget,
} from './region-trackers'
import type { TrackingFilm } from './tracking-frames'

/** Source frames and source pixels. */
export interface RegionTrack {
  samples: MotionTrackSample[]
  sourceWidth: number
  sourceHeight: number
  /** The first frame on which the region could not be found again. */
  lostAt?: number
}

/** Follows a region from the film's first frame on, until it is lost. */
export async function trackRegion(
  { width, height, sourceWidth, sourceHeight, frames }: TrackingFilm,
  target: TrackTarget,
  onFrame: (frame: number) => void,
): Promise<RegionTrack> {
  // Film pixels per source pixel: 0.5 for a picture 960 wide from a source of 1920.
  const across = width / sourceWidth
  const down = height / sourceHeight
  // A plane comes with corners only, but a sample also needs a middle.
  const start = target.kind === 'plane' ? { ...target, ...middleOf(target.corners) } : target
  const result: RegionTrack = { samples: [], sourceWidth, sourceHeight }
  let track: RegionTracker | undefined
  for await (const { frame, picture } of frames) {
    const pyramid = buildPyramid(picture)
    let region: TrackedRegion | null
    if (track) {
      region = track(pyramid)
    } else {
      // The first frame isn't searched: the target itself is its sample, and the tracker learns
      // its looks there.
      region = moveSample(start, scaling(across, down))
      track = createRegionTracker({ ...target, ...region } as TrackTarget, pyramid)
    }
    // The samples gathered so far are kept.
    if (!region) return { ...result, lostAt: frame }
    result.samples.push({ frame, ...moveSample(region, scaling(1 / across, 1 / down)) })
    onFrame(frame)
  }
  return result
}

function scaling(across: number, down: number): Matrix2D {
  return { a: across, b: 0, c: 0, d: down, e: 0, f: 0 }
}

function middleOf(corners: readonly [number, number][]): { x: number; y: number } {
  const mean = (axis: 0 | 1) => corners.reduce((sum, corner) => sum + corner[axis], 0) / corners.length
  return { x: mean(0), y: mean(1) }
}
