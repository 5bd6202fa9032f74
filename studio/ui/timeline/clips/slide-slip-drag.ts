/*
 * Starts the pointer drags that slide a clip between its neighbours or slip the content inside a
 * clip that stays. Each first gets a plan with a clamp, and without a plan no drag starts. While
 * the pointer moves, show writes only to the preview and session stores. The last clamped frame
 * count stays in a variable shared with commit, which makes the one edit to the document from it.
 */
import type { PointerEvent } from 'react'
import { timelineFramesToSourceFrames } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { SlideEdit } from '@/editing/clips/edit-limits'
import { slideClamp, slideItem, slipClamp, slipEdit } from '@/editing/clips/trim'
import { EditModePreviewStore, SlipPreviewStore } from '@/editing/interaction/edit-previews'
import { editCursor } from './clip-cursor'
import { startEditDrag } from './edit-drag'
import { editLimits } from './edit-limits'
import { EditSessionStore } from './edit-session'

/** The clip moves between its neighbours, which take up the difference. */
export function startSlideDrag(press: PointerEvent, item: TimelineItem): void {
  const plan = slideClamp(item.id)
  if (!plan) return
  const { slides, clamp } = plan
  // The first slide is taken to be that of the pressed clip and fills the main preview; the others
  // are previewed as linked edits.
  const [own, ...companions] = slides
  const limits = editLimits(clamp)
  const targetIds = new Set(slides.map((slide) => slide.item.id))
  let frames = 0
  startEditDrag(press, {
    cursor: editCursor('slide', null),
    show(distance) {
      const wanted = Math.round(distance)
      // Commit uses this clamped value, not the wish of the pointer. If 12 frames are wanted and
      // the clamp allows 8, the edit moves 8 and isConstrained is true.
      frames = clamp(wanted)
      EditModePreviewStore.setState({
        slide: {
          itemId: item.id,
          leftNeighborId: own?.leftNeighbor?.id ?? null,
          rightNeighborId: own?.rightNeighbor?.id ?? null,
          delta: frames,
        },
        linkedEdits: slidPlaces(companions, frames),
      })
      EditSessionStore.setState({
        edit: {
          itemId: item.id,
          targetIds,
          mode: 'slide',
          handle: null,
          frames,
          limits,
          isConstrained: frames !== wanted,
        },
      })
    },
    commit() {
      // A drag that ends where it began leaves the document alone.
      if (frames !== 0) slideItem(item.id, frames)
    },
  })
}

/** The content goes with the pointer under a clip that stays, so a pull to the right shows earlier source. */
export function startSlipDrag(press: PointerEvent, item: TimelineItem): void {
  const plan = slipClamp(item.id)
  if (!plan) return
  const { targets, clamp } = plan
  const { fps } = useTimelineStore.getState()
  const limits = editLimits(clamp)
  const targetIds = new Set(targets.map((target) => target.id))
  let frames = 0
  startEditDrag(press, {
    cursor: editCursor('slip', null),
    show(distance) {
      // Unlike a slide, a slip counts in frames of the source, and its sign is turned: a pull that
      // converts to 20 source frames asks for -20. A missing speed counts as 1, a missing
      // sourceFps as the rate of the timeline.
      const wanted = -Math.round(
        timelineFramesToSourceFrames(distance, item.speed ?? 1, item.sourceFps ?? fps, fps),
      )
      frames = clamp(wanted)
      SlipPreviewStore.setState({ itemId: item.id, slipDelta: frames })
      EditSessionStore.setState({
        edit: {
          itemId: item.id,
          targetIds,
          mode: 'slip',
          handle: null,
          frames,
          limits,
          isConstrained: frames !== wanted,
        },
      })
    },
    commit() {
      if (frames !== 0) slipEdit(item.id, frames)
    },
  })
}

/**
 * Say the left neighbour covers 0 to 50, the clip 50 to 80 and the right neighbour 80 to 120.
 * Sliding by 5 makes the left one 55 long, starts the clip at 55 and starts the right one at 85
 * with a length of 35. The outer edges at 0 and 120 stay, so nothing else on the track has to
 * move.
 */
function slidPlaces(slides: readonly SlideEdit[], frames: number) {
  const places = new Map<string, { from?: number; durationInFrames?: number }>()
  for (const { item, leftNeighbor: left, rightNeighbor: right } of slides) {
    places.set(item.id, { from: item.from + frames })
    if (left) places.set(left.id, { durationInFrames: left.durationInFrames + frames })
    if (right) {
      places.set(right.id, { from: right.from + frames, durationInFrames: right.durationInFrames - frames })
    }
  }
  return places
}
