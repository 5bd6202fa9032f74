/*
 * Binds layers to subjects tracked in clips, and markers to moments of clips. A follow is a record
 * on the layer; the commands that attach or end it change that record and clear keys, but don't
 * compute new ones. That is left to `resyncTrackFollowers`, which runs after an edit, compares the
 * stores with the snapshot from before and rewrites the lanes that differ. Blurred faces, captions
 * and head locks are all set up through `attachTrackFollow`, so its checks hold for them too.
 * State lives in the stores, and a scene read from them is outdated after the next edit.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { isPieceOf } from '@/document/core/clip-pieces'
import { runHistoryCommand } from '@/document/core/history'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { markerOrigin } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { patchRecord } from '@/document/core/patch-record'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack, layersInOrder } from '@/document/core/tracks'
import type {
  Canvas,
  EditorSnapshot,
  ItemChanges,
  ItemKeyframes,
  Marker,
  MotionTrack,
  ShapeItem,
  TimelineItem,
  Track,
  TrackFollow,
} from '@/document/records'
import { defaultCaptionBox } from '@/document/values/caption-box'
import { dependsThroughParentsOrLinks } from '../drivers/dependencies'
import { animationPorts } from '../ports'
import { createEvaluationSession } from '../values/evaluate-item'
import { resolveItemTransform } from '../values/item-transform'
import { hasOtherPace, hasTimeKeys, momentsAfterEdit } from './clip-moments'
import { CORNER_PIN_PROPERTIES, changedFollowLanes, cornerPinFromKeys, followKeys } from './follow-keys'
import {
  type FollowRequest,
  knowsLean,
  knowsSize,
  meetingPlace,
  normalizeTrackFollow,
  offsetFrom,
} from './follow-settings'
import { type LayerChanges, subjectChanges } from './moved-subjects'
import { type FollowScene, hasTrack, type TrackPlacement } from './track-placements'

/** px. */
const FACE_BLUR = 40
/** A tracked face leaves out hair and chin. */
const FACE_MARGIN = { width: 1.2, height: 1.35 }
/**
 * px. A face box 5 px wide would give a layer of 6 px, which is raised to 8.
 */
const SMALLEST_BLUR_LAYER = 8
/** The share of the canvas that a caption beside its speaker may fill. */
const BESIDE_SPEAKER_WIDTH = 0.36
/**
 * Frames.
 */
const CAPTION_SMOOTHING = 3
/** Clips that follow each other in a ring would go on for ever. */
const LONGEST_FOLLOW_CHAIN = 8

/**
 * One pair of clip and track. Pieces of a cut clip that carry the same track each give an entry of
 * their own.
 */
export interface FollowableTrack {
  clip: TimelineItem
  track: MotionTrack
  /** A layer can stick to the subject as if it were worn. */
  allowsHeadLock: boolean
  /** The layer holds the words of the one who is tracked. */
  isSpeaker: boolean
}

/** The layer stays on the subject through all edits, until `endTrackFollow`. */
export function attachTrackFollow(itemId: string, request: FollowRequest): void {
  const item = itemOf(itemId)
  // Comes before any write, so a refused follow leaves the stores as they were.
  checkTrackFollow(item, request)
  const trackFollow = normalizeTrackFollow(request, meetingPlace(item, request, followScene()))
  // The same follow again changes nothing: no history entry, and the keys are not cleared.
  if (isSameData(item.trackFollow, trackFollow)) return
  runHistoryCommand(
    'FOLLOW_TRACK',
    () => {
      // Old keys on these channels have to go before the follow takes them over. New ones are not
      // written here: the changed item makes the resync after this command work them out.
      clearFollowKeys(itemId, request.channels)
      ItemsStore.getState()._updateItem(itemId, { trackFollow })
    },
    { itemId, clipId: request.clipId, trackId: request.trackId },
  )
}

/** The layer's keys stay where they are, or go with the follow. */
export function endTrackFollow(itemId: string, { bake }: { bake: boolean }): void {
  const { trackFollow } = itemOf(itemId)
  if (!trackFollow) return
  runHistoryCommand(
    'END_TRACK_FOLLOW',
    () => {
      // The pin is a value on the item as well as a set of keys, so clearing the lanes alone would
      // leave the picture distorted.
      const drops = !bake && trackFollow.channels.includes('cornerPin')
      ItemsStore.getState()._updateItem(itemId, {
        trackFollow: undefined,
        ...(drops && { cornerPin: undefined }),
      })
      // Uses the channels read before the update, since the item no longer has them.
      if (!bake) clearFollowKeys(itemId, trackFollow.channels)
    },
    { itemId, bake },
  )
}

