/*
 * Plans where dropped media lands on the timeline and commits the outcome. The drops onto a track
 * and beside the tracks share one loop, which carries a running frame and a growing track list
 * from entry to entry and asks a callback for the tracks of each entry. Planning leaves the store
 * alone: new tracks exist only in the returned list, so placements must be used together with the
 * tracks of the same plan. Only the reporting step writes, putting tracks and items into one undo
 * step. Clips that are already on the timeline take another path, which decides on tracks but not
 * on times.
 */
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { runHistoryCommand } from '@/document/core/history'
import { addItems } from '@/document/core/item-commands'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedAudioItemFor, linkedGroupMembers } from '@/document/core/linked-clips'
import type { ClipRange, MediaClipType } from '@/document/core/new-clips'
import { trackKindOf } from '@/document/core/tracks'
import type { Composition, ItemType, TimelineItem, Track, TrackKind } from '@/document/records'
import type { DropEntry, PlaceableMedia, PlannedDrop } from '../records'
import {
  addOuterTrack,
  addTrackBeside,
  type DraggedItem,
  type DragTrackPlan,
  type PairedTracks,
  planDraggedTrackAssignments,
  resolveDropTracks,
  trackForDraggedKind,
} from './drop-tracks'
import { editableTracks, findFreeStart, kindOfItemType } from './placement'

const log = createLogger('DropPlanning')

/**
 * Room is looked up through existingTrackItemsById, while existingItems only helps to tell the
 * kind of the target track. Both must describe the same timeline. A track that is absent from the
 * map counts as empty.
 */
interface DropScene<Payload> {
  entries: readonly DropEntry<Payload>[]
  dropFrame: number
  tracks: Track[]
  existingItems: readonly TimelineItem[]
  existingTrackItemsById: ReadonlyMap<string, readonly TimelineItem[]>
}

/**
 * When no track was added, tracks is the same array that came in. The commit compares by identity,
 * so don't copy it needlessly.
 */
interface DropPlan<Payload> {
  plannedItems: PlannedDrop<Payload>[]
  tracks: Track[]
}

/** Where a dragged thing may go: its picture and its sound track. */
interface DropTracks {
  tracks: Track[]
  /**
   * An id left undefined means no placement of that kind; with neither, the entry is skipped.
   */
  videoTrackId?: string
  audioTrackId?: string
}

export interface DroppedMedia<Media extends PlaceableMedia = PlaceableMedia> {
  media: Media
  mediaId: string
  mediaType: MediaClipType
  label: string
  /** What of the medium is dragged; without it all. */
  range?: ClipRange
}

/**
 * Typed as a set of unknown so that unchecked payload values can be tested without a cast.
 */
const MEDIA_TYPES: ReadonlySet<unknown> = new Set<MediaClipType>([
  'video',
  'audio',
  'image',
  'lottie',
  'model',
])

/** One after the other from the drop frame on. No planned items: nothing fits, so leave the tracks as they are. */
export function planTrackDrop<Payload>({
  dropTargetTrackId,
  ...scene
}: DropScene<Payload> & { dropTargetTrackId: string }): DropPlan<Payload> {
  // A missing or uneditable target ends the plan here, before any track is added.
  const target = editableTracks(scene.tracks).find((track) => track.id === dropTargetTrackId)
  if (!target) return { plannedItems: [], tracks: scene.tracks }
  const zone = trackKindOf(target, scene.existingItems)
  return planDrop(scene, (entry, tracks, freeStart) => {
    if (playsSound(entry)) {
      // The target is passed by id and looked up in the current list, which may have grown through
      // earlier entries.
      const pair = resolveDropTracks({ tracks, hoveredTrackId: target.id, zone })
      // Without a pair no ids are returned, and the loop then skips the entry.
      return pair ? withFreeSoundTrack(pair, freeStart) : { tracks }
    }
    const kind = kindOfItemType(entry.mediaType)
    const choice = trackForDraggedKind(tracks, target, kind, kind === 'audio' ? 'below' : 'above')
    // The key must spell a field of DropTracks: kind 'audio' fills audioTrackId, 'video' fills
    // videoTrackId.
    return { tracks: choice.tracks, [`${kind}TrackId`]: choice.trackId }
  })
}

