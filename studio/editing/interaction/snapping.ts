/*
 * Works out where a dragged span lands when its start or its end comes close to a clip edge, a
 * marker, the playhead or a ruler line. For both edges calculateSnap gathers the targets nearby,
 * and snapEdges decides which edge moves. The stores are read with getState at each call, so
 * nothing here subscribes to them. Clip and marker targets are kept sorted between calls and built
 * again once one of their source lists is replaced. All distances are in frames.
 */
import { firstPlace } from '@/base/binary-search'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { SnapTarget } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { Marker, TimelineItem, Transition } from '@/document/records'
import type { FrameRange } from '../records'
import { rulerTickInterval } from './ruler-intervals'
import { buildTrackSections } from './timeline-indexes'

const SNAP_DISTANCE_PX = 8

interface SnapOptions {
  /** A cut under a transition is offered at the transition. */
  includeTransitionMidpoints?: boolean
}

/**
 * snappedFrame is the new start of what is dragged, even when its end did the snapping. Without a
 * snap it is the frame that was passed in.
 */
interface SnapResult {
  snappedFrame: number
  snapTarget?: SnapTarget
  didSnap: boolean
}

/** Where an edge that is dragged snaps, on the timeline as it is at each call; grid lines within the span only. */
export function useTimelineSnapping(
  gridSpan: FrameRange,
  excludedItemIds: readonly string[],
  options?: SnapOptions,
): {
  calculateSnap(frame: number, length: number): SnapResult
  getMagneticSnapTargets(excluded?: readonly string[]): SnapTarget[]
  getSnapThresholdFrames(): number
  isSnapEnabled(): boolean
} {
  // A list passed in takes the place of excludedItemIds; the two are not joined.
  const getMagneticSnapTargets = (excluded = excludedItemIds) => {
    const { items, tracks } = ItemsStore.getState()
    // Members of a collapsed group get no row from buildTrackSections, so their clips offer no
    // edges.
    const shownTracks = new Set(buildTrackSections(tracks).map((track) => track.id))
    return clipEdgeSnapPoints(items, TransitionsStore.getState().transitions, shownTracks, excluded, options)
  }
  let known: { lists: readonly unknown[]; targets: SnapTarget[] } | null = null
  /** In their order in time. A drag asks at every move, and the timeline rests meanwhile. */
  const restingTargets = () => {
    const { items, tracks } = ItemsStore.getState()
    const { markers } = MarkersStore.getState()
    // Compared by identity, so a list changed in place would leave old targets in use. The options
    // and excluded ids need no check, as they are fixed for this closure.
    const lists = [items, tracks, TransitionsStore.getState().transitions, markers]
    if (!known || lists.some((list, at) => list !== known?.lists[at])) {
      // The sort is stable: at one frame clip edges stay behind markers, and targetsAround picks
      // the last.
      const targets = [...markers.flatMap(markerTargets), ...getMagneticSnapTargets()]
      known = { lists, targets: targets.sort((a, b) => a.frame - b.frame) }
    }
    return known.targets
  }
  return {
    getMagneticSnapTargets,
    getSnapThresholdFrames,
    isSnapEnabled,
    calculateSnap(frame, length) {
      if (!isSnapEnabled()) return { snappedFrame: frame, didSnap: false }
      const playhead: SnapTarget = { frame: PlaybackStore.getState().currentFrame, type: 'playhead' }
      // The order ranks targets at equal distance, since nearestTarget lets a later one win: the
      // playhead beats clips and markers, and these beat the grid.
      const targetsNear = (edge: number) => [
        ...gridTargetsNear(gridSpan, edge),
        ...targetsAround(restingTargets(), edge),
        playhead,
      ]
      // The threshold is worked out at each call, so a zoom in the middle of a drag takes effect
      // at the next move.
      return snapEdges(targetsNear, frame, length, getSnapThresholdFrames())
    },
  }
}

