import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import type { Marker, MarkerTrigger, TimelineItem } from '@/document/records'

/** What the others do is worked out as each frame is drawn. */
export function isLaid({ kind }: MarkerTrigger): boolean {
  return kind === 'cut' || kind === 'accent'
}

/** The frame of the clip that such a trigger keeps on its marker. */
export function heldFrame(clip: TimelineItem, { kind }: Pick<MarkerTrigger, 'kind'>): number {
  return kind === 'cut' ? itemEnd(clip) : clip.from
}

/**
 * Takes markers of the timeline to where time has moved them, and those that hold a cut or a sound to where that lies.
 * Where it is gone with what they marked, they go too, unless they still set something off. Inside a command that moves
 * clips; those that ride on a clip follow it anyway.
 */
export function moveMarkersAlong(
  before: readonly TimelineItem[],
  frameOf: (frame: number) => number,
  isGone: (frame: number) => boolean = () => false,
): void {
  const { markers, setMarkers } = MarkersStore.getState()
  const { items, itemById } = ItemsStore.getState()
  const placeOf = (marker: Marker): number => {
    const place = Math.round(frameOf(marker.frame))
    const held = marker.triggers?.filter(isLaid).flatMap((trigger) => {
      const framesIn = (list: readonly TimelineItem[]) =>
        list.filter((clip) => isHeld(clip, trigger)).map((clip) => heldFrame(clip, trigger))
      return framesIn(before).includes(marker.frame) ? framesIn(items) : []
    })
    return held?.toSorted((a, b) => Math.abs(a - place) - Math.abs(b - place))[0] ?? place
  }
  const next = markers.flatMap((marker) => {
    if (marker.clipId) return marker
    if (isGone(marker.frame) && !marker.triggers?.some(({ itemId }) => itemById.has(itemId))) return []
    const frame = placeOf(marker)
    return frame === marker.frame ? marker : { ...marker, frame }
  })
  const isSame = next.length === markers.length && next.every((marker, at) => marker === markers[at])
  if (!isSame) setMarkers(next)
}

/** The clip that the trigger names, or a piece of it. */
function isHeld({ id, originId }: TimelineItem, trigger: MarkerTrigger): boolean {
  return id === trigger.itemId || (originId !== undefined && originId === trigger.originId)
}
