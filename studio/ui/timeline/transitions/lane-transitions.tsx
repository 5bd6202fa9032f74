import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { indexTransitionsByClip, transitionsInRange } from '@/editing/interaction/timeline-indexes'
import type { FrameRange } from '@/editing/records'
import { TransitionBox } from './transition-box'

interface LaneTransitionsProps {
  trackId: string
  clips: readonly TimelineItem[]
  shown: FrameRange
}

export function LaneTransitions({ trackId, clips, shown }: LaneTransitionsProps) {
  const transitions = useStore(TransitionsStore, (state) => state.transitions)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const inView = useMemo(() => {
    const onTrack = indexTransitionsByClip(transitions).transitionsByTrackId.get(trackId) ?? []
    return transitionsInRange(onTrack, itemById, clips, shown)
  }, [transitions, trackId, itemById, clips, shown])
  return inView.map((transition) => {
    const leftClip = itemById.get(transition.leftClipId)
    const rightClip = itemById.get(transition.rightClipId)
    return (
      leftClip &&
      rightClip && (
        <TransitionBox
          key={transition.id}
          transition={transition}
          leftClip={leftClip}
          rightClip={rightClip}
        />
      )
    )
  })
}
