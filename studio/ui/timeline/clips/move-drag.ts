/*
 * Drags the selected clips to another time or track, or copies of them. Each pointer step turns
 * the distance into a snapped plan, which is shown by ghosts, by the offset in the edit session,
 * by previews of the clips that make room and by a label. The document changes only on commit,
 * from the last plan shown. Items, tracks and rows are read once at the press, and distances count
 * from there.
 */
import type { PointerEvent } from 'react'
import { firstOf } from '@/base/known-entries'
import { translate } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatFrameDelta } from '@/document/values/timecode'
import { followsItsClip } from '@/editing/clips/cuts'
import { duplicateItems, moveItems, moveItemsWithTracks, reorderItems } from '@/editing/clips/move'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import { readTrackRows, type TrackRow } from '@/editing/interaction/track-rows'
import { scrollToItems } from '@/editing/interaction/viewport'
import { frameToPixels } from '../viewport/scale'
import { timelineView } from '../viewport/timeline-view'
import { createSnap, startEditDrag } from './edit-drag'
import { EditSessionStore } from './edit-session'
import { showFloatingLabel } from './floating-label'
import { createMoveGhosts } from './move-ghosts'
import { type MovePlan, type MoveTarget, planMove } from './move-plan'

/** The selected clips go with the pressed one. With Alt held copies of them go. Captions alone keep their time. */
export function startMoveDrag(press: PointerEvent, pressed: TimelineItem): void {
  const { items, itemById, tracks } = ItemsStore.getState()
  const { selectedItemIds } = SelectionStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const ids = linkedSelectionEnabled ? expandToLinkGroups(items, selectedItemIds) : selectedItemIds
  const moving = ids.flatMap((id) => itemById.get(id) ?? [])
  // One clip of another kind among the captions is enough to let them all move.
  const isBound = moving.every(followsItsClip)
  const isCopy = press.altKey && !isBound
  // A pressed clip outside the selection starts no drag. Copies skip the refusal, since they leave
  // the originals as they are.
  if (!moving.includes(pressed) || (!isCopy && refusesEdit(ids))) return

  const snap = createSnap(isCopy ? [] : ids, pressed.durationInFrames)
  const { rows } = readTrackRows(tracks)
  let ghosts: ReturnType<typeof createMoveGhosts> | null = null
  let plan: MovePlan | null = null
  // Touching the edge is not enough: a clip 100 pixels wide whose left side is at -100 is out of
  // view, at -99 it is in.
  const isInView = (frames: number) => {
    const { scrollLeft, viewportWidth } = timelineView()
    const left = frameToPixels(pressed.from + frames) - scrollLeft
    return left < viewportWidth && left + frameToPixels(pressed.durationInFrames) > 0
  }
  const lift = () => {
    SelectionStore.setState({ dragState: { draggedItemIds: ids, draggedTrackIds: [] } })
    EditSessionStore.setState({ lifted: { itemIds: new Set(ids), isCopy } })
    return createMoveGhosts(pressed, moving, isCopy)
  }
  startEditDrag(press, {
    show(distance, { clientY }) {
      // Lifted on the first step and not at the press, so a plain click makes no ghosts.
      ghosts ??= lift()
      const target = targetAt(clientY, rows)
      const planAt = (frame: number) =>
        planMove({
          pressed,
          moving,
          wantedFrames: isBound ? 0 : frame - pressed.from,
          target,
          isCopy,
          mayLie: isBound ? (frames) => frames === 0 : isInView,
        })
      // A plan may land elsewhere than was wished, so the snap gets a way to ask where a frame
      // would lead. The plan is then made anew for the frame it chose.
      const { frame } = snap(pressed.from + distance, (at) => pressed.from + planAt(at).frames)
      plan = planAt(frame)
      // Set before the ghosts are shown, because they copy the clips' labels afterwards and those
      // depend on this offset.
      EditSessionStore.setState({ liftedBy: plan.frames })
      showOthers(plan)
      const top = ghosts.show(plan)
      const middle = pressed.from + plan.frames + pressed.durationInFrames / 2
      // For a clip of 100 frames this needs a drag of more than 50 without a change of track. The
      // label gives the reason only if the clips also stay at their time.
      const isHeldBack = plan.trackOf.size === 0 && Math.abs(distance) > pressed.durationInFrames / 2
      const refusal = isBound ? 'captions' : isHeldBack ? 'no-room' : null
      showFloatingLabel(moveLabel(plan.frames, refusal), { frame: middle, top })
    },
    commit() {
      // Without a single step there is no plan, and letting go changes nothing.
      if (!plan) return
      if (isCopy) commitCopy(moving, plan)
      else commitMove(moving, plan)
      if (!isInView(plan.frames)) scrollToItems([pressed.id])
    },
    leave() {
      ghosts?.clear()
      SelectionStore.setState({ dragState: null })
    },
  })
}

