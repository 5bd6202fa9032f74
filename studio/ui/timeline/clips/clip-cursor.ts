import type { TimelineTool } from '@/document/core/selection-store'
import type { ItemType } from '@/document/records'
import type { BodyIntent, EdgeIntent } from '@/editing/interaction/pointer-intents'
import type { Edge } from '@/editing/records'
import type { ToolOperationMode } from './edit-visuals'

/** What can be slipped: it plays a window of a longer source. */
const SLIPPED_TYPES: ReadonlySet<ItemType> = new Set(['video', 'audio', 'composition', 'graphic'])

const EDGE_CURSORS: Record<EdgeIntent, string> = {
  'roll-start': 'cursor-trim-center',
  'roll-end': 'cursor-trim-center',
  'ripple-start': 'cursor-ripple-left',
  'ripple-end': 'cursor-ripple-right',
  'trim-start': 'cursor-trim-left',
  'trim-end': 'cursor-trim-right',
}

/** The cursor over a clip tells what a press would do. */
export function clipCursor({
  trackLocked,
  activeTool,
  smartTrimIntent,
  smartBodyIntent,
  itemType,
  isBeingDragged,
}: {
  trackLocked: boolean
  activeTool: TimelineTool
  smartTrimIntent: EdgeIntent | null
  smartBodyIntent: BodyIntent | null
  itemType: ItemType
  isBeingDragged: boolean
}): string {
  if (trackLocked) return 'cursor-not-allowed'
  if (activeTool === 'razor') return 'cursor-scissors'
  if (activeTool === 'trim-edit' || activeTool === 'select') {
    if (smartTrimIntent) return EDGE_CURSORS[smartTrimIntent]
  }
  if (activeTool === 'trim-edit') {
    if (smartBodyIntent === 'slide-body') return 'cursor-slide-smart'
    if (smartBodyIntent === 'slip-body') return 'cursor-slip-smart'
  }
  if (activeTool === 'rate-stretch') return 'cursor-gauge'
  if (activeTool === 'slide') return 'cursor-ew-resize'
  if (activeTool === 'slip') return SLIPPED_TYPES.has(itemType) ? 'cursor-ew-resize' : 'cursor-not-allowed'
  return isBeingDragged ? 'cursor-grabbing' : 'cursor-default'
}

/** The cursor that the whole page keeps while an edit runs. */
export function editCursor(mode: ToolOperationMode | 'track-push', handle: Edge | null): string {
  const side = handle === 'start' ? 'left' : 'right'
  switch (mode) {
    case 'rolling':
      return 'timeline-cursor-trim-center'
    case 'ripple':
    case 'trim':
      return `timeline-cursor-${mode}-${side}`
    case 'stretch':
      return 'timeline-cursor-gauge'
    case 'slide':
    case 'slip':
      return `timeline-cursor-${mode}-smart`
    case 'track-push':
      return 'timeline-cursor-track-push'
  }
}

/** It holds over the whole page, as the body keeps the pointer, and carries one of these classes at a time. */
export function showPageCursor(cursor: string, pointerId: number): void {
  const { body } = document
  if (body.classList.contains(cursor)) return
  hidePageCursor()
  body.classList.add(cursor)
  body.setPointerCapture(pointerId)
}

export function hidePageCursor(): void {
  const { classList } = document.body
  for (const name of [...classList]) if (name.startsWith('timeline-cursor-')) classList.remove(name)
}
