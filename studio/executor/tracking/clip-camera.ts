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
  const { fps } = useTimelineStore.getState()
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  const fromFrame = Math.floor(sourceStart)
  const end = sourceEnd ?? sourceStart + (clip.durationInFrames * speed * sourceFps) / fps
  const toFrame = Math.max(fromFrame + 1, Math.ceil(end))
  const request = { type: 'camera', mediaId: clip.mediaId!, sourceFps, fromFrame, toFrame } as const
  const onFrame = (frame: number) =>
    onPercent(Math.round((100 * (frame - fromFrame + 1)) / (toFrame - fromFrame)))
  const motion = await refusingFailures(
    requestTracking({ ...request, ...(solve && { solve }) }, { signal, onFrame }),
  )
  return { ...motion, fps: sourceFps }
}
