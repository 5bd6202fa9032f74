import type { Size } from '@/base/geometry'

/** To draw into, copy to and from, and sample. */
export function createFrameTexture(
  device: GPUDevice,
  label: string,
  { width, height }: Size,
  format: GPUTextureFormat,
  layers = 1,
  mipLevelCount = 1,
): GPUTexture {
  return device.createTexture({
    label,
    size: [width, height, layers],
    format,
    mipLevelCount,
    usage:
      GPUTextureUsage.TEXTURE_BINDING |
      GPUTextureUsage.RENDER_ATTACHMENT |
      GPUTextureUsage.COPY_SRC |
      GPUTextureUsage.COPY_DST,
  })
}

/** Transparent when the colour is left out. */
export function clearTexture(
  device: GPUDevice,
  texture: GPUTexture,
  clearValue: GPUColor = [0, 0, 0, 0],
): void {
  const encoder = device.createCommandEncoder({ label: 'clear-texture' })
  const attachment = { view: texture.createView(), clearValue, loadOp: 'clear', storeOp: 'store' } as const
  encoder.beginRenderPass({ colorAttachments: [attachment] }).end()
  device.queue.submit([encoder.finish()])
}

/** The held texture while it fits, else a new one in its place. */
export function fittingTexture(
  device: GPUDevice,
  held: GPUTexture | null,
  label: string,
  size: Size,
  format: GPUTextureFormat,
): GPUTexture {
  if (held?.width === size.width && held.height === size.height && held.format === format) return held
  held?.destroy()
  return createFrameTexture(device, label, size, format)
}
