import { itemChanges } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { isMaskShape } from '../frame/render-plan'
import type { DrawnTimeline } from './drawn-timeline'

/** What the plan of a render is made of. A renderer reads all other fields of a layer as they are now. */
const PLANNED_ITEM_FIELDS = [
  'type',
  'trackId',
  'from',
  'durationInFrames',
  'hidden',
  'label',
  'mediaId',
  'src',
  'sourceLaneId',
  'sourceStart',
  'sourceEnd',
  'sourceDuration',
  'sourceFps',
  'speed',
  'isReversed',
  'timeRemapExtrapolation',
  'originId',
  'compositionId',
  'isMask',
  'trackMatte',
  'occlusion',
  'subjectMatte',
  'sceneInputs',
  'transformParent',
  'groupStyle',
] as const satisfies readonly (keyof TimelineItem)[]

const PLANNED_TIMELINE_FIELDS = [
  'compositionId',
  'fps',
  'width',
  'height',
  'transitions',
  'markers',
  'scene3d',
  'backgroundColor',
  'colorSpace',
  'colorBlending',
  'motionBlur',
  'textParentScale',
] as const satisfies readonly (keyof DrawnTimeline)[]

/** Whether a renderer that was opened for one state of the timeline still draws another. */
export function hasSamePlan(opened: DrawnTimeline, now: DrawnTimeline): boolean {
  if (opened === now) return true
  if (PLANNED_TIMELINE_FIELDS.some((field) => opened[field] !== now[field])) return false
  if (opened.tracks.length !== now.tracks.length) return false
  const isSameTrack = now.tracks.every((track, at) => {
    const before = opened.tracks[at]!
    const { id, order, visible, solo } = track
    return before.id === id && before.order === order && before.visible === visible && before.solo === solo
  })
  if (!isSameTrack) return false
  const before = opened.tracks.flatMap((track) => track.items)
  const after = now.tracks.flatMap((track) => track.items)
  const { changed, added, removed } = itemChanges(before, after)
  if (added.length > 0 || removed.length > 0) return false
  const earlier = new Map(before.map((item) => [item.id, item]))
  const later = new Map(after.map((item) => [item.id, item]))
  return changed.every((id) => isPlannedAlike(earlier.get(id)!, later.get(id)!))
}

/** Masks and adjustment layers are planned with all that they are. */
function isPlannedAlike(before: TimelineItem, after: TimelineItem): boolean {
  if (after.type === 'adjustment' || isMaskShape(after)) return false
  return PLANNED_ITEM_FIELDS.every((field) => before[field] === after[field])
}
