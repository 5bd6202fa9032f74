/*
 * Ties a clip's stabilisation to the media it was measured on. `measureCameraPath` stores the
 * media's id with the path, `hasCameraPath` checks id and times against the clip as it is now, and
 * `steadyPatch` changes the record and the tracks in one patch.
 */
import type { ItemPatch } from '@/document/core/item-patch'
import { clipSourceTiming } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { StabilisationRecord, StabilisationSettings, TimelineItem } from '@/document/records'
import { isWhollyMeasured, measureClipCamera } from './clip-camera'
import { steadySamples } from './steady-tracks'

/** The camera's way through a clip. */
export type CameraPath = Omit<StabilisationRecord, keyof StabilisationSettings>

export const USUAL_STEADINESS: StabilisationSettings = { strength: 50, mode: 'smooth', crop: 'auto' }

export async function measureCameraPath(
  clip: TimelineItem,
  options: { signal: AbortSignal; onPercent(percent: number): void },
): Promise<CameraPath> {
  // The clip must have a media id.
  return { ...(await measureClipCamera(clip, options)), mediaId: clip.mediaId! }
}

/** Else what the clip shows has changed since. */
export function hasCameraPath(clip: TimelineItem): boolean {
  const { stabilization } = clip
  if (!stabilization || stabilization.mediaId !== clip.mediaId) return false
  const { path, fps } = stabilization
  // Path frames count at the record's own rate, so they are compared as seconds: frame 45 at 30
  // fps is 1.5.
  return isWhollyMeasured(
    clip,
    path.map(({ frame }) => frame / fps),
  )
}

/** What is tracked on the clip moves with its picture. */
export function steadyPatch(clip: TimelineItem, record: StabilisationRecord | undefined): ItemPatch {
  const { sourceFps = useTimelineStore.getState().fps } = clipSourceTiming(clip)
  // Samples are stored as the present record draws them, so `clip` must still carry that record
  // here.
  const motionTracks = clip.motionTracks?.map((track) => ({
    ...track,
    samples: steadySamples(track.samples, { before: clip.stabilization, after: record, sourceFps }),
  }))
  return { stabilization: record, ...(motionTracks && { motionTracks }) }
}
