/*
 * Works out which clips sound past their cut because of a transition, and how long they fade
 * there. Each window yields a left and a right clip, with linked audio standing in for the video's
 * where a pair exists. Pairs whose sound runs straight on get no entry from that window, so
 * callers must expect clips to be absent from the map.
 */
import { itemEnd, mediumOf } from '@/document/core/item-rules'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { TransitionWindow } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { linkedAudioTransitions } from './linked-crossfades'

/** Where a clip sounds when transitions take it past its ends; timeline frames. */
export interface SoundCrossing {
  startFrame?: number
  endFrame?: number
  fadeIn?: number
  fadeOut?: number
}

const CONTINUOUS_FRAMES = 2
const SAME_VALUE = 1e-4

/** The crossfades of sound that come with transitions, by clip. Linked sound crosses in place of its video's. */
export function soundCrossings(
  windows: readonly TransitionWindow[],
  items: readonly TimelineItem[],
  fps: number,
): Map<string, SoundCrossing> {
  const linkedOf = new Map(linkedAudioTransitions(windows, items).map((pair) => [pair.transition, pair]))
  const crossings = new Map<string, SoundCrossing>()
  // Merges, because a clip between two transitions is the right one of the first and the left one
  // of the second and must keep both ends.
  const extend = (itemId: string, crossing: SoundCrossing) =>
    crossings.set(itemId, { ...crossings.get(itemId), ...crossing })

  for (const { transition, leftClip, rightClip, startFrame, endFrame, durationInFrames } of windows) {
    const pair = linkedOf.get(transition)
    const left = pair?.leftAudio ?? leftClip
    const right = pair?.rightAudio ?? rightClip
    if (isContinuousSound(left, right, fps)) continue
    // Both clips sound for the whole window: for frames 90 to 110, the left one lasts until 110
    // and the right one starts at 90, each fading over 20.
    extend(left.id, { endFrame, fadeOut: durationInFrames })
    extend(right.id, { startFrame, fadeIn: durationInFrames })
  }
  return crossings
}

/** The second clip goes on where the first one stops, so a crossfade would only double the sound. */
export function isContinuousSound(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  const isSameMedia = !!mediumOf(left) && mediumOf(left) === mediumOf(right)
  if (!isSameMedia || !left.isReversed !== !right.isReversed) return false
  if (left.originId && right.originId && left.originId !== right.originId) return false
  const first = clipSourceTiming(left)
  const second = clipSourceTiming(right)
  const { sourceFps = fps, speed } = first
  if (Math.abs(speed - second.speed) > SAME_VALUE) return false
  if (Math.abs(sourceFps - (second.sourceFps ?? fps)) > SAME_VALUE) return false
  if (Math.abs(right.from - itemEnd(left)) > CONTINUOUS_FRAMES) return false
  const meets = (start: number, end?: number) =>
    end !== undefined && Math.abs(start - end) <= CONTINUOUS_FRAMES
  // Backward, the left clip stops at its source start and the right one enters at its source end.
  if (left.isReversed) return meets(first.sourceStart, second.sourceEnd)
  const played = timelineFramesToSourceFrames(left.durationInFrames, speed, sourceFps, fps)
  // Either end will do: the place reached by playing, or the stored source end. A start of 100
  // with 50 source frames played meets a right clip that starts between 148 and 152.
  return [first.sourceStart + played, first.sourceEnd].some((end) => meets(second.sourceStart, end))
}
