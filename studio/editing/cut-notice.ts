import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { isLimitedBySource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from './clips/cuts'
import { mergeFrameIntervals } from './clips/ripple'

/**
 * Called before an edit of these clips that adds or takes time. What it answers tells the person once, with a way back,
 * which other tracks were cut: they may be out of view. True when there was something to tell.
 */
export function watchCuts(itemIds: readonly string[], trackIds: readonly string[] = []): () => boolean {
  const findCutTracks = watchTracks(itemIds, trackIds)
  return () => {
    const cut = findCutTracks()
    if (cut.length === 0) return false
    tellWithUndo(
      translate('timeline.ripple.cutAlong', { tracks: cut.join(', ') }),
      translate('timeline.ripple.keepWhole'),
    )
    return true
  }
}

/** Answers the names of the other tracks that the edit has cut, once it is made. */
export function watchTracks(itemIds: readonly string[], trackIds: readonly string[] = []): () => string[] {
  const { items, itemById, itemsByTrackId: before } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const editedIds = linkedSelectionEnabled ? expandToLinkGroups(items, itemIds) : itemIds
  const edited = new Set([...trackIds, ...editedIds.flatMap((id) => itemById.get(id)?.trackId ?? [])])
  return () => {
    const { itemsByTrackId: after, tracks } = ItemsStore.getState()
    return tracks.flatMap(({ id, name }) =>
      !edited.has(id) && before.get(id) !== after.get(id) && isCut(before.get(id), after.get(id)) ? name : [],
    )
  }
}

/** Tells of the edit that was just made, with a button that undoes it. */
export function tellWithUndo(message: string, description?: string): void {
  const step = nextHistoryEntry('undo')
  notices.info(message, {
    description,
    action: {
      label: translate('hotkeys.commands.UNDO'),
      onClick: () => nextHistoryEntry('undo') === step && stepEditorHistory('undo'),
    },
  })
}

/**
 * Whether a track has lost sound, footage or a whole layer, or has a new hole, also between clips of ambience that met. A
 * logo over a shorter film is whole.
 */
function isCut(before: readonly TimelineItem[] = [], after: readonly TimelineItem[] = []): boolean {
  const { itemById } = ItemsStore.getState()
  const isGone = (item: TimelineItem) =>
    !itemById.has(item.id) &&
    !followsItsClip(item) &&
    !after.some(({ originId }) => originId === (item.originId ?? item.id))
  const hasHole = () => after.length > before.length && stretchCount(after) > stretchCount(before)
  const hasSilence = () => stretchCount(after.filter(isAmbience)) > stretchCount(before.filter(isAmbience))
  return playedFrames(after) < playedFrames(before) || hasHole() || hasSilence() || before.some(isGone)
}

/** Sound that goes on under several shots. */
function isAmbience({ type, linkedGroupId }: TimelineItem): boolean {
  return type === 'audio' && !linkedGroupId
}

function playedFrames(items: readonly TimelineItem[]): number {
  return items.reduce(
    (sum, item) => sum + (isLimitedBySource(item) && !followsItsClip(item) ? item.durationInFrames : 0),
    0,
  )
}

function stretchCount(items: readonly TimelineItem[]): number {
  const own = items.filter((item) => !followsItsClip(item))
  return mergeFrameIntervals(own.map((item) => ({ start: item.from, end: itemEnd(item) }))).length
}
