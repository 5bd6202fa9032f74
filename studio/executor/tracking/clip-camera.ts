/*
 * Measures the camera movement behind a clip and tells whether an older measurement still covers
 * it. Both work from the same range of source frames, worked out from the clip's trim, speed and
 * frame rate.
 */
import { clipSourceTiming } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { CameraMotion } from './camera-motion'
import { refusingFailures } from './tracking-jobs'
import { requestTracking } from './worker-client'

/** How the camera moved through what a clip shows of its film; frames count at `fps`. */
export async function measureClipCamera(
  clip: TimelineItem,
  {
    signal,
    solve,
    onPercent,
  }: { signal: AbortSignal; solve?: { lens?: number }; onPercent(percent: number): void },
): Promise<CameraMotion & { fps: number }> {
  const { fromFrame, toFrame, sourceFps } = shownSourceFrames(clip)
  const request = { type: 'camera', mediaId: clip.mediaId!, sourceFps, fromFrame, toFrame } as const
  // The end is exclusive: for frames 30 to 60, frame 30 reports 3 and frame 59 reports 100.
  const onFrame = (frame: number) =>
    onPercent(Math.round((100 * (frame - fromFrame + 1)) / (toFrame - fromFrame)))
  const motion = await refusingFailures(
    requestTracking({ ...request, ...(solve && { solve }) }, { signal, onFrame }),
  )
  return { ...motion, fps: sourceFps }
}

/** Whether a measurement from the first to the last moment, in source seconds, reaches over all that the clip shows. */
export function isWhollyMeasured(clip: TimelineItem, moments: readonly number[]): boolean {
  const { fromFrame, toFrame, sourceFps } = shownSourceFrames(clip)
  // Without moments the start is infinite, so the answer is false.
  const [first = Number.POSITIVE_INFINITY] = moments
  const last = moments.at(-1) ?? first
  const step = Math.max(1 / sourceFps, (last - first) / Math.max(1, moments.length - 1))
  // The last frame begins one step before the end, so the end needs more slack than the start.
  return first <= fromFrame / sourceFps + step && last >= toFrame / sourceFps - 2 * step
}

function shownSourceFrames(clip: TimelineItem): { fromFrame: number; toFrame: number; sourceFps: number } {
  const { fps } = useTimelineStore.getState()
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  const fromFrame = Math.floor(sourceStart)
  // 120 frames at 30 fps, speed 2 and a source of 24 fps take 192 source frames.
  const end = sourceEnd ?? sourceStart + (clip.durationInFrames * speed * sourceFps) / fps
  // At least one frame, which also keeps the percentage from dividing by 0.
  return { fromFrame, toFrame: Math.max(fromFrame + 1, Math.ceil(end)), sourceFps }
}
