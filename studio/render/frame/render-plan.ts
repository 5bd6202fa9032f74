/*
 * Decides which parts of a composition are drawn, and in what order. A plan is built from the
 * tracks once: it settles their visibility and order, then derives the lists of layers, masks,
 * adjustments and transitions from that. For each frame, the track state of the plan and the
 * transitions active at the time become a list of tasks. A higher track order lies further down,
 * so drawing runs from the highest order to the lowest. Separate helpers strip guide tracks and
 * answer questions about single items.
 */
import { coversFrame } from '@/document/core/item-rules'
import { matteSourceIds } from '@/document/core/matte-sources'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { ShapeItem, TimelineItem, Track, Transition } from '@/document/records'
import type { ActiveTransition, AdjustmentLayer, RenderTrack } from '../records'

/** What the tracks of a composition come to; made when they change, not for each frame. */
export interface RenderPlan {
  trackRenderState: TrackRenderState
  /** Layers that draw, on visible tracks, like all that follows. */
  visualItems: readonly TimelineItem[]
  videoItems: readonly TimelineItem[]
  /**
   * In drawing order, each with the order of its track, as the mask itself doesn't carry it.
   */
  visibleShapeMasks: readonly PlannedMask[]
  visibleAdjustmentLayers: readonly AdjustmentLayer[]
  transitionWindows: readonly TransitionWindow[]
  /** Items that only serve others, as matte or effect input, and are no layers themselves. */
  matteSources: ReadonlySet<string>
}

export interface PlannedMask {
  mask: ShapeItem
  trackOrder: number
}

export interface TrackRenderState {
  /**
   * When true, `visible` had no say in which tracks are shown.
   */
  hasSoloTracks: boolean
  /** At least 0. */
  maxOrder: number
  visibleTrackIds: ReadonlySet<string>
  /** The bottom one first; tracks of one order keep their place in the list. */
  visibleTracksByOrderDesc: readonly RenderTrack[]
  /**
   * The same track objects as in the list above, from the top one down.
   */
  visibleTracksByOrderAsc: readonly RenderTrack[]
  /** Of all tracks, by id. */
  trackOrderMap: ReadonlyMap<string, number>
}

/** A step of a frame, in drawing order. */
export type RenderTask =
  | { type: 'item'; item: TimelineItem; trackOrder: number }
  | { type: 'transition'; transition: ActiveTransition; trackOrder: number }

/**
 * `solo` is optional, so tracks that were already prepared for rendering are accepted as well.
 */
type PlannedTrack = RenderTrack & Partial<Pick<Track, 'solo'>>

/**
 * The highest order and the order map take in hidden tracks too; the other results cover just the
 * visible ones.
 */
export function buildTrackRenderState(tracks: readonly PlannedTrack[]): TrackRenderState {
  const solo = tracks.filter((track) => track.solo)
  // Solo wins over `visible`: a solo track shows even when it is turned off, and every track
  // without solo is hidden.
  const visible = solo.length > 0 ? solo : tracks.filter((track) => track.visible !== false)
  // Works on copies, so neither the caller's list nor its tracks change. Orders 1, none and 2
  // become 2, 1, 0, and the track with 2 is drawn first, beneath the others.
  const ordered = visible
    .map((track) => ({ ...track, order: track.order ?? 0, visible: true }))
    .sort((a, b) => b.order - a.order)
  return {
    hasSoloTracks: solo.length > 0,
    maxOrder: Math.max(0, ...tracks.map((track) => track.order ?? 0)),
    visibleTrackIds: new Set(visible.map((track) => track.id)),
    visibleTracksByOrderDesc: ordered,
    visibleTracksByOrderAsc: ordered.toReversed(),
    trackOrderMap: new Map(tracks.map((track) => [track.id, track.order ?? 0])),
  }
}

