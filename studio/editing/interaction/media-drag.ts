import type { ItemType, TransitionSettings } from '@/document/records'
import type { DroppedMedia } from '../clips/drop-planning'
import type { PlaceableMedia, TransitionPlacement } from '../records'

/** Media of the library on their way to the timeline. */
export interface MediaDragPayload<Media extends PlaceableMedia = PlaceableMedia> {
  type: 'media-items'
  items: DroppedMedia<Media>[]
  /** Brings into Assets what is dropped from elsewhere, and answers it. */
  fetch?(): Promise<DroppedMedia<Media>[]>
}

export interface DraggedTransition {
  presentation: string
  direction?: string
  compositionId?: string
  shaderId?: string
  presetId?: string
  /** All that it sets. */
  settings?(fps: number): TransitionSettings
  /** Sets it in a way of its own and answers the ids of the transitions. */
  setAt?(places: readonly TransitionPlacement[]): string[]
}

const TRANSITION_DRAG_TYPE = 'application/x-quobrix-transition'

const COLORED_KINDS: ReadonlySet<string> = new Set([
  'composition',
  'video',
  'audio',
  'text',
  'shape',
  'adjustment',
  'external-file',
])

/** What is dragged is shown this long until it has been read. */
export const UNKNOWN_LENGTH_SECONDS = 5

let mediaPayload: MediaDragPayload | null = null
let draggedTransition: DraggedTransition | null = null

/** A page cannot read the data of a drag before the drop: what starts in it is kept here. */
export function currentMediaDragPayload(): MediaDragPayload | null {
  return mediaPayload
}

export function setMediaDragPayload(payload: MediaDragPayload | null): void {
  mediaPayload = payload
}

/** What was dropped, once it lies in Assets. */
export async function droppedMediaOf({ items, fetch }: MediaDragPayload): Promise<DroppedMedia[]> {
  return fetch ? fetch() : items
}

export function setDraggedTransition(payload: DraggedTransition | null): void {
  draggedTransition = payload
}

export function draggedTransitionPayload(event: DragEvent): DraggedTransition | undefined {
  if (draggedTransition) return draggedTransition
  const text = event.dataTransfer?.getData(TRANSITION_DRAG_TYPE)
  return text ? parseTransition(text) : undefined
}

/** For a drop's preview: border and fill in the colour of its kind. */
export function dragPreviewClass(kind: ItemType | 'external-file'): string {
  return `drag-preview drag-preview-${COLORED_KINDS.has(kind) ? kind : 'image'}`
}

function parseTransition(text: string): DraggedTransition | undefined {
  let payload: Partial<Record<keyof DraggedTransition, unknown>> | null
  try {
    payload = JSON.parse(text)
  } catch {
    return undefined
  }
  const textOf = (field: keyof DraggedTransition) => {
    const value = payload?.[field]
    return typeof value === 'string' ? { [field]: value } : undefined
  }
  const presentation = payload?.presentation
  if (typeof presentation !== 'string') return undefined
  return {
    presentation,
    ...textOf('direction'),
    ...textOf('compositionId'),
    ...textOf('shaderId'),
    ...textOf('presetId'),
  }
}
