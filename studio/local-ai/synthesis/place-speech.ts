/*
 * Puts finished speech on the timeline as an audio clip, either on a track of its own or on an
 * existing one beneath a given clip. Both ways build the clip in the same helper, add it through
 * the item commands and then look it up in `ItemsStore`, because its presence there decides what
 * they report.
 */
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { runHistoryCommand } from '@/document/core/history'
import { addItem, addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { createMediaClipItem } from '@/document/core/new-clips'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { linkItems } from '@/editing/clips/links'
import { chooseTrackForItem, placeWithoutOverlap } from '@/editing/clips/placement'
import type { MediaMetadata } from '@/storage/records'

type SpeechMedia = Pick<MediaMetadata, 'id' | 'fileName' | 'duration'> & { fps?: number }

/** False when the timeline refused the clip. */
export function insertSpeechOnNewTrack(media: SpeechMedia, src: string, frame: number): boolean {
  const { tracks } = ItemsStore.getState()
  // The count starts at 0, so a timeline without tracks gives order 1; orders 0 and 1 give 2.
  const order = tracks.reduce((highest, track) => Math.max(highest, track.order), 0) + 1
  const track = createTrack({ tracks, kind: 'audio', order })
  // `Math.max` and `Math.round` pass NaN through, hence the check before them. 12.4 becomes 12,
  // and -3 becomes 0.
  const from = Number.isFinite(frame) ? Math.max(0, Math.round(frame)) : 0
  const clip = speechClip(media, src, track.id, from)
  addItemOnNewTrack(clip, [...tracks, track])
  // Returning here leaves the selection as it was, instead of pointing it at a clip that does not
  // exist.
  if (!isOnTimeline(clip)) return false
  SelectionStore.getState().selectItems([clip.id])
  return true
}

/** On an audio track where it is free from the clip's start on; both are linked. */
export function insertSpeechUnderClip(
  media: SpeechMedia,
  src: string,
  clipId: string,
): { inserted: boolean; audioItemId?: string } {
  const { tracks, items, itemById } = ItemsStore.getState()
  const above = itemById.get(clipId)
  // An unknown clip id skips the search for a track, so both failures end in the same answer
  // before anything changes.
  const track = above && chooseTrackForItem({ tracks, items, itemType: 'audio' })
  if (!track) return { inserted: false }
  // The clip's start is only a wish: with A1 taken until frame 50, speech for a clip at 20 lands
  // at 50.
  const clip = firstOf(placeWithoutOverlap([speechClip(media, src, track.id, above.from)]))
  return runHistoryCommand('ADD_SPEECH', () => {
    addItem(clip)
    // Linking comes after this check, as it needs both ids on the timeline.
    if (!isOnTimeline(clip)) return { inserted: false }
    linkItems([clipId, clip.id])
    return { inserted: true, audioItemId: clip.id }
  })
}

function speechClip(media: SpeechMedia, src: string, trackId: string, from: number): TimelineItem {
  // The frame rate is read at each call and turns seconds into frames: 1.5 s at 20 fps are 30
  // frames.
  const { fps } = useTimelineStore.getState()
  return createMediaClipItem({
    media,
    mediaId: media.id,
    mediaType: 'audio',
    label: media.fileName,
    blobUrl: src,
    projectFps: fps,
    canvasWidth: 0,
    canvasHeight: 0,
    originId: newId(),
    placement: { trackId, from, durationInFrames: lengthInFrames(media.duration, fps) },
  })
}

function isOnTimeline({ id }: TimelineItem): boolean {
  return ItemsStore.getState().itemById.has(id)
}
