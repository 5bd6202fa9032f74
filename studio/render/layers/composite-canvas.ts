import type { Canvas2D } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import { awaitDrawing } from '@/gpu/device'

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

/** Takes the picture out of a canvas that the GPU has just drawn, which spares a copy of it. */
export async function drawGpuCanvas(
  target: Canvas2D,
  canvas: OffscreenCanvas,
  device: GPUDevice,
  { x, y }: Point = { x: 0, y: 0 },
): Promise<void> {
  const picture = canvas.transferToImageBitmap()
  await awaitDrawing(device)
  target.drawImage(picture, x, y)
  picture.close()
}