export function buildRenderPlan({
  tracks,
  transitions = [],
}: {
  tracks: readonly PlannedTrack[]
  transitions?: readonly Transition[]
}): RenderPlan {
  const trackRenderState = buildTrackRenderState(tracks)
  // Hidden tracks are included, because matte sources and the clips of transitions are looked up
  // among all items.
  const items = tracks.flatMap((track) => track.items)
  const shown = trackRenderState.visibleTracksByOrderDesc
  // Since the tracks come bottom first, the items are in drawing order as well.
  const visualItems = shown.flatMap((track) => track.items.filter(isVisual))
  return {
    trackRenderState,
    visualItems,
    videoItems: visualItems.filter((item) => item.type === 'video'),
    visibleShapeMasks: shown.flatMap(({ items, order: trackOrder }) =>
      items.filter(isMaskShape).map((mask) => ({ mask, trackOrder })),
    ),
    visibleAdjustmentLayers: shown.flatMap(({ items, order: trackOrder }) =>
      items.filter(({ type }) => type === 'adjustment').map((layer) => ({ layer, trackOrder })),
    ),
    transitionWindows: transitions.length > 0 ? shownWindows(transitions, items, shown) : [],
    matteSources: matteSourceIds(items),
  }
}

function shownWindows(
  transitions: readonly Transition[],
  items: readonly TimelineItem[],
  shown: readonly RenderTrack[],
): TransitionWindow[] {
  const shownIds = new Set(shown.flatMap((track) => track.items.map(({ id }) => id)))
  // Windows are built with every item at hand and sorted out afterwards: both clips must lie on
  // shown tracks, and the left one must also be visual.
  return buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item]))).filter(
    ({ leftClip, rightClip }) =>
      isVisual(leftClip) && shownIds.has(leftClip.id) && shownIds.has(rightClip.id),
  )
}

/** The tasks of a frame, the bottom one first; nothing from under a track that hides all below it. */
export function planRenderTasks({
  trackRenderState: { visibleTracksByOrderDesc },
  activeTransitions,
  occlusionCutoffOrder,
  shouldRenderItem,
}: {
  trackRenderState: TrackRenderState
  activeTransitions: readonly ActiveTransition[]
  /**
   * Null when no track hides what lies below it.
   */
  occlusionCutoffOrder: number | null
  /**
   * Asked for items alone; transitions are added without it.
   */
  shouldRenderItem(item: TimelineItem): boolean
}): RenderTask[] {
  // With a cutoff of 3, tracks of order 5 and 4 are skipped, while 3 itself and all above it are
  // drawn. Within a track, transitions come after the items and so lie on top. A transition
  // belongs to the track of its left clip, which keeps it from being drawn twice when the clips
  // lie on different tracks.
  return visibleTracksByOrderDesc
    .filter((track) => occlusionCutoffOrder === null || track.order <= occlusionCutoffOrder)
    .flatMap((track): RenderTask[] => [
      ...track.items
        .filter(shouldRenderItem)
        .map((item) => ({ type: 'item' as const, item, trackOrder: track.order })),
      ...activeTransitions
        .filter(({ leftClip }) => leftClip.trackId === track.id)
        .map((transition) => ({ type: 'transition' as const, transition, trackOrder: track.order })),
    ])
}

/** A composition as an export shows it. */
export function withoutGuideTracks<Guided extends Pick<Track, 'id' | 'guide'>>({
  tracks,
  items,
  transitions,
}: {
  tracks: readonly Guided[]
  items: readonly TimelineItem[]
  transitions: readonly Transition[]
}): { tracks: readonly Guided[]; items: readonly TimelineItem[]; transitions: readonly Transition[] } {
  const guides = new Set(tracks.filter((track) => track.guide).map((track) => track.id))
  // Without guides the caller gets its own lists back, not copies.
  if (guides.size === 0) return { tracks, items, transitions }
  // Collected by id because transitions know their clips by id alone; losing either clip drops the
  // transition.
  const dropped = new Set(items.filter((item) => guides.has(item.trackId)).map((item) => item.id))
  return {
    tracks: tracks.filter((track) => !guides.has(track.id)),
    items: items.filter((item) => !dropped.has(item.id)),
    transitions: transitions.filter(
      ({ leftClipId, rightClipId }) => !dropped.has(leftClipId) && !dropped.has(rightClipId),
    ),
  }
}

export function isShownAt(item: TimelineItem, frame: number): boolean {
  return !item.hidden && coversFrame(item, frame)
}

/**
 * Doesn't look at `hidden`; that is asked by `isShownAt`.
 */
export function isMaskShape(item: TimelineItem): item is ShapeItem {
  return item.type === 'shape' && item.isMask === true
}

/**
 * Independent of time, unlike `isShownAt`, so the answer can be kept in the plan.
 */
function isVisual(item: TimelineItem): boolean {
  return item.type !== 'audio' && !item.hidden
}
