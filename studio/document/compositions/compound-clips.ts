import { newId } from '@/base/ids'
import { splitClip } from '../core/clip-pieces'
import { CompositionsStore } from '../core/compositions-store'
import { runHistoryCommand } from '../core/history'
import { withDuckedTracks, withLanding } from '../core/item-copies'
import { patchItem } from '../core/item-patch'
import { itemEnd, transcriptClipIdOf } from '../core/item-rules'
import { ItemsStore } from '../core/items-store'
import { shiftItemKeyframes, withScaledSpeed } from '../core/keyframe-lanes'
import { KeyframesStore } from '../core/keyframes-store'
import {
  expandToLinkGroups,
  linkedAudioForVideo,
  linkedAudioItemFor,
  linkedAudioItemOf,
  silencedWithoutSound,
} from '../core/linked-clips'
import { CompositionNavigationStore } from '../core/navigation-store'
import { contentEndFrame, liveTimeline, refusesEdit } from '../core/open-timeline'
import { SelectionStore } from '../core/selection-store'
import { withComposition } from '../core/snapshots'
import { useTimelineStore } from '../core/timeline-store'
import { createTrack } from '../core/tracks'
import { TransitionsStore } from '../core/transitions-store'
import type { Composition, CompositionItem, ItemKeyframes, TimelineItem, Track, TrackKind } from '../records'
import { compositionsPlayedBy } from './composition-rules'
import { allCompositions, compositionContainsEdited, getTimelineForComposition } from './compositions'
import { collectOwnedAudioSources, mapItemIntoParent } from './nested-timing'
import { copyTimeline } from './timeline-copy'

interface Span {
  from: number
  end: number
}

/** Between two tracks that are next to each other. */
const ORDER_STEP = 0.01

/** Moves the clips into a new composition, with a clip in their place. False when one of them holds the open one. */
export function createCompoundClip(name: string | undefined, itemIds: readonly string[]): string | false {
  const { selectedItemIds } = SelectionStore.getState()
  const { items, tracks, transitions, keyframes } = liveTimeline()
  const wanted = itemIds.length > 0 ? itemIds : selectedItemIds
  const linked = useTimelineStore.getState().linkedSelectionEnabled
    ? expandToLinkGroups(items, wanted)
    : wanted
  const chosenIds = withCaptions(items, linked)
  const chosen = silencedWithoutSound(
    items.filter((item) => chosenIds.has(item.id)),
    items,
  )
  const chosenId = (id: string) => (chosenIds.has(id) ? id : undefined)
  if (chosen.length === 0 || refusesEdit([...chosenIds])) return false
  if (compositionsPlayedBy(chosen).some(compositionContainsEdited)) return false

  const span = { from: Math.min(...chosen.map((item) => item.from)), end: Math.max(...chosen.map(itemEnd)) }
  const sources = tracks.filter((track) => chosen.some((item) => item.trackId === track.id))
  const copies = new Map(sources.map((track, order) => [track.id, innerTrack(track, order)]))
  const trackOf = (trackId: string) => copies.get(trackId)?.id ?? trackId
  const innerTrackOf = new Map(Array.from(copies, ([id, track]) => [id, new Set([track.id])]))
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { width, height, backgroundColor } = getTimelineForComposition(activeCompositionId)
  const { compositions, getComposition } = CompositionsStore.getState()
  const composition: Composition = {
    id: newId(),
    name: name?.trim() || `Compound Clip ${compositions.length + 1}`,
    editorKind: (activeCompositionId && getComposition(activeCompositionId)?.editorKind) || 'sequence',
    items: chosen.map((item) => {
      const moved = patchItem(item, { from: item.from - span.from, trackId: trackOf(item.trackId) })
      const landing = withLanding(moved, chosenId, (frame) => frame - span.from)
      return withDuckedTracks(landing, innerTrackOf)
    }),
    tracks: [...copies.values()],
    transitions: transitions
      .filter(({ leftClipId, rightClipId }) => chosenIds.has(leftClipId) && chosenIds.has(rightClipId))
      .map((transition) => ({ ...transition, trackId: trackOf(transition.trackId) })),
    keyframes: keyframes.filter((container) => chosenIds.has(container.itemId)),
    fps: useTimelineStore.getState().fps,
    width,
    height,
    durationInFrames: span.end - span.from,
    ...(backgroundColor && { backgroundColor }),
  }
  runHistoryCommand(
    'CREATE_COMPOUND_CLIP',
    () => {
      CompositionsStore.getState().addComposition(composition)
      removeFromOpenTimeline([...chosenIds])
      const wrappers = placeWrappers(composition, span, sources)
      ItemsStore.getState()._addItems(wrappers)
      SelectionStore.getState().selectItems(wrappers.map((item) => item.id))
    },
    { compositionId: composition.id, itemCount: chosen.length },
  )
  return composition.id
}

