import type { ItemTransform, MotionTrack, TimelineItem, TrackFollow } from '@/document/records'
import { pivotOf } from '../values/box-matrix'
import { type FollowScene, placementOnCanvas, type TrackPlacement, trackedFrames } from './track-placements'

export type FollowRequest = Pick<TrackFollow, 'clipId' | 'trackId' | 'channels'> & Partial<TrackFollow>

/** Whether layers can grow with the subject. */
export function knowsSize({ kind }: MotionTrack): boolean {
  return kind === 'object' || kind === 'face' || kind === 'hand'
}

/** Whether layers can turn with the subject. */
export function knowsLean({ kind, leans }: MotionTrack): boolean {
  return leans === true || kind === 'plane'
}

/** The follow as the layer keeps it: the subject's size and lean count from where the two first meet. */
export function normalizeTrackFollow(
  { clipId, trackId, channels, offset, smoothing = 0, place, keepInFrame }: FollowRequest,
  meeting: TrackPlacement | undefined,
): TrackFollow {
  const frames = Math.round(smoothing)
  return {
    clipId,
    trackId,
    channels: [...new Set(channels)],
    offset: offset ?? { x: 0, y: 0 },
    ...(meeting?.sourceWidth && { referenceWidth: meeting.sourceWidth }),
    ...(meeting?.rotation !== undefined && { referenceRotation: meeting.rotation }),
    ...(frames > 0 && { smoothing: frames }),
    ...(place && { place }),
    ...(keepInFrame && { keepInFrame }),
  }
}

/** Where the subject shows on the first frame that the layer shares with it. */
export function meetingPlace(
  item: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  follow: Pick<TrackFollow, 'clipId' | 'trackId'>,
  scene: FollowScene,
): TrackPlacement | undefined {
  const [first] = trackedFrames(follow, item, scene)
  return first && placementOnCanvas(first.sample, first.toCanvas)
}

/** The offset under which a layer stays where it stands. */
export function offsetFrom(transform: ItemTransform, place: TrackPlacement): TrackFollow['offset'] {
  const pivot = pivotOf(transform)
  return { x: pivot.x - place.x, y: pivot.y - place.y }
}