/** The same into the area beside the tracks, on new tracks. */
export function planZoneDrop<Payload>({
  anchorTrackId,
  zone,
  preferredTrackHeight,
  ...scene
}: DropScene<Payload> & {
  anchorTrackId: string
  zone: TrackKind
  preferredTrackHeight: number
}): DropPlan<Payload> {
  // Lives across all entries, so each kind gets its track from the first entry that needs it. Two
  // films and a still make one picture and one sound track. The ids stay valid because the loop
  // hands the returned tracks to the next entry.
  const made: { video?: string; audio?: string } = {}
  return planDrop(scene, (entry, tracks) => {
    let next = tracks
    const kinds = playsSound(entry) ? (['video', 'audio'] as const) : [kindOfItemType(entry.mediaType)]
    for (const kind of kinds) {
      if (made[kind]) continue
      // Only the kind of the zone is put next to the anchor. The other kind, or a missing anchor,
      // goes to the outer edge.
      const anchor = kind === zone ? next.find((track) => track.id === anchorTrackId) : undefined
      const choice = anchor
        ? addTrackBeside(next, anchor, kind, kind === 'video' ? 'above' : 'below', preferredTrackHeight)
        : addOuterTrack(next, kind, preferredTrackHeight)
      made[kind] = choice.trackId
      next = choice.tracks
    }
    // A still after a film gets the sound track id too; the loop ignores it, as it reads only the
    // ids the entry's type calls for.
    return { tracks: next, videoTrackId: made.video, audioTrackId: made.audio }
  })
}

/** The boxes that show a drop before it happens, in pixels; two for linked picture and sound. */
export function plannedDropGeometry({
  plannedItems,
  frameToPixels,
}: {
  plannedItems: readonly PlannedDrop[]
  frameToPixels(frame: number): number
}): { left: number; width: number; label: string; type: ItemType; targetZone: TrackKind }[] {
  return plannedItems.flatMap(({ entry, placements, linkVideoAudio }) => {
    // Linked placements share start and length, so one of them is enough to measure the box. The
    // picture is preferred because its type decides the zone of a single box.
    const primary = placements.find((placement) => placement.mediaType !== 'audio') ?? placements[0]
    if (!primary) return []
    // The width is the converted length, not a difference of two positions, so frameToPixels must
    // be a plain scale with 0 at frame 0. At 2 pixels a frame, start 5 and length 20 give 10 and
    // 40.
    const box = {
      left: frameToPixels(primary.from),
      width: frameToPixels(primary.durationInFrames),
      label: entry.label,
    }
    const isLinked = linkVideoAudio && placements.some((placement) => placement.mediaType === 'audio')
    const types: ItemType[] = isLinked ? ['video', 'audio'] : [primary.mediaType]
    return types.map((type) => ({ ...box, type, targetZone: kindOfItemType(type) }))
  })
}

