import type { ReviewTimeline } from '@/executor/records'
import type { RenderData } from './render-data'

/** The view of a project as reviews and reads take it. */
export function reviewTimelineOf(view: RenderData): ReviewTimeline {
  const { items, tracks, keyframes, transitions, compositions, fps, width, height } = view
  return {
    ...{ items: [...items], tracks: [...tracks], keyframes, transitions, fps, width, height },
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  }
}
