import { audioEnvelopeKey } from '@/audio/analysis/behaviour-audio'
import { itemChanges } from '@/document/core/item-rules'
import type { TimelineItem, Track } from '@/document/records'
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

const PLANNED_TRACK_FIELDS = ['id', 'order', 'visible', 'solo'] as const satisfies readonly (keyof Track)[]

/** All but the layers is the same: the canvas, the tracks, their transitions, and the sound that layers move by. */
export function hasSameFrame(before: DrawnTimeline, now: DrawnTimeline): boolean {
  return (
    PLANNED_TIMELINE_FIELDS.every((field) => before[field] === now[field]) &&
    before.tracks.length === now.tracks.length &&
    now.tracks.every((track, at) =>
      PLANNED_TRACK_FIELDS.every((field) => track[field] === before.tracks[at]![field]),
    ) &&
    heardKeyOf(before) === heardKeyOf(now)
  )
}

/** Whether a renderer that was opened for one state of the timeline still draws another. */
export function hasSamePlan(opened: DrawnTimeline, now: DrawnTimeline): boolean {
  if (opened === now) return true
  if (!hasSameFrame(opened, now)) return false
  const before = opened.tracks.flatMap((track) => track.items)
  const after = now.tracks.flatMap((track) => track.items)
  const { changed, added, removed } = itemChanges(before, after)
  if (added.length > 0 || removed.length > 0) return false
  const earlier = new Map(before.map((item) => [item.id, item]))
  const later = new Map(after.map((item) => [item.id, item]))
  return changed.every((id) => isPlannedAlike(earlier.get(id)!, later.get(id)!))
}

/** Empty where no layer follows the sound. */
function heardKeyOf({ tracks, keyframes = [], fps }: DrawnTimeline): string {
  return audioEnvelopeKey({ tracks, keyframes, fps })
}

const LASTING_FIELDS = [
  'compositionId',
  'fps',
  'width',
  'height',
  'colorSpace',
  'colorBlending',
] as const satisfies readonly (keyof DrawnTimeline)[]

/** Whether a renderer can go over from one state to the other with all that it has opened. */
export function canReplacePlan(opened: DrawnTimeline, now: DrawnTimeline): boolean {
  if (LASTING_FIELDS.some((field) => opened[field] !== now[field])) return false
  const sources = new Map(opened.tracks.flatMap(({ items }) => items.map(({ id, src }) => [id, src])))
  return now.tracks.every(({ items }) =>
    items.every(({ id, src }) => !sources.has(id) || sources.get(id) === src),
  )
}

/** Masks and adjustment layers are planned with all that they are. */
function isPlannedAlike(before: TimelineItem, after: TimelineItem): boolean {
  if (after.type === 'adjustment' || isMaskShape(after)) return false
  return PLANNED_ITEM_FIELDS.every((field) => before[field] === after[field])
}