/** Follows with all that the track can give. Locked to a head, the layer keeps its place on it. */
export function followTrack(
  item: TimelineItem,
  { clipId, trackId }: { clipId: string; trackId: string },
  headLock = false,
): void {
  const clip = itemOf(clipId)
  const track = clip.motionTracks?.find(({ id }) => id === trackId)
  // The words of the tracked person go below him as captions do. This comes first, so a head lock
  // asked for such a layer has no effect.
  if (track && isSpeakerTrack(item, clip, track)) {
    followCaptions([item.id], { trackId, place: 'below' })
    return
  }
  const scene = followScene()
  const meeting = headLock ? meetingPlace(item, { clipId, trackId }, scene) : undefined
  // The first frame on which both can be seen. The layer's place must be taken at the same moment
  // as the subject's, or the offset would include movement between the two.
  const frame = Math.max(item.from, clip.from)
  // An unknown track falls through to plain `position` and is then refused by the checks. Without
  // a meeting no offset is passed, and the follow gets (0, 0), which puts the layer right on the
  // subject.
  attachTrackFollow(item.id, {
    clipId,
    trackId,
    channels: headLock
      ? ['position', 'scale', 'rotation']
      : track?.kind === 'plane'
        ? ['position', 'cornerPin']
        : ['position'],
    ...(meeting && { offset: offsetFrom(resolveItemTransform(item, { ...scene, frame }), meeting) }),
  })
}

export function followableTracks(item: TimelineItem, items: readonly TimelineItem[]): FollowableTrack[] {
  // Compares track ids and not clip ids, so the same track on another piece of this clip is left
  // out too. A layer without tracks gives an empty set.
  const own = new Set(item.motionTracks?.map(({ id }) => id))
  return items.flatMap((clip) =>
    (clip.motionTracks ?? []).flatMap((track) =>
      own.has(track.id)
        ? []
        : [
            {
              clip,
              track,
              allowsHeadLock: knowsSize(track) && knowsLean(track),
              isSpeaker: isSpeakerTrack(item, clip, track),
            },
          ],
    ),
  )
}

/** Throws when the layer cannot follow the track so. */
function checkTrackFollow(
  item: TimelineItem,
  { clipId, trackId, channels }: Pick<TrackFollow, 'clipId' | 'trackId' | 'channels'>,
): void {
  const clip = ItemsStore.getState().itemById.get(clipId)
  const track = clip?.motionTracks?.find(({ id }) => id === trackId)
  // A missing clip ends here as well, since it has no track to find.
  if (!track) throw new Error(`Clip ${clipId} has no track ${trackId}`)
  if (item.motionTracks?.some(({ id }) => id === trackId)) throw new TextError(newReason('errors.followSelf'))
  const getItem = (id: string) => ItemsStore.getState().itemById.get(id)
  const { getKeyframesForItem } = KeyframesStore.getState()
  // The subject must not already move with the layer: each key written to the layer would shift
  // the place from which that key was measured. It is tested before the channels, so it holds even
  // when none are asked for.
  if (dependsThroughParentsOrLinks(item.id, clipId, getItem, getKeyframesForItem)) {
    throw new TextError(newReason('errors.followLoop'))
  }
  if (channels.includes('cornerPin') && track.kind !== 'plane') {
    throw new TextError(newReason('errors.followPlane'))
  }
  // Scale is the subject's width now against its width at the meeting, so a track without a size
  // has nothing to offer. Rotation needs the lean in the same way.
  if (channels.includes('scale') && !knowsSize(track)) {
    throw new TextError(newReason('errors.followSize'))
  }
  if (channels.includes('rotation') && !knowsLean(track)) {
    throw new TextError(newReason('errors.followLean'))
  }
}

/** One with the same id gives way. */
export function storeMotionTrack(clipId: string, track: MotionTrack): void {
  // Called for its error alone: an unknown clip is refused before a history command starts.
  itemOf(clipId)
  runHistoryCommand('STORE_MOTION_TRACK', () => putMotionTracks(clipId, [track]), {
    clipId,
    trackId: track.id,
  })
}

