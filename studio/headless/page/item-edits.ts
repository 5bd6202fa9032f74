/*
 * Carries out edits that add or change single layers of the open timeline. A new layer is built
 * from the edit, completed with defaults or facts of its medium, and then goes through place,
 * which checks track, position and id before the store is touched. An update is merged into the
 * existing layer and normalized, and is written just when all its fields survive that. Input that
 * can't be used ends in refuseInvalid, which throws, so the code behind such a check can rely on
 * it.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { newId } from '@/base/ids'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { allCompositions } from '@/document/compositions/compositions'
import { hanLanguage } from '@/document/core/han-language'
import { addItem as placeItem, updateItem } from '@/document/core/item-commands'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItem, type MediaClipType } from '@/document/core/new-clips'
import { titleBox } from '@/document/core/new-items'
import { sourceWindowPatch } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { normalizeItem } from '@/document/load/normalize-timeline'
import type { ItemType, ModelItem, TimelineItem } from '@/document/records'
import { FIELDS_BY_TYPE } from '@/document/records/items'
import { TRANSFORM_FIELDS } from '@/document/records/placement'
import { CLIP_EQ_FIELDS } from '@/document/values/audio-eq'
import { fitModelInBox, primitiveDepth } from '@/document/values/model-box'
import { addItemWithLinkedAudio } from '@/editing/clips/media-insertion'
import { findFreeStart } from '@/editing/clips/placement'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { refuseInvalid } from '@/executor/core/errors'
import { editableClip } from '@/executor/edits/edit-targets'
import { checkLayerPlacement } from '@/executor/edits/layer-placement'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import type { EditOf } from '../lib/contract'
import { provideFreeTrack, requireItemTrack } from './item-tracks'

export function addText({ op: _, id = newId(), ...edit }: EditOf<'addText'>): object {
  // The label follows the text, but an empty text gets the label Text, so that the layer still has
  // a name.
  const { from = 0, durationInFrames = 90, text = 'Text', label = text || 'Text' } = edit
  const { color = '#ffffff', fontSize = 80 } = edit
  const trackId = edit.trackId ?? provideFreeTrack('video', from, durationInFrames)
  const own = { id, trackId, from, durationInFrames, text, label, color, fontSize }
  const transform = titleBox(openTimelineCanvas(), edit.verticalAlign)
  // Order decides here: a language or transform given in the edit replaces the derived one, while
  // own comes last so that a field passed as undefined can't undo its default.
  return place({ type: 'text', textLanguage: hanLanguage(text), transform, ...edit, ...own })
}

export function addItem({ item }: EditOf<'addItem'>): object {
  const readable = normalizeItem(item)
  if (!readable) refuseInvalid(`item: this is no complete "${item.type}" layer.`)
  // Looks at the item as it was given, since normalizing may already have dropped the fields that
  // are to be reported.
  const unknown = unknownFields(readable.type, item)
  if (unknown.length > 0) refuseInvalid(`item: ${tellUnknown(readable.type, unknown)}`)
  return place(readable.type === 'model' ? withOwnDepth(readable) : readable)
}

/** Nobody who writes down a layer knows how deep its model is; the scene would make it as deep as high. */
function withOwnDepth(item: ModelItem): ModelItem {
  const { source, transform } = item
  const { width, height, depth } = transform ?? {}
  // A depth that was given is kept, even 0. Without a width and height above zero there is no box
  // to fit the model in.
  if (!width || !height || depth !== undefined) return item
  const bounds = source.kind === 'gltf' && getMediaMetadataById(source.mediaId)?.model?.bounds
  const own = source.kind === 'primitive' ? primitiveDepth(source, { width, height }) : undefined
  const fitted = bounds ? fitModelInBox(bounds, { width, height }).depth : own
  return fitted === undefined ? item : { ...item, transform: { ...transform!, depth: fitted } }
}

/** A medium of the workspace; a video brings its sound along as a clip of its own. */
export function addClip(edit: EditOf<'addClip'>): object {
  const { mediaId, from, sourceRange, audio = true } = edit
  const media = getMediaMetadataById(mediaId)
  if (!media) refuseInvalid(`mediaId: the workspace has no media "${mediaId}".`)
  const mediaType = clipTypeOf(media)
  const { width, height } = openTimelineCanvas()
  const { fps: projectFps } = useTimelineStore.getState()
  // Turns seconds into frames of the source: the range 1 to 2.5 of a 24 fps video is 24 to 60.
  // Media without a frame rate, such as sound, are counted at the project's.
  const [start = 0, end] = sourceRange?.map((seconds) => seconds * (media.fps || projectFps)) ?? []
  const window = sourceRange && sourceWindowPatch({ type: mediaType }, start, end)
  // In the project's own frames, as whole ones of the source would make it longer or shorter.
  const wanted = sourceRange && Math.max(1, secondsToFrames(sourceRange[1] - sourceRange[0], projectFps))
  // A length given in the edit wins over that of the range, and without either the clip's whole
  // source counts. The range 1 to 2.5 makes 45 frames in a project of 30 fps.
  const { durationInFrames = wanted } = edit
  const source = { media, mediaType, projectFps, ...window }
  const length = durationInFrames ?? clipSourceRange(source).durationInFrames
  const kind = mediaType === 'audio' ? 'audio' : 'video'
  // Without a frame, the track is asked for with a length of 0, as the clip will go to a free
  // place on it anyway.
  const trackId = edit.trackId ?? provideFreeTrack(kind, from ?? 0, from === undefined ? 0 : length)
  // Without a frame, behind what lies on the track already.
  const firstFrame = from ?? findFreeStart(0, length, trackId, ItemsStore.getState().items)
  const created = createMediaClipItem({
    ...source,
    mediaId,
    label: media.fileName,
    placement: { trackId, from: firstFrame, durationInFrames },
    canvasWidth: width,
    canvasHeight: height,
    blobUrl: mediaBlobUrls.get(mediaId) ?? '',
  })
  const clip = window ? patchItem(created, window) : created
  if (mediaType !== 'video' || !media.audioCodec) return place(clip)
  // Otherwise the next load would give the clip its sound back.
  if (!audio) return place({ ...clip, embeddedAudioMuted: true } as TimelineItem)
  const placed = place(clip, addItemWithLinkedAudio)
  // Read after placing, as the sound is added together with the clip. The two share an origin, by
  // which the sound is found; if there is none, audioId is undefined.
  const { items } = ItemsStore.getState()
  const sound = items.find((item) => item.type === 'audio' && item.originId === (clip.originId ?? clip.id))
  return { ...placed, audioId: sound?.id }
}

