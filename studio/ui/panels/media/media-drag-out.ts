import type { DragEvent } from 'react'
import type { MediaClipType } from '@/document/core/new-clips'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import {
  type MediaDragPayload,
  setMediaDragPayload,
  UNKNOWN_LENGTH_SECONDS,
} from '@/editing/interaction/media-drag'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { toDroppedMedia } from './place-at-playhead'

const DRAG_IMAGE_SIDE_PX = 120
/** As rounded as a card. */
const DRAG_IMAGE_RADIUS_PX = 4

/** What the page's own drop targets and other pages of the studio read of a dragged asset. */
interface DraggedAsset {
  mediaId: string
  mediaType: string
  fileName: string
  duration: number
}

interface RemoteMedium {
  id: string
  kind: MediaClipType
  label: string
  /** Seconds, where they are known. */
  duration?: number
}

/** Takes the whole selection along when the card belongs to it. The answer ends the drag. */
export function startMediaDrag(event: DragEvent<HTMLElement>, media: MediaMetadata): () => void {
  const { selectedMediaIds, mediaById } = MediaLibraryStore.getState()
  const isOfSelection = selectedMediaIds.length > 1 && selectedMediaIds.includes(media.id)
  const dragged = isOfSelection ? selectedMediaIds.flatMap((id) => mediaById[id] ?? []) : [media]
  const payload = isOfSelection
    ? { type: 'media-items', items: dragged.map(toDraggedAsset) }
    : { type: 'media-item', ...toDraggedAsset(media) }
  event.dataTransfer.setData('application/json', JSON.stringify(payload))
  return carryMedia(event, { type: 'media-items', items: toDroppedMedia(dragged) })
}

/** For what `fetch` brings into Assets once it is dropped. The answer ends the drag. */
export function startRemoteDrag(
  event: DragEvent<HTMLElement>,
  { id, kind, label, duration = UNKNOWN_LENGTH_SECONDS }: RemoteMedium,
  fetch: () => Promise<DroppedMedia[]>,
): () => void {
  const media = { id, fileName: label, mimeType: '', duration }
  const items = [{ media, mediaId: id, mediaType: kind, label }]
  return carryMedia(event, { type: 'media-items', items, fetch })
}

/** Under the picture of what is dragged. */
function carryMedia(
  { dataTransfer, currentTarget }: DragEvent<HTMLElement>,
  payload: MediaDragPayload,
): () => void {
  dataTransfer.effectAllowed = 'copy'
  setMediaDragPayload(payload)
  const thumbnail = currentTarget.querySelector('img')
  const image = thumbnail && makeDragImage(thumbnail)
  if (image) dataTransfer.setDragImage(image, image.offsetWidth / 2, image.offsetHeight / 2)
  return () => {
    image?.remove()
    setMediaDragPayload(null)
  }
}

/** The longer side is always the same. */
export function dragImageSize(width: number, height: number): { width: number; height: number } {
  const aspect = width / height
  return aspect >= 1
    ? { width: DRAG_IMAGE_SIDE_PX, height: Math.round(DRAG_IMAGE_SIDE_PX / aspect) }
    : { width: Math.round(DRAG_IMAGE_SIDE_PX * aspect), height: DRAG_IMAGE_SIDE_PX }
}

export function toDraggedAsset({ id, mimeType, fileName, duration }: MediaMetadata): DraggedAsset {
  return { mediaId: id, mediaType: kindOfMimeType(mimeType) ?? 'video', fileName, duration }
}

/** It must be in the page while the drag begins, where nobody sees it. */
function makeDragImage(thumbnail: HTMLImageElement): HTMLImageElement | null {
  if (!thumbnail.complete || thumbnail.naturalWidth === 0) return null
  const { width, height } = dragImageSize(thumbnail.naturalWidth, thumbnail.naturalHeight)
  const image = thumbnail.cloneNode() as HTMLImageElement
  Object.assign(image.style, {
    position: 'fixed',
    top: '-1000px',
    left: '-1000px',
    width: `${width}px`,
    height: `${height}px`,
    borderRadius: `${DRAG_IMAGE_RADIUS_PX}px`,
    objectFit: 'cover',
    opacity: '0.85',
  })
  return document.body.appendChild(image)
}
