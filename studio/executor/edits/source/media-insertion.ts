/*
 * Turns the arguments of an insertion into a prepared edit: which part of the medium, on which
 * tracks, from which frame. Timing is settled first, because it yields the media type on which the
 * audio check, the kind of track and the start depend. Unfit arguments throw along the way, so an
 * edit is returned only after all these checks. The item store is read here only to find the start
 * of an append.
 */
import type { MediaInsertion } from '@quobrix/agent-core/operations/placement'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { createMediaClipItems, type MediaClipType } from '@/document/core/new-clips'
import type { Canvas, Track } from '@/document/records'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { rippleTrackIds } from '@/editing/clips/ripple'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../../core/errors'
import { resolvePlacementTrack } from './placement'

type Insertion = Omit<MediaInsertion, 'expectedRevision' | 'assetId'>

interface InsertionPlace {
  canvas: Canvas & { maxFrame: number; hasLength: boolean }
  /** With those that earlier placements of the call add. */
  tracks: readonly Track[]
  /** An address at which the medium plays. */
  url: string
}

/** The clips of one medium at their place, with the tracks that they need; nothing is written yet. */
export function planMediaInsertion(
  insertion: Insertion,
  media: MediaMetadata,
  { canvas, tracks, url }: InsertionPlace,
): PreparedSourceEdit {
  const { mode, target, audio } = insertion
  const timing = placementTiming(insertion, media, canvas.fps)
  const { mediaType } = timing
  checkLinkedAudio(insertion, media, mediaType)
  const kind = mediaType === 'audio' ? 'audio' : 'video'
  // The sound's track is resolved against the list that the picture's track came with. If both are
  // new, sound.tracks therefore holds both, and that list goes into the edit.
  const picture = resolvePlacementTrack(target, kind, tracks)
  const sound =
    audio?.mode === 'linked' ? resolvePlacementTrack(audio.target, 'audio', picture.tracks) : undefined
  // Both tracks count for the start, so a linked pair begins together behind the longer one: with
  // V1 ending at 200 and A1 at 100, both clips start at 200.
  const trackIds = [picture.trackId, ...(sound ? [sound.trackId] : [])]
  const atFrame = startOf(insertion, trackIds, mediaType)
  // The length is set only for images. For video and audio placementTiming has refused
  // durationFrames, and the length comes from the source bounds.
  const place = { from: atFrame, durationInFrames: insertion.durationFrames }
  const items = createMediaClipItems({
    ...timing,
    media,
    mediaId: media.id,
    label: media.fileName,
    blobUrl: url,
    projectFps: canvas.fps,
    fallbackSourceFps: canvas.fps,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    placements: {
      primary: { ...place, trackId: picture.trackId },
      ...(sound && { linkedAudio: { ...place, trackId: sound.trackId } }),
    },
    linkVideoAudio: sound !== undefined,
  }).map((item) => (audio?.mode === 'none' ? patchItem(item, { embeddedAudioMuted: true }) : item))
  // The span is measured on the finished clips, since a video's timeline length is known only
  // then: an end at 80 with a start at 50 gives 30 frames.
  return {
    mode,
    items,
    atFrame,
    durationFrames: Math.max(...items.map(itemEnd)) - atFrame,
    tracks: sound?.tracks ?? picture.tracks,
    ...(mode === 'insert' && { rippleTrackIds: rippleTrackIds(trackIds) }),
    ...(canvas.hasLength && { maxFrame: canvas.maxFrame }),
  }
}

function placementTiming(
  { sourceRange, durationFrames }: Insertion,
  { fps: mediaFps, duration, mimeType }: MediaMetadata,
  fps: number,
): { mediaType: MediaClipType; sourceStart?: number; sourceEnd?: number } {
  // The negated comparisons also catch NaN and undefined. A media rate of 0 passes, as stills and
  // sound files may have none.
  if (!(fps > 0) || !(mediaFps >= 0)) {
    refuseInvalid('The source or timeline frame rate is not available.')
  }
  const mediaType = kindOfMimeType(mimeType)
  if (!mediaType || mediaType === 'model' || mediaType === 'environment') {
    return refuseInvalid('Place 3D models and environments with edit_3d.')
  }
  if (mediaType === 'image') {
    // An image has no time of its own, so it returns without source bounds and takes its length
    // from durationFrames alone.
    if (durationFrames !== undefined && !sourceRange) return { mediaType }
    return refuseInvalid('Images require durationFrames, not a source-time range.')
  }
  if (!sourceRange || durationFrames !== undefined) {
    return refuseInvalid(
      'Video/audio require an explicit sourceRange; their timeline duration comes from that range.',
    )
  }
  const { startSeconds, endSeconds } = sourceRange
  // The end may equal the recorded duration but not exceed it: for a film of 10 s, 9 to 11 is
  // refused. A duration that is not finite refuses any range.
  if (!Number.isFinite(duration) || startSeconds >= endSeconds || endSeconds > duration) {
    refuseInvalid('Choose a non-empty source range within the recorded asset duration.')
  }
  // Seconds become frames of the medium, or of the timeline where the medium has rate 0. At 24
  // frames a second, 1 to 2 s becomes 24 to 48.
  const sourceStart = Math.round(startSeconds * (mediaFps || fps))
  const sourceEnd = Math.round(endSeconds * (mediaFps || fps))
  // A range that is valid in seconds can still vanish by rounding: 0 to 0.01 s at 24 frames a
  // second gives 0 and 0.
  if (sourceStart >= sourceEnd) refuseInvalid('This source range rounds to less than one native frame.')
  return { mediaType, sourceStart, sourceEnd }
}

function checkLinkedAudio(
  { audio }: Insertion,
  { audioCodec }: MediaMetadata,
  mediaType: MediaClipType,
): void {
  if (audio && mediaType !== 'video') {
    refuseInvalid('Separate audio options apply only to a video source.')
  }
  // Sound is never taken along or muted silently: a video with a recorded codec needs a decision.
  // One without a codec may leave audio out.
  if (mediaType === 'video' && audioCodec && !audio) {
    refuseInvalid(
      'This video has audio. Choose linked audio and its track, or audio.mode=none to mute it explicitly.',
    )
  }
  if (audio?.mode === 'linked' && !audioCodec) {
    refuseInvalid('This source has no recorded audio stream to link. Leave audio out.')
  }
}

/** Appended clips go behind what lies on their tracks; on new ones a sound behind all, a picture behind all pictures. */
function startOf(
  { mode, atFrame }: Insertion,
  trackIds: readonly string[],
  mediaType: MediaClipType,
): number {
  // Only a missing frame is refused; atFrame 0 is a valid start.
  if (mode !== 'append') return atFrame ?? refuseInvalid(`Give atFrame with the mode ${mode}.`)
  if (atFrame !== undefined) refuseInvalid('The mode append takes no atFrame: it adds after the last clip.')
  const { items } = ItemsStore.getState()
  const ahead = items.filter(({ trackId }) => trackIds.includes(trackId))
  const others = mediaType === 'audio' ? items : items.filter(({ type }) => type !== 'audio')
  // An existing track that is still empty is treated like a new one, as no clip lies ahead on it.
  // The leading 0 covers an empty timeline, where the maximum of nothing would be -Infinity.
  return Math.max(0, ...(ahead.length > 0 ? ahead : others).map(itemEnd))
}
