import { clipFrameMapping } from '@/animation/values/source-time'
import { firstPlace } from '@/base/binary-search'
import type { FrameOfSource } from '@/document/core/caption-timing'
import type { ItemKeyframes } from '@/document/records'
import { TIME_LANES } from '@/editing/clips/time-lanes'

/** Where a clip with speed keys or a time remap shows its source; nothing for clips of constant speed. */
export function keyedFrameOfSource(keyframes: ItemKeyframes | undefined): FrameOfSource | undefined {
  const isKeyed = keyframes?.properties.some(
    (lane) => TIME_LANES.has(lane.property) && lane.keyframes.length > 0,
  )
  if (!isKeyed) return undefined
  let frames: number[] | undefined
  return (clip, seconds, fps) => {
    frames ??= clipFrameMapping(clip, fps, keyframes)
    const played = frames
    const [first, last] = [played[0]!, played.at(-1)!]
    const wanted = seconds * (clip.sourceFps ?? fps)
    const runsBack = last < first
    const placeOf = (moment: number) =>
      clip.from +
      firstPlace(played.length, (at) => (runsBack ? played[at]! <= moment : played[at]! >= moment))
    if (runsBack ? wanted > first : wanted < first) return clip.from - 1
    // A clip that has played all of its source stands on the last frame, where the last words are over.
    if (!runsBack && wanted > last && wanted <= last + 1) return placeOf(last) + 1
    return placeOf(wanted)
  }
}
