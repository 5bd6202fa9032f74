/*
 * Dragging an edge of a clip here changes its length while its content stays the same, so the
 * speed changes with it. The drag is prepared once at the press; each move then turns the
 * pointer's distance into a snapped frame, a fitted length and speed, and a plan for the clips
 * concerned. The last workable plan and timing are kept between moves: the preview stores show
 * them, and the commit writes that same timing.
 */
import type { PointerEvent } from 'react'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { clampTrimToNeighbours } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import {
  canRateStretch,
  fitRateStretch,
  prepareStretch,
  rateStretchDurationRange,
  rateStretchItem,
} from '@/editing/clips/clip-modes'
import { watchCuts } from '@/editing/cut-notice'
import { EditModePreviewStore, placesOf } from '@/editing/interaction/edit-previews'
import type { Edge } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { editCursor } from './clip-cursor'
import { createSnap, startEditDrag, startRefusedDrag } from './edit-drag'
import { EditSessionStore } from './edit-session'
import { stretchSourceWindow } from './edit-visuals'

/** Another length with the same content: the speed follows, and the film stays in step. */
export function startStretchDrag(press: PointerEvent, item: TimelineItem, edge: Edge): void {
  if (!canRateStretch(item)) return
  const stretch = prepareStretch(item.id)
  if (!stretch.ok) {
    startRefusedDrag(press, stretch)
    return
  }
  const { targets, later, planAt } = stretch
  const targetIds = new Set(targets.map((target) => target.id))
  const shiftedIds = new Set(later.map((clip) => clip.id))
  // The stretched clips and those pushed along are left out as snap targets, since their edges
  // move during the drag.
  const snap = createSnap([...targetIds, ...shiftedIds])
  const origin = edge === 'start' ? item.from : itemEnd(item)
  let timing = { from: item.from, durationInFrames: item.durationInFrames, speed: item.speed ?? 1 }
  let plan = planAt(timing.from, timing.durationInFrames, timing.speed)

  // The edge that is not held stays put. For a clip from 100 to 200 whose start is dragged to 150,
  // the length becomes 50 and the start is counted back from 200, so a fitted length that differs
  // still ends at 200.
  const timingAt = (frame: number) => {
    const wanted = edge === 'start' ? itemEnd(item) - frame : frame - item.from
    const { duration, speed } = fitLength(item, Math.max(1, wanted))
    return {
      from: edge === 'start' ? itemEnd(item) - duration : item.from,
      durationInFrames: duration,
      speed,
    }
  }
  startEditDrag(press, {
    cursor: editCursor('stretch', edge),
    show(distance) {
      const { frame, isConstrained } = snap(origin + distance, (at) => {
        const wanted = timingAt(edge === 'start' ? origin + roomBefore(targets, at - origin) : at)
        const possible = planAt(wanted.from, wanted.durationInFrames, wanted.speed)
        // Where no plan is possible, the previous plan and timing stand, so the edge stops at the
        // last place that worked and the commit never writes a refused one.
        if (possible) {
          plan = possible
          timing = wanted
        }
        return edge === 'start' ? timing.from : timing.from + timing.durationInFrames
      })
      if (plan) {
        EditModePreviewStore.setState({
          linkedEdits: placesOf([...plan.gain.own, ...plan.others]),
          trackPush: { shiftedIds, delta: plan.gain.frames },
        })
      }
      EditSessionStore.setState({
        edit: {
          itemId: item.id,
          targetIds,
          mode: 'stretch',
          handle: edge,
          frames: frame - origin,
          limits: { min: 0, max: 0 },
          isConstrained,
          speed: timing.speed,
        },
      })
    },
    commit() {
      // A press that ends at the original length leaves the clip unedited.
      if (timing.durationInFrames === item.durationInFrames) return
      const tellCuts = watchCuts([item.id])
      tellRefusal(rateStretchItem(item.id, timing.from, timing.durationInFrames, timing.speed))
      tellCuts()
    },
  })
}

function fitLength(item: TimelineItem, wanted: number): { duration: number; speed: number } {
  const { fps } = useTimelineStore.getState()
  const source = stretchSourceWindow(item, fps)
  // Without a source window the speed simply follows the length: 100 frames at speed 1 squeezed
  // into 50 give speed 2. With one, the length is first held within the permitted range.
  if (!source) {
    return { duration: wanted, speed: ((item.speed ?? 1) * item.durationInFrames) / wanted }
  }
  const { sourceDuration, sourceFps } = source
  const { min, max } = rateStretchDurationRange(sourceDuration, item.isReversed === true, sourceFps, fps)
  return fitRateStretch(sourceDuration, Math.max(min, Math.min(max, wanted)), sourceFps, fps)
}

/** The part of a growth to the left that no clip is in the way of. */
function roomBefore(targets: readonly TimelineItem[], frames: number): number {
  const { itemsByTrackId } = ItemsStore.getState()
  // Each target narrows the amount left by those before it, and none may start before frame 0:
  // with -30 wanted and a target at frame 20, at most -20 gets through.
  return targets.reduce(
    (amount, target) =>
      clampTrimToNeighbours(
        target,
        'start',
        Math.max(amount, -target.from),
        itemsByTrackId.get(target.trackId) ?? [],
      ),
    frames,
  )
}
