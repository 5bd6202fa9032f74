import { followScene } from '@/animation/follow/track-follow'
import { trackedFrames } from '@/animation/follow/track-placements'
import { endsOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import type { TimelineItem } from '@/document/records'

/** The first and the last timeline frame on which the clip shows what is tracked. */
export function timelineFramesOfTrack(clip: TimelineItem, trackId: string): [number, number] | null {
  const frames = trackedFrames({ clipId: clip.id, trackId }, clip, followScene())
  return frames.length > 0 ? mapTuple(endsOf(frames), ({ frame }) => frame) : null
}