/** From all pieces of its clip. Layers that follow it stop, and keep their keys. */
export function removeMotionTrack(trackId: string): void {
  const { items, _updateItems } = ItemsStore.getState()
  const clips = items.filter((item) => hasTrack(item, trackId))
  // No piece has the track, so no history entry is made.
  if (clips.length === 0) return
  runHistoryCommand(
    'REMOVE_MOTION_TRACK',
    () =>
      _updateItems(
        clips.map(({ id: clipId, motionTracks = [] }) => {
          // The last track leaves undefined and not an empty list. An empty list is truthy, and
          // the filters that look for tracked clips would still let the clip through.
          const others = motionTracks.filter(({ id }) => id !== trackId)
          return [clipId, { motionTracks: others.length > 0 ? others : undefined }] as const
        }),
      ),
    { trackId },
  )
}

/** A layer on each face that blurs what lies behind it. Answers their ids; throws when no face shows. */
export function blurFaces(
  clipId: string,
  {
    found = [],
    trackIds,
    size = FACE_BLUR,
  }: { found?: readonly MotionTrack[]; trackIds?: readonly string[]; size?: number } = {},
): string[] {
  return runHistoryCommand(
    'BLUR_FACES',
    () => {
      itemOf(clipId)
      putMotionTracks(clipId, found)
      // Read after the new tracks are stored, so the faces just found are considered along with
      // those the clip had.
      const clip = itemOf(clipId)
      const faces = (clip.motionTracks ?? []).filter(
        ({ id, kind }) => kind === 'face' && (!trackIds || trackIds.includes(id)),
      )
      if (faces.length === 0)
        throw new TextError(reasonOf(`Clip ${clipId} has no face track to blur`, 'errors.trackNone'))
      // Made after the tracks are stored for the same reason: a scene keeps the items it saw when
      // it was built.
      const scene = followScene()
      const layers = faces.flatMap((face, at) => {
        // Undefined for a face with no sample during the clip. It gets no layer, but its number is
        // used up, so the labels can run 1, 3.
        const place = meetingPlace(clip, { clipId, trackId: face.id }, scene)
        return place ? [{ face, layer: faceBlurLayer(clip, place, `Face blur ${at + 1}`, size) }] : []
      })
      if (layers.length === 0) throw new TextError(newReason('errors.facesHidden'))
      for (const { face, layer } of layers) {
        // Each layer gets its own track directly above the clip's, so a later face lies below the
        // earlier ones and still above the picture.
        const { id: trackId } = addTrackAbove(clip.trackId)
        // The layer has to be in the store before it can follow, because attaching looks it up by
        // id.
        ItemsStore.getState()._addItem({ ...layer, trackId })
        const channels: TrackFollow['channels'] = ['position', 'scale']
        // Asking for rotation on a track without lean would make the attach throw.
        if (knowsLean(face)) channels.push('rotation')
        attachTrackFollow(layer.id, { clipId, trackId: face.id, channels })
      }
      return layers.map(({ layer }) => layer.id)
    },
    { clipId },
  )
}

/** The clip whose words the captions hold, by its picture where that is linked. */
export function speakingClipOf(caption: TimelineItem): TimelineItem | undefined {
  const clipId = caption.type === 'subtitle' ? caption.source.clipId : undefined
  if (clipId === undefined) return undefined
  const { items, itemById } = ItemsStore.getState()
  // Captions made from a sound clip lead to the video linked with it, as that is where a face can
  // be tracked. Without one it is the named clip, or undefined if that has been removed.
  return linkedGroupMembers(items, clipId).find(({ type }) => type === 'video') ?? itemById.get(clipId)
}