/** The tracks for clips that are dragged on the timeline; undefined while they stay on existing tracks. */
export function planDropTracks({
  items,
  draggedItems,
  tracks,
  dropTarget,
  preferredTrackHeight,
}: {
  items: readonly TimelineItem[]
  draggedItems: readonly DraggedItem[]
  tracks: Track[]
  dropTarget: { trackId: string; zone: TrackKind | null; createNew: boolean }
  preferredTrackHeight: number
}): DragTrackPlan | undefined {
  const { trackId, zone, createNew } = dropTarget
  if (!zone) return undefined
  const ids = new Set(items.map(({ id }) => id))
  // Dragged ids that are no longer among the items are dropped first, so they can't keep two
  // linked clips from being seen as a pair.
  const present = draggedItems.filter((dragged) => ids.has(dragged.id))
  const picture = present.find((item) => item.type !== 'audio')
  const sound = present.find((item) => item.type === 'audio')
  // Exactly two clips, one of each kind, in the same linked group. A picture and a sound that
  // aren't linked go on below, where mixed kinds give no plan.
  const isLinkedPair =
    present.length === 2 &&
    picture &&
    sound &&
    linkedGroupMembers(items, picture.id).some((item) => item.id === sound.id)
  if (isLinkedPair) {
    // A pair is planned even over existing tracks, because the track for its other half may have
    // to be made.
    const paired = resolveDropTracks({
      tracks,
      hoveredTrackId: trackId,
      zone,
      createNew,
      preferredTrackHeight,
    })
    if (!paired) return undefined
    const trackAssignments = new Map([
      [picture.id, paired.videoTrackId],
      [sound.id, paired.audioTrackId],
    ])
    return { tracks: paired.tracks, trackAssignments }
  }
  // Clips other than a pair need a plan only when new tracks are asked for.
  if (!createNew) return undefined
  return (
    planDraggedTrackAssignments({ tracks, draggedItems: present, zone, preferredTrackHeight }) ?? undefined
  )
}

/** A composition that is dragged onto the timeline: its picture, its sound or both, linked. */
export function compositionClipFromDrag(drop: {
  composition: Composition
  label: string
  from: number
  durationInFrames: number
  videoTrackId?: string
  audioTrackId?: string
}): TimelineItem[] {
  const { composition, videoTrackId, audioTrackId, from, durationInFrames, label } = drop
  const { id, width, height, fps } = composition
  // Its length on the timeline comes from the drop, while the source range covers the whole
  // composition. The group id is set only when both tracks are given. For sound alone this clip is
  // not returned and only serves as the model for the sound item.
  const clip: TimelineItem = {
    id: newId(),
    type: 'composition',
    trackId: videoTrackId ?? '',
    from,
    durationInFrames,
    label,
    compositionId: id,
    compositionWidth: width,
    compositionHeight: height,
    sourceStart: 0,
    sourceEnd: composition.durationInFrames,
    sourceDuration: composition.durationInFrames,
    sourceFps: fps,
    speed: 1,
    transform: { x: 0, y: 0, width, height, rotation: 0, opacity: 1 },
    ...(videoTrackId && audioTrackId && { linkedGroupId: newId() }),
  }
  // Picture first, then sound; without either track the list is empty.
  return [...(videoTrackId ? [clip] : []), ...(audioTrackId ? [linkedAudioItemFor(clip, audioTrackId)] : [])]
}

/** What a drag's data names of the library; unknown ids are left out. */
export function parseMediaItemsPayload<Media extends PlaceableMedia>(
  payload: unknown,
  media: readonly Media[],
): DroppedMedia<Media>[] {
  const entries = readPayloadEntries(payload)
  const valid = entries.filter(isPayloadEntry)
  // If two records share an id, the later one wins. An id named twice in the payload does come
  // back twice.
  const mediaById = new Map(media.map((record) => [record.id, record]))
  // Malformed entries are counted once here, while well-formed ones with an unknown id are logged
  // one by one below.
  if (valid.length < entries.length) {
    log.warn('Skipping invalid media-items payload entries', { invalidCount: entries.length - valid.length })
  }
  return valid.flatMap(({ mediaId, mediaType, fileName }) => {
    const found = mediaById.get(mediaId)
    // The label is the name carried by the payload, not the file name in the library.
    if (found) return [{ media: found, mediaId, mediaType, label: fileName }]
    log.error('Media not found:', mediaId)
    return []
  })
}

