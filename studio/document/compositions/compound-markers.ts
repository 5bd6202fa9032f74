import { coversFrame } from '../core/item-rules'
import { markerOrigin } from '../core/marker-commands'
import { patchRecord } from '../core/patch-record'
import type { Marker, MarkerTrigger, TimelineItem } from '../records'
import { triggerDurationFrames } from '../values/marker-effects'
import type { Span } from './compound-tracks'

/**
 * Markers go with the clips that they hang on, and so does what they set off on these clips. A marker that is divided
 * keeps its id on both sides, so that `joinMarkers` finds the halves. Those that leave count from the span's start.
 */
export function divideMarkers(
  markers: readonly Marker[],
  leavingIds: ReadonlySet<string>,
  span: Span,
  fps: number,
): { leaving: Marker[]; staying: Marker[] } {
  const leaving: Marker[] = []
  const staying: Marker[] = []
  for (const marker of markers) {
    const { clipId, frame, triggers = [] } = marker
    const losesClip = clipId !== undefined && leavingIds.has(clipId)
    // A compound clip has no place for moments outside it.
    const isLeaving = losesClip && frame >= span.from && frame < span.end
    const taken = triggers.filter((trigger) => leavingIds.has(trigger.itemId))
    const left = triggers.filter((trigger) => !leavingIds.has(trigger.itemId))
    if (isLeaving || taken.length > 0) {
      leaving.push({ ...partOf(marker, taken, isLeaving), frame: frameInside(marker, taken, span, fps) })
    }
    if (!isLeaving || left.length > 0)
      staying.push(taken.length > 0 || losesClip ? partOf(marker, left, !losesClip) : marker)
  }
  return { leaving, staying }
}

/** No marker stands before a timeline begins: what was over by then waits behind its end, where nothing shows it. */
function frameInside(
  marker: Marker,
  triggers: readonly MarkerTrigger[],
  { from, end }: Span,
  fps: number,
): number {
  if (marker.frame >= from) return marker.frame - from
  const isOver = triggers.every(
    (trigger) => passes(trigger) && marker.frame + triggerDurationFrames(marker, trigger, fps) <= from,
  )
  return isOver ? end - from : 0
}

/** It shows for a while; others hold clips and scenes in their places. */
function passes({ kind }: MarkerTrigger): boolean {
  return kind === 'zoom' || kind === 'emphasis'
}

/** The markers of a timeline with those that come back to it. */
export function joinMarkers(markers: readonly Marker[], returning: readonly Marker[]): Marker[] {
  const joined = new Map(markers.map((marker) => [marker.id, marker]))
  for (const marker of returning) {
    const half = joined.get(marker.id)
    const triggers = [...(half?.triggers ?? []), ...(marker.triggers ?? [])]
    // The half that stayed may have moved, with what it holds in place.
    const frame = marker.clipId ? marker.frame : (half?.frame ?? marker.frame)
    joined.set(marker.id, { ...half, ...marker, frame, ...(triggers.length > 0 && { triggers }) })
  }
  return [...joined.values()]
}

/**
 * At its place beside the clips as they now lie; undefined when its moment is not shown. A half that only waited outside
 * still finds the other one.
 */
export function placeMarker(
  marker: Marker,
  frame: number,
  shown: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  clips: ReadonlyMap<string, TimelineItem>,
  present: readonly Marker[],
): Marker | undefined {
  const clip = clips.get(marker.clipId ?? '')
  if (marker.clipId && !clip) return undefined
  const isShown = coversFrame(shown, frame)
  if (!isShown && (clip || !present.some(({ id }) => id === marker.id))) return undefined
  const triggers = marker.triggers?.filter(
    (trigger) => clips.has(trigger.itemId) && (isShown || passes(trigger)),
  )
  return patchRecord<Marker>(marker, {
    frame,
    ...(clip && { clipOffset: frame - markerOrigin(clip) }),
    ...(triggers && { triggers: triggers.length > 0 ? triggers : undefined }),
  })
}

function partOf(marker: Marker, triggers: NonNullable<Marker['triggers']>, keepsClip: boolean): Marker {
  return patchRecord<Marker>(marker, {
    triggers: triggers.length > 0 ? triggers : undefined,
    ...(!keepsClip && { clipId: undefined, clipOffset: undefined }),
  })
}