/** Captions stay beside the speaker of their clip, or go behind him. Answers their ids. */
export function followCaptions(
  captionIds: readonly string[],
  {
    trackId,
    place,
    smoothing = CAPTION_SMOOTHING,
    behind = false,
  }: {
    /**
     * Left out, it is the track of the speaker, chosen for each caption's clip.
     */
    trackId?: string
    /**
     * `beside` is settled once, when the follow is made; the layer stores `left` or `right` and
     * doesn't change sides later.
     */
    place: 'below' | 'above' | 'beside' | 'left' | 'right'
    /**
     * Frames; 0 turns it off.
     */
    smoothing?: number
    behind?: boolean
  },
): string[] {
  return runHistoryCommand(
    'FOLLOW_CAPTIONS',
    () => {
      // One scene serves all captions although the loop edits them: it is asked where the subject
      // stands, and that depends on the clip and the span of the caption, not on its box.
      const scene = followScene()
      const { width, height } = scene.canvas
      for (const captionId of captionIds) {
        const caption = itemOf(captionId)
        const clip = speakingClipOf(caption)
        if (!clip) throw new Error(`${captionId} is not a caption of a clip`)
        const clipId = clip.id
        const track = trackId ?? speakerTrackOf(clip)?.id
        if (track === undefined)
          throw new TextError(reasonOf(`Clip ${clipId} has no track to follow`, 'errors.trackNone'))
        // The side of the speaker that has more room.
        const isOnRight = (meetingPlace(caption, { clipId, trackId: track }, scene)?.x ?? 0) > 0
        // x counts from the centre of the canvas. A speaker at 300 has more room on his left; one
        // at 0, or one who never meets the caption, gets the caption on his right.
        const side = place === 'beside' ? (isOnRight ? 'left' : 'right') : place
        // Fills the gaps of the caption's own transform with the default box, so there is a width
        // to compare below.
        const transform = { ...defaultCaptionBox(width, height), ...caption.transform }
        const widest = Math.round(width * BESIDE_SPEAKER_WIDTH)
        // A caption above or below the speaker keeps its width. On a canvas 1920 px wide, one at
        // the side is cut down to 691.
        const isTooWide = (side === 'left' || side === 'right') && transform.width > widest
        // The box gets its final width before the follow is attached, because its place beside the
        // speaker depends on how wide it is.
        ItemsStore.getState()._updateItem(captionId, {
          transform: isTooWide ? { ...transform, width: widest } : transform,
          ...(behind && { occlusion: { mode: 'behind', sourceId: clipId } }),
        })
        attachTrackFollow(captionId, {
          clipId,
          trackId: track,
          channels: ['position'],
          place: side,
          smoothing,
          keepInFrame: true,
        })
      }
      return [...captionIds]
    },
    { count: captionIds.length },
  )
}

/** Puts followers back on their subject after an edit of them, of their clip or of what moves it. */
export function resyncTrackFollowers(before: EditorSnapshot, edited: ItemChanges): void {
  // Runs after edits of any kind, so a timeline without followers should cost next to nothing.
  if (!ItemsStore.getState().items.some(({ trackFollow }) => trackFollow)) return
  let changes = layerChanges(before, edited)
  // A tracked clip may follow another one itself.
  for (let round = 0; round < LONGEST_FOLLOW_CHAIN && changes.items.size + changes.keys.size > 0; round++) {
    // Followers rewritten in this round count as changed keys in the next, which is how a hat on a
    // badge on a clip catches up. Items start empty because the edit itself was dealt with in the
    // first round. The loop ends as soon as a round rewrites nothing.
    changes = { items: new Set(), keys: followAfter(changes, before) }
  }
}

