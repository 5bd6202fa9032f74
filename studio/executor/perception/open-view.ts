/*
 * Brings a timeline into the form that reviews and reads take, either the one open in the editor
 * or any other that is passed in. The compositions are indexed by id, so a clip that plays one can
 * be looked up directly.
 */
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { Composition } from '@/document/records'
import type { ReviewTimeline } from '../records'

/** The open timeline as reviews and reads take it. */
export function openReviewTimeline(): ReviewTimeline {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  return timelineForReview(getTimelineForComposition(activeCompositionId), allCompositions())
}

/** Any timeline, with the compositions that it may play. */
export function timelineForReview(
  timeline: Omit<ReviewTimeline, 'compositionById'>,
  compositions: readonly Composition[],
): ReviewTimeline {
  // Picked by name so that other fields of the source stay out. A start frame of 0 is left out
  // like a missing one.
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
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  }
}
