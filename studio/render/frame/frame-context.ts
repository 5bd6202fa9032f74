import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import { drawsOnProcessor, requestCachedDevice } from '@/gpu/device'

/** Whole frames lie in memory where the processor draws in place of a graphics card, as those of films do. */
export async function openFrameContext(
  canvas: OffscreenCanvas,
  colorSpace: PredefinedColorSpace = 'srgb',
): Promise<OffscreenCanvasRenderingContext2D> {
  const device = await requestCachedDevice()
  return context2D(canvas, { colorSpace, ...(device && drawsOnProcessor(device) && IN_MEMORY) })
}
