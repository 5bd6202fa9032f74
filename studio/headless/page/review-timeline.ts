import type { ReviewTimeline } from '@/executor/records'
import type { RenderData } from './render-data'

/** The view of a project as reviews and reads take it. */
export function reviewTimelineOf(view: RenderData): ReviewTimeline {
  const { items, tracks, keyframes, transitions, compositions, fps, width, height } = view
  const { textParentScale } = view
  return {
    items: [...items],
    tracks: [...tracks],
    keyframes,
    transitions,
    fps,
    width,
    height,
    ...(textParentScale && { textParentScale }),
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  }
}
