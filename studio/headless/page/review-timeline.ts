import { timelineForReview } from '@/executor/perception/open-view'
import type { ReviewTimeline } from '@/executor/records'
import type { RenderData } from './render-data'

/** The view of a project as reviews and reads take it. */
export function reviewTimelineOf(view: RenderData): ReviewTimeline {
  return timelineForReview({ ...view, items: [...view.items], tracks: [...view.tracks] }, view.compositions)
}