/** Markers go with the moment of their clip, after a cut with the piece that holds it. */
export function moveClipMarkers(before: Pick<EditorSnapshot, 'items' | 'markers'>): void {
  const { markers, setMarkers } = MarkersStore.getState()
  if (!markers.some(({ clipId }) => clipId)) return
  const { itemById, items } = ItemsStore.getState()
  const itemsBefore = new Map(before.items.map((item) => [item.id, item]))
  const markersBefore = new Map(before.markers.map((marker) => [marker.id, marker]))
  const next = markers.flatMap((marker): Marker[] => {
    if (!marker.clipId) return [marker]
    // The clip as it is now, or as it was if the edit removed it. The earlier record is still
    // needed then, to find pieces of the same clip.
    const kept = itemById.get(marker.clipId)
    const earlier = itemsBefore.get(marker.clipId)
    const named = kept ?? earlier
    if (!named) return []
    const former = markersBefore.get(marker.id)
    // If the edit moved the marker itself, its offset already counts in the clip as it is now, and
    // translating it from the earlier clip would shift it twice.
    const isUntouched = former && POSITION_FIELDS.every((field) => former[field] === marker[field])
    const spanIn = (clip: TimelineItem) =>
      (isUntouched && earlier && spanAfterEdit(former, earlier, clip)) || {
        frame: Math.max(0, Math.round(markerOrigin(clip) + (marker.clipOffset ?? 0))),
      }
    // Other pieces are looked at when the named clip is gone or no longer covers the moment, as
    // after a cut.
    const pieces =
      kept && coversFrame(kept, spanIn(kept).frame) ? [] : items.filter((item) => isPieceOf(item, named))
    // When no piece covers it either, as after a trim, the marker stays with its clip although its
    // frame lies outside.
    const clip = pieces.find((piece) => coversFrame(piece, spanIn(piece).frame)) ?? kept
    if (!clip) return []
    const span = spanIn(clip)
    // Same clip, same frame: there is no new owner to enter and no trigger to redirect.
    if (span.frame === marker.frame && clip === named) return [patchRecord<Marker>(marker, span)]
    // Triggers aimed at the old piece go over to the one that now holds the marker; those for
    // other items are left alone.
    const triggers = marker.triggers?.map((trigger) =>
      trigger.itemId === named.id ? { ...trigger, itemId: clip.id } : trigger,
    )
    return [{ ...marker, ...span, clipId: clip.id, ...(triggers && { triggers }) }]
  })
  // Compared by identity, so that an edit which moves no marker keeps the list itself. The resync
  // takes a new list to mean that triggers may have changed.
  const isSame = next.length === markers.length && next.every((marker, at) => marker === markers[at])
  if (!isSame) setMarkers(next)
}

/**
 * `frame` is left out because it is worked out from these and the clip.
 */
const POSITION_FIELDS = ['clipId', 'clipOffset', 'durationInFrames'] as const

/** Its `clipOffset` counts frames of the clip as it was: at another speed, or backwards, it would mean another moment. */
function spanAfterEdit(
  marker: Marker,
  before: TimelineItem,
  clip: TimelineItem,
): Pick<Marker, 'frame' | 'clipOffset' | 'durationInFrames'> | undefined {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const isRetimed = hasOtherPace(before, clip)
  // After a plain move, trim or cut the offset still means the same moment, and the caller adds it
  // to the clip's origin.
  if (!isRetimed && !hasTimeKeys(clip, keyframes)) return undefined
  const frameNow = momentsAfterEdit(before, clip, keyframes, useTimelineStore.getState().fps)
  const start = markerOrigin(before) + (marker.clipOffset ?? 0)
  // Both ends are mapped, and a marker without a length counts as one frame. On a clip turned
  // backwards they change order: a start that lands on 30 and an end on 20 give frame 20 and a
  // length of 10.
  const ends = [start, start + (marker.durationInFrames ?? 1)].map((frame) => Math.round(frameNow(frame)))
  // One at the end of a clip that is turned round still stands at its end.
  const isAtEnd = isRetimed && start === itemEnd(before)
  const frame = Math.max(0, isAtEnd ? itemEnd(clip) : Math.min(...ends))
  // The offset is counted anew from the origin of the clip as it is now, so the plain sum after
  // the next edit gives the same frame. A marker that had a length keeps at least one frame of it,
  // however fast the clip has become.
  return {
    frame,
    clipOffset: frame - markerOrigin(clip),
    ...(marker.durationInFrames !== undefined && {
      durationInFrames: Math.max(1, Math.abs(ends[1]! - ends[0]!)),
    }),
  }
}

/** The open timeline as a follow reads it. Make a new one after each edit. */
export function followScene(): FollowScene {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { width, height, fps, textParentScale } = getTimelineForComposition(activeCompositionId)
  const canvas: Canvas = { width, height, fps, ...(textParentScale && { textParentScale }) }
  const { itemById, items, tracks } = ItemsStore.getState()
  // Items and tracks are those of this moment, held by the closures below; later changes to the
  // store don't reach them.
  return {
    canvas,
    items: items.filter(({ motionTracks }) => motionTracks),
    getItem: (id) => itemById.get(id),
    // Sorted when asked for, since not every use of a scene needs the order of the layers.
    getItems: () => layersInOrder(items, tracks),
    getKeyframes: KeyframesStore.getState().getKeyframesForItem,
    markers: MarkersStore.getState().markers,
    evaluationSession: createEvaluationSession(),
    ...animationPorts.surroundingsOfOpenTimeline(),
  }
}