/** The captions and transcript texts of clips go where these go, and so do the looks that draw captions. */
function withCaptions(items: readonly TimelineItem[], clipIds: readonly string[]): Set<string> {
  const ids = new Set(clipIds)
  for (const item of items) if (ids.has(transcriptClipIdOf(item) ?? '')) ids.add(item.id)
  for (const item of items) {
    if (item.type === 'graphic' && item.captionLook && ids.has(item.captionLook.captionId)) ids.add(item.id)
  }
  return ids
}

/** Where clips with speed keys are cut in their source; nothing for those of constant speed. */
type SourceFrameAtCut = (
  item: TimelineItem,
  localFrame: number,
  keyframes: ItemKeyframes | undefined,
  timeline: { fps: number },
) => number | undefined

/** Lays the clips of its composition back onto this timeline, each as long as the compound clip showed it. */
export function dissolveCompoundClip(itemId: string, sourceFrameAtCut: SourceFrameAtCut): boolean {
  const { items, tracks } = liveTimeline()
  const clip = items.find((item) => item.id === itemId)
  const composition = allCompositions().find(({ id }) => id === clip?.compositionId)
  if (!clip || !composition || refusesEdit([itemId])) return false
  const sound = clip.type === 'composition' ? linkedAudioItemOf(items, clip) : clip
  const wrappers = [clip, ...(sound && sound !== clip ? [sound] : [])]
  const { fps } = useTimelineStore.getState()
  const { transitions = [], keyframes = [], markers = [] } = composition
  const copy = copyTimeline({ ...composition, transitions, keyframes, markers })
  const keyframesOf = new Map(copy.keyframes.map((container) => [container.itemId, container]))
  const shownFrom = Math.round(clip.sourceStart ?? clip.trimStart ?? 0)
  const mapped = copy.items.flatMap((item) => {
    const cut = sourceFrameAtCut(item, shownFrom - item.from, keyframesOf.get(item.id), composition)
    const shown = beginAt(item, shownFrom, composition.fps, cut)
    return mapItemIntoParent(shown, clip, fps, composition.fps) ?? []
  })
  const placedIds = new Set(mapped.map((item) => item.id))
  const placedId = (id: string) => (placedIds.has(id) ? id : undefined)
  const pace = (clip.speed ?? 1) * ((clip.sourceFps ?? composition.fps) / fps)
  const outerFrame = (frame: number) => clip.from + Math.round((frame - shownFrom) / pace)

  runHistoryCommand(
    'DISSOLVE_COMPOUND_CLIP',
    () => {
      removeFromOpenTimeline(wrappers.map((item) => item.id))
      const videoTrack = tracks.find((track) => clip.type === 'composition' && track.id === clip.trackId)
      const audioTrack = tracks.find((track) => track.id === sound?.trackId)
      const trackIdOf = new Map([
        ...spreadOverTracks(innerTracksOf(copy.tracks, mapped, 'video'), mapped, videoTrack),
        ...spreadOverTracks(innerTracksOf(copy.tracks, mapped, 'audio'), mapped, audioTrack),
      ])
      const outerTrackOf = new Map(Array.from(trackIdOf, ([id, outerId]) => [id, new Set([outerId])]))
      ItemsStore.getState()._addItems(
        mapped.map((item) => {
          const moved = patchItem(item, { trackId: trackIdOf.get(item.trackId) ?? item.trackId })
          return withDuckedTracks(withLanding(moved, placedId, outerFrame), outerTrackOf)
        }),
      )
      for (const original of copy.items) {
        const container = keyframesOf.get(original.id)
        const placed = mapped.find((item) => item.id === original.id)
        if (!container || !placed) continue
        const hidden = Math.max(0, shownFrom - original.from)
        const { setItemKeyframes, _scaleKeyframesForItem } = KeyframesStore.getState()
        const sped = withScaledSpeed(container, clip.speed ?? 1)
        setItemKeyframes(hidden > 0 ? shiftItemKeyframes(sped, original.id, hidden) : sped)
        _scaleKeyframesForItem(original.id, placed.durationInFrames * pace, placed.durationInFrames)
      }
      for (const transition of copy.transitions) {
        if (!placedIds.has(transition.leftClipId) || !placedIds.has(transition.rightClipId)) continue
        const trackId = trackIdOf.get(transition.trackId) ?? transition.trackId
        TransitionsStore.getState()._addTransition({ ...transition, trackId })
      }
      SelectionStore.getState().selectItems([...placedIds])
    },
    { compositionId: composition.id, itemCount: mapped.length },
  )
  return true
}

