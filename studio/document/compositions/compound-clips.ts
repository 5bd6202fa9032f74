/*
 * Turns clips of the open timeline into a composition played by a wrapper clip, and lays such a
 * composition back out as single clips. Both commands first work out everything from a snapshot of
 * the timeline and return false before any store is touched; they then write to the item,
 * keyframe, transition, marker and composition stores within one history step. Item ids hold the
 * parts together: keyframes, transitions, markers, ducking and landings refer to items or tracks
 * by id, so whatever moves has its references translated. Creating shifts frames by the start of
 * the span, while dissolving also divides them by the pace of the wrapper.
 */
import { newId } from '@/base/ids'
import type { ClipPieces } from '../core/clip-pieces'
import { CompositionsStore } from '../core/compositions-store'
import { HistoryStore, runHistoryCommand } from '../core/history'
import { withDuckedTracks, withLanding } from '../core/item-copies'
import { patchItem } from '../core/item-patch'
import { itemEnd, transcriptClipIdOf } from '../core/item-rules'
import { ItemsStore } from '../core/items-store'
import { shiftItemKeyframes, withScaledSpeed } from '../core/keyframe-lanes'
import { KeyframesStore } from '../core/keyframes-store'
import {
  expandToLinkGroups,
  hasOwnSound,
  linkedAudioItemFor,
  linkedAudioItemOf,
  silencedWithoutSound,
} from '../core/linked-clips'
import { MarkersStore } from '../core/markers-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { liveTimeline, refusesEdit } from '../core/open-timeline'
import { SelectionStore } from '../core/selection-store'
import { useTimelineStore } from '../core/timeline-store'
import { TransitionsStore } from '../core/transitions-store'
import type { Composition, CompositionItem, ItemKeyframes, TimelineItem, Track, TrackKind } from '../records'
import { compositionsPlayedBy } from './composition-rules'
import {
  allCompositions,
  compositionContainsEdited,
  countItemReferences,
  getTimelineForComposition,
} from './compositions'
import { divideMarkers, joinMarkers, placeMarker } from './compound-markers'
import { type Span, spreadOverTracks, trackForCompoundClip } from './compound-tracks'
import { applyCompositionControlValues } from './control-values'
import { collectOwnedAudioSources, mapItemIntoParent } from './nested-timing'
import { copyTimeline } from './timeline-copy'

