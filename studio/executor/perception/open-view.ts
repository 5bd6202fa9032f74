import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { ReviewTimeline } from '../records'

/** The open timeline as reviews and reads take it. */
export function openReviewTimeline(): ReviewTimeline {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const timeline = getTimelineForComposition(activeCompositionId)
  const { items, tracks, keyframes, transitions, fps, width, height, textParentScale, startFrame } = timeline
  return {
    items,
    tracks,
    keyframes,
    transitions,
    fps,
    width,
    height,
    ...(textParentScale && { textParentScale }),
    ...(startFrame && { startFrame }),
    compositionById: new Map(allCompositions().map((composition) => [composition.id, composition])),
  }
}