/** The clip without what lies before the frame. */
function beginAt(item: TimelineItem, frame: number, fps: number, sourceFrame?: number): TimelineItem {
  const pieces = splitClip(item, frame, fps, sourceFrame)
  if (!pieces) return item
  const { id, originId, linkedGroupId } = item
  return patchItem(pieces.right, { id, originId, linkedGroupId })
}

/**
 * Takes clips out of a 2D composition, with the tracks that they leave empty, and answers how many went. A suggested
 * length is never shorter than what stays. Call it inside a command.
 */
export function removeEditorialItemsFromComposite({
  compositionId,
  editorialItemIds,
  suggestedDurationInFrames,
}: {
  compositionId: string
  editorialItemIds: readonly string[]
  suggestedDurationInFrames?: number
}): number {
  const { getComposition, updateComposition } = CompositionsStore.getState()
  if (getComposition(compositionId)?.editorKind !== 'composite-2d') return 0
  return withComposition(compositionId, () => {
    const { itemById, tracks, setTracks } = ItemsStore.getState()
    const ids = [...new Set(editorialItemIds)].filter((id) => itemById.has(id))
    if (ids.length === 0) return 0
    removeFromOpenTimeline(ids)
    const used = new Set(ItemsStore.getState().items.map((item) => item.trackId))
    const groups = new Set(tracks.filter(({ id }) => used.has(id)).map((track) => track.parentTrackId))
    setTracks(tracks.filter(({ id }) => used.has(id) || groups.has(id)))
    if (suggestedDurationInFrames !== undefined && Number.isFinite(suggestedDurationInFrames)) {
      const durationInFrames = Math.max(1, contentEndFrame(), Math.round(suggestedDurationInFrames))
      updateComposition(compositionId, { durationInFrames })
    }
    return ids.length
  })
}

