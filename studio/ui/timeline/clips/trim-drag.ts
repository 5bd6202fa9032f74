/*
 * Dragging a clip's edge becomes a trim, a ripple or a roll here. Each of the three starters asks
 * the editing rules for the clips concerned and a clamp, then describes its preview and commit as
 * an EdgeDrag. One shared routine runs the drag: it snaps and clamps the pointer's distance,
 * remembers the resulting frames, and updates the preview, the edit session and the floating
 * label. The document changes at the commit alone, with the frames shown last.
 */
import type { PointerEvent } from 'react'
import { fitOwnedTextToClips, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatFrameDelta, formatFrameDuration } from '@/document/values/timecode'
import { isCarried } from '@/editing/clips/in-step'
import {
  type EditClamp,
  rippleClamp,
  rippleTargets,
  rippleTrimItem,
  rollClamp,
  rollingEdit,
  trimClamp,
  trimItem,
} from '@/editing/clips/trim'
import { watchCuts } from '@/editing/cut-notice'
import { EditModePreviewStore, placesOf, TrimPairPreviewStore } from '@/editing/interaction/edit-previews'
import type { Edge } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { editCursor } from './clip-cursor'
import { clipNeighbours } from './clip-neighbours'
import { createSnap, startEditDrag, startRefusedDrag } from './edit-drag'
import { editLimits } from './edit-limits'
import { EditSessionStore } from './edit-session'
import type { ToolOperationMode } from './edit-visuals'
import { showFloatingLabel } from './floating-label'

interface EdgeDrag {
  mode: ToolOperationMode
  /** The clips whose edges move along; their own edges are no snap targets. */
  targets: readonly TimelineItem[]
  /**
   * Takes the wanted frames and answers with the permitted ones, counted as the edge moves and not
   * as the timeline frame.
   */
  clamp: EditClamp
  /** The frame at which the moving edge stands, and whether it goes against the frames. */
  origin: number
  direction?: 1 | -1
  preview(frames: number): void
  commit(frames: number): void
}

type Places = Map<string, { from?: number; durationInFrames?: number }>

export function startTrimDrag(
  press: PointerEvent<HTMLElement>,
  item: TimelineItem,
  edge: Edge,
  options: { itemIds?: string[] } = {},
): void {
  // Without a clamp there is nothing to trim, and the press starts no drag.
  const plan = trimClamp(item.id, edge, options)
  if (!plan) return
  startEdgeDrag(press, item, edge, {
    mode: 'trim',
    ...plan,
    origin: edgeFrame(item, edge),
    // Places are worked out afresh from the clips as they were at the press, so the movements of
    // successive previews do not add up.
    preview(frames) {
      const linkedEdits = trimmedPlaces(plan.targets, edge, frames)
      EditModePreviewStore.setState({ linkedEdits: withOwnedText(plan.targets, linkedEdits) })
    },
    commit: (frames) => trimItem(item.id, edge, frames, options),
  })
}

/** What lies behind follows the end of the clip; its start stays, whichever edge is held. */
export function startRippleDrag(press: PointerEvent<HTMLElement>, item: TimelineItem, edge: Edge): void {
  const own = rippleTargets(item.id, edge)
  // When isCarried holds for these clips and this edge, the drag becomes a plain trim of exactly
  // the ripple's clips.
  if (isCarried(own, edge)) {
    startTrimDrag(press, item, edge, { itemIds: own.map(({ id }) => id) })
    return
  }
  const plan = rippleClamp(item.id, edge)
  if (!plan.ok) {
    startRefusedDrag(press, plan)
    return
  }
  // The clips behind count as targets too, because they move with the end. The origin is the end
  // of the clip even when its start is held, since that is the edge seen moving.
  const { targets, followers, clamp, gainAt } = plan
  const downstreamIds = new Set(followers.later.map((clip) => clip.id))
  startEdgeDrag(press, item, edge, {
    mode: 'ripple',
    targets: [...targets, ...followers.later],
    clamp,
    origin: itemEnd(item),
    direction: edge === 'end' ? 1 : -1,
    preview(frames) {
      const gain = gainAt(frames)
      const linkedEdits = placesOf([...gain.own, ...(followers.othersAt(gain) ?? [])])
      EditModePreviewStore.setState({
        ripple: { trimmedItemId: item.id, downstreamIds, delta: gain.frames },
        linkedEdits,
      })
    },
    commit(frames) {
      // The watch begins before the edit and is answered after it, so this order has to stay.
      const tellCuts = watchCuts([item.id])
      tellRefusal(rippleTrimItem(item.id, edge, frames))
      tellCuts()
    },
  })
}

