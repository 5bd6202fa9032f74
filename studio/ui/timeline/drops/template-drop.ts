import { ItemsStore } from '@/document/core/items-store'
import { createTemplateLayer, defaultLayerDurationFrames, type TemplateItem } from '@/document/core/new-items'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { DropEntry } from '@/editing/records'
import { templateCanvas } from '@/ui/shell/editor/add-layer'
import { type DropResult, type DropTarget, planDrop } from './media-drop'

export function templateDropEntry(template: TemplateItem): DropEntry<TemplateItem> {
  return {
    payload: template,
    label: template.label,
    mediaType: template.itemType,
    durationInFrames: defaultLayerDurationFrames(useTimelineStore.getState().fps),
    hasLinkedAudio: false,
  }
}

export function planTemplateDrop(template: TemplateItem, dropFrame: number, target: DropTarget): DropResult {
  const { plannedItems, tracks } = planDrop([templateDropEntry(template)], dropFrame, target)
  const place = plannedItems[0]?.placements[0]
  if (!place) return { items: [], tracks: ItemsStore.getState().tracks }
  const { width, height } = templateCanvas(template)
  const placement = { ...place, canvasWidth: width, canvasHeight: height }
  return { items: [createTemplateLayer({ template, placement })], tracks }
}
