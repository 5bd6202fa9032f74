import { type CanvasSettings2D, context2D, IN_MEMORY } from '@/base/canvas-pool'
import { drawsOnProcessor, requestCachedDevice } from '@/gpu/device'

/** Whole frames lie in memory where the processor draws in place of a graphics card, as those of films do. */
export async function frameSettings(colorSpace: PredefinedColorSpace = 'srgb'): Promise<CanvasSettings2D> {
  const device = await requestCachedDevice()
  return { colorSpace, ...(device && drawsOnProcessor(device) && IN_MEMORY) }
}

export async function openFrameContext(
  canvas: OffscreenCanvas,
  colorSpace?: PredefinedColorSpace,
): Promise<OffscreenCanvasRenderingContext2D> {
  return context2D(canvas, await frameSettings(colorSpace))
}
