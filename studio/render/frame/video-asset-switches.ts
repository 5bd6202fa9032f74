import type { GetKeyframes } from '@/animation/records'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { TimelineItem } from '@/document/records'

/** A jump tells nothing of where the playhead goes on. */
const LARGEST_STEP = 4

export interface VideoAssetSwitch {
  /** The item as it shows the other file, under the id of that source. */
  lane: TimelineItem
  keyFrame: number
  key: string
}

/** The other files that keyed videos are about to show while the playhead runs on. */
export function upcomingVideoAssetSwitches({
  previousFrame,
  frame,
  windowFrames,
  fps,
  candidates,
  keyframesOf,
  opened,
}: {
  previousFrame: number | null
  frame: number
  windowFrames: number
  fps: number
  candidates: readonly TimelineItem[]
  keyframesOf: GetKeyframes
  opened: ReadonlySet<string>
}): VideoAssetSwitch[] {
  const step = previousFrame === null ? 0 : frame - previousFrame
  if (step < 1 || step > LARGEST_STEP) return []
  return candidates.flatMap((item) => {
    const keyframes = keyframesOf(item.id)
    const lane = keyframes?.discreteProperties?.find(({ property }) => property === 'videoAssetId')
    return (lane?.keyframes ?? []).flatMap((key): VideoAssetSwitch[] => {
      const keyFrame = item.from + key.frame
      if (keyFrame <= frame || keyFrame > frame + windowFrames || key.frame >= item.durationInFrames)
        return []
      const shown = evaluateItemAtFrame(item, keyframes, key.frame, fps)
      const id = shown.sourceLaneId
      const name = `${id}@${keyFrame}`
      return id && !opened.has(name) ? [{ lane: { ...shown, id }, keyFrame, key: name }] : []
    })
  })
}
