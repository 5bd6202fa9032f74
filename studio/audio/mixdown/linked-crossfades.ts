/*
 * Finds, for each transition window, the linked sounds of its two clips, and pairs them with the
 * transition. Both clips must be videos, each with a sound that starts and lasts exactly as it
 * does; otherwise the window yields nothing.
 */
import { linkedAudioItemOf } from '@/document/core/linked-clips'
import type { TransitionWindow } from '@/document/core/transition-rules'
import type { TimelineItem, Transition } from '@/document/records'

export interface LinkedAudioTransition {
  transition: Transition
  leftAudio: TimelineItem
  rightAudio: TimelineItem
}

/** Transitions between videos whose linked sound crosses over with them. */
export function linkedAudioTransitions(
  windows: readonly TransitionWindow[],
  items: readonly TimelineItem[],
): LinkedAudioTransition[] {
  return windows.flatMap(({ transition, leftClip, rightClip }) => {
    const leftAudio = soundInStepWith(leftClip, items)
    const rightAudio = soundInStepWith(rightClip, items)
    // Sounds on different tracks give no pair, even when both are in step.
    if (!leftAudio || !rightAudio || leftAudio.trackId !== rightAudio.trackId) return []
    return [{ transition, leftAudio, rightAudio }]
  })
}

function soundInStepWith(video: TimelineItem, items: readonly TimelineItem[]): TimelineItem | undefined {
  if (video.type !== 'video') return undefined
  const audio = linkedAudioItemOf(items, video)
  // Without a linked sound the first comparison is already false, so `audio.durationInFrames` is
  // not reached. A video of 90 frames at frame 30 rejects a sound of 80 frames there.
  const isInStep = audio?.from === video.from && audio.durationInFrames === video.durationInFrames
  return isInStep ? audio : undefined
}
