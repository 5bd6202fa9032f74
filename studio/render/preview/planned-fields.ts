import { audioEnvelopeKey } from '@/audio/analysis/behaviour-audio'
import type { Track } from '@/document/records'
import type { DrawnTimeline } from './drawn-timeline'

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
  // Files without an address are still to be opened.
  return now.tracks.every(({ items }) => items.every(({ id, src }) => (sources.get(id) ?? src) === src))
}