/** The picture where the clips lay, and their sound as a clip of its own. */
function placeWrappers(composition: Composition, span: Span, sources: readonly Track[]): TimelineItem[] {
  const { id, items, tracks, fps, width, height, name } = composition
  const holds = (track: Track, kind: TrackKind) => {
    const inner = tracks[sources.indexOf(track)]
    return items.some((item) => item.trackId === inner?.id && (item.type === 'audio') === (kind === 'audio'))
  }
  const length = span.end - span.from
  const picture = sources.findLast((track) => holds(track, 'video'))
  const wrapper: CompositionItem = {
    id: newId(),
    type: 'composition',
    trackId: picture ? trackWithRoom(picture, span) : '',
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
  }
  const soundTrack = sources.findLast((track) => holds(track, 'audio'))
  if (!picture) return [linkedAudioItemFor(wrapper, trackWithRoom(soundTrack ?? sources[0]!, span))]
  const byId = new Map(allCompositions().map((entry) => [entry.id, entry]))
  if (collectOwnedAudioSources(items, tracks, fps, new Map(), byId).length === 0) return [wrapper]

  if (soundTrack) {
    const linked = { ...wrapper, linkedGroupId: newId() }
    return [linked, linkedAudioItemFor(linked, trackWithRoom(soundTrack, span))]
  }
  const { itemsByTrackId, tracks: outer, setTracks } = ItemsStore.getState()
  const { updatedVideo, audioItem, newTrack } = linkedAudioForVideo({
    video: wrapper,
    tracks: outer,
    itemsByTrackId,
  })
  if (newTrack) setTracks([...outer, newTrack])
  return [updatedVideo, audioItem]
}

function innerTrack(source: Track, order: number): Track {
  const { audioEq: _eq, parentTrackId: _parent, ...track } = source
  return { ...track, id: newId(), order, locked: false, items: [] }
}

/** The track itself, or a new one right above it when other clips lie within the span. */
function trackWithRoom(track: Track, span: Span): string {
  if (hasRoom(track.id, span)) return track.id
  const { tracks } = ItemsStore.getState()
  return addTrack(createTrack({ tracks, kind: track.kind, order: track.order - ORDER_STEP, source: track }))
}

/** The inner tracks that hold something of that kind, the lowest first. */
function innerTracksOf(tracks: readonly Track[], items: readonly TimelineItem[], kind: TrackKind): Track[] {
  const used = new Set(items.map((item) => item.trackId))
  return tracks.filter((track) => track.kind === kind && used.has(track.id)).sort((a, b) => b.order - a.order)
}

/** The lowest goes where the compound clip lay, the others onto free tracks above it or onto new ones. */
function spreadOverTracks(
  inner: readonly Track[],
  items: readonly TimelineItem[],
  home: Track | undefined,
): [innerId: string, trackId: string][] {
  const taken = new Set<string>()
  const { tracks } = ItemsStore.getState()
  const lowest = tracks.reduce((order, track) => Math.max(order, track.order), -1)
  return inner.map((track, at) => {
    const held = items.filter((item) => item.trackId === track.id)
    const hasRoomForAll = (id: string) =>
      held.every((item) => hasRoom(id, { from: item.from, end: itemEnd(item) }))
    const free = home
      ? tracks
          .filter(
            (other) =>
              other.kind === track.kind &&
              !other.isGroup &&
              !other.locked &&
              other.order <= home.order &&
              !taken.has(other.id) &&
              hasRoomForAll(other.id),
          )
          .sort((a, b) => b.order - a.order)[0]
      : undefined
    const order = home ? home.order - at * ORDER_STEP : lowest + 1 + at
    const trackId =
      free?.id ??
      addTrack(createTrack({ tracks: [], kind: track.kind, order, source: track, name: track.name }))
    taken.add(trackId)
    return [track.id, trackId]
  })
}

function hasRoom(trackId: string, span: Span): boolean {
  const items = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  return items.every((item) => item.from >= span.end || itemEnd(item) <= span.from)
}

function addTrack(track: Track): string {
  const { tracks, setTracks } = ItemsStore.getState()
  setTracks([...tracks, track].sort((a, b) => a.order - b.order))
  return track.id
}

function removeFromOpenTimeline(ids: string[]): void {
  ItemsStore.getState()._removeItems(ids)
  KeyframesStore.getState()._removeKeyframesForItems(ids)
  TransitionsStore.getState()._removeTransitionsForItems(ids)
}
