import type { PointerEvent } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { refusesEdit } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { collectLinkedTargets } from '@/editing/clips/edit-limits'
import { clipsBehind, freeShift } from '@/editing/clips/free-space'
import { moveItems } from '@/editing/clips/move'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import { editCursor } from './clip-cursor'
import { FadeHandles } from './clip-fades'
import { clipNeighbours } from './clip-neighbours'
import { createSnap, startEditDrag } from './edit-drag'
import { VolumeLine } from './volume-line'

interface ClipToolsProps {
  item: TimelineItem
  fps: number
  isCompactWidth: boolean
  isVolumeDragged: boolean
}

/** What can be held on the clip under the pointer, besides its edges. */
export function ClipTools({ item, fps, isCompactWidth, isVolumeDragged }: ClipToolsProps) {
  const activeTool = useStore(SelectionStore, (state) => state.activeTool)
  if (activeTool === 'razor') return <span className="quobrix-razor-line" />
  if (activeTool === 'trim-edit' && clipNeighbours(item).hasGapBefore) {
    return (
      <span
        className="quobrix-clip-push cursor-track-push"
        onPointerDown={(event) => startPushDrag(event, item)}
      />
    )
  }
  if (activeTool !== 'select' || isCompactWidth) return null
  return (
    <div className="quobrix-clip-tools">
      {item.type === 'audio' && <VolumeLine item={item} isEditing={isVolumeDragged} />}
      <FadeHandles item={item} fps={fps} />
    </div>
  )
}

/** Moves the clip and all that lies behind it, so that the gap before it grows or closes. */
function startPushDrag(press: PointerEvent, item: TimelineItem): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const own = collectLinkedTargets(ItemsStore.getState().items, item.id)
  const pushed = [...own, ...clipsBehind(own)]
  const ids = pushed.map((clip) => clip.id)
  if (refusesEdit(ids)) return
  const shiftedIds = new Set(ids)
  const snap = createSnap(ids)
  let delta = 0
  startEditDrag(press, {
    cursor: editCursor('track-push', null),
    show(distance) {
      const { frame } = snap(
        item.from + distance,
        (at) => item.from + (freeShift(pushed, at - item.from) ?? 0),
      )
      delta = frame - item.from
      EditModePreviewStore.setState({ trackPush: { shiftedIds, delta } })
    },
    commit() {
      if (delta !== 0) moveItems(pushed.map(({ id, from }) => ({ id, from: from + delta })))
    },
  })
}