export function updateLayer({ id, updates }: EditOf<'updateItem'>): object {
  const item = editableClip(id)
  // The transform is merged, so that changing x alone keeps the size; other fields are replaced as
  // a whole.
  const transform = isRecord(updates.transform) && { transform: { ...item.transform, ...updates.transform } }
  const next = normalizeItem({ ...item, ...updates, ...transform })
  const stored: Partial<Record<string, unknown>> = { ...next }
  const unknown = unknownFields(item.type, updates)
  if (unknown.length > 0) refuseInvalid(`"${id}" was not changed: ${tellUnknown(item.type, unknown)}`)
  // A field that normalizing threw away was not valid, so it is refused and not lost unnoticed.
  // One bad field stops the whole update.
  const refused = Object.entries(updates).filter(
    ([field, value]) => field === 'id' || field === 'type' || !isStored(value, stored[field]),
  )
  if (!next || refused.length > 0) {
    const fields = refused.map(([field, value]) => `${field}=${JSON.stringify(value)}`).join(', ')
    refuseInvalid(`"${id}" was not changed: a ${item.type} layer can't have ${fields}.`)
  }
  if ('trackId' in updates || 'from' in updates || 'durationInFrames' in updates) checkPlace(next)
  // Writes the normalized values, but just for the fields that were asked for, so that normalizing
  // can't change others on the side.
  updateItem(id, Object.fromEntries(Object.keys(updates).map((field) => [field, stored[field]])))
  return { id }
}

interface UnknownField {
  name: string
  value: unknown
  /** Those that are there in its place. */
  names: readonly string[]
}

/** They would be stored and change nothing. */
function unknownFields(type: ItemType, { transform, ...fields }: Record<string, unknown>): UnknownField[] {
  const own = Object.keys(FIELDS_BY_TYPE[type])
  // Layers with a volume also take the equalizer fields and audioSrc, which are not in the table
  // of their type.
  const known = own.includes('volume') ? [...own, ...CLIP_EQ_FIELDS, 'audioSrc'] : own
  const strangers = (record: object, names: readonly string[]) =>
    Object.entries(record).flatMap(([name, value]) => (names.includes(name) ? [] : { name, value, names }))
  return [...strangers(fields, known), ...(isRecord(transform) ? strangers(transform, TRANSFORM_FIELDS) : [])]
}

function tellUnknown(type: ItemType, unknown: readonly UnknownField[]): string {
  const told = unknown.map(({ name, value, names }) => {
    const near = nearest(name, names)
    // Without a close name the known ones are listed, leaving out the equalizer fields to keep the
    // message short.
    return `${name}=${JSON.stringify(value)} (${near ? `did you mean ${near}?` : `it takes ${names.filter((field) => !CLIP_EQ_FIELDS.includes(field)).join(', ')}`})`
  })
  return `a ${type} layer can't have ${told.join(', ')}.`
}

/** An empty list is stored as none, and a record without what says nothing. */
function isStored(given: unknown, stored: unknown): boolean {
  if (given === null || (Array.isArray(given) && given.length === 0)) return true
  if (!isRecord(given) || !isRecord(stored)) return stored !== undefined
  // Empty inner values such as 0 or false may vanish in normalizing: of x = 0 and y = 2, just y
  // has to be found again.
  return Object.entries(given).every(([field, value]) => !value || stored[field] !== undefined)
}

function place(item: TimelineItem, add = placeItem): object {
  const { id, trackId, from } = item
  checkPlace(item)
  // An id must be free in the open timeline and in all compositions, or later edits couldn't tell
  // which layer is meant.
  const isTaken =
    ItemsStore.getState().itemById.has(id) ||
    allCompositions().some(({ items }) => items.some((other) => other.id === id))
  if (isTaken) refuseInvalid(`id: there is a layer "${id}" already.`)
  add(item)
  return { id, trackId, from }
}

function checkPlace(item: TimelineItem): void {
  requireItemTrack(item.trackId)
  checkLayerPlacement(item)
}

function clipTypeOf({ id, mimeType }: MediaMetadata): MediaClipType {
  const kind = kindOfMimeType(mimeType)
  // An environment is a known kind of medium but no clip, so it is refused like an unknown type.
  if (kind && kind !== 'environment') return kind
  return refuseInvalid(`mediaId: "${id}" (${mimeType}) can't be placed as a clip.`)
}