/** Moves the clips into a new composition, with a clip in their place. False when one of them holds the open one. */
export function createCompoundClip(name: string | undefined, itemIds: readonly string[]): string | false {
  const { selectedItemIds } = SelectionStore.getState()
  const { items, tracks, transitions, keyframes } = liveTimeline()
  const wanted = itemIds.length > 0 ? itemIds : selectedItemIds
  const linked = useTimelineStore.getState().linkedSelectionEnabled
    ? expandToLinkGroups(items, wanted)
    : wanted
  // Captions are added after the link groups, so those of a linked clip come along too.
  const chosenIds = withCaptions(items, linked)
  // A picture whose linked sound stays behind is muted here, as its embedded sound would otherwise
  // start to play.
  const chosen = silencedWithoutSound(
    items.filter((item) => chosenIds.has(item.id)),
    items,
  )
  // Gives undefined for clips that stay, which tells withLanding to drop a tie to a layer outside
  // the composition.
  const chosenId = (id: string) => (chosenIds.has(id) ? id : undefined)
  // The check for an empty choice must come before the span is computed: Math.min of nothing is
  // Infinity.
  if (chosen.length === 0 || refusesEdit([...chosenIds])) return false
  // Wrapping a clip that plays the open composition, directly or through another one, would make
  // the composition contain itself.
  if (compositionsPlayedBy(chosen).some(compositionContainsEdited)) return false

  const span = { from: Math.min(...chosen.map((item) => item.from)), end: Math.max(...chosen.map(itemEnd)) }
  const usedTracks = new Set(chosen.map((item) => item.trackId))
  // Sorting is done on the filtered array, so the track list of the store keeps its order. The
  // position in this list becomes the order of the inner track, and placeWrappers relies on the
  // two lists running in step.
  const sources = tracks.filter((track) => usedTracks.has(track.id)).sort((a, b) => a.order - b.order)
  const copies = new Map(sources.map((track, order) => [track.id, innerTrack(track, order)]))
  const trackOf = (trackId: string) => copies.get(trackId)?.id ?? trackId
  // One set for each outer track, the shape withDuckedTracks takes, since a ducking target may in
  // general turn into several tracks.
  const innerTrackOf = new Map(Array.from(copies, ([id, track]) => [id, new Set([track.id])]))
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { width, height, backgroundColor, startFrame = 0 } = getTimelineForComposition(activeCompositionId)
  const { fps } = useTimelineStore.getState()
  // Markers that lie in the span or act on chosen clips are divided into a part that goes inside
  // and a part that stays. This needs the markers as they are before anything is removed.
  const { leaving, staying } = divideMarkers(MarkersStore.getState().markers, chosenIds, span, fps)
  const { compositions, getComposition } = CompositionsStore.getState()
  // The items keep their ids, so keyframes can move over unchanged. A transition goes along only
  // if both its clips do. The start frame adds up over nesting: a span from 20 in a composition
  // that itself starts at 100 gives 120.
  const composition: Composition = {
    id: newId(),
    name: name?.trim() || `Compound Clip ${compositions.length + 1}`,
    editorKind: (activeCompositionId && getComposition(activeCompositionId)?.editorKind) || 'sequence',
    items: chosen.map((item) => {
      // Start and landing move back by the same amount: with a span from 60, a clip at 70 lands on
      // 10 and its landing at 74 on 14.
      const moved = patchItem(item, { from: item.from - span.from, trackId: trackOf(item.trackId) })
      const landing = withLanding(moved, chosenId, (frame) => frame - span.from)
      return withDuckedTracks(landing, innerTrackOf)
    }),
    tracks: [...copies.values()],
    transitions: transitions
      .filter(({ leftClipId, rightClipId }) => chosenIds.has(leftClipId) && chosenIds.has(rightClipId))
      .map((transition) => ({ ...transition, trackId: trackOf(transition.trackId) })),
    keyframes: keyframes.filter((container) => chosenIds.has(container.itemId)),
    ...(leaving.length > 0 && { markers: leaving }),
    fps,
    width,
    height,
    durationInFrames: span.end - span.from,
    ...(span.from + startFrame > 0 && { startFrame: span.from + startFrame }),
    ...(backgroundColor && { backgroundColor }),
  }
  const payload = { compositionId: composition.id, itemCount: chosen.length }
  // Grouped so that one undo takes all of it back. The clips are removed before the wrappers are
  // placed, so that the frames they filled count as free when a track is sought.
  HistoryStore.getState().group({ type: 'CREATE_COMPOUND_CLIP', payload }, () => {
    CompositionsStore.getState().addComposition(composition)
    removeFromOpenTimeline([...chosenIds])
    if (leaving.length > 0) MarkersStore.getState().setMarkers(staying)
    const wrappers = placeWrappers(composition, span, sources)
    ItemsStore.getState()._addItems(wrappers)
    SelectionStore.getState().selectItems(wrappers.map((item) => item.id))
  })
  return composition.id
}

/** The captions and transcript texts of clips go where these go, and so do the looks that draw captions. */
function withCaptions(items: readonly TimelineItem[], clipIds: readonly string[]): Set<string> {
  // The order of the two loops matters: the first adds captions by the clip they transcribe, and
  // the second can then find looks that hang on a caption just added.
  const ids = new Set(clipIds)
  for (const item of items) if (ids.has(transcriptClipIdOf(item) ?? '')) ids.add(item.id)
  for (const item of items) {
    if (item.type === 'graphic' && item.captionLook && ids.has(item.captionLook.captionId)) ids.add(item.id)
  }
  return ids
}

/** What the motion of layers tells of them. */
interface LayerMotion {
  /** The two pieces of a clip; null where the frame is not inside it. */
  cutClip(
    item: TimelineItem,
    frame: number,
    keyframes: ItemKeyframes | undefined,
    timeline: { fps: number },
  ): ClipPieces | null
  /** The other layers without which these would move or look otherwise. */
  layersNeededBy(
    itemIds: readonly string[],
    composition: { items: readonly TimelineItem[]; keyframes: readonly ItemKeyframes[] },
  ): readonly string[]
}

/**
 * Lays the clips of its composition back onto this timeline, each as long as the compound clip showed it. Those that it
 * did not show stay away, but for what the others hang on: that comes along hidden, behind the clip.
 */