/** Adds what a drop placed, with its new tracks, and tells about the rest. False when nothing was placed. */
export function reportPlacementResult({
  dropResult,
  requestedCount,
  label,
  emptyMessage,
}: {
  dropResult: { items: readonly TimelineItem[]; tracks: Track[] }
  requestedCount: number
  /** What was dropped, as in "Added 2 of 5 dropped files". */
  label: string
  emptyMessage?: string
}): boolean {
  const { items, tracks } = dropResult
  // Compared with the number of dropped things, so a clip and its linked sound must count as one.
  const placedCount = countPlacements(items)
  const notice = placementNotice({ requestedCount, placedCount, label, emptyMessage })
  if (items.length === 0) {
    notices.error(notice)
    return false
  }
  // One command for both changes, so that undoing removes the clips together with the tracks made
  // for them.
  runHistoryCommand(
    'PLACE_DROPPED_ITEMS',
    () => {
      // Compares by identity to skip the write when the plan added no track. Tracks go first, so
      // that the new items refer to tracks that exist.
      if (tracks !== ItemsStore.getState().tracks) ItemsStore.getState().setTracks(tracks)
      addItems(items)
    },
    { count: items.length },
  )
  // A complete placement stays silent. For 2 of 5 the warning names 3 as missing.
  if (placedCount < requestedCount) notices.warning(notice)
  return true
}

function placementNotice({
  requestedCount,
  placedCount,
  label,
  emptyMessage = translate('timeline.drop.nothingAdded'),
}: {
  requestedCount: number
  placedCount: number
  label: string
  emptyMessage?: string
}): string {
  // The caller's emptyMessage matters only in this branch; a partial result has a fixed text.
  if (placedCount === 0) {
    return translate('timeline.drop.noRoom', {
      emptyMessage,
      requested: requestedCount,
      label,
    })
  }
  // The missing number is held at 0 in case more was placed than requested.
  return translate('timeline.drop.partlyAdded', {
    placed: placedCount,
    requested: requestedCount,
    label,
    missing: Math.max(0, requestedCount - placedCount),
  })
}

/** A clip and its linked sound came from one thing. */
function countPlacements(items: readonly TimelineItem[]): number {
  // Three items of which two share a group give 2.
  return new Set(items.map((item) => item.linkedGroupId ?? item.id)).size
}

/**
 * Each entry gets its tracks from the callback, then the first start that is free on all of them,
 * and the next entry begins at its end. The callback may use freeStart to choose among tracks, as
 * the search for a sound track does.
 */
function planDrop<Payload>(
  { entries, dropFrame, tracks, existingTrackItemsById }: DropScene<Payload>,
  tracksFor: (entry: DropEntry<Payload>, tracks: Track[], freeStart: FreeStart) => DropTracks,
): DropPlan<Payload> {
  const plannedItems: PlannedDrop<Payload>[] = []
  let next = tracks
  // Starts on a whole frame, not before 0: a drop at -3.4 begins at 0.
  let frame = Math.max(0, Math.round(dropFrame))
  // A copy, because the lists in it are replaced below and the caller's map must stay as it is.
  const itemsAhead = new Map(existingTrackItemsById)
  for (const entry of entries) {
    const durationInFrames = Math.max(1, entry.durationInFrames)
    const freeStart: FreeStart = (trackId, from = frame) => {
      // What was placed before ends here at the latest, and each further entry comes later.
      const ahead = itemsAhead.get(trackId)?.filter((item) => itemEnd(item) > frame) ?? []
      // Keeping the shortened list is sound only because the frame never moves back: an item that
      // has ended by now can't matter to a later entry.
      itemsAhead.set(trackId, ahead)
      return findFreeStart(from, durationInFrames, trackId, ahead)
    }
    const choice = tracksFor(entry, next, freeStart)
    const hasSound = playsSound(entry)
    const isSound = entry.mediaType === 'audio'
    // A picture wants a picture track, a sound a sound track, an entry with linked audio both.
    // Wishes without a track id are taken out, so such an entry can end up with one half.
    const targets = [
      ...(isSound ? [] : [{ mediaType: entry.mediaType, trackId: choice.videoTrackId }]),
      ...(isSound || hasSound ? [{ mediaType: 'audio' as const, trackId: choice.audioTrackId }] : []),
    ].flatMap(({ mediaType, trackId }) => (trackId ? [{ mediaType, trackId }] : []))
    // The skipped entry takes no time, and tracks its callback may have added are not kept.
    if (targets.length === 0) continue
    next = choice.tracks
    const from = freeStartOnAll(
      targets.map((target) => target.trackId),
      frame,
      freeStart,
    )
    const placements = targets.map((target) => ({ ...target, from, durationInFrames }))
    plannedItems.push({ entry, placements, linkVideoAudio: hasSound && placements.length === 2 })
    // With 20 frames each and a drop at 10, the entries start at 10, 30 and 50 if nothing is in
    // the way.
    frame = from + durationInFrames
  }
  return { plannedItems, tracks: plannedItems.length > 0 ? next : tracks }
}

