import { moveClipMarkers } from '@/animation/follow/track-follow'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import type { EditorSnapshot, Marker, MarkerTrigger, TimelineItem } from '@/document/records'
import { collectLinkedTargets } from './edit-limits'
import { moveItem } from './move'
import { heldFrame, isLaid } from './timeline-markers'
import { rollingEdit, trimItem } from './trim'

/** Cuts and sounds that markers hold go with a marker that moved, and to one that has just got them. */
export function layMarkedEdits(before: Pick<EditorSnapshot, 'items' | 'markers'>): void {
  const holds = ({ triggers }: Marker) => triggers?.some(isLaid)
  if (!MarkersStore.getState().markers.some(holds)) return
  moveClipMarkers(before)
  const earlier = new Map(before.markers.map((marker) => [marker.id, marker]))
  for (const marker of MarkersStore.getState().markers) {
    const former = earlier.get(marker.id)
    // Copies, and the markers of a timeline that was just opened, lie as they are meant to.
    if (!former) continue
    for (const trigger of (marker.triggers ?? []).filter(isLaid)) {
      const isOld = former.triggers?.some(({ id }) => id === trigger.id)
      const formerFrame = isOld ? former.frame : undefined
      const clip = formerFrame === marker.frame ? undefined : heldClip(trigger, marker.frame, formerFrame)
      if (clip) layEdge(clip, trigger, marker)
    }
  }
}

/** Of a clip that was cut since, the piece that lies at the marker's former frame; none where one moved along with it. */
function heldClip(
  trigger: MarkerTrigger,
  frame: number,
  formerFrame: number | undefined,
): TimelineItem | undefined {
  const { items, itemById } = ItemsStore.getState()
  const named = itemById.get(trigger.itemId)
  const { originId } = trigger
  if (formerFrame === undefined || originId === undefined) return named
  const distance = (piece: TimelineItem) => Math.abs(heldFrame(piece, trigger) - formerFrame)
  const pieces = items.filter((item) => item.originId === originId)
  if (pieces.some((piece) => heldFrame(piece, trigger) === frame)) return undefined
  return pieces.reduce(
    (nearest, piece) => (nearest && distance(nearest) <= distance(piece) ? nearest : piece),
    named,
  )
}

function layEdge(clip: TimelineItem, trigger: MarkerTrigger, { frame, clipId }: Marker): void {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const frames = frame - heldFrame(clip, trigger)
  if (frames === 0) return
  if (trigger.kind === 'accent') {
    // A marker that rides on the sound would run ahead of it.
    const isCarried = collectLinkedTargets(items, clip.id).some(({ id }) => id === clipId)
    if (!isCarried) moveItem(clip.id, frame)
    return
  }
  const next = itemsByTrackId.get(clip.trackId)?.find(({ from }) => from === itemEnd(clip))
  if (next) rollingEdit(clip.id, next.id, frames)
  else trimItem(clip.id, 'end', frames)
}
