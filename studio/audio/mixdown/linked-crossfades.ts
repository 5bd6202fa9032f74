import { linkedAudioItemOf } from '@/document/core/linked-clips'
import type { TimelineItem, Transition } from '@/document/records'

export interface LinkedAudioTransition {
  transition: Transition
  leftAudio: TimelineItem
  rightAudio: TimelineItem
}

/** Transitions between videos whose linked sound crosses over with them. */
export function linkedAudioTransitions(
  transitions: readonly Transition[],
  items: readonly TimelineItem[],
): LinkedAudioTransition[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  return transitions.flatMap((transition) => {
    const leftAudio = soundInStepWith(itemById.get(transition.leftClipId), items)
    const rightAudio = soundInStepWith(itemById.get(transition.rightClipId), items)
    if (!leftAudio || !rightAudio || leftAudio.trackId !== rightAudio.trackId) return []
    return [{ transition, leftAudio, rightAudio }]
  })
}

function soundInStepWith(
  video: TimelineItem | undefined,
  items: readonly TimelineItem[],
): TimelineItem | undefined {
  if (video?.type !== 'video') return undefined
  const audio = linkedAudioItemOf(items, video)
  const isInStep = audio?.from === video.from && audio.durationInFrames === video.durationInFrames
  return isInStep ? audio : undefined
}
