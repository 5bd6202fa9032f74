import type { ItemPatch } from '@/document/core/item-patch'
import { createTrack } from '@/document/core/tracks'
import type { Composition, TimelineItem, Track } from '@/document/records'
import type { ReviewTimeline } from './records'

/** A layer of 100 × 50 px in the middle of the canvas, on the track `V1` from frame 0 to 60. For tests alone. */
export function makeLayer(id: string, type: TimelineItem['type'], fields: ItemPatch = {}): TimelineItem {
  const transform = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }
  const layer = { id, type, trackId: 'V1', from: 0, durationInFrames: 60, label: id, transform, ...fields }
  return layer as TimelineItem
}

/** The tracks that the items name are made, the first one on top. For tests alone. */
export function makeView(items: TimelineItem[], fields: Partial<ReviewTimeline> = {}): ReviewTimeline {
  return {
    items,
    tracks: tracksOf(items),
    keyframes: [],
    transitions: [],
    compositionById: new Map(),
    fps: 30,
    width: 320,
    height: 180,
    ...fields,
  }
}

export function makeComposition(
  id: string,
  items: TimelineItem[],
  fields: Partial<Composition> = {},
): Composition {
  return {
    id,
    name: id,
    editorKind: 'composite-2d',
    items,
    tracks: tracksOf(items),
    fps: 30,
    width: 320,
    height: 180,
    durationInFrames: 60,
    ...fields,
  }
}

function tracksOf(items: readonly TimelineItem[]): Track[] {
  const ids = [...new Set(items.map((item) => item.trackId))]
  return ids.map((id, order) => ({
    ...createTrack({ tracks: [], kind: id.startsWith('A') ? 'audio' : 'video', order }),
    id,
  }))
}
