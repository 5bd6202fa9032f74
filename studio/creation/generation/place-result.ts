/*
 * Places the results of background tasks on the timeline and finds them again later. A placement
 * records composition, track, start frame and length; placeTaskResult reads it back from the task,
 * inserts the media and then writes a conversation entry. Its return value tells whether the
 * result is on a timeline: false means that it could not be placed now, true that it was placed or
 * was there already.
 */
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { addConversationEntry } from '@/conversation/history/conversation-history'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { insertRemoteMediaAtPlayhead } from '@/storage/library/place-media'
import type { MediaMetadata } from '@/storage/records'
import type { BackgroundTask, TaskPlacement } from '../records'
import { taskPlacementOf } from './task-placement'

/** As placements name the timeline that has no composition. */
const MAIN_TIMELINE = 'main'

const log = createLogger('TaskResults')

/** The open timeline from the playhead on, on a track of its own. */
export function placementAtPlayhead(
  result: Pick<TaskPlacement, 'kind' | 'label' | 'tool'> & { seconds: number; fromFrame?: number },
): TaskPlacement {
  // Seconds become frames at the open timeline's rate: 2.5 s at 30 fps gives 75. Very short
  // results round to 0 and are raised to 1, so a placement has a length of at least one frame.
  const { seconds, fromFrame = PlaybackStore.getState().currentFrame, ...place } = result
  return {
    ...place,
    compositionId: CompositionNavigationStore.getState().activeCompositionId ?? MAIN_TIMELINE,
    trackId: null,
    fromFrame,
    durationInFrames: Math.max(1, Math.round(seconds * useTimelineStore.getState().fps)),
  }
}

/**
 * Puts the result of a task where its placeholder stands, as an undo step of its own, and tells the project's
 * conversation of it. Once: a result that any timeline uses already stays where it is.
 */
export async function placeTaskResult(
  task: BackgroundTask,
  media: MediaMetadata,
  tell: (trackName: string | undefined) => { text: string; assetIds: string[] },
): Promise<boolean> {
  const placement = taskPlacementOf(task)
  if (!placement || task.projectId === null || useTimelineStore.getState().isTimelineLoading) return false
  // Checked before the open composition is compared, so a result that is already in use counts as
  // placed even while another timeline is open.
  if (isUsed(media.id)) return true
  const { compositionId, kind, label, fromFrame, trackId, tool } = placement
  // The insertion takes no composition id, so the placement's own timeline has to be the open one.
  if (compositionId !== (CompositionNavigationStore.getState().activeCompositionId ?? MAIN_TIMELINE)) {
    throw new TextError(newReason('errors.timelineClosed'))
  }
  const target = trackId === null ? { newTrack: true } : { trackId }
  const placed = await insertRemoteMediaAtPlayhead(media, kind, label, { fromFrame, ...target })
  // Looked up after the insertion, because the id of a new track is known only from what was
  // placed.
  const track = ItemsStore.getState().tracks.find(({ id }) => id === placed.trackId)
  const entry = { ...tell(track?.name), tool, changedItemIds: placed.itemIds }
  // The clip is already on the timeline by now, so a failed entry is only logged and the result
  // still counts as placed.
  await addConversationEntry(task.projectId, entry).catch((error) =>
    log.warn('The conversation was not told of a result', task.key, error),
  )
  log.info('Result placed', { operationId: task.key, mediaId: media.id, ...placed })
  return true
}

/** Selects the clip of a result, else the result in Assets. */
export function showTaskResult(mediaIds: readonly string[]): void {
  // The first item that uses one of the media wins, even if several clips do.
  const clip = ItemsStore.getState().items.find((item) => usesOneOf(item, mediaIds))
  if (!clip) {
    MediaLibraryStore.setState({ selectedMediaIds: [...mediaIds] })
    return
  }
  SelectionStore.getState().selectItems([clip.id])
  PlaybackStore.getState().setCurrentFrame(clip.from)
}

function isUsed(mediaId: string): boolean {
  // Null asks for the main timeline; the compositions are added so that a clip inside one counts
  // as use too.
  const timelines = [getTimelineForComposition(null), ...allCompositions()]
  return timelines.some(({ items }) => items.some((item) => usesOneOf(item, [mediaId])))
}

function usesOneOf(item: TimelineItem, mediaIds: readonly string[]): boolean {
  return item.mediaId !== undefined && mediaIds.includes(item.mediaId)
}