export function dissolveCompoundClip(itemId: string, motion: LayerMotion): boolean {
  const { items, tracks } = liveTimeline()
  const clip = items.find((item) => item.id === itemId)
  // A clip that is not found, or one that plays no composition, matches nothing here, and the next
  // line refuses it.
  const composition = allCompositions().find(({ id }) => id === clip?.compositionId)
  if (!clip || !composition || refusesEdit([itemId])) return false
  // An audio clip can be a compound clip of its own, when only sounds were wrapped; it is then its
  // own sound, and the set below holds one id.
  const sound = clip.type === 'composition' ? linkedAudioItemOf(items, clip) : clip
  const wrapperIds = new Set([clip.id, ...(sound ? [sound.id] : [])])
  const { fps } = useTimelineStore.getState()
  const { transitions = [], keyframes = [], markers = [] } = composition
  const stored = { ...composition, transitions, keyframes, markers }
  // The copy has ids of its own. One of the two versions goes to the timeline and the other stays
  // in the composition, so no id is in both places.
  const copy = copyTimeline(stored)
  // What other layers know of them still holds when the clips themselves come back, and the copies stay inside.
  const isPlayedElsewhere = countItemReferences([composition.id]).itemIds.some((id) => !wrapperIds.has(id))
  const returning = isPlayedElsewhere ? copy : stored
  const controls = returning.compositionControls?.controls ?? []
  // Controls are taken from the version that returns, as their targets name items by id and the
  // two versions differ in these.
  const shownItems = applyCompositionControlValues(
    returning.items,
    controls,
    clip.compositionControlOverrides,
  )
  // Composition frames that pass in one timeline frame. Speed 2 at equal frame rates gives 2, and
  // so does speed 1 with a composition of 60 fps on a timeline of 30.
  const pace = (clip.speed ?? 1) * ((clip.sourceFps ?? composition.fps) / fps)
  const shownFrom = Math.round(clip.sourceStart ?? clip.trimStart ?? 0)
  const keyframesOf = new Map(returning.keyframes.map((container) => [container.itemId, container]))
  // Turns a composition frame into a timeline frame. With a clip at 20 that shows from 10 at pace
  // 2, frame 40 becomes 20 + 30 / 2 = 35. Trimmed frames fall before the clip's start.
  const outerFrame = (frame: number) => clip.from + Math.round((frame - shownFrom) / pace)
  const shown = shownItems.flatMap((item) => {
    // Cuts at the first shown frame, so a layer already running there keeps just its right piece.
    // A null means that the frame is not inside the layer, which is then taken whole.
    const pieces = motion.cutClip(item, shownFrom, keyframesOf.get(item.id), composition)
    const begun = pieces ? asWhole(pieces.right, item) : item
    // A faster clip passes over layers of a few frames.
    const end = Math.min(outerFrame(itemEnd(begun)), itemEnd(clip))
    // Layers that round to no length are left out: at pace 2 from frame 22, a layer from 25 to 26
    // starts and ends on frame 2. False and null both turn into an empty list, which flatMap
    // drops.
    return (outerFrame(begun.from) < end && mapItemIntoParent(begun, clip, fps, composition.fps)) || []
  })
  const shownIds = new Set(shown.map((item) => item.id))
  const needed = new Set(motion.layersNeededBy([...shownIds], returning))
  const passedOf = new Map<string, number>()
  const endOf = new Map<string, number>()
  // Layers that did not show but that shown ones depend on, in order of start so that each track
  // can be filled from left to right. Sounds are passed over, as these layers come back hidden.
  const kept = shownItems
    .filter(({ id, type }) => !shownIds.has(id) && needed.has(id) && type !== 'audio')
    .sort((a, b) => a.from - b.from)
    .map((item) => {
      // Starts at the clip's end or behind the previous kept layer of the same track, so that they
      // overlap neither the shown layers nor one another.
      const from = Math.max(endOf.get(item.trackId) ?? itemEnd(clip), outerFrame(item.from))
      const durationInFrames = Math.max(1, Math.round(item.durationInFrames / pace))
      // How far the layer's own time has run on by its new start, in composition frames. With a
      // clip at 0 that shows from 22 at pace 2, a layer from 0 placed at 19 gets 22 + 38 - 0 = 60.
      // Its age and its keys move by this amount, so its motion stays in step with the layers that
      // hang on it.
      const passed = Math.max(0, shownFrom + Math.round((from - clip.from) * pace) - item.from)
      endOf.set(item.trackId, from + durationInFrames)
      passedOf.set(item.id, passed)
      return patchItem(item, {
        from,
        durationInFrames,
        hidden: true,
        // It lies away from its sound.
        linkedGroupId: undefined,
        ...(passed > 0 && { ageAtStart: (item.ageAtStart ?? 0) + passed }),
        ...(hasOwnSound(item, shownItems) && { embeddedAudioMuted: true }),
      })
    })
  const mapped = [...shown, ...kept]
  const placedById = new Map(mapped.map((item) => [item.id, item]))
  // Undefined for layers that did not come back, so a landing on one of them is dropped.
  const placedId = (id: string) => placedById.get(id)?.id

  runHistoryCommand(
    'DISSOLVE_COMPOUND_CLIP',
    () => {
      // Gives the stored composition the copy before the originals go onto the timeline under
      // their old ids.
      if (!isPlayedElsewhere) CompositionsStore.getState().updateComposition(composition.id, copy)
      removeFromOpenTimeline([...wrapperIds])
      // A muted clip without a sound clip was silent, so its layers must be too. Muting the inner
      // tracks carries this over to the tracks they are spread on.
      const isSilent = !sound && clip.embeddedAudioMuted === true
      const innerTracks = isSilent
        ? returning.tracks.map((track) => ({ ...track, muted: true }))
        : returning.tracks
      const spread = { tracks: innerTracks, items: mapped }
      const videoTrack = tracks.find((track) => clip.type === 'composition' && track.id === clip.trackId)
      const audioTrack = tracks.find((track) => track.id === sound?.trackId)
      // Pictures and sounds are spread apart, each from the track its wrapper lay on. A home is
      // undefined where there was no such wrapper or its track no longer exists.
      const trackIdOf = new Map([
        ...spreadOverTracks({ ...spread, kind: 'video', home: videoTrack }),
        ...spreadOverTracks({ ...spread, kind: 'audio', home: audioTrack }),
      ])
      const trackOf = (trackId: string) => trackIdOf.get(trackId) ?? trackId
      const outerTrackOf = new Map(Array.from(trackIdOf, ([id, outerId]) => [id, new Set([outerId])]))
      ItemsStore.getState()._addItems(
        mapped.map((item) => {
          const moved = patchItem(item, { trackId: trackOf(item.trackId) })
          // Landings go through the same frame conversion as the layers, and ducking targets may
          // now be several or other tracks.
          return withDuckedTracks(withLanding(moved, placedId, outerFrame), outerTrackOf)
        }),
      )
      // Goes through the original items, since the trimmed ones no longer tell how much was cut
      // off at the front.
      for (const original of returning.items) {
        const container = keyframesOf.get(original.id)
        const placed = placedById.get(original.id)
        if (!container || !placed) continue
        // Kept layers use the time worked out above; shown ones use the part before the first
        // shown frame. A layer from 0 shown from frame 10 has 10 hidden, so keys at 0 and 30 move
        // to -10 and 20.
        const hidden = passedOf.get(original.id) ?? Math.max(0, shownFrom - original.from)
        const { setItemKeyframes, _scaleKeyframesForItem } = KeyframesStore.getState()
        const sped = withScaledSpeed(container, clip.speed ?? 1)
        setItemKeyframes(hidden > 0 ? shiftItemKeyframes(sped, original.id, hidden) : sped)
        // Brings the keys to the new length after the shift, which is in composition frames. With
        // 15 frames at pace 2 it scales from 30 to 15, and -10 and 20 become -5 and 10.
        _scaleKeyframesForItem(original.id, placed.durationInFrames * pace, placed.durationInFrames)
      }
      const { transitions: others, setTransitions } = TransitionsStore.getState()
      // Kept layers do not count as shown, so a transition with one of them is left out: its two
      // clips no longer meet.
      const shownTransitions = returning.transitions
        .filter(({ leftClipId, rightClipId }) => shownIds.has(leftClipId) && shownIds.has(rightClipId))
        .map((transition) => ({ ...transition, trackId: trackOf(transition.trackId) }))
      // The list was read after the wrappers were removed, so their own transitions do not come
      // back with it.
      setTransitions([...others, ...shownTransitions])
      const shownById = new Map(shown.map((item) => [item.id, item]))
      const { markers: present, setMarkers } = MarkersStore.getState()
      const placedMarkers = returning.markers.flatMap(
        (marker) => placeMarker(marker, outerFrame(marker.frame), clip, shownById, present) ?? [],
      )
      // Joined and not appended, as a marker divided on creation may still have its other part on
      // this timeline.
      if (placedMarkers.length > 0) setMarkers(joinMarkers(present, placedMarkers))
      SelectionStore.getState().selectItems([...shownIds])
    },
    { compositionId: composition.id, itemCount: shown.length },
  )
  return true
}

