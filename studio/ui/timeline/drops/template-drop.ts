/*
 * Plans how a dragged template becomes a layer on the timeline. The target under the pointer is
 * first moved to a lane that has room, then the general planner finds the place, and the layer is
 * made for that place with the size of the template's canvas. The preview uses the same entry and
 * target, so the box and the layer agree.
 */
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { createTemplateLayer, defaultLayerDurationFrames, type TemplateItem } from '@/document/core/new-items'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { trackKindOf } from '@/document/core/tracks'
import type { Track } from '@/document/records'
import { type DropResult, type DropTarget, planDrop } from '@/editing/clips/media-placement'
import { nearestTrackOfKind } from '@/editing/clips/placement'
import type { DropEntry } from '@/editing/records'
import { templateCanvas } from '@/ui/shell/editor/add-layer'

export function templateDropEntry(template: TemplateItem): DropEntry<TemplateItem> {
  return {
    payload: template,
    label: template.label,
    mediaType: template.itemType,
    durationInFrames: defaultLayerDurationFrames(useTimelineStore.getState().fps),
    hasLinkedAudio: false,
  }
}

/** A new layer lies over the picture at that moment: an occupied or locked lane gives way to a free one above it. */
export function templateTarget(dropFrame: number, target: DropTarget): DropTarget {
  const { tracks, items, itemsByTrackId } = ItemsStore.getState()
  const end = dropFrame + defaultLayerDurationFrames(useTimelineStore.getState().fps)
  // Touching is allowed: for a layer from frame 60 to 90, an item that ends at 60 or begins at 90
  // leaves the lane free.
  const isFree = ({ id }: Track) =>
    (itemsByTrackId.get(id) ?? []).every((item) => itemEnd(item) <= dropFrame || item.from >= end)
  // A target beside the lanes names no track, so no lane is found and it is returned unchanged, as
  // is a sound lane.
  let lane = tracks.find((track) => 'trackId' in target && track.id === target.trackId)
  if (!lane || trackKindOf(lane, items) === 'audio') return target
  while (!isFree(lane) || isTrackLocked(lane.id)) {
    const above = nearestTrackOfKind(tracks, lane, 'video', 'above')
    // With no video lane left above, a new one is asked for, anchored at the last lane tried.
    if (!above) return { zone: 'video', anchorTrackId: lane.id }
    lane = above
  }
  return { trackId: lane.id }
}

export function planTemplateDrop(template: TemplateItem, dropFrame: number, target: DropTarget): DropResult {
  const { plannedItems, tracks } = planDrop(
    [templateDropEntry(template)],
    dropFrame,
    templateTarget(dropFrame, target),
  )
  const place = plannedItems[0]?.placements[0]
  // Without a place the result has no items and leaves the tracks as they are.
  if (!place) return { items: [], tracks: ItemsStore.getState().tracks }
  const { width, height } = templateCanvas(template)
  const placement = { ...place, canvasWidth: width, canvasHeight: height }
  return { items: [createTemplateLayer({ template, placement })], tracks }
}
