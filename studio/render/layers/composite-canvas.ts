import type { Canvas2D } from '@/base/canvas-pool'

/** Lays a picture of the same size over all of a canvas, whatever its context is set to draw with. */
export function compositeCanvas(
  context: Canvas2D,
  picture: CanvasImageSource,
  operation: GlobalCompositeOperation,
): void {
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  context.filter = 'none'
  context.globalCompositeOperation = operation
  context.drawImage(picture, 0, 0)
  context.restore()
}
