/*
 * Changes the markers and the in and out points of the timeline, with each change run as a history
 * command. Marker changes all pass through `changeMarkers`, which writes the list only when an
 * entry really differs, while the two points go through `setPoints`. A marker tied to a clip also
 * stores its distance from that clip's origin, which `placed` works out from the clip as the item
 * store holds it at that moment. A clip must therefore be in the store before a marker is tied to
 * it.
 */
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import type { Marker, MarkerTrigger, TimelineItem } from '../records'
import { runHistoryCommand } from './history'
import type { StepName } from './history-labels'
import { ItemsStore } from './items-store'
import { MarkersStore } from './markers-store'
import { pointsInTimeline } from './open-timeline'
import { patchRecord } from './patch-record'
import { isLimitedBySource, timelineFrameOfSource } from './source-window'
import { useTimelineStore } from './timeline-store'

const MARKER_COLOR = '#3B82F6'

type MarkerFields = Partial<Pick<Marker, 'durationInFrames' | 'note' | 'clipId'>>

export function addMarker(
  frame: number,
  color = MARKER_COLOR,
  label?: string,
  fields: MarkerFields = {},
): string {
  return firstOf(addMarkers([{ frame, color, label, ...fields }]))
}

/** In one change of the list, which everybody who follows it reads anew. */
export function addMarkers(wanted: readonly (Partial<Marker> & Pick<Marker, 'frame'>)[]): string[] {
  // The default colour also steps in when `color` is passed as undefined.
  const added = wanted.map(({ frame, color = MARKER_COLOR, ...fields }) =>
    placed(patchRecord<Marker>({ id: newId(), frame, color }, fields)),
  )
  // Read from the finished markers, so the answer matches what the list holds.
  const ids = added.map(({ id }) => id)
  changeMarkers('ADD_MARKER', { ids }, (markers) => [...markers, ...added])
  return ids
}

export function updateMarker(id: string, patch: Partial<Omit<Marker, 'id'>>): void {
  changeMarker('UPDATE_MARKER', id, (marker) => {
    const next = patchRecord<Marker>(marker, patch)
    // Only a new frame or clip calls for a new offset. A changed note must not recompute it,
    // because the clip may have moved since and the marker would then stand for another moment.
    return next.frame === marker.frame && next.clipId === marker.clipId ? next : placed(next)
  })
}

export function moveMarker(id: string, frame: number): void {
  // This builds a new object even for the same frame, so such a move still writes the list.
  changeMarker('MOVE_MARKER', id, (marker) => placed({ ...marker, frame }))
}

export function removeMarker(id: string): void {
  changeMarkers('REMOVE_MARKER', { id }, (markers) => markers.filter((marker) => marker.id !== id))
}

export function attachMarkerTrigger(markerId: string, trigger: Omit<MarkerTrigger, 'id'>): string {
  const id = newId()
  // The trigger also keeps the origin of its clip, when the clip has one.
  const originId = ItemsStore.getState().itemById.get(trigger.itemId)?.originId
  changeMarker('ATTACH_MARKER_TRIGGER', markerId, (marker) => ({
    ...marker,
    triggers: [...(marker.triggers ?? []), { ...trigger, ...(originId && { originId }), id }],
  }))
  return id
}

export function removeMarkerTrigger(markerId: string, triggerId: string): void {
  changeMarker('REMOVE_MARKER_TRIGGER', markerId, (marker) => {
    const triggers = marker.triggers?.filter((trigger) => trigger.id !== triggerId)
    // Also true when the marker has no triggers, as both lengths are undefined; the same object
    // tells `changeMarkers` that nothing changed.
    if (triggers?.length === marker.triggers?.length) return marker
    return patchRecord<Marker>(marker, { triggers: triggers?.length ? triggers : undefined })
  })
}

/** A point that would pass the other clears it, here and in `setOutPoint`. */
export function setInPoint(frame: number | null): void {
  const { outPoint } = MarkersStore.getState()
  // Equal frames count as passing. Null clears only the in point and leaves the out point alone.
  const isBehind = frame !== null && outPoint !== null && frame >= outPoint
  setPoints('SET_IN_POINT', frame, isBehind ? null : outPoint)
}

export function setOutPoint(frame: number | null): void {
  const { inPoint } = MarkersStore.getState()
  const isBefore = frame !== null && inPoint !== null && frame <= inPoint
  setPoints('SET_OUT_POINT', isBefore ? null : inPoint, frame)
}

export function clearInOutPoints(): void {
  setPoints('CLEAR_IN_OUT_POINTS', null, null)
}

/** The timeline frame from which a marker's `clipOffset` counts: where its source, or the layer itself, would begin. */
export function markerOrigin(clip: TimelineItem): number {
  // A layer without such a limit counts from its age: from 100 with `ageAtStart` 20 the origin is
  // 80.
  if (!isLimitedBySource(clip)) return clip.from - (clip.ageAtStart ?? 0)
  return timelineFrameOfSource(clip, 0, useTimelineStore.getState().fps)
}

/**
 * Brings a marker to a whole frame from 0 up and renews its tie to the clip. When the clip no
 * longer exists, both `clipId` and `clipOffset` go.
 */
function placed(marker: Marker): Marker {
  const frame = Math.max(0, Math.round(marker.frame))
  const clip = marker.clipId && ItemsStore.getState().itemById.get(marker.clipId)
  return patchRecord<Marker>(marker, {
    frame,
    clipId: clip ? clip.id : undefined,
    clipOffset: clip ? Math.round(frame - markerOrigin(clip)) : undefined,
  })
}

function changeMarker(name: StepName, id: string, change: (marker: Marker) => Marker): void {
  // Other markers keep their identity, which the comparison in `changeMarkers` relies on.
  changeMarkers(name, { id }, (markers) =>
    markers.map((marker) => (marker.id === id ? change(marker) : marker)),
  )
}

function changeMarkers(
  name: StepName,
  details: Record<string, unknown>,
  change: (markers: Marker[]) => Marker[],
): void {
  runHistoryCommand(
    name,
    () => {
      const { markers, setMarkers } = MarkersStore.getState()
      const next = change(markers)
      // `map` and `filter` return a new array each time, so the entries are compared one by one.
      // An unknown id thus leaves the store untouched.
      const isSame = next.length === markers.length && next.every((marker, at) => marker === markers[at])
      if (!isSame) setMarkers(next)
    },
    details,
  )
}

function setPoints(name: StepName, inPoint: number | null, outPoint: number | null): void {
  // Null has to be passed through, because rounding it would give 0 and set a point at the start.
  const whole = (frame: number | null) => (frame === null ? null : Math.max(0, Math.round(frame)))
  const points = pointsInTimeline(whole(inPoint), whole(outPoint))
  runHistoryCommand(name, () => MarkersStore.getState().setInOutPoints(points.inPoint, points.outPoint))
}
