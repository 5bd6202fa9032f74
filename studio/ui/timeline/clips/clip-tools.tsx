/*
 * Chooses what can be held on a hovered clip for the active tool: a razor line, a strip that
 * pushes, or the volume line and fade handles. The push runs as one edit drag: each move stores a
 * clamped, snapped delta and publishes a preview, and the release commits the last delta.
 */
import type { PointerEvent } from 'react'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { preparePush } from '@/editing/clips/push'
import { watchCuts } from '@/editing/cut-notice'
import { EditModePreviewStore, placesOf } from '@/editing/interaction/edit-previews'
import { editCursor } from './clip-cursor'
import { FadeHandles } from './clip-fades'
import { clipNeighbours } from './clip-neighbours'
import { createSnap, startEditDrag, startRefusedDrag } from './edit-drag'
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
  // The strip appears just where there is a gap to close.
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
  // Otherwise the press would also reach the clip, which would start an edit of its own.
  press.stopPropagation()
  const push = preparePush(item.id)
  if (!push.ok) {
    startRefusedDrag(press, push)
    return
  }
  const { pushed, clamp, othersAt, commit } = push
  const shiftedIds = new Set(pushed.map((clip) => clip.id))
  // The moving clips are named to the snapping, as they travel with the pointer.
  const snap = createSnap(shiftedIds)
  let delta = 0
  startEditDrag(press, {
    cursor: editCursor('track-push', null),
    show(distance) {
      // Snapping works in timeline frames, the clamp in distances. For a clip at 260, a candidate
      // of 190 is clamped as -70; if the clamp allows -60, the place becomes 200.
      const { frame } = snap(item.from + distance, (at) => item.from + clamp(at - item.from))
      delta = frame - item.from
      EditModePreviewStore.setState({
        trackPush: { shiftedIds, delta },
        linkedEdits: placesOf(othersAt(delta)),
      })
    },
    commit() {
      // A push that ends where it began leaves the document untouched.
      if (delta === 0) return
      const tellCuts = watchCuts([item.id])
      commit(delta)
      tellCuts()
    },
  })
}
