/*
 * Shortens the open 2D composition to the span between its in and out points. One function works
 * out the span and refuses when there is none to cut; the other asks it again and then does the
 * edit as a single history command. Within that command clips move first, then their keys,
 * markers, in and out points, the composition's length and the playhead, so that frame 0
 * afterwards is the old in point.
 */
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import type { Composition, TimelineItem } from '@/document/records'
import { cutClip } from '../clips/cuts'
import type { FrameRange } from '../records'

/** The part of the open 2D composition between its points; null when there is nothing to cut, or when it is locked. */
export function trimmableRegion(): FrameRange | null {
  const { inPoint, outPoint } = MarkersStore.getState()
  const composition = openComposition2D()
  if (!composition || inPoint === null || outPoint === null || outPoint <= inPoint) return null
  const isWhole = inPoint === 0 && outPoint === composition.durationInFrames
  // A locked track blocks the trim as soon as it holds an item, even one that lies outside the
  // points.
  const isLocked = ItemsStore.getState().items.some((item) => isTrackLocked(item.trackId))
  return isWhole || isLocked ? null : { start: inPoint, end: outPoint }
}

/** Cuts the open 2D composition to its in and out points, with its keys and markers. */
export function trimCompositionToActiveRegion(): boolean {
  const composition = openComposition2D()
  const region = trimmableRegion()
  if (!composition || !region) return false
  const { start: inPoint, end: outPoint } = region
  const length = outPoint - inPoint
  const { items } = ItemsStore.getState()
  const { markers } = MarkersStore.getState()
  runHistoryCommand(
    'TRIM_COMPOSITION_TO_ACTIVE_REGION',
    () => {
      // An item that just touches a point from outside goes: one ending on the in point or
      // starting on the out point has no frame in the region. One that runs past the out point
      // keeps its tail.
      const kept = items.filter((item) => itemEnd(item) > inPoint && item.from < outPoint)
      // Speed keys tell where a clip begins in its source, so they move last.
      ItemsStore.getState().setItems(kept.map((item) => beginAt(item, inPoint)))
      // `kept` still has the old start frames, which the shift of the keys is worked out from; the
      // moved items in the store would give 0.
      cutKeyframes(kept, inPoint)
      // With points 30 and 90, a marker on 90 lands on 60 and stays, though the last frame is then
      // 59.
      MarkersStore.getState().setMarkers(
        markers
          .map((marker) => ({ ...marker, frame: marker.frame - inPoint }))
          .filter((marker) => marker.frame >= 0 && marker.frame <= length),
      )
      MarkersStore.getState().setInOutPoints(0, length)
      CompositionsStore.getState().updateComposition(composition.id, {
        durationInFrames: length,
        startFrame: (composition.startFrame ?? 0) + inPoint || undefined,
      })
      const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
      // The playhead stays on the picture it showed, or goes to the nearest frame left: with
      // points 30 and 90, frame 100 becomes 70 and is held at 59.
      setCurrentFrame(Math.min(length - 1, Math.max(0, currentFrame - inPoint)))
    },
    { compositionId: composition.id, inPoint, outPoint },
  )
  return true
}

export function openComposition2D(): Composition | undefined {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const composition = CompositionsStore.getState().getComposition(activeCompositionId ?? '')
  return composition?.editorKind === 'composite-2d' ? composition : undefined
}

/** The item as it is once the timeline begins at that frame; one that runs across it goes on in its middle. */
function beginAt(item: TimelineItem, frame: number): TimelineItem {
  if (item.from >= frame) return { ...item, from: item.from - frame }
  const pieces = cutClip(item, frame)
  // Where the cut yields no pieces, the item just starts at 0 with its length as it was.
  if (!pieces) return { ...item, from: 0 }
  const { id, linkedGroupId } = item
  // The right piece takes back the id and link group of the item, since its keys are looked up by
  // that id.
  return patchItem(pieces.right, { id, from: 0, linkedGroupId })
}

function cutKeyframes(kept: readonly TimelineItem[], frame: number): void {
  const { keyframes, setKeyframes } = KeyframesStore.getState()
  const startOf = new Map(kept.map((item) => [item.id, item.from]))
  setKeyframes(
    keyframes.flatMap((container) => {
      const from = startOf.get(container.itemId)
      // The keys of items that were dropped go with them. Keys count from the start of their item,
      // so an item that starts at or after the cut keeps its keys as they are; one that began at
      // 20 and is cut at 50 has them shifted by 30.
      if (from === undefined) return []
      return from < frame ? shiftItemKeyframes(container, container.itemId, frame - from) : container
    }),
  )
}
