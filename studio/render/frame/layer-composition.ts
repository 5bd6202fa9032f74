import type { Canvas2D } from '@/base/canvas-pool'
import { formatHexColor, type RgbaUnit, srgbToDisplayP3 } from '@/base/color'
import type { LayerResult, RenderContext } from '../records'

/** Gathers the drawn layers of one stack, the bottom one first. */
export interface LayerComposition {
  /** Once, before the first layer. */
  fill(color: RgbaUnit): void
  /** Takes the result over. */
  add(result: LayerResult): void | Promise<void>
  /** Once, after the last layer. */
  fillBehind(color: RgbaUnit): void
  /** Draws what is there so far onto a canvas of the stack's size. */
  drawOnto(target: Canvas2D): void | Promise<void>
  release(): void
}

/** The numbers of the same colour in a texture of the surface's colour space. */
export function colorOnSurface(
  [red, green, blue, alpha]: RgbaUnit,
  colorSpace: PredefinedColorSpace,
): RgbaUnit {
  if (colorSpace !== 'display-p3') return [red, green, blue, alpha]
  return [...srgbToDisplayP3([red, green, blue]), alpha]
}

export function fillCanvas(target: Canvas2D, color: RgbaUnit): void {
  target.fillStyle = formatHexColor(color)
  target.fillRect(0, 0, target.canvas.width, target.canvas.height)
}

/** Gives back all that a drawn layer borrowed. */
export function releaseLayerResult(
  { poolCanvases, gpuTexture, sides, linearTexture, linearGlow }: LayerResult,
  { canvasPool, uploadPool, gpu }: Pick<RenderContext, 'canvasPool' | 'uploadPool' | 'gpu'>,
): void {
  for (const canvas of poolCanvases) {
    canvasPool.release(canvas)
    uploadPool.release(canvas)
  }
  const pooled = [gpuTexture, ...(sides ?? []).flatMap(({ side, weight, cover }) => [side, weight, cover])]
  for (const texture of pooled) if (texture) gpu.texturePool?.release(texture)
  for (const light of [linearTexture, linearGlow])
    if (light && !gpu.texturePool?.release(light)) light.destroy()
}
