import type { TransitionWindow } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { isContinuousSound } from './continuous-sound'
import { linkedAudioTransitions } from './linked-crossfades'

/** Where a clip sounds when transitions take it past its ends; timeline frames. */
export interface SoundCrossing {
  startFrame?: number
  endFrame?: number
  fadeIn?: number
  fadeOut?: number
}

/** The crossfades of sound that come with transitions, by clip. Linked sound crosses in place of its video's. */
export function soundCrossings(
  windows: readonly TransitionWindow[],
  items: readonly TimelineItem[],
  fps: number,
): Map<string, SoundCrossing> {
  const linked = linkedAudioTransitions(
    windows.map((window) => window.transition),
    items,
  )
  const linkedOf = new Map(linked.map((pair) => [pair.transition, pair]))
  const crossings = new Map<string, SoundCrossing>()
  const extend = (itemId: string, crossing: SoundCrossing) =>
    crossings.set(itemId, { ...crossings.get(itemId), ...crossing })

  for (const { transition, leftClip, rightClip, startFrame, endFrame, durationInFrames } of windows) {
    const pair = linkedOf.get(transition)
    const left = pair?.leftAudio ?? leftClip
    const right = pair?.rightAudio ?? rightClip
    if (isContinuousSound(left, right, fps)) continue
    extend(left.id, { endFrame, fadeOut: durationInFrames })
    extend(right.id, { startFrame, fadeIn: durationInFrames })
  }
  return crossings
}