/** Moves the cut with the clip beside this edge. */
export function startRollDrag(press: PointerEvent<HTMLElement>, item: TimelineItem, edge: Edge): void {
  const { leftNeighbor, rightNeighbor } = clipNeighbours(item)
  // The pair is put in timeline order whichever edge is held. At the outer edge of a row one side
  // is absent, and no roll begins.
  const [left, right] = edge === 'start' ? [leftNeighbor, item] : [item, rightNeighbor]
  const plan = left && right && rollClamp(left.id, right.id)
  if (!plan) return
  const { cuts, clamp } = plan
  const neighbour = edge === 'start' ? left : right
  const pair = { trimmedItemId: item.id, neighborItemId: neighbour.id, handle: edge }
  startEdgeDrag(press, item, edge, {
    mode: 'rolling',
    targets: cuts.flat(),
    clamp,
    origin: edgeFrame(item, edge),
    preview(frames) {
      // The first cut is the one being dragged and is shown through the rolling preview below; the
      // linked edits add just the remaining cuts, so it is not listed twice.
      const linkedEdits: Places = new Map(
        cuts
          .slice(1)
          .flatMap(([before, after]) => [
            ...trimmedPlaces([before], 'end', frames),
            ...trimmedPlaces([after], 'start', frames),
          ]),
      )
      EditModePreviewStore.setState({ rolling: { ...pair, delta: frames }, linkedEdits })
      TrimPairPreviewStore.setState({ ...pair, neighborDelta: frames })
    },
    commit: (frames) => rollingEdit(left.id, right.id, frames),
  })
}

/**
 * Converts between the frame of the moving edge and the frames of the edit. For a ripple at the
 * start of a clip ending at 100, pulling 10 to the right gives 100 - 10 = 90 as the edge; turned
 * back, -1 × (90 - 100) = 10 frames are trimmed.
 */
function startEdgeDrag(
  press: PointerEvent<HTMLElement>,
  item: TimelineItem,
  edge: Edge,
  drag: EdgeDrag,
): void {
  const { mode, targets, clamp, origin, direction = 1, preview, commit } = drag
  const limits = editLimits(clamp)
  const targetIds = new Set(targets.map((target) => target.id))
  const snap = createSnap(targetIds)
  const { top } = press.currentTarget.getBoundingClientRect()
  let frames = 0
  startEditDrag(press, {
    cursor: editCursor(mode, edge),
    show(wanted) {
      const { frame, isConstrained } = snap(
        origin + direction * wanted,
        (at) => origin + direction * clamp(direction * (at - origin)),
      )
      // Multiplying by -1 can yield -0, which the fallback turns into a plain 0.
      frames = direction * (frame - origin) || 0
      preview(frames)
      EditSessionStore.setState({
        edit: { itemId: item.id, targetIds, mode, handle: edge, frames, limits, isConstrained },
      })
      showTrimLabel(item, edge, frames, mode, top)
    },
    commit() {
      // A drag that ends where it began makes no edit.
      if (frames !== 0) commit(frames)
    },
  })
}

/** How much the clip has gained or lost, and its new length. */
function showTrimLabel(
  item: TimelineItem,
  edge: Edge,
  frames: number,
  mode: ToolOperationMode,
  top: number,
): void {
  const { fps } = useTimelineStore.getState()
  // Moving the start to the right shortens the clip: 10 frames on a clip of 100 show as a loss of
  // 10 and a length of 90.
  const gain = edge === 'start' ? -frames || 0 : frames
  const lines = [formatFrameDelta(gain, fps), formatFrameDuration(item.durationInFrames + gain, fps)]
  // The start of a rippled clip does not move on the timeline, so its label stays at the original
  // edge.
  const staysInPlace = mode === 'ripple' && edge === 'start'
  showFloatingLabel(lines, { frame: edgeFrame(item, edge) + (staysInPlace ? 0 : frames), side: edge, top })
}

export function edgeFrame(item: TimelineItem, edge: Edge): number {
  return edge === 'start' ? item.from : itemEnd(item)
}

/**
 * A start trim changes both values so that the end stands still: with 5 frames, a clip at 100 of
 * length 50 goes to 105 and 45. An end trim leaves the start out.
 */
function trimmedPlaces(clips: readonly TimelineItem[], edge: Edge, frames: number): Places {
  return new Map(
    clips.map(({ id, from, durationInFrames }) => [
      id,
      edge === 'start'
        ? { from: from + frames, durationInFrames: durationInFrames - frames }
        : { durationInFrames: durationInFrames + frames },
    ]),
  )
}

/** Captions end with their clip; those outside are as good as gone. */
function withOwnedText(clips: readonly TimelineItem[], places: Places): Places {
  // The text is fitted against the clips as they would be after the trim, not as the store still
  // has them.
  const changed = clips.map(({ id, from, durationInFrames }) => ({
    id,
    from,
    durationInFrames,
    ...places.get(id),
  }))
  // Adds to the map it was given. Text that would be hidden gets a length of 0, so the preview
  // shows nothing of it.
  for (const patch of fitOwnedTextToClips(ItemsStore.getState().items, changed)) {
    places.set(patch.id, 'hidden' in patch ? { durationInFrames: 0 } : patch)
  }
  return places
}
