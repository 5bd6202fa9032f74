import type { DragEvent } from 'react'
import type { Size } from '@/base/geometry'
import { currentLibraryDrag } from '@/editing/interaction/library-drag'
import { currentMediaDragPayload, droppedMediaOf } from '@/editing/interaction/media-drag'
import { clientToCanvasPoint } from '@/ui/canvas/overlay-mapping'
import { placeAtPlayhead } from '@/ui/panels/media/place-at-playhead'
import { importDrop } from '@/ui/timeline/drops/file-drop'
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

/** Media can be dropped anywhere around the picture, as they fill it; files from outside come into Assets, too. */
export function acceptMediaDrag(event: DragEvent): void {
  if (!carriesMedia(event)) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
}

export function dropMediaOnViewer(event: DragEvent): void {
  if (!carriesMedia(event)) return
  event.preventDefault()
  const dragged = currentMediaDragPayload()
  const media = dragged ? droppedMediaOf(dragged) : importDrop(event.dataTransfer)
  void placeAtPlayhead(media.then((dropped) => dropped ?? []))
}

function carriesMedia({ dataTransfer }: DragEvent): boolean {
  return currentMediaDragPayload() !== null || dataTransfer.types.includes('Files')
}
