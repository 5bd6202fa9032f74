import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import { closeGap, framesRemovedBefore, mergeFrameIntervals, rippleDeleteItems } from '@/editing/clips/ripple'
import { tellRefusal } from '@/editing/refusals'

/** A playhead that stood in what went, or at its end, comes to the new cut. */
export function rippleDeleteClips(itemIds: readonly string[]): void {
  const { itemById } = ItemsStore.getState()
  const clips = itemIds.flatMap((id) => itemById.get(id) ?? [])
  const spans = mergeFrameIntervals(clips.map((clip) => ({ start: clip.from, end: itemEnd(clip) })))
  announceRipple(new Set(clips.map(({ trackId }) => trackId)), () => {
    const outcome = rippleDeleteItems(itemIds)
    tellRefusal(outcome)
    const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
    const stoodInside = spans.some(({ start, end }) => start < currentFrame && currentFrame <= end)
    if (outcome.ok && stoodInside) {
      setCurrentFrame(currentFrame - framesRemovedBefore(spans, currentFrame))
    }
  })
}

export function closeGapAt(trackId: string, frame: number): void {
  announceRipple(new Set([trackId]), () => tellRefusal(closeGap(trackId, frame)))
}

/** Tracks in sync lock lose the same span. What lies there may be out of view, so the person is told. */
function announceRipple(editedTrackIds: ReadonlySet<string>, ripple: () => void): void {
  const { itemsByTrackId: before } = ItemsStore.getState()
  ripple()
  const { itemsByTrackId: after, tracks } = ItemsStore.getState()
  const cut = tracks.filter(
    ({ id }) => !editedTrackIds.has(id) && framesOf(after.get(id)) < framesOf(before.get(id)),
  )
  if (cut.length === 0) return
  const step = nextHistoryEntry('undo')
  notices.info(translate('timeline.ripple.cutAlong', { tracks: cut.map(({ name }) => name).join(', ') }), {
    description: translate('timeline.ripple.keepWhole'),
    action: {
      label: translate('hotkeys.commands.UNDO'),
      onClick: () => nextHistoryEntry('undo') === step && stepEditorHistory('undo'),
    },
  })
}

function framesOf(items: readonly TimelineItem[] = []): number {
  return items.reduce((sum, item) => sum + item.durationInFrames, 0)
}
