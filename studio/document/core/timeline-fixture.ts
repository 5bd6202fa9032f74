/*
 * Fills the stores with a small main timeline for tests, makes the records that go in, and reads
 * the result back. A test builds clips and crossfades, hands them to `fillTimeline`, which sets up
 * one store after another, and later compares `spansOnTrack` with what it expects. The stores are
 * shared by whatever runs in the same module instance, so a test fills them anew before it relies
 * on them. The first letter of a track id decides between sound and picture, for tracks and clips
 * alike.
 */
import type { ItemKeyframes, TimelineItem, Track, Transition } from '../records'
import { HistoryStore } from './history'
import type { ItemPatch } from './item-patch'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { MarkersStore } from './markers-store'
import { AT_MAIN_TIMELINE, CompositionNavigationStore } from './navigation-store'
import { PlaybackStore } from './playback-store'
import { SelectionStore } from './selection-store'
import { useTimelineStore } from './timeline-store'
import { TransitionsStore } from './transitions-store'

/**
 * Only `items` is required. Transitions may come with a wrong or empty `trackId`, since filling
 * takes it from the left clip.
 */
interface TimelineFixture {
  items: TimelineItem[]
  /** Fields by track id. The tracks that the clips name are made anyway, in that order. */
  tracks?: Record<string, Partial<Track>>
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  fps?: number
}

/** Opens a main timeline in the stores, without history, linked selection on. For tests alone. */
export function fillTimeline({
  items,
  tracks = {},
  transitions = [],
  keyframes = [],
  fps = 30,
}: TimelineFixture): void {
  // A set keeps the order of first mention, and the place in it becomes the track's `order`: clips
  // on V1 and A1 with fields for V2 give V1 0, A1 1 and V2 2, unless the fields name an `order`
  // themselves.
  const trackIds = new Set([...items.map((item) => item.trackId), ...Object.keys(tracks)])
  // Lets a crossfade made before the clips were in the store still get its track; an entry whose
  // left clip is not among `items` keeps its own.
  const trackOf = new Map(items.map((item) => [item.id, item.trackId]))
  CompositionNavigationStore.setState(AT_MAIN_TIMELINE)
  ItemsStore.getState().setTracks(
    [...trackIds].map((id, order) => ({ ...makeTrack(id, order), ...tracks[id] })),
  )
  ItemsStore.getState().setItems(items)
  TransitionsStore.getState().setTransitions(
    transitions.map((entry) => ({ ...entry, trackId: trackOf.get(entry.leftClipId) ?? entry.trackId })),
  )
  KeyframesStore.getState().setKeyframes(keyframes)
  MarkersStore.setState({ markers: [], inPoint: null, outPoint: null })
  PlaybackStore.setState({ currentFrame: 0, busAudioEq: undefined, masterBusDb: 0 })
  SelectionStore.getState().clearSelection()
  // Comes after the filling, so the timeline ends up clean whatever the setters above did to the
  // flag.
  useTimelineStore.setState({ fps, linkedSelectionEnabled: true, isDirty: false })
  HistoryStore.getState().clearHistory()
}

/** A clip that shows the source frames of its own timeline frames, with more source behind. */
export function makeClip(
  id: string,
  trackId: string,
  from: number,
  end: number,
  fields: ItemPatch = {},
): TimelineItem {
  // From 30 to 90 gives 60 frames that show source 30 to 90 out of 1090. `fields` come last and
  // win, but nothing is worked out again from them: a new `durationInFrames` leaves `sourceEnd`
  // where it was.
  const clip = {
    id,
    type: isAudioTrack(trackId) ? 'audio' : 'video',
    trackId,
    from,
    durationInFrames: end - from,
    label: id,
    mediaId: 'media',
    sourceStart: from,
    sourceEnd: end,
    sourceDuration: end + 1000,
    sourceFps: 30,
    ...fields,
  }
  // The compiler doesn't check here that the fields suit the type.
  return clip as TimelineItem
}

/**
 * Looks the left clip up in the store; before the clips are there the track stays empty until
 * `fillTimeline` sets it.
 */
export function makeCrossfade(leftClipId: string, rightClipId: string, frames = 10): Transition {
  return {
    id: `${leftClipId}-${rightClipId}`,
    leftClipId,
    rightClipId,
    trackId: ItemsStore.getState().itemById.get(leftClipId)?.trackId ?? '',
    durationInFrames: frames,
    alignment: 0.5,
    type: 'crossfade',
    presentation: 'fade',
    timing: 'linear',
  }
}

/** From and end of its items, in order. */
export function spansOnTrack(trackId: string): [from: number, end: number][] {
  // A track that is unknown gives an empty list, not an error.
  const items = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  return items.map((item) => [item.from, item.from + item.durationInFrames])
}

/**
 * Unlike `createTrack` it keeps the given id and uses it as the name too, so tests can foretell
 * both.
 */
export function makeTrack(id: string, order: number, fields: Partial<Track> = {}): Track {
  return {
    id,
    name: id,
    kind: isAudioTrack(id) ? 'audio' : 'video',
    order,
    height: 64,
    locked: false,
    syncLock: true,
    visible: true,
    muted: false,
    solo: false,
    volume: 0,
    items: [],
    ...fields,
  }
}

/**
 * Case counts: A1 is audio, while Music or a1 is video.
 */
function isAudioTrack(id: string): boolean {
  return id.startsWith('A')
}
