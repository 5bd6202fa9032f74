/*
 * Takes the range marked in the source monitor and places it on the timeline at the playhead, by
 * insert or by overwrite. An edit is first prepared from the stores as plain data: the new items,
 * the track list and the length. Then it is applied in one call, and only after success does the
 * playhead move and a notice appear. The same choice of tracks also serves the label that names
 * the targets, so what is announced and what is edited follow one rule.
 */
import { drawLater } from '@/base/late-views'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItems } from '@/document/core/new-clips'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack } from '@/document/core/tracks'
import type { Track, TrackKind } from '@/document/records'
import { chooseTrackForItem, findFootageTrack } from '@/editing/clips/placement'
import { applyPreparedSourceEdit, type PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { rippleTrackIds } from '@/editing/clips/ripple'
import { watchCuts } from '@/editing/cut-notice'
import { revealFrame } from '@/editing/interaction/viewport'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { tellRefusal } from '@/editing/refusals'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { SourceMonitorStore } from './source-monitor-store'

const FALLBACK_SOURCE_FPS = 30

/** Puts the range marked in the source monitor at the playhead; what lies behind moves along. */
export function insertEdit(): void {
  // Marks, playhead and tracks are read when the callback runs, not when the edit is asked for.
  drawLater(() => placeMarkedRange('insert'))
}

/** The same in place of what lies there. */
export function overwriteEdit(): void {
  drawLater(() => placeMarkedRange('overwrite'))
}

/**
 * Prepares, applies, then moves the playhead. A null edit ends without a notice, while a refusal
 * or an exception is reported and leaves the playhead where it was.
 */
function placeMarkedRange(mode: 'insert' | 'overwrite'): void {
  const edit = prepareSourceEdit(mode)
  if (!edit) return
  // The watch begins before the edit touches the tracks; its answer is asked for only after an
  // insert has succeeded.
  const tellCuts = watchCuts(
    [],
    edit.items.map(({ trackId }) => trackId),
  )
  try {
    const outcome = applyPreparedSourceEdit(edit)
    tellRefusal(outcome)
    if (!outcome.ok) return
  } catch (error) {
    notices.error(errorText(error as Error))
    return
  }
  // The next one follows behind it.
  const end = edit.atFrame + edit.durationFrames
  // A range of 20 frames placed at 40 moves the playhead to 60, so repeated edits line up without
  // a gap or an overlap.
  PlaybackStore.getState().setCurrentFrame(end)
  revealFrame(end)
  // A true answer from tellCuts replaces the success notice. An overwrite never asks.
  if (mode === 'insert' && tellCuts()) return
  notices.success(
    mode === 'insert'
      ? translate('preview.sourceEdit.inserted')
      : translate('preview.sourceEdit.overwritten'),
  )
}

/** Null when nothing is marked that a clip can play. */
function prepareSourceEdit(mode: 'insert' | 'overwrite'): PreparedSourceEdit | null {
  const { mediaId, inPoint, outPoint } = SourceMonitorStore.getState()
  const media = getMediaMetadataById(mediaId ?? undefined)
  const mediaType = media && kindOfMimeType(media.mimeType)
  // Models and environments have no range to place, and neither does a file whose kind is unknown.
  if (!media || !mediaType || mediaType === 'model' || mediaType === 'environment') return null
  // The range is checked only when both points are set. Equal points are refused too, since the
  // out point is exclusive; with one point missing, clipSourceRange settles the length.
  if (inPoint !== null && outPoint !== null && outPoint <= inPoint) return null
  const canvas = openTimelineCanvas()
  // A point that isn't set is left out altogether, so no null reaches the functions that build the
  // clip.
  const source = {
    media,
    mediaType,
    projectFps: useTimelineStore.getState().fps,
    fallbackSourceFps: FALLBACK_SOURCE_FPS,
    ...(inPoint !== null && { sourceStart: inPoint }),
    ...(outPoint !== null && { sourceEnd: outPoint }),
  }
  // This one length goes into both placements and into the edit, so picture, sound and the
  // playhead's step agree.
  const { durationInFrames } = clipSourceRange(source)
  const { tracks, primaryId, soundId } = targetTracks(media)
  const atFrame = PlaybackStore.getState().currentFrame
  const placement = { from: atFrame, durationInFrames }
  const items = createMediaClipItems({
    ...source,
    mediaId: media.id,
    label: media.fileName,
    blobUrl: mediaBlobUrls.get(media.id) ?? '',
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    placements: {
      primary: { ...placement, trackId: primaryId },
      ...(soundId && { linkedAudio: { ...placement, trackId: soundId } }),
    },
    linkVideoAudio: soundId !== undefined,
  })
  const editedTrackIds = items.map((item) => item.trackId)
  // The track list carries any track made just now, together with the items that refer to it by
  // id. Tracks to ripple are named only for an insert.
  return {
    mode,
    items,
    tracks,
    atFrame,
    durationFrames: durationInFrames,
    ...(mode === 'insert' && { rippleTrackIds: rippleTrackIds(editedTrackIds) }),
  }
}

/** The names of the tracks on which the medium would land now. */
export function sourceEditTargets(media: MediaMetadata): string {
  // Names follow the order of the track list, not the order of choosing. A track that would have
  // to be made is named as well.
  const { tracks, primaryId, soundId } = targetTracks(media)
  const names = tracks.flatMap(({ id, name }) => (id === primaryId || id === soundId ? [name] : []))
  return names.join(' + ')
}

/** Tracks for footage and for its sound; new ones where there are none. */
function targetTracks({ mimeType, audioCodec }: MediaMetadata): {
  tracks: Track[]
  primaryId: string
  soundId?: string
} {
  const mediaType = kindOfMimeType(mimeType)
  const { tracks, items } = ItemsStore.getState()
  const { activeTrackId } = SelectionStore.getState()
  const added: Track[] = []
  // Finds a track for one kind of item or makes one. New tracks are collected in `added`, so a
  // sound track made second already counts the picture track made first.
  const provide = (itemType: TrackKind): string => {
    const known =
      itemType === 'video'
        ? findFootageTrack(activeTrackId)
        : chooseTrackForItem({ tracks, items, itemType, preferredTrackId: activeTrackId ?? undefined })
    if (known) return known.id
    const all = [...tracks, ...added]
    const orders = all.map((track) => track.order)
    // A new picture track goes before all others and a new sound track after them. Without any
    // tracks, picture gets min(1) - 1 = 0 and sound then gets max(-1, 0) + 1 = 1; with orders 0
    // and 1 taken, they would get -1 and 2.
    const order = itemType === 'video' ? Math.min(1, ...orders) - 1 : Math.max(-1, ...orders) + 1
    const track = createTrack({ tracks: all, kind: itemType, order })
    added.push(track)
    return track.id
  }
  const primaryId = provide(mediaType === 'audio' ? 'audio' : 'video')
  // Only a video with a known audio codec asks for a second track. An audio file already has its
  // sound track as the primary one, and an image goes on a picture track alone.
  const soundId = mediaType === 'video' && audioCodec !== undefined ? provide('audio') : undefined
  return { tracks: added.length > 0 ? [...tracks, ...added] : tracks, primaryId, soundId }
}
