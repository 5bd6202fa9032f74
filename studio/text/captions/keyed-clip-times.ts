import { sourceMoment, sourceTimeRequest } from '@/animation/values/source-time'
import { firstPlace } from '@/base/binary-search'
import { endsOf } from '@/base/known-entries'
import type { PositionOfSource } from '@/document/core/caption-timing'
import type { ItemKeyframes } from '@/document/records'
import { TIME_LANES } from '@/editing/clips/time-lanes'

/** Where a clip with speed keys or a time remap shows its source; nothing for clips of constant speed. */
export function keyedPositionOfSource(keyframes: ItemKeyframes | undefined): PositionOfSource | undefined {
  const isKeyed = keyframes?.properties.some(
    (lane) => TIME_LANES.has(lane.property) && lane.keyframes.length > 0,
  )
  if (!isKeyed) return undefined
  let times: number[] | undefined
  return (clip, seconds, fps) => {
    // The last one is where the next piece of a cut clip goes on.
    times ??= Array.from({ length: clip.durationInFrames + 1 }, (_, localFrame) =>
      sourceMoment(sourceTimeRequest(clip, keyframes, localFrame, fps)),
    )
    const played = times
    const [first, last] = endsOf(played)
    const runsBack = last < first
    const placeOf = (moment: number) =>
      firstPlace(played.length, (at) => (runsBack ? played[at]! <= moment : played[at]! >= moment))
    // A clip that has played all of its source stands on the last frame, where the last words are over.
    if (!runsBack && seconds > last && seconds <= last + 1 / (clip.sourceFps ?? fps)) {
      return clip.from + placeOf(last) + 1
    }
    const next = Math.max(1, placeOf(seconds))
    if (next === played.length) return clip.from + next
    const [before, after] = [played[next - 1]!, played[next]!]
    if (before === after) return clip.from + (seconds === before ? 0 : -1)
    return clip.from + next - 1 + (seconds - before) / (after - before)
  }
}
