import { frameSizedDraw } from '@/gpu/compositing/media-pipelines'
import { copySourceToTexture } from '@/gpu/source-upload'
import type { LayerResult, RenderContext } from '../records'

/** A drawn layer with its opacity in a texture of the pool that belongs to the caller. */
export function resultTexture(
  { gpuTexture, source, opacity }: LayerResult,
  { gpu, canvasSettings: canvas }: RenderContext,
  /** Layers carry straight colour, the sides of transitions premultiplied colour. */
  premultiplied = false,
): GPUTexture {
  const isDeep = gpuTexture ? gpuTexture.format === 'rgba16float' : canvas.colorBlending === 'linear'
  const { width, height, colorSpace } = canvas
  const texture = gpu.ensureTexturePool().acquire(width, height, isDeep ? 'rgba16float' : 'rgba8unorm')
  if (gpuTexture) {
    const draw = { ...frameSizedDraw(canvas), opacity, outputPremultipliedAlpha: premultiplied }
    gpu.made('media').renderTextureToTexture(gpuTexture, texture, draw)
  } else if (source) {
    copySourceToTexture(gpu.made('effects').getDevice(), source, texture, { colorSpace, premultiplied })
  }
  return texture
}

/** A layer's picture as premultiplied linear light. */
export function resultLight(result: LayerResult, rctx: RenderContext): GPUTexture {
  const { gpu, canvasSettings: canvas } = rctx
  const pool = gpu.ensureTexturePool()
  const light = pool.acquire(canvas.width, canvas.height, 'rgba16float')
  const picture = result.gpuTexture ?? resultTexture(result, rctx)
  gpu.made('linear').decode(picture, light, result.opacity)
  if (picture !== result.gpuTexture) pool.release(picture)
  return light
}