/** How far the clips go, or why they stay. */
function moveLabel(frames: number, refusal: 'captions' | 'no-room' | null): string[] {
  // Any movement is told before a refusal; an empty list hides the label.
  if (frames !== 0) return [formatFrameDelta(frames, useTimelineStore.getState().fps)]
  return refusal ? [translate(`timeline.refusals.${refusal}`)] : []
}

/** The clips that make room do so already. */
function showOthers({ others }: MovePlan): void {
  const { linkedEdits } = EditModePreviewStore.getState()
  // Nothing is written while there is nothing to preview, but an empty list must still clear an
  // earlier preview.
  if (others.length === 0 && !linkedEdits) return
  EditModePreviewStore.setState({ linkedEdits: new Map(others.map(({ id, from }) => [id, { from }])) })
}

/** Above the first lane and below the last one new tracks are made. */
function targetAt(clientY: number, rows: readonly TrackRow[]): MoveTarget {
  const first = firstOf(rows)
  const pane = first.pane
  // Rows count from the top of the scrolled content: a pointer at 300 over a pane at 100, scrolled
  // by 50, is at 250.
  const y = clientY - (pane ? pane.getBoundingClientRect().top - pane.scrollTop : 0)
  if (y < first.top) return { newTrackOf: 'video' }
  // The first row that ends below the pointer is taken, so a gap between two lanes belongs to the
  // lower one. This needs rows ordered from top to bottom.
  const row = rows.find(({ bottom }) => y < bottom)
  return row ? { trackId: row.trackId } : { newTrackOf: 'audio' }
}

function commitMove(moving: readonly TimelineItem[], plan: MovePlan): void {
  const own = placesOf(moving, plan).map((place, at) => ({ id: moving[at]!.id, ...place }))
  const isMoved = own.some(
    ({ from, trackId }, at) => from !== moving[at]!.from || trackId !== moving[at]!.trackId,
  )
  // Clips dropped where they came from cause no edit. Places and clips are paired by index, as
  // placesOf keeps the order.
  if (!isMoved) return
  const moves = [...own, ...plan.others]
  if (plan.others.length > 0) reorderItems(moves)
  else if (plan.tracks === ItemsStore.getState().tracks) moveItems(moves)
  else moveItemsWithTracks(plan.tracks, moves)
}

function commitCopy(moving: readonly TimelineItem[], plan: MovePlan): void {
  // The group makes tracks and copies one step to undo. The tracks come first, because copies may
  // lie on one that the plan adds.
  HistoryStore.getState().group({ type: 'DUPLICATE_ITEMS' }, () => {
    ItemsStore.getState().setTracks(plan.tracks)
    const copies = duplicateItems(
      moving.map((item) => item.id),
      placesOf(moving, plan),
    )
    SelectionStore.getState().selectItems(copies.map((copy) => copy.id))
  })
}

/**
 * The plan names only tracks that are exchanged for another; clips on the rest keep theirs.
 */
function placesOf(moving: readonly TimelineItem[], { trackOf, frames }: MovePlan) {
  return moving.map(({ from, trackId }) => ({
    from: from + frames,
    trackId: trackOf.get(trackId) ?? trackId,
  }))
}
