/*
 * Puts new media on the timeline as a clip with its sound, either for a ready video item or for
 * the first medium of a caption project. Tracks are checked before anything is written, then the
 * clips go in as one history command. The playhead moves after that command, outside it.
 */
import { reasonOf, TextError } from '@/base/text-error'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { linkedAudioForVideo } from '@/document/core/linked-clips'
import { createMediaClipItems, mediaDurationInFrames } from '@/document/core/new-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem, TrackKind } from '@/document/records'
import type { PlaceableMedia } from '../records'
import { editableTracks } from './placement'

/** Adds the clip and its sound clip, with a new track where none is free, and moves the playhead there. */
export function addItemWithLinkedAudio(video: TimelineItem): void {
  const { tracks, itemsByTrackId, setTracks, _addItems } = ItemsStore.getState()
  // A missing or locked track ends the call silently, with no history entry and no move of the
  // playhead.
  if (!tracks.some((track) => track.id === video.trackId) || isTrackLocked(video.trackId)) return
  const { updatedVideo, audioItem, newTrack } = linkedAudioForVideo({ video, tracks, itemsByTrackId })
  runHistoryCommand(
    'ADD_ITEM_WITH_LINKED_AUDIO',
    () => {
      // The new track goes in before the clips, so that the sound clip never lies on a track the
      // list lacks.
      if (newTrack) setTracks([...tracks, newTrack])
      _addItems([updatedVideo, audioItem])
    },
    { itemId: updatedVideo.id, audioId: audioItem.id, trackCreated: newTrack !== null },
  )
  PlaybackStore.getState().setCurrentFrame(video.from)
}

/** Places the first medium of a project that is to get captions at frame 0. Throws without a track for it. */
export function addCaptionOnboardingMedia({
  media,
  blobUrl,
  canvasWidth,
  canvasHeight,
}: {
  media: PlaceableMedia
  blobUrl: string
  canvasWidth: number
  canvasHeight: number
}): { captionClipIds: string[] } {
  const { fps } = useTimelineStore.getState()
  // Whatever is not audio by its MIME type is treated as video.
  const mediaType: TrackKind = media.mimeType.startsWith('audio/') ? 'audio' : 'video'
  const unlocked = editableTracks(ItemsStore.getState().tracks)
  const trackId = unlocked.find((track) => track.kind === mediaType)?.id
  // Thrown before any write, so a failed call leaves the timeline as it was.
  if (!trackId) {
    const message = `No unlocked ${mediaType} track is available.`
    throw new TextError(reasonOf(message, 'errors.tracksLocked'))
  }
  // May be undefined for a video while its own track exists; the video is then placed without a
  // linked sound clip. For an audio file it is the same track as trackId.
  const soundTrackId = unlocked.find((track) => track.kind === 'audio')?.id
  const durationInFrames = mediaDurationInFrames(media, mediaType, fps)
  const items = createMediaClipItems({
    media,
    mediaId: media.id,
    mediaType,
    label: media.fileName,
    projectFps: fps,
    blobUrl,
    canvasWidth,
    canvasHeight,
    placements: {
      primary: { trackId, from: 0, durationInFrames },
      ...(soundTrackId && { linkedAudio: { trackId: soundTrackId, from: 0, durationInFrames } }),
    },
    linkVideoAudio: mediaType === 'video' && Boolean(media.audioCodec && soundTrackId),
  })
  runHistoryCommand('ADD_CAPTION_ONBOARDING_MEDIA', () => ItemsStore.getState()._addItems(items), {
    mediaId: media.id,
    itemCount: items.length,
  })
  PlaybackStore.getState().setCurrentFrame(0)
  // Only clips of the medium's own type are reported, so the linked sound of a video is not in the
  // list.
  return { captionClipIds: items.filter((item) => item.type === mediaType).map((item) => item.id) }
}