/**
 * The right piece of a cut takes on the identity of the whole layer, as the left piece is thrown
 * away. Keyframes, transitions and link groups would otherwise not find it.
 */
function asWhole(piece: TimelineItem, { id, originId, linkedGroupId }: TimelineItem): TimelineItem {
  return patchItem(piece, { id, originId, linkedGroupId })
}

/** The picture where the clips lay, and their sound as a clip of its own. */
function placeWrappers(composition: Composition, span: Span, sources: readonly Track[]): TimelineItem[] {
  const { id, items, tracks, fps, width, height, name } = composition
  // Finds the outer tracks that held pictures or sounds, judged by the items and not by the kind
  // of the track. The index works since the inner tracks were made from these sources in the same
  // order.
  const holdersOf = (kind: TrackKind) =>
    sources.filter((_track, at) =>
      items.some((item) => item.trackId === tracks[at]?.id && (item.type === 'audio') === (kind === 'audio')),
    )
  const pictures = holdersOf('video')
  const sounds = holdersOf('audio')
  const length = span.end - span.from
  // Shows the whole composition at its own pace and size, so it looks as the clips did. Without
  // pictures the track stays empty, as the clip then serves just as the model for the sound clip
  // and is not returned.
  const wrapper: CompositionItem = {
    id: newId(),
    type: 'composition',
    trackId: pictures.length > 0 ? trackForCompoundClip(pictures, 'video', span) : '',
    from: span.from,
    durationInFrames: length,
    label: name,
    compositionId: id,
    compositionWidth: width,
    compositionHeight: height,
    sourceStart: 0,
    sourceEnd: length,
    sourceDuration: length,
    sourceFps: fps,
    speed: 1,
    transform: { x: 0, y: 0, width, height, rotation: 0, opacity: 1 },
    // Its layers go on blending with what lies below them.
    ...(items.some(({ blendMode = 'normal' }) => blendMode !== 'normal') && {
      collapseTransformations: true,
    }),
  }
  // Sound that comes from video clips alone has no audio track to go by, so the picture tracks
  // serve as the starting point. It is a function because a silent composition needs no such
  // track.
  const soundTrack = () => trackForCompoundClip(sounds.length > 0 ? sounds : pictures, 'audio', span)
  if (pictures.length === 0) return [linkedAudioItemFor(wrapper, soundTrack())]
  const byId = new Map(allCompositions().map((entry) => [entry.id, entry]))
  // Looks into nested compositions too, through the map of all of them. Without any sound inside,
  // the picture needs no partner.
  if (collectOwnedAudioSources(items, tracks, fps, new Map(), byId).length === 0) return [wrapper]
  // The group id is set before the sound clip is derived, so that both carry it and are later
  // found as a pair.
  const linked = { ...wrapper, linkedGroupId: newId() }
  return [linked, linkedAudioItemFor(linked, soundTrack())]
}

/**
 * Volume, solo, mute, visibility and the like stay with the layers. The parent is dropped because
 * its id names a track outside, and the id is new since the source track goes on existing.
 */
function innerTrack(source: Track, order: number): Track {
  const { parentTrackId: _parent, ...track } = source
  return { ...track, id: newId(), order, locked: false, items: [] }
}

/**
 * Keyframes and transitions live in stores of their own and are not part of an item, so they are
 * cleared by the same ids. The caller provides the history step.
 */
function removeFromOpenTimeline(ids: string[]): void {
  ItemsStore.getState()._removeItems(ids)
  KeyframesStore.getState()._removeKeyframesForItems(ids)
  TransitionsStore.getState()._removeTransitionsForItems(ids)
}
