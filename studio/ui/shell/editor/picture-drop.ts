import type { DragEvent } from 'react'
import type { Size } from '@/base/geometry'
import { currentLibraryDrag } from '@/editing/interaction/library-drag'
import { currentMediaDragPayload } from '@/editing/interaction/media-drag'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { clientToCanvasPoint } from '@/ui/canvas/overlay-mapping'
import { placeAtPlayhead } from '@/ui/panels/media/place-at-playhead'
import { addLayer } from './add-layer'

/** Titles and shapes of the library can be dropped on the picture: they lie where they are dropped. */
export function acceptLayerDrag(event: DragEvent): void {
  if (!currentLibraryDrag()?.template) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
}

export function dropLayer(event: DragEvent, projectSize: Size): void {
  const template = currentLibraryDrag()?.template
  if (!template) return
  event.preventDefault()
  const picture = event.currentTarget.getBoundingClientRect()
  const view = { playerSize: picture, projectSize, origin: picture }
  addLayer(template, clientToCanvasPoint(event.clientX, event.clientY, view))
}

/** Media can be dropped anywhere around the picture, as they fill it. */
export function acceptMediaDrag(event: DragEvent): void {
  if (!currentMediaDragPayload()) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
}

export function dropMediaOnViewer(event: DragEvent): void {
  const dragged = currentMediaDragPayload()
  if (!dragged) return
  event.preventDefault()
  const { mediaById } = MediaLibraryStore.getState()
  void placeAtPlayhead(dragged.items.flatMap(({ mediaId }) => mediaById[mediaId] ?? []))
}
