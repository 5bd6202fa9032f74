/*
 * Builds new layers for the open timeline from text fields, from a written-out layer or from a
 * medium of the workspace. They go through `place`, which checks track, span and id before it
 * stores the layer; a video that brings its sound takes another command, after the same track and
 * span checks. Where no track is named, one is found before the layer is built, because the layer
 * carries its track's id.
 */
import { newId } from '@/base/ids'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { allCompositions } from '@/document/compositions/compositions'
import { addItem as placeItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItem, type MediaClipType } from '@/document/core/new-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { normalizeItem } from '@/document/load/normalize-timeline'
import type { ModelItem, TextItem, TimelineItem, TrackKind } from '@/document/records'
import { fitModelInBox, primitiveDepth } from '@/document/values/model-box'
import { addItemWithLinkedAudio } from '@/editing/clips/media-insertion'
import { findFreeStart } from '@/editing/clips/placement'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import type { EditOf } from './edit-of'
import { provideFreeTrack, requireFreeSpan, requireTrackFor } from './track-edits'

export function addText(edit: EditOf<'addText'>): object {
  return place(textItemFromOp(edit))
}

function textItemFromOp(edit: EditOf<'addText'>): TextItem {
  // Defaults fill in only what is undefined, so an empty text stays empty, while its label becomes
  // 'Text'.
  const { id, from = 0, durationInFrames = 90, trackId, text = 'Text', label = text || 'Text' } = edit
  const { color = '#ffffff', fontSize = 80 } = edit
  const { fontFamily, fontWeight, textAlign, verticalAlign } = edit
  // An empty id is replaced like a missing one. Font and alignment fields that were not given are
  // left off the layer instead of being stored as undefined.
  return {
    id: id || newId(),
    type: 'text',
    label,
    from,
    durationInFrames,
    text,
    color,
    fontSize,
    trackId: trackId ?? provideFreeTrack('video', from, durationInFrames),
    ...(fontFamily && { fontFamily }),
    ...(fontWeight && { fontWeight }),
    ...(textAlign && { textAlign }),
    ...(verticalAlign && { verticalAlign }),
  }
}

export function addItem({ item }: EditOf<'addItem'>): object {
  const readable = normalizeItem(item)
  if (!readable) throw new Error(`item: this is no complete "${item.type}" layer.`)
  return place(readable.type === 'model' ? withOwnDepth(readable) : readable)
}

/** Nobody who writes down a layer knows how deep its model is; the scene would make it as deep as high. */
function withOwnDepth(item: ModelItem): ModelItem {
  const { source, transform } = item
  const { width, height, depth } = transform ?? {}
  // A depth that was given stays, even 0, and without both a width and a height there is no box to
  // fit the model into.
  if (!width || !height || depth !== undefined) return item
  const bounds = source.kind === 'gltf' && getMediaMetadataById(source.mediaId)?.model?.bounds
  const own = source.kind === 'primitive' ? primitiveDepth(source, { width, height }) : undefined
  // A file's model is fitted by its stored bounds, a primitive by its own shape. A file without
  // known bounds has neither, so the item goes back unchanged.
  const fitted = bounds ? fitModelInBox(bounds, { width, height }).depth : own
  return fitted === undefined ? item : { ...item, transform: { ...transform!, depth: fitted } }
}

/** A medium of the workspace; a video brings its sound along as a clip of its own. */
export function addClip(edit: EditOf<'addClip'>): object {
  const { mediaId, from, trackId, durationInFrames, sourceRange, audio = true } = edit
  const media = getMediaMetadataById(mediaId)
  if (!media) throw new Error(`mediaId: the workspace has no media "${mediaId}".`)
  const mediaType = clipTypeOf(media)
  const { width, height } = openTimelineCanvas()
  const { fps: projectFps } = useTimelineStore.getState()
  // A frame rate of 0 or none falls back to the project's, so that seconds can still be turned
  // into frames.
  const sourceFps = media.fps || projectFps
  // The range is given in seconds but cut in frames of the source: at 30 fps, 2 to 5 seconds
  // become frames 60 to 150. Without a range both ends stay undefined.
  const [sourceStart, sourceEnd] = sourceRange?.map((seconds) => secondsToFrames(seconds, sourceFps)) ?? []
  const source = { media, mediaType, projectFps, sourceStart, sourceEnd }
  const length = durationInFrames ?? clipSourceRange(source).durationInFrames
  // `length` serves only the search for a place; the placement gets the duration as it was asked
  // for, undefined included.
  const placement = { ...findPlace(mediaType, length, from, trackId), durationInFrames }
  const clip = createMediaClipItem({
    ...source,
    mediaId,
    label: media.fileName,
    placement,
    canvasWidth: width,
    canvasHeight: height,
    blobUrl: mediaBlobUrls.get(mediaId) ?? '',
  })
  if (mediaType !== 'video' || !media.audioCodec) return place(clip)
  // Otherwise the next load would give the clip its sound back.
  if (!audio) return place({ ...clip, embeddedAudioMuted: true } as TimelineItem)
  // This route does not pass through `place`, so the track and the span have to be checked here,
  // before the clip and its sound are inserted.
  requireTrackFor(clip, clip.trackId)
  requireFreeSpan(clip.trackId, clip.from, clip.durationInFrames)
  addItemWithLinkedAudio(clip)
  const { items } = ItemsStore.getState()
  // The sound is known by the origin it shares with the clip, which is the clip's own id when it
  // has no other origin. If none is found, `audioId` is undefined.
  const sound = items.find((item) => item.type === 'audio' && item.originId === (clip.originId ?? clip.id))
  return { id: clip.id, trackId: clip.trackId, from: clip.from, audioId: sound?.id }
}

/**
 * Checks everything before the layer is stored, so a refused layer never reaches the timeline.
 */
function place(item: TimelineItem): object {
  const { id, trackId, from, durationInFrames } = item
  requireTrackFor(item, trackId)
  requireFreeSpan(trackId, from, durationInFrames)
  // Ids must be unique beyond the open timeline: a layer inside any composition takes its id as
  // well.
  const isTaken =
    ItemsStore.getState().itemById.has(id) ||
    allCompositions().some(({ items }) => items.some((other) => other.id === id))
  if (isTaken) throw new Error(`id: there is a layer "${id}" already.`)
  placeItem(item)
  return { id, trackId, from }
}

/** Without a frame, behind what lies on the track already. */
function findPlace(
  mediaType: MediaClipType,
  length: number,
  from: number | undefined,
  trackId: string | undefined,
): { trackId: string; from: number } {
  const kind: TrackKind = mediaType === 'audio' ? 'audio' : 'video'
  // A given start asks for a track free over the whole length, such as 90 frames from 120. Without
  // one, a span of no length will do, because the start is only then searched for on that track,
  // from frame 0 on.
  const track = trackId ?? provideFreeTrack(kind, from ?? 0, from === undefined ? 0 : length)
  return { trackId: track, from: from ?? findFreeStart(0, length, track, ItemsStore.getState().items) }
}

function clipTypeOf({ id, mimeType }: MediaMetadata): MediaClipType {
  const kind = kindOfMimeType(mimeType)
  // An environment is a known kind of medium but no clip, so it is refused together with unknown
  // kinds.
  if (kind && kind !== 'environment') return kind
  throw new Error(`mediaId: "${id}" (${mimeType}) can't be placed as a clip.`)
}