/** The keys that a follow on these channels writes, and others that would stand in its way. */
function clearFollowKeys(itemId: string, channels: TrackFollow['channels']): void {
  const { getKeyframesForItem, _removeKeyframesForProperty, _removeVectorKeyframesForProperty } =
    KeyframesStore.getState()
  if (!getKeyframesForItem(itemId)) return
  // Typed by channel, so a new channel won't compile until its lanes are named here. Position can
  // be keyed as one vector lane or as separate x and y, and both forms are cleared.
  const lanes: Record<TrackFollow['channels'][number], readonly string[]> = {
    position: ['x', 'y'],
    scale: ['layerScale'],
    rotation: ['rotation'],
    cornerPin: Object.keys(CORNER_PIN_PROPERTIES),
  }
  if (channels.includes('position')) _removeVectorKeyframesForProperty(itemId, 'position')
  for (const property of channels.flatMap((channel) => lanes[channel])) {
    _removeKeyframesForProperty(itemId, property)
  }
}

/** Answers the followers whose keys have changed. */
function followAfter(changes: LayerChanges, before: EditorSnapshot): Set<string> {
  const { items, _updateItem } = ItemsStore.getState()
  const scene = followScene()
  // Remembers its answer for each subject, so many layers on one face cost one comparison.
  const changeOf = subjectChanges(scene, before, changes)
  const rewritten = new Set<string>()
  for (const follower of items) {
    const { id, from, trackFollow } = follower
    if (!trackFollow) continue
    const { clipId, spans } = changeOf(trackFollow)
    const { smoothing = 0 } = trackFollow
    // Smoothing widens the layer's span on both sides, because a change just outside it can still
    // reach its first or last keys. With a layer from 0 to 50 and smoothing 3, a change that
    // starts at 52 counts and one that starts at 53 does not.
    const isTouched = spans.some(
      ([start, end]) => start < itemEnd(follower) + smoothing && from - smoothing < end,
    )
    // False as well when `clipId` is undefined, so a layer whose subject is gone gets past the
    // next check and can have its follow ended.
    const isSameClip = clipId === trackFollow.clipId
    // Its own keys are the work of the follow.
    if (!isTouched && isSameClip && !changes.items.has(id)) continue
    // Another piece has taken over from the named clip: the follow is pointed at it before the
    // keys are worked out. With no piece left the follow stays as it is for now.
    const item = isSameClip || !clipId ? follower : { ...follower, trackFollow: { ...trackFollow, clipId } }
    if (item !== follower) _updateItem(id, { trackFollow: item.trackFollow })
    const lanes = followKeys(item, scene)
    // No keys can be made, so the follow ends; the lanes are not touched and the layer stays where
    // it last was.
    if (!lanes) {
      _updateItem(id, { trackFollow: undefined })
      continue
    }
    const cornerPin = cornerPinFromKeys(lanes, item.cornerPin)
    if (cornerPin) _updateItem(id, { cornerPin })
    // Lanes that come out as they were are not written and don't mark the layer as changed. The
    // rounds of the resync come to an end through this.
    for (const lane of changedFollowLanes(lanes, scene.getKeyframes(id))) {
      KeyframesStore.getState()._replaceLaneKeyframes(id, lane)
      rewritten.add(id)
    }
  }
  return rewritten
}

function layerChanges(before: EditorSnapshot, { changed, added, removed }: ItemChanges): LayerChanges {
  const { items } = ItemsStore.getState()
  const { keyframes } = KeyframesStore.getState()
  const { markers } = MarkersStore.getState()
  const { currentProject } = CurrentProjectStore.getState()
  // The snapshot may hold null where the store has undefined; both mean that there is no project.
  const isSameCanvas = currentProject?.metadata === (before.projectMetadata ?? undefined)
  // The markers from before count too, since a trigger that was removed also changes how its clip
  // is shown.
  const movedMarkers = markers === before.markers ? [] : [...markers, ...before.markers]
  const zoomed = new Set(
    movedMarkers.flatMap(({ triggers = [] }) =>
      triggers.flatMap(({ itemId, originId }) => [itemId, originId ?? itemId]),
    ),
  )
  // A trigger may name one piece or the origin that several share, so all pieces of that origin
  // are included.
  const zoomedItems =
    zoomed.size > 0 ? items.filter(({ id, originId = id }) => zoomed.has(id) || zoomed.has(originId)) : []
  // With another canvas each subject may show in a new place, so every item counts as changed.
  // Clips under triggers go with the keys, as something that moves them without an edit of their
  // own.
  return {
    items: new Set(isSameCanvas ? [...changed, ...added, ...removed] : items.map(({ id }) => id)),
    keys: new Set([...changedContainers(before.keyframes, keyframes), ...zoomedItems.map(({ id }) => id)]),
  }
}