/** The ends of clips on these tracks; a cut under a transition gives one target in place of two. */
export function clipEdgeSnapPoints(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  trackIds: ReadonlySet<string>,
  excludedItemIds: readonly string[],
  { includeTransitionMidpoints = true }: SnapOptions = {},
): SnapTarget[] {
  const excluded = new Set(excludedItemIds)
  const offered = items.filter((item) => trackIds.has(item.trackId) && !excluded.has(item.id))
  const offeredById = new Map(offered.map((item) => [item.id, item]))
  // Both sets also cover transitions whose other clip is not offered. If A is excluded, the start
  // of B under their transition still gives no edge, and no middle either.
  const startsInTransition = new Set(transitions.map((transition) => transition.rightClipId))
  const endsInTransition = new Set(transitions.map((transition) => transition.leftClipId))
  const middles = transitions.flatMap(({ leftClipId, rightClipId, durationInFrames }): SnapTarget[] => {
    const right = offeredById.get(rightClipId)
    if (!right || !offeredById.has(leftClipId)) return []
    // Half of an odd length is rounded up: with the right clip at 30 and a transition of 9 frames
    // the target is 30 + 5 = 35.
    return [{ frame: right.from + Math.ceil(durationInFrames / 2), type: 'item-start', itemId: right.id }]
  })
  const edges = offered.flatMap((item): SnapTarget[] => [
    ...(startsInTransition.has(item.id)
      ? []
      : [{ frame: item.from, type: 'item-start' as const, itemId: item.id }]),
    ...(endsInTransition.has(item.id)
      ? []
      : [{ frame: itemEnd(item), type: 'item-end' as const, itemId: item.id }]),
  ])
  return includeTransitionMidpoints ? [...middles, ...edges] : edges
}

/** The nearer edge of what is dragged snaps, at the same distance its end. */
function snapEdges(
  targetsNear: (frame: number) => readonly SnapTarget[],
  frame: number,
  length: number,
  threshold: number,
): SnapResult {
  const start = nearestTarget(targetsNear(frame), frame, threshold)
  const end = nearestTarget(targetsNear(frame + length), frame + length, threshold)
  // The strict comparison gives a tie to the end. With targets at 200 and 300, a start of 203 and
  // a length of 94, both edges are 3 away, and the result is 300 - 94 = 206.
  if (start && (!end || start.distance < end.distance)) {
    return { snappedFrame: start.target.frame, snapTarget: start.target, didSnap: true }
  }
  if (!end) return { snappedFrame: frame, didSnap: false }
  return { snappedFrame: end.target.frame - length, snapTarget: end.target, didSnap: true }
}

/** Of several at one place the last, as clips and the playhead show a line and the grid does not. */
function nearestTarget(
  targets: readonly SnapTarget[],
  frame: number,
  threshold: number,
): { target: SnapTarget; distance: number } | undefined {
  let nearest: { target: SnapTarget; distance: number } | undefined
  let reach = threshold
  for (const target of targets) {
    const distance = Math.abs(target.frame - frame)
    // A target exactly at the threshold still counts, and one as near as the best so far replaces
    // it. The list therefore needs no order in time, but its order settles ties.
    if (distance > reach) continue
    nearest = { target, distance }
    reach = distance
  }
  return nearest
}

/** Of targets in their order in time those next to a frame on both sides, the last of several at one place. */
function targetsAround(targets: readonly SnapTarget[], frame: number): SnapTarget[] {
  // The binary search needs targets sorted by frame. It gives the number of targets at or before a
  // frame.
  const countUpTo = (last: number) => firstPlace(targets.length, (at) => targets[at]!.frame > last)
  const behind = countUpTo(frame)
  const next = targets[behind]
  // With targets at 10, 20, 20 and 30 and the frame 15, behind is 1 and the count up to 20 is 3,
  // so the places 0 and 2 are returned. Before the first or after the last target one side is
  // undefined and is filtered out.
  return [targets[behind - 1], next && targets[countUpTo(next.frame) - 1]].filter(
    (target) => target !== undefined,
  )
}

function gridTargetsNear({ start, end }: FrameRange, frame: number): SnapTarget[] {
  const { fps } = useTimelineStore.getState()
  // This may be a fraction: half a second at 25 fps is 12.5 frames. Only the finished product is
  // rounded, so the third line falls on 38 and errors do not add up along the ruler.
  const interval = rulerTickInterval(TimelineZoomStore.getState().pixelsPerSecond).intervalInSeconds * fps
  // An edge dragged before the start of the timeline is measured against the line at 0.
  const nearest = Math.max(0, Math.round(frame / interval))
  const isInSpan = nearest * interval >= start && nearest * interval <= end
  return isInSpan ? [{ frame: Math.round(nearest * interval), type: 'grid' }] : []
}

function markerTargets({ frame, durationInFrames = 0 }: Marker): SnapTarget[] {
  const start: SnapTarget = { frame, type: 'marker' }
  // A marker with a length offers both of its ends, one without offers a single place.
  return durationInFrames > 0 ? [start, { ...start, frame: frame + durationInFrames }] : [start]
}

function getSnapThresholdFrames(): number {
  // Keeps the reach the same on screen at every zoom: at 30 fps it is 8 frames at 30 px a second
  // and 4 frames at 60. It is not rounded.
  return (SNAP_DISTANCE_PX / TimelineZoomStore.getState().pixelsPerSecond) * useTimelineStore.getState().fps
}

function isSnapEnabled(): boolean {
  return useTimelineStore.getState().snapEnabled
}