/** Of the entry that is being placed, on a track: not before its turn, or not before another frame. */
type FreeStart = (trackId: string, from?: number) => number

/** The picture sets the time; where its sound track is taken then, another one steps in. */
function withFreeSoundTrack(pair: PairedTracks, freeStart: FreeStart): PairedTracks {
  const start = freeStart(pair.videoTrackId)
  // A track is free when the search from the picture's start returns that very frame. For 20
  // frames from 25, a sound track taken from 40 on fails, as the sound would run to 45.
  const isFree = (trackId: string) => freeStart(trackId, start) === start
  if (isFree(pair.audioTrackId)) return pair
  const free = editableTracks(pair.tracks).find((track) => track.kind === 'audio' && isFree(track.id))
  if (free) return { ...pair, audioTrackId: free.id }
  // If every editable sound track is taken, the sound gets a new one rather than delaying the
  // picture.
  const { tracks, trackId } = addOuterTrack(pair.tracks, 'audio')
  return { ...pair, tracks, audioTrackId: trackId }
}

/**
 * Each pass pushes the start over all tracks in turn. A later track can push it into an item on an
 * earlier one, so passes repeat until one changes nothing. If the first track gives 25 and the
 * second 60, the first is asked again from 60. This ends only as long as freeStart never returns a
 * frame before the one it was given.
 */
function freeStartOnAll(trackIds: readonly string[], frame: number, freeStart: FreeStart): number {
  const start = trackIds.reduce((from, trackId) => freeStart(trackId, from), frame)
  return start === frame ? start : freeStartOnAll(trackIds, start, freeStart)
}

/** It comes as a picture with a sound clip of its own. */
function playsSound(entry: DropEntry): boolean {
  // An entry of type audio is a single sound even if its flag is set.
  return entry.hasLinkedAudio && entry.mediaType !== 'audio'
}

interface PayloadEntry {
  mediaId: string
  mediaType: MediaClipType
  fileName: string
}

function readPayloadEntries(payload: unknown): unknown[] {
  if (typeof payload !== 'object' || payload === null) return []
  // An object without the list type may itself be one entry, so a single medium can be dragged
  // without a wrapper.
  if (!('type' in payload) || payload.type !== 'media-items') return isPayloadEntry(payload) ? [payload] : []
  // The items are still unchecked here; the caller filters them, which lets it count the malformed
  // ones.
  return 'items' in payload && Array.isArray(payload.items) ? payload.items : []
}

function isPayloadEntry(entry: unknown): entry is PayloadEntry {
  if (typeof entry !== 'object' || entry === null) return false
  // The cast only allows the fields to be read; their values stay unknown until the tests in the
  // next line.
  const { mediaId, mediaType, fileName } = entry as Partial<Record<keyof PayloadEntry, unknown>>
  return typeof mediaId === 'string' && typeof fileName === 'string' && MEDIA_TYPES.has(mediaType)
}