function changedContainers(before: readonly ItemKeyframes[], after: readonly ItemKeyframes[]): string[] {
  if (before === after) return []
  const [earlier, later] = [new Set(before), new Set(after)]
  // Entries are compared by identity, in both directions, so that an item whose keys were all
  // removed is found too. A replaced entry gives its id twice, which the set of the caller folds
  // into one.
  const changed = [
    ...after.filter((entry) => !earlier.has(entry)),
    ...before.filter((entry) => !later.has(entry)),
  ]
  return changed.map(({ itemId }) => itemId)
}

/**
 * Reads the store at each call. The record it gives is outdated once that item is updated, so
 * callers ask again after a change.
 */
function itemOf(id: string): TimelineItem {
  const item = ItemsStore.getState().itemById.get(id)
  if (!item) throw new Error(`There is no clip ${id}`)
  return item
}

function putMotionTracks(clipId: string, tracks: readonly MotionTrack[]): void {
  if (tracks.length === 0) return
  const ids = new Set(tracks.map(({ id }) => id))
  // A track that is stored again moves to the end: `face, wall` with a new `face` becomes `wall,
  // face`. The numbers in the labels of blurred faces follow this order.
  const kept = itemOf(clipId).motionTracks?.filter(({ id }) => !ids.has(id)) ?? []
  ItemsStore.getState()._updateItem(clipId, { motionTracks: [...kept, ...tracks] })
}

/** The face tracked the longest, else any track. */
function speakerTrackOf({ motionTracks = [] }: TimelineItem): MotionTrack | undefined {
  const faces = motionTracks.filter(({ kind }) => kind === 'face')
  // Length is the number of samples, not the time they span. With equal counts the earlier track
  // wins, and a clip without tracks gives undefined.
  return (faces.length > 0 ? faces : motionTracks).toSorted((a, b) => b.samples.length - a.samples.length)[0]
}

function isSpeakerTrack(item: TimelineItem, clip: TimelineItem, track: MotionTrack): boolean {
  // Compares records, not ids, so `clip` has to be the one that the store holds at present.
  return track.kind === 'face' && speakingClipOf(item) === clip
}

function addTrackAbove(trackId: string): Track {
  const { tracks, setTracks } = ItemsStore.getState()
  const below = tracks.find(({ id }) => id === trackId)?.order ?? 0
  const above = tracks.filter(({ order }) => order < below).map(({ order }) => order)
  // Upper tracks have lower orders. The new one goes halfway to the next track above: between 0
  // and 1 it gets 0.5, and another above the same track then gets 0.75. With nothing above, it is
  // one less than the track itself.
  const order = above.length > 0 ? (Math.max(...above) + below) / 2 : below - 1
  const track = createTrack({ tracks, kind: 'video', order })
  setTracks([...tracks, track])
  return track
}

/** Itself unseen: only the blur behind it shows. */
function faceBlurLayer(
  { from, durationInFrames }: TimelineItem,
  { x, y, boxWidth, boxHeight }: TrackPlacement,
  label: string,
  size: number,
): ShapeItem {
  // Covers the whole span of the clip, while the place and size are those of the meeting, until
  // the keys of the follow take over. A face box of 100 by 100 gives 120 by 135. The caller enters
  // the track.
  return {
    id: newId(),
    type: 'shape',
    trackId: '',
    from,
    durationInFrames,
    label,
    shapeType: 'ellipse',
    fillColor: '#000000',
    strokeWidth: 0,
    transform: {
      x,
      y,
      width: Math.max(SMALLEST_BLUR_LAYER, Math.round(boxWidth * FACE_MARGIN.width)),
      height: Math.max(SMALLEST_BLUR_LAYER, Math.round(boxHeight * FACE_MARGIN.height)),
      rotation: 0,
      opacity: 1,
    },
    layerStyles: { backgroundBlur: { enabled: true, size }, fillOpacity: 0 },
  }
}
