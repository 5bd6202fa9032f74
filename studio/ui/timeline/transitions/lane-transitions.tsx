/*
 * Finds the transitions of a lane that are in view and renders boxes for them. The hook also tells
 * whether there are too many for boxes; the lane then decides if its canvas paints them and passes
 * that decision to LaneTransitions. In a crowded lane only the transitions at the hovered clip and
 * the selected ones keep a box.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Transition } from '@/document/records'
import { indexTransitionsByClip, transitionsInRange } from '@/editing/interaction/timeline-indexes'
import type { FrameRange } from '@/editing/records'
import { TransitionBox } from './transition-box'

/** Of one lane. With more in view its canvas draws them; those that a person works with stay components. */
const MOST_BOXES = 40

/**
 * The clips are a dependency of the memo, so the caller should pass the same array while nothing
 * has changed.
 */
export function useTransitionsInView(trackId: string, clips: readonly TimelineItem[], shown: FrameRange) {
  const transitions = useStore(TransitionsStore, (state) => state.transitions)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const inView = useMemo(() => {
    // A track without transitions has no entry in the index.
    const onTrack = indexTransitionsByClip(transitions).transitionsByTrackId.get(trackId) ?? []
    return transitionsInRange(onTrack, itemById, clips, shown)
  }, [transitions, trackId, itemById, clips, shown])
  // 40 transitions still get boxes; with 41 the lane counts as crowded.
  return { inView, isCrowded: inView.length > MOST_BOXES }
}

interface LaneTransitionsProps {
  transitions: readonly Transition[]
  isCrowded: boolean
  hoveredClipId: string | null
}

export function LaneTransitions({ transitions, isCrowded, hoveredClipId }: LaneTransitionsProps) {
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedTransitionIds)
  // Being painted leaves a transition without handles, so those within reach of the pointer or
  // already selected must stay boxes to be resized.
  const drawn = isCrowded
    ? transitions.filter(
        ({ id, leftClipId, rightClipId }) =>
          leftClipId === hoveredClipId || rightClipId === hoveredClipId || selectedIds.includes(id),
      )
    : transitions
  // A box needs both clips for its place; if either is no longer in the store, nothing is drawn
  // for that transition.
  return drawn.map((transition) => {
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
