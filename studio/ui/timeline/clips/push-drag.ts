/*
 * Starts a drag that pushes a clip, what is linked to it and the clips behind them as one group.
 * While the pointer moves, only a preview is written; the clips themselves move once, on commit,
 * by the last shift shown.
 */
import type { PointerEvent } from 'react'
import { ItemsStore } from '@/document/core/items-store'
import { refusesEdit } from '@/document/core/open-timeline'
import type { TimelineItem } from '@/document/records'
import { collectLinkedTargets } from '@/editing/clips/edit-limits'
import { clipsBehind, freeShift } from '@/editing/clips/free-space'
import { moveItems } from '@/editing/clips/move'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import { editCursor } from './clip-cursor'
import { createSnap, startEditDrag } from './edit-drag'

/** Moves the clip and all that lies behind it, so that the gap before it grows or closes. */
export function startPushDrag(press: PointerEvent, item: TimelineItem): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const own = collectLinkedTargets(ItemsStore.getState().items, item.id)
  const pushed = [...own, ...clipsBehind(own)]
  const ids = pushed.map((clip) => clip.id)
  // Asked for the whole group, as one clip that may not be edited stops the push for all.
  if (refusesEdit(ids)) return
  const shiftedIds = new Set(ids)
  const snap = createSnap(ids)
  let delta = 0
  startEditDrag(press, {
    cursor: editCursor('track-push', null),
    show(distance) {
      // The snapped frame is limited by the room that the group has: if 30 is wished and 20 is
      // free, a clip at 100 comes to 120. Without an answer it stays.
      const { frame } = snap(
        item.from + distance,
        (at) => item.from + (freeShift(pushed, at - item.from) ?? 0),
      )
      delta = frame - item.from
      EditModePreviewStore.setState({ trackPush: { shiftedIds, delta } })
    },
    commit() {
      // A press without a shift leaves the delta at 0 and makes no edit.
      if (delta !== 0) moveItems(pushed.map(({ id, from }) => ({ id, from: from + delta })))
    },
  })
}
