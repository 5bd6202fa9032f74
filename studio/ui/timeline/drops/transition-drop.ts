/*
 * Finds cuts for transitions and puts them there, from a drag or from the playhead. During a drag
 * the pointer gives a lane and a frame, the nearest cut that can have the transition is planned,
 * and one ghost shows it; the drop plans again from its own event. Without a pointer the selected
 * transitions are preferred, then the selected clips, then the cut nearest to the playhead. Both
 * ways give placements of the same form, which dropTransition applies and then selects.
 */
import { dataOf } from '@/base/known-elements'
import { notices } from '@/base/notices'
import { createMoveQueue } from '@/base/pointer-drag'
import { translate } from '@/base/translate'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem } from '@/document/records'
import { setTransitions } from '@/editing/clips/transition-commands'
import { placeTransitions, planTransitionAtCut } from '@/editing/clips/transition-placement'
import { type DraggedTransition, draggedTransitionPayload } from '@/editing/interaction/media-drag'
import { TRACK_CONTENT_LAYER, TRACK_ROW, TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import type { TransitionPlacement } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { applyTransitionBox, transitionBoxGeometry } from '../transitions/transition-geometry'
import { pixelsToFrame } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import { reactToDrops } from './drop-area'

/** Takes transitions that are dragged from elsewhere in the page: they land on the nearest cut of a track. */
export function attachTransitionDrop(area: HTMLElement): () => void {
  // One element serves the whole drag; appending it to another lane moves it there.
  const ghost = document.createElement('div')
  ghost.className = 'quobrix-transition quobrix-transition-ghost'
  const previews = createMoveQueue((place: TransitionPlacement) => showGhost(ghost, place))
  const reset = () => {
    previews.cancel()
    ghost.remove()
  }
  // Null unless a transition is dragged over a lane that has a usable cut. Both handlers rely on
  // it, so a drop is taken only where a dragover would be accepted.
  const placeOf = (event: DragEvent) => {
    const dragged = draggedTransitionPayload(event)
    const lane = (event.target as Element).closest<HTMLElement>(TRACK_ROW)
    const frame = pixelsToFrame(contentX(event.clientX))
    const place = dragged && lane && transitionPlaceNear(dataOf(lane, 'trackId'), frame, dragged)
    return place && { dragged, place }
  }
  const over = (event: DragEvent) => {
    const found = placeOf(event)
    // Without preventDefault the browser does not allow a drop here, and the ghost of the last
    // place is taken away.
    if (!found) return reset()
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
    previews.queue(found.place)
  }
  const drop = (event: DragEvent) => {
    const found = placeOf(event)
    reset()
    if (!found) return
    event.preventDefault()
    dropTransition([found.place], found.dragged)
  }

  return reactToDrops(area, { over, drop, reset })
}

/** Where a transition goes that is added without a pointer: to the selected ones, else to one cut. */
export function transitionPlacesAtPlayhead(transition: DraggedTransition): TransitionPlacement[] {
  const { selectedItemIds, selectedTransitionIds } = SelectionStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { items, itemById, tracks } = ItemsStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  const { fps: timelineFps } = useTimelineStore.getState()
  const chosenIds = new Set(selectedTransitionIds)
  // A selected transition is planned again at its own cut, provided that both of its clips still
  // exist.
  const chosen = transitions.flatMap(({ id, leftClipId, rightClipId }) => {
    const [left, right] = [itemById.get(leftClipId), itemById.get(rightClipId)]
    const isPlaced = chosenIds.has(id) && left && right
    return (isPlaced && planTransitionAtCut(left, right, transitions, timelineFps)) || []
  })
  if (chosen.length > 0) return chosen
  // No transition was selected, so the selected clips decide, with the default length of the
  // transition as a wish that may be shortened.
  const beside = placeTransitions({
    selectedItemIds,
    items,
    transitions,
    timelineFps,
    allowDurationClamp: true,
    preferredDurationInFrames: transitionDefinition(transition.presentation)?.defaultDuration,
  })
  if (beside?.canApply && !isTrackLocked(beside.leftClip.trackId)) return [beside]
  // Each track offers its best cut and the nearest of these wins. Locked tracks offer none.
  const nearest = nearestPlace(
    tracks.flatMap(({ id }) => transitionPlaceNear(id, currentFrame, transition) ?? []),
    currentFrame,
  )
  return nearest ? [nearest] : []
}

/** Why there is no cut for a transition. */
export function tellNoCut(): void {
  const { tracks } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // Planned without the existing transitions and without a wished length. Any plan counts, even
  // one that cannot be applied: then there is a cut, and the notice speaks of footage instead of a
  // missing cut.
  const doClipsTouch = tracks.some(({ id }) =>
    clipsInOrder(id).some(
      (right, at, clips) => at > 0 && planTransitionAtCut(clips[at - 1]!, right, [], fps),
    ),
  )
  notices.warning(translate(doClipsTouch ? 'timeline.refusals.no-footage' : 'library.noCut'))
}

function clipsInOrder(trackId: string): TimelineItem[] {
  const { itemsByTrackId } = ItemsStore.getState()
  // toSorted makes a copy, so the array held by the store keeps its order.
  return (itemsByTrackId.get(trackId) ?? []).toSorted((a, b) => a.from - b.from)
}

/** The cut that is nearest to the frame and can have the transition. */
function transitionPlaceNear(
  trackId: string,
  frame: number,
  { presentation }: DraggedTransition,
): TransitionPlacement | null {
  if (isTrackLocked(trackId)) return null
  const { transitions } = TransitionsStore.getState()
  const { fps } = useTimelineStore.getState()
  const clips = clipsInOrder(trackId)
  const length = transitionDefinition(presentation)?.defaultDuration
  // A cut is measured at the end of its left clip.
  const distance = (at: number) => Math.abs(itemEnd(clips[at]!) - frame)
  // Each number stands for the cut between that clip and the next. The last clip has none after
  // it, so three clips give 0 and 1, and one clip or none gives no cut.
  const cuts = Array.from(clips.keys()).slice(0, -1)
  // For clips that end at 30, 90 and 150 and a pointer at frame 78 the distances are 48 and 12, so
  // the cut at 90 is tried first. If it cannot have the transition, the next nearest is tried.
  for (const at of cuts.sort((a, b) => distance(a) - distance(b))) {
    const place = planTransitionAtCut(clips[at]!, clips[at + 1]!, transitions, fps, length)
    if (place?.canApply) return place
  }
  return null
}

function nearestPlace(places: readonly TransitionPlacement[], frame: number): TransitionPlacement | null {
  const distance = ({ leftClip }: TransitionPlacement) => Math.abs(itemEnd(leftClip) - frame)
  // On a tie the earlier place stays: with cuts at 30 and 90 and the playhead at 60, the one of
  // the track listed first is taken.
  return places.reduce<TransitionPlacement | null>(
    (nearest, place) => (nearest && distance(nearest) <= distance(place) ? nearest : place),
    null,
  )
}

function showGhost(ghost: HTMLElement, place: TransitionPlacement): void {
  const { leftClip, rightClip, alignment, suggestedDurationInFrames: previewDuration } = place
  const { fps } = useTimelineStore.getState()
  const { pixelsPerSecond } = TimelineZoomStore.getState()
  const clips = { leftClip, rightClip, previewDuration, alignment, fps }
  applyTransitionBox(ghost, transitionBoxGeometry(clips, pixelsPerSecond))
  // If the lane is not on the page the ghost is simply not added.
  document
    .querySelector(
      `${TRACK_SECTIONS} [data-track-id="${CSS.escape(leftClip.trackId)}"] ${TRACK_CONTENT_LAYER}`,
    )
    ?.append(ghost)
}

/** In one step. Where a cut has a transition already, that one changes its look. */
export function dropTransition(places: readonly TransitionPlacement[], dropped: DraggedTransition): void {
  // What remains as look is the appearance itself. The two functions are taken out because they
  // decide how it is applied.
  const { settings, setAt, ...look } = dropped
  const setSettings = () => {
    const { fps } = useTimelineStore.getState()
    // Settings of the transition's own are made for the frame rate. Otherwise the look is used,
    // with the preset fields emptied first so that only a preset named in the look itself is kept.
    const { ids, refusal } = setTransitions(
      places,
      settings?.(fps) ?? { presetId: undefined, presetName: undefined, ...look },
    )
    if (refusal) tellRefusal(refusal)
    return ids
  }
  // Transitions that are already at these cuts are selected too, even if the change gives back no
  // ids for them. The set removes those named twice.
  const known = places.flatMap(({ existingTransitionId }) => existingTransitionId ?? [])
  // A setAt that gives a result replaces the usual way; if there is none or it gives nothing, the
  // settings are applied.
  const ids = new Set([...known, ...(setAt?.(places) ?? setSettings())])
  // With no ids the present selection is left alone.
  if (ids.size > 0) SelectionStore.getState().selectTransitions([...ids])
}
