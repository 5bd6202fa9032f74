/*
 * Wraps the ripple edits with what the person sees of them: refusals are told, cuts are watched
 * from before the edit until after it, and the playhead follows a deletion.
 */
import { drawLater } from '@/base/late-views'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { closeGap, framesRemovedBefore, mergeFrameIntervals, rippleDeleteItems } from '@/editing/clips/ripple'
import { watchCuts } from '@/editing/cut-notice'
import { tellRefusal } from '@/editing/refusals'

/** A playhead that stood in what went, or at its end, comes to the new cut. */
export function rippleDeleteClips(itemIds: readonly string[]): void {
  const { itemById } = ItemsStore.getState()
  const clips = itemIds.flatMap((id) => itemById.get(id) ?? [])
  // Taken before the deletion, since the clips are gone from the store afterwards. Merging keeps
  // frames that several clips share from counting twice.
  const spans = mergeFrameIntervals(clips.map((clip) => ({ start: clip.from, end: itemEnd(clip) })))
  const tellCuts = watchCuts(itemIds)
  const outcome = rippleDeleteItems(itemIds)
  tellRefusal(outcome)
  const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
  // For a clip at 100–150 this holds from 101 to 150; at 100 the playhead already stands on the
  // new cut.
  const stoodInside = spans.some(({ start, end }) => start < currentFrame && currentFrame <= end)
  if (outcome.ok && stoodInside) setCurrentFrame(currentFrame - framesRemovedBefore(spans, currentFrame))
  tellCuts()
}

export function closeGapAt(trackId: string, frame: number): void {
  drawLater(() => {
    // No clips are named here, so the track is given for watching instead.
    const tellCuts = watchCuts([], [trackId])
    tellRefusal(closeGap(trackId, frame))
    tellCuts()
  })
}
