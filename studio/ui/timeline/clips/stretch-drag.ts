import type { PointerEvent } from 'react'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { refusesEdit } from '@/document/core/open-timeline'
import { clampTrimToNeighbours } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import {
  canRateStretch,
  fitRateStretch,
  rateStretchDurationRange,
  rateStretchItem,
} from '@/editing/clips/clip-modes'
import { collectLinkedTargets } from '@/editing/clips/edit-limits'
import { clipsBehind } from '@/editing/clips/free-space'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import type { Edge } from '@/editing/records'
import { editCursor } from './clip-cursor'
import { createSnap, startEditDrag } from './edit-drag'
import { EditSessionStore } from './edit-session'
import { stretchSourceWindow } from './edit-visuals'

/** Another length with the same content: the speed follows. Later clips make room. */
export function startStretchDrag(press: PointerEvent, item: TimelineItem, edge: Edge): void {
  const targets = collectLinkedTargets(ItemsStore.getState().items, item.id).filter(canRateStretch)
  if (!canRateStretch(item) || refusesEdit([item.id])) return
  const targetIds = new Set(targets.map((target) => target.id))
  const later = clipsBehind(targets)
  const snap = createSnap([...targetIds, ...later.map((clip) => clip.id)])
  const origin = edge === 'start' ? item.from : itemEnd(item)
  let timing = { from: item.from, durationInFrames: item.durationInFrames, speed: item.speed ?? 1 }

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
        const free = edge === 'start' ? origin + roomBefore(targets, at - origin) : at
        timing = timingAt(free)
        return edge === 'start' ? timing.from : timing.from + timing.durationInFrames
      })
      const ratio = timing.durationInFrames / item.durationInFrames
      const places = targets.map((target) => ({
        target,
        from: timing.from + Math.round((target.from - item.from) * ratio),
        durationInFrames: Math.max(1, Math.round(target.durationInFrames * ratio)),
      }))
      EditModePreviewStore.setState({
        linkedEdits: new Map(places.map(({ target, ...place }) => [target.id, place] as const)),
        trackPush: { shiftedIds: new Set(later.map((clip) => clip.id)), delta: pushOf(places, later) },
      })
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
      if (timing.durationInFrames === item.durationInFrames) return
      rateStretchItem(item.id, timing.from, timing.durationInFrames, timing.speed)
    },
  })
}

function fitLength(item: TimelineItem, wanted: number): { duration: number; speed: number } {
  const { fps } = useTimelineStore.getState()
  const source = stretchSourceWindow(item, fps)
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

function pushOf(
  places: readonly { target: TimelineItem; from: number; durationInFrames: number }[],
  later: readonly TimelineItem[],
): number {
  return places.reduce((push, { target, from, durationInFrames }) => {
    const next = later.find((clip) => clip.trackId === target.trackId)
    return next ? Math.max(push, from + durationInFrames - next.from) : push
  }, 0)
}
