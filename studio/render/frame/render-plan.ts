import { isGroupController, itemEnd } from '@/document/core/item-rules'
import { matteSourceIds } from '@/document/core/matte-sources'
import { visibleTracks } from '@/document/core/tracks'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { ShapeItem, TimelineItem, Track, Transition } from '@/document/records'
import type { ActiveTransition, AdjustmentLayer, RenderTrack } from '../records'

/** What the tracks of a composition come to, worked out when they change and not for each frame. */
export interface RenderPlan {
  trackRenderState: TrackRenderState
  /** On visible tracks, like all lists here. */
  visualItems: readonly TimelineItem[]
  videoItems: readonly TimelineItem[]
  visibleShapeMasks: readonly { mask: ShapeItem; trackOrder: number }[]
  visibleAdjustmentLayers: readonly AdjustmentLayer[]
  transitionWindows: readonly TransitionWindow[]
  /** Items that only serve as mattes; they are never layers themselves. */
  matteSources: ReadonlySet<string>
  hasGroups: boolean
}

export interface TrackRenderState {
  /** The bottom one first. */
  visibleTracksByOrderDesc: readonly RenderTrack[]
  visibleTrackIds: ReadonlySet<string>
  trackOrderMap: ReadonlyMap<string, number>
}

export type RenderTask =
  | { type: 'item'; item: TimelineItem; trackOrder: number }
  | { type: 'transition'; transition: ActiveTransition; trackOrder: number }

type PlannedTrack = Pick<Track, 'id' | 'order' | 'visible' | 'solo' | 'items'>

export function buildRenderPlan({
  tracks,
  transitions = [],
}: {
  tracks: readonly PlannedTrack[]
  transitions?: readonly Transition[]
}): RenderPlan {
  return {} as RenderPlan
}
