import type { Rect, Size } from '@/base/geometry'
import { clearTexture } from '@/gpu/frame-textures'
import { copyCanvasInTurn } from '@/gpu/source-upload'
import type { RenderContext } from '../records'
import { partAround } from './frame-part'

/** The slot tells what draws there from others that look the same; a null look changes on every frame. */
export async function keptTexture(
  rctx: RenderContext,
  { slot, look }: { slot: string; look: string | null },
  render: () => Promise<GPUTexture>,
): Promise<GPUTexture> {
  const known = look && rctx.layerTextures.get(look)
  if (known) return known
  const texture = await render()
  if (look) rctx.layerTextures.offer(slot, look, texture, rctx.gpu.ensureTexturePool())
  return texture
}

/**
 * What only a canvas can draw, as a texture of the pool in straight colour. With 8 bits soft edges show as steps where
 * light adds up on black; half floats go by their pixels where the browser can't copy them.
 */
export async function drawnTexture(
  rctx: RenderContext,
  { width, height }: Size,
  isSoft: boolean,
  draw: (context: OffscreenCanvasRenderingContext2D) => Promise<void> | void,
  /** All that it covers, where that is known. */
  ink?: Rect | null,
): Promise<GPUTexture> {
  const { gpu, canvasSettings: canvas } = rctx
  const isDeep = isSoft && canvas.colorBlending === 'linear'
  const canvases = isDeep ? rctx.canvasPool : rctx.uploadPool
  const whole = { x: 0, y: 0, width, height }
  const part = ink ? partAround(ink, whole) : whole
  const surface = canvases.acquire({ width: part.width, height: part.height })
  const pool = gpu.ensureTexturePool()
  const texture = pool.acquire(width, height, isDeep ? 'rgba16float' : 'rgba8unorm')
  try {
    surface.ctx.translate(-part.x, -part.y)
    await draw(surface.ctx)
    const device = gpu.made('effects').getDevice()
    if (part.width < width || part.height < height) clearTexture(device, texture)
    await copyCanvasInTurn(device, surface.canvas, texture, {
      colorSpace: canvas.colorSpace,
      part: { ...part, x: 0, y: 0 },
      at: part,
    })
    return texture
  } catch (error) {
    pool.release(texture)
    throw error
  } finally {
    canvases.release(surface.canvas)
  }
}
