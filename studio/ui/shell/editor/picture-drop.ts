import type { DragEvent } from 'react'
import type { Size } from '@/base/geometry'
import { currentLibraryDrag } from '@/editing/interaction/library-drag'
import { clientToCanvasPoint } from '@/ui/canvas/overlay-mapping'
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
