import type { Composition, CompositionSnapshot } from '../records'
import { CompositionsStore } from './compositions-store'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { MarkersStore } from './markers-store'
import { PlaybackStore } from './playback-store'
import { useTimelineStore } from './timeline-store'
import { TransitionsStore } from './transitions-store'
import { TimelineZoomStore } from './zoom-store'

/** The open timeline with its view, under the id of its composition. */
export function captureCompositionSnapshot(compositionId: string | null): CompositionSnapshot {
  const { items, tracks } = ItemsStore.getState()
  const { fps, scrollPosition } = useTimelineStore.getState()
  const { currentFrame, busAudioEq } = PlaybackStore.getState()
  const { markers, inPoint, outPoint } = MarkersStore.getState()
  return {
    compositionId,
    items,
    tracks,
    transitions: TransitionsStore.getState().transitions,
    keyframes: KeyframesStore.getState().keyframes,
    fps,
    currentFrame,
    zoomLevel: TimelineZoomStore.getState().level,
    scrollPosition,
    ...(busAudioEq && { busAudioEq }),
    markers,
    inPoint,
    outPoint,
  }
}

/** Opens the timeline at its frame; zoom and scroll are the caller's. */
export function restoreCompositionSnapshot(snapshot: CompositionSnapshot): void {
  fillOpenTimeline(snapshot)
  PlaybackStore.getState().setCurrentFrame(snapshot.currentFrame)
}

/** The content of the stores alone: the playhead stays where it is. */
export function fillOpenTimeline(snapshot: CompositionSnapshot): void {
  ItemsStore.getState().setItems(snapshot.items)
  ItemsStore.getState().setTracks(snapshot.tracks)
  TransitionsStore.getState().setTransitions(snapshot.transitions)
  KeyframesStore.getState().setKeyframes(snapshot.keyframes)
  useTimelineStore.getState().setFps(snapshot.fps)
  PlaybackStore.getState().setBusAudioEq(snapshot.busAudioEq)
  MarkersStore.getState().setMarkers(snapshot.markers)
  MarkersStore.getState().setInOutPoints(snapshot.inPoint, snapshot.outPoint)
}

/** Whether two states of a timeline hold the same, wherever they were looked at. */
export function isSameContent(a: CompositionSnapshot, b: CompositionSnapshot): boolean {
  return CONTENT_FIELDS.every((field) => a[field] === b[field])
}

const CONTENT_FIELDS = [
  'compositionId',
  'items',
  'tracks',
  'transitions',
  'keyframes',
  'fps',
  'busAudioEq',
  'markers',
  'inPoint',
  'outPoint',
] as const

const NO_TRANSITIONS: CompositionSnapshot['transitions'] = []
const NO_KEYFRAMES: CompositionSnapshot['keyframes'] = []
const NO_MARKERS: CompositionSnapshot['markers'] = []

/** A stored composition as it opens, from its first frame. */
export function snapshotOfComposition(composition: Composition): CompositionSnapshot {
  return {
    compositionId: composition.id,
    items: composition.items,
    tracks: composition.tracks,
    transitions: composition.transitions ?? NO_TRANSITIONS,
    keyframes: composition.keyframes ?? NO_KEYFRAMES,
    fps: composition.fps,
    currentFrame: 0,
    zoomLevel: TimelineZoomStore.getState().level,
    scrollPosition: 0,
    ...(composition.busAudioEq && { busAudioEq: composition.busAudioEq }),
    markers: composition.markers ?? NO_MARKERS,
    inPoint: composition.inPoint ?? null,
    outPoint: composition.outPoint ?? null,
  }
}

/** Brings the stored record of a composition up to the timeline as it was held or open. */
export function writeBackComposition(snapshot: CompositionSnapshot): void {
  const { getComposition, updateComposition } = CompositionsStore.getState()
  const composition = snapshot.compositionId === null ? undefined : getComposition(snapshot.compositionId)
  if (composition) updateComposition(composition.id, compositionPatch(composition, snapshot))
}

/** The composition as its held or open timeline has it. */
export function compositionPatch(
  composition: Composition,
  { items, tracks, transitions, keyframes, markers, busAudioEq, inPoint, outPoint }: CompositionSnapshot,
): Partial<Composition> {
  const contentEnd = items.reduce((end, item) => Math.max(end, item.from + item.durationInFrames), 0)
  return {
    items,
    tracks,
    transitions: kept(composition.transitions, transitions),
    keyframes: kept(composition.keyframes, keyframes),
    markers: kept(composition.markers, markers),
    busAudioEq,
    inPoint: inPoint ?? (composition.inPoint === null ? null : undefined),
    outPoint: outPoint ?? (composition.outPoint === null ? null : undefined),
    durationInFrames:
      composition.editorKind === 'composite-2d' ? Math.max(1, composition.durationInFrames) : contentEnd,
  }
}

/** An absent list stays absent while it is empty, so that opening a composition changes nothing. */
function kept<T>(stored: T[] | undefined, list: T[]): T[] | undefined {
  return stored === undefined && list.length === 0 ? undefined : list
}
