import { coversFrame } from '../core/item-rules'
import { markerOrigin } from '../core/marker-commands'
import { patchRecord } from '../core/patch-record'
import type { Marker, TimelineItem } from '../records'

/**
 * Markers go with the clips that they hang on, and so does what they set off on these clips. A marker that is divided
 * keeps its id on both sides, so that `joinMarkers` finds the halves.
 */
export function divideMarkers(
  markers: readonly Marker[],
  leavingIds: ReadonlySet<string>,
  span: { from: number; end: number },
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
    if (isLeaving || taken.length > 0) leaving.push(partOf(marker, taken, isLeaving))
    if (!isLeaving || left.length > 0)
      staying.push(taken.length > 0 || losesClip ? partOf(marker, left, !losesClip) : marker)
  }
  return { leaving, staying }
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

/** At its place beside the clips as they now lie; undefined when its moment is not shown. */
export function placeMarker(
  marker: Marker,
  frame: number,
  shown: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  clips: ReadonlyMap<string, TimelineItem>,
): Marker | undefined {
  const clip = clips.get(marker.clipId ?? '')
  if (!coversFrame(shown, frame) || (marker.clipId && !clip)) return undefined
  const triggers = marker.triggers?.filter(({ itemId }) => clips.has(itemId))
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
